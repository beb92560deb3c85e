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

// Changes a link such as "guard" to "guard2".
void appendNumber(pugi::xml_attribute link, int number) {
  link = (link.value() + std::to_string(number)).c_str();
}

// Gives a copied pet copied skills. Otherwise, all pets would share the few original skills.
void chooseCopiedSkills(pugi::xml_node pet, int index) {
  constexpr int petsWithSameCopies = 40, copies = 10;
  for (const pugi::xpath_node& skill : pet.select_nodes("skills/skill/@link"))
    appendNumber(skill.attribute(), index / petsWithSameCopies % copies);
}

// Copies the records that match a path until there are `total` of them. The copies get new ids and
// links.
void grow(pugi::xml_node root, const char* path, int total) {
  std::vector<pugi::xml_node> originals;
  int lastId = 0;
  for (const pugi::xpath_node& found : root.select_nodes(path)) {
    originals.push_back(found.node());
    lastId = std::max(lastId, found.node().attribute("id").as_int());
  }
  if (originals.empty()) throw std::runtime_error(std::string("no records match ") + path);

  const int originalCount = static_cast<int>(originals.size());
  for (int i = originalCount; i < total; ++i) {
    const pugi::xml_node original = originals[i % originalCount];
    pugi::xml_node copy = original.parent().append_copy(original);
    if (copy.attribute("id")) copy.attribute("id") = ++lastId;
    if (copy.attribute("link")) appendNumber(copy.attribute("link"), i / originalCount);
    chooseCopiedSkills(copy, i);
  }
}

// The number of records that each data file should have.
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

using DataFiles = std::map<std::string, pugi::xml_document>;

DataFiles readDataFiles() {
  DataFiles files;
  for (const auto& file : std::filesystem::directory_iterator(server().settings.folder + "/data"))
    if (file.path().extension() == ".xml")
      files[file.path().filename()].load_file(file.path().c_str());
  return files;
}

std::string zoneFile(int id) { return "Zone" + std::to_string(id) + ".xml"; }

// Each zone has a file of its own with its battles. The local server only has those of the first
// three zones, so this copies them for the others.
void addZoneFiles(DataFiles& files) {
  for (const pugi::xpath_node& zone : files["ZoneBook.xml"].select_nodes("//zone[@id > 3]")) {
    const int id = zone.node().attribute("id").as_int();
    const int original = id % 3 + 1;
    zone.node().attribute("xml") = zoneFile(id).c_str();
    files[zoneFile(id)].reset(files[zoneFile(original)]);
  }
}

// Returns the message with all data files of the large game.
ServerObject fullBatch() {
  DataFiles files = readDataFiles();
  for (const auto& size : sizes) grow(files[size.file].document_element(), size.path, size.total);
  addZoneFiles(files);

  std::vector<ServerObject> batch;
  for (const auto& [name, document] : files)
    batch.push_back(ServerObject()
                        .setString(EsConstants::XML_NAME, name)
                        .setBytes(EsConstants::XML_DATA, Util::compressString(text(document))));
  return ServerObject().setObjects(EsConstants::XMLS, batch);
}

// Returns the record of a player who owns every third pet of the large game.
ServerObject fullRecord() {
  constexpr std::size_t ownedPets = 500;
  constexpr int firstNewUID = 1000;  // greater than those of the veteran's own pets

  localserver::Player& veteran = *server().accounts.withLogin("veteran@local.test");
  Json record = localserver::playerRecord(server(), veteran);
  Json& pets = record.at(EsConstants::CHARACTER_PETS);
  for (int i = 0; pets.size() < ownedPets; ++i) {
    Json pet = pets[i];
    pet[EsConstants::PET_UID] = firstNewUID + i;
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
