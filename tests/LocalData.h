#pragma once

#include <filesystem>
#include <gtest/gtest.h>

#include "Project.h"
#include "model/equipment/EquipmentBook.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/gem/GemBook.h"
#include "model/item/ConsumableBook.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/GrabBagBook.h"
#include "model/item/LootBook.h"
#include "model/item/MaterialBook.h"
#include "model/item/ShardBook.h"
#include "model/item/SkinBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"
#include "model/skill/SkillBook.h"
#include "model/variable/VariableBook.h"
#include "model/xml/XMLBook.h"
#include "model/xml/XMLReader.h"
#include "runtime/storage/Files.h"

// Loads the local server's data files, for tests that look for references to missing entries.
namespace LocalData {

inline const std::filesystem::path server = Files::project("localserver");

inline void load() {
  for (const auto& file : std::filesystem::directory_iterator(server / "data")) {
    pugi::xml_document document;
    if (file.path().extension() != ".xml") continue;
    const pugi::xml_parse_result result = document.load_file(file.path().c_str());
    EXPECT_TRUE(result) << file.path() << ": " << result.description();
    XMLBook::addXML(file.path().filename(), std::move(document));
  }
}

// Loads the data files and builds the catalogues of pets and items, which most other files refer
// to.
inline void loadItems() {
  load();
  Project::WARNINGS.clear();
  for (const auto init :
       {VariableBook::init, RarityBook::init, PetTypeBook::init, SkillBook::init, GemBook::init,
        EquipmentBook::init, EquipmentSetBook::init, MaterialBook::init, CurrencyBook::init,
        PetBook::init, ShardBook::init, ConsumableBook::init, SkinBook::init,
        ElementalBoostBook::init, TimedModifierBook::init, LootBook::init, GrabBagBook::init})
    init();
  EXPECT_TRUE(Project::WARNINGS.empty()) << Project::WARNINGS.front();
}

// Returns the values of all attributes that match an XPath. Splits values at their commas.
inline std::vector<std::string> values(const char* files, const std::string& path) {
  std::vector<std::string> found;
  for (const std::string& file : XMLReader::split(files))
    for (const pugi::xpath_node& value : XMLBook::getXML(file + ".xml").select_nodes(path.c_str()))
      for (std::string& part : XMLReader::split(value.attribute().value()))
        found.push_back(std::move(part));
  EXPECT_FALSE(found.empty()) << files << path;
  return found;
}

// Checks that the picture exists, either as a file or as an SVG drawing that the server converts.
inline void expectPicture(const std::string& path) {
  std::filesystem::path drawing = path;
  drawing.replace_extension(".svg");
  EXPECT_TRUE(std::filesystem::is_regular_file(server / "content" / path) ||
              std::filesystem::exists(server / "content" / drawing) ||
              std::filesystem::exists(Files::project("build/drawings") / drawing))
      << path;
}

inline void expectPictures(const char* files, const std::string& path, const char* folder) {
  for (const std::string& name : values(files, path)) expectPicture(folder + name);
}

}  // namespace LocalData
