#include <algorithm>
#include <benchmark/benchmark.h>
#include <filesystem>
#include <sstream>

#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "localserver/game/Record.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "model/utility/Conversions.h"

// Measures the login to a large game with 1,500 pets, 6,000 items and 40 zones. The data files are
// filled with copies of the local server's records.

namespace {

using localserver::Json;

std::string text(const pugi::xml_document& document) {
  std::ostringstream text;
  document.save(text, "", pugi::format_raw);
  return text.str();
}

// Copies the elements that match a path until there are `total` of them. The copies get new ids and
// links.
void grow(pugi::xml_node root, const char* path, int total) {
  std::vector<pugi::xml_node> originals;
  int id = 0;
  for (const pugi::xpath_node& found : root.select_nodes(path)) {
    originals.push_back(found.node());
    id = std::max(id, found.node().attribute("id").as_int());
  }
  for (int i = static_cast<int>(originals.size()); i < total; ++i) {
    const pugi::xml_node original = originals[i % originals.size()];
    pugi::xml_node copy = original.parent().append_copy(original);
    if (copy.attribute("id")) copy.attribute("id") = ++id;
    const std::string number = std::to_string(i / originals.size());
    if (pugi::xml_attribute link = copy.attribute("link"); link)
      link = (link.value() + number).c_str();
    // Give the copied pets copied skills, so that all skills are used.
    for (const pugi::xpath_node& skill : copy.select_nodes("skills/skill/@link"))
      skill.attribute() = (skill.attribute().value() + std::to_string(i / 40 % 10)).c_str();
  }
}

constexpr struct {
  const char *file, *path;
  int total;
} sizes[] = {{"PetBook.xml", "pets/pet", 1500},
             {"EquipmentBook.xml", "items/item", 3000},
             {"MaterialBook.xml", "materials/material", 1000},
             {"GemBook.xml", "items/item", 800},
             {"SkinBook.xml", "skins/skin", 600},
             {"ConsumableBook.xml", "consumables/consumable", 300},
             {"GrabBagBook.xml", "grabbag", 300},
             {"SkillBook.xml", "skills/skill", 200},
             {"SkillBook.xml", "fx/fx", 200},
             {"JobBook.xml", "jobs/job", 400},
             {"BundleBook.xml", "bundle", 200},
             {"DialogBook.xml", "dialogs/dialog", 120},
             {"ZoneBook.xml", "zones/zone", 40}};

localserver::Server& server() {
  static const auto server = make<localserver::Server>(localserver::Settings::isolated());
  return *server;
}

ServerObject fullBatch() {
  std::map<std::string, pugi::xml_document> files;
  for (const auto& file : std::filesystem::directory_iterator(server().settings.folder + "/data"))
    if (file.path().extension() == ".xml")
      files[file.path().filename()].load_file(file.path().c_str());
  for (const auto& size : sizes) grow(files[size.file].document_element(), size.path, size.total);
  for (const pugi::xpath_node& zone : files["ZoneBook.xml"].select_nodes("//zone[@id > 3]")) {
    const int id = zone.node().attribute("id").as_int();
    const std::string name = "Zone" + std::to_string(id) + ".xml";
    zone.node().attribute("xml") = name.c_str();
    files[name].reset(files["Zone" + std::to_string(id % 3 + 1) + ".xml"]);
  }

  std::vector<ServerObject> batch;
  for (const auto& [name, document] : files)
    batch.push_back(ServerObject()
                        .setString(EsConstants::XML_NAME, name)
                        .setBytes(EsConstants::XML_DATA, Util::compressString(text(document))));
  return ServerObject().setObjects(EsConstants::XMLS, batch);
}

ServerObject fullRecord() {
  localserver::Player& veteran = server().accounts.players.at(2);
  Json record = localserver::playerRecord(server(), veteran);
  Json& pets = record.at(EsConstants::CHARACTER_PETS);
  for (int i = 0; pets.size() < 500; ++i) {
    Json pet = pets[i];
    pet[EsConstants::PET_UID] = 1000 + i;
    pet[EsConstants::PET_ID] = 1 + i * 3;
    pets.push_back(pet);
  }
  return localserver::toServerObject(record);
}

void catalogues(benchmark::State& state) {
  const ServerObject batch = fullBatch();
  for (auto _ : state) Catalogues::build(batch);
}
BENCHMARK(catalogues)->Unit(benchmark::kMillisecond);

void playerRecord(benchmark::State& state) {
  Catalogues::build(fullBatch());
  const ServerObject record = fullRecord();
  for (auto _ : state) Character::fromEsObject(record);
}
BENCHMARK(playerRecord)->Unit(benchmark::kMillisecond);

}  // namespace
