#include <gtest/gtest.h>
#include <random>
#include <sstream>

#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "localserver/game/Record.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "model/utility/Conversions.h"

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

// The environment variable SEEDS sets the number of rounds, and prints the errors.
TEST(DataFiles, OddValuesDoNotCrashGame) {
  const auto server = make<localserver::Server>(localserver::Settings::isolated());
  const ServerObject whole =
      localserver::toServerObject(localserver::Json{{EsConstants::XMLS, server->data.batch()}});
  const ServerObject record = localserver::toServerObject(
      localserver::playerRecord(*server, server->accounts.players.at(2)));
  const char* chosenSeeds = std::getenv("SEEDS");
  const int seeds = chosenSeeds ? std::atoi(chosenSeeds) : 40;

  int accepted = 0;
  for (int seed = 0; seed < seeds; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const int rarity = 20 << seed % 5;  // from 20 to 320
    std::vector<ServerObject> files;
    for (const ServerObject& file : whole.getObjects(EsConstants::XMLS))
      files.push_back(spoiledCopy(file, random, rarity));

    // The game may reject the files with an exception, but it mustn't crash.
    try {
      Catalogues::build(ServerObject().setObjects(EsConstants::XMLS, files));
      Character::fromEsObject(record);
      ++accepted;
    } catch (const std::exception& error) {
      if (chosenSeeds) std::printf("%d: %s\n", seed, error.what());
    }
  }

  // Otherwise, the damage would be too great to test much.
  EXPECT_GT(accepted, seeds / 2);
}

}  // namespace
