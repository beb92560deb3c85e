#include "tests/journey/Career.h"

#include <set>

namespace {

TEST_F(Career, EveryDifficultyCanBeWonInShortBattles) {
  const std::vector<Stop> stops = road();
  Stop familiar = stops.front();  // a battle that the team repeats after a defeat
  int allMoves = 0, allDefeats = 0;
  for (const Stop& stop : stops) {
    SCOPED_TRACE(testing::Message() << "zone " << stop.zone << ", difficulty " << stop.difficulty
                                    << ", node " << stop.id());
    catchUpOnQuests({stops.data(), &stop});
    int moves = 0, defeats = 0;
    for (prepareFor(stop); !(moves = fight(stop)); prepareFor(stop)) {
      ASSERT_LT(++defeats, 15);
      if (!fight(familiar)) chooseTeam(familiar);
      fight(familiar);
    }
    EXPECT_LT(moves, 60);
    EXPECT_TRUE(rests == 0 || stop.difficulty != STORY) << "had to wait for energy";
    allMoves += moves;
    allDefeats += defeats;
    const bool repeatable = !stop.battle().attribute("health");
    if (repeatable && !stop.battle().child("restrictions") && defeats == 0) familiar = stop;
  }
  EXPECT_LE(allMoves / std::ssize(stops), 28);
  EXPECT_LE(allDefeats, 40);
  EXPECT_LE(rests, 15);
  for (const Json& job : state().at(CHARACTER_JOBS_ACTIVE))
    EXPECT_FALSE(isQuest(job)) << "not done: " << job;
}

TEST_F(Career, EveryItemAboveOneStarDropsSomewhere) {
  std::set<std::pair<int, int>> drops;
  for (const Stop& stop : road())
    for (const std::string& link : XMLReader::texts(stop.battle(), "loot"))
      for (const pugi::xml_node& element : server->data.root("LootBook.xml")
                                               .find_child_by_attribute("link", link.c_str())
                                               .child("loot"))
        drops.emplace(Item(element).type, Item(element).id);

  for (const auto& [type, file, list] : {std::tuple(MATERIAL, "MaterialBook.xml", "materials"),
                                         {EQUIPMENT, "EquipmentBook.xml", "items"},
                                         {GEM, "GemBook.xml", "items"}})
    for (const pugi::xml_node& item : server->data.root(file).child(list))
      EXPECT_TRUE(item.attribute("rarity").value() == std::string_view("1star") ||
                  drops.contains({type, item.attribute("id").as_int()}))
          << item.attribute("name").value();
}

}  // namespace
