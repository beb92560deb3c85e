#include <gtest/gtest.h>
#include <random>
#include <sstream>

#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "localserver/game/Record.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "model/utility/Conversions.h"
#include "runtime/storage/Files.h"

namespace {

constexpr const char* oddValues[] = {"",   "-1",  "0", "1e308",    "99999999999", "nan",
                                     "-,", "1,,", "x", "%s{0}<b>", "2023-02-31",  "true"};

// Damages about one in every `rarity` values, and fewer of the elements.
void spoil(pugi::xml_node element, std::mt19937& random, int rarity) {
  const auto happens = [&random](int oneIn) { return random() % oneIn == 0; };

  for (pugi::xml_attribute attribute : element.attributes())
    if (happens(rarity)) attribute = oddValues[random() % std::size(oddValues)];
  if (element.first_attribute() && happens(2 * rarity))
    element.remove_attribute(element.first_attribute());

  for (pugi::xml_node child = element.first_child(); child;) {
    const pugi::xml_node next = child.next_sibling();  // found before the child may be removed
    spoil(child, random, rarity);
    if (happens(4 * rarity)) element.append_copy(child);
    if (happens(4 * rarity)) element.remove_child(child);
    child = next;
  }
}

// Returns a copy of a compressed data file with random damage.
ServerObject spoiledCopy(const ServerObject& file, std::mt19937& random, int rarity) {
  pugi::xml_document document;
  document.load_string(Util::uncompressString(file.getBytes(EsConstants::XML_DATA)).c_str());
  spoil(document.document_element(), random, rarity);

  std::ostringstream text;
  document.save(text);
  return ServerObject(file).setBytes(EsConstants::XML_DATA, Util::compressString(text.str()));
}

// Builds the game's catalogues from these files, as after a log-in.
void buildCatalogues(const std::vector<ServerObject>& files) {
  Catalogues::build(ServerObject().setObjects(EsConstants::XMLS, files));
}

// Returns all data files of the server, as the game receives them.
std::vector<ServerObject> filesOf(localserver::StaticData& data) {
  const localserver::Json message = {{EsConstants::XMLS, data.batch()}};
  return localserver::toServerObject(message).getObjects(EsConstants::XMLS);
}

TEST(DataFiles, MissingOrBrokenNecessaryFileIsRejected) {
  const struct {
    const char *file, *text;  // the file is missing if the text is empty
  } cases[] = {{"PetBook.xml", ""},
               {"PetBook.xml", "<data><pets><pet"},
               {"VariableBook.xml", "nonsense"},
               {"FilterBook.xml", ""},
               {"SoundBook.xml", ""}};

  for (const auto& [file, text] : cases) {
    localserver::StaticData data(Files::project("localserver/data"));
    data.spoil(file, text);
    EXPECT_ANY_THROW(buildCatalogues(filesOf(data))) << file << " " << text;
  }
}

// Damages the data files at random, and loads them together with a player's record.
class DamagedFiles : public testing::Test {
 protected:
  // Returns false if the game rejects the files with an exception.
  bool areAccepted(int seed) const {
    constexpr int rarities[] = {20, 40, 80, 160, 320};
    const int rarity = rarities[seed % std::size(rarities)];
    std::mt19937 random(seed);
    std::vector<ServerObject> files;
    for (const ServerObject& file : intactFiles_)
      files.push_back(spoiledCopy(file, random, rarity));

    try {
      buildCatalogues(files);
      Character::fromEsObject(record_);
      return true;
    } catch (const std::exception& error) {
      if (std::getenv("SEEDS")) std::printf("%d: %s\n", seed, error.what());
      return false;
    }
  }

 private:
  static constexpr int VETERAN = 2;  // id of the account

  const Ref<localserver::Server> server_ =
      make<localserver::Server>(localserver::Settings::isolated());
  const std::vector<ServerObject> intactFiles_ = filesOf(server_->data);
  const ServerObject record_ = localserver::toServerObject(
      localserver::playerRecord(*server_, server_->accounts.players.at(VETERAN)));
};

// The game may reject damaged files, but it must never crash. To look for other crashes, set the
// environment variable SEEDS to the number of rounds. This also prints why files were rejected.
TEST_F(DamagedFiles, DoNotCrashGame) {
  const char* chosenRounds = std::getenv("SEEDS");
  const int rounds = chosenRounds ? std::atoi(chosenRounds) : 40;

  int accepted = 0;
  for (int seed = 0; seed < rounds; ++seed) {
    SCOPED_TRACE(seed);
    if (areAccepted(seed)) ++accepted;
  }

  EXPECT_GT(accepted, rounds / 2) << "too much damage to test anything else";
}

}  // namespace
