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

// Damages about one in every `rarity` values and elements.
void spoil(pugi::xml_node element, std::mt19937& random, int rarity) {
  const auto hit = [&](int times = 1) { return random() % (rarity * times) == 0; };
  for (pugi::xml_attribute attribute : element.attributes())
    if (hit()) attribute = oddValues[random() % std::size(oddValues)];
  if (element.first_attribute() && hit(2)) element.remove_attribute(element.first_attribute());
  for (pugi::xml_node child = element.first_child(); child;) {
    const pugi::xml_node next = child.next_sibling();
    spoil(child, random, rarity);
    if (hit(4)) element.append_copy(child);
    if (hit(4)) element.remove_child(child);
    child = next;
  }
}

TEST(DataFiles, OddValuesDoNotCrashGame) {
  const auto server = make<localserver::Server>(localserver::Settings::isolated());
  const ServerObject whole =
      localserver::toServerObject(localserver::Json{{EsConstants::XMLS, server->data.batch()}});
  const ServerObject record = localserver::toServerObject(
      localserver::playerRecord(*server, server->accounts.players.at(2)));

  int built = 0;
  const char* given = std::getenv("SEEDS");
  const int seeds = given ? std::atoi(given) : 40;
  for (int seed = 0; seed < seeds; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::vector<ServerObject> files;
    for (const ServerObject& file : whole.getObjects(EsConstants::XMLS)) {
      pugi::xml_document document;
      document.load_string(Util::uncompressString(file.getBytes(EsConstants::XML_DATA)).c_str());
      spoil(document.document_element(), random, 20 << seed % 5);
      std::ostringstream text;
      document.save(text);
      files.push_back(
          ServerObject(file).setBytes(EsConstants::XML_DATA, Util::compressString(text.str())));
    }
    try {
      Catalogues::build(ServerObject().setObjects(EsConstants::XMLS, files));
      Character::fromEsObject(record);
      ++built;
    } catch (const std::exception& error) {
      if (given) std::printf("%d: %s\n", seed, error.what());
    }
  }
  EXPECT_GT(built, seeds / 2);
}

}  // namespace
