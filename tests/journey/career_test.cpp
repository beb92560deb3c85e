#include "tests/journey/Career.h"

#include <set>

namespace {

// Plays the whole campaign. The limits are a little above what a player needs now.
TEST_F(Career, EveryDifficultyCanBeWonInShortBattles) {
  constexpr int maxDefeats = 14, maxMoves = 60;  // for each battle
  const std::vector<Stop> stops = road();
  Stop familiar = stops.front();
  int allMoves = 0, allDefeats = 0;
  for (std::size_t i = 0; i < stops.size(); ++i) {
    const Stop& stop = stops[i];
    SCOPED_TRACE(testing::Message() << "zone " << stop.zone << ", difficulty " << stop.difficulty
                                    << ", node " << stop.id());
    const std::span<const Stop> earlierStops = std::span(stops).first(i);
    catchUpOnQuests(earlierStops);

    prepareFor(stop);
    const Outcome outcome = fightUntilWon(stop, familiar, maxDefeats);

    ASSERT_GT(outcome.moves, 0) << "never won";
    EXPECT_LT(outcome.moves, maxMoves);
    if (stop.difficulty == STORY) {
      EXPECT_EQ(rests, 0) << "had to wait for energy";
    }
    allMoves += outcome.moves;
    allDefeats += outcome.defeats;
    if (outcome.defeats == 0 && isFreeToRepeat(stop)) familiar = stop;
  }

  EXPECT_LE(allMoves / std::ssize(stops), 28) << "the average battle";
  EXPECT_LE(allDefeats, 40);
  EXPECT_LE(rests, 15) << "waits for energy";
  for (const Json& job : state().at(CHARACTER_JOBS_ACTIVE))
    EXPECT_FALSE(isQuest(job)) << "not done: " << job;
}

struct Drops : Career {
  using Kind = std::pair<int, int>;  // type and id of an item

  // Returns everything that the battles of the campaign can leave behind.
  std::set<Kind> allDrops() {
    std::set<Kind> drops;
    for (const Stop& stop : road())
      for (const std::string& link : XMLReader::texts(stop.battle(), "loot")) addLoot(link, drops);
    return drops;
  }

  void addLoot(const std::string& link, std::set<Kind>& drops) {
    const pugi::xml_node table =
        server->data.root("LootBook.xml").find_child_by_attribute("link", link.c_str());
    for (const pugi::xml_node& element : table.child("loot")) {
      const Item item(element);
      drops.emplace(item.type, item.id);
    }
  }
};

TEST_F(Drops, ContainEveryItemAboveOneStar) {
  const std::set<Kind> drops = allDrops();
  const struct {
    int type;
    const char *file, *list;
  } books[] = {{MATERIAL, "MaterialBook.xml", "materials"},
               {EQUIPMENT, "EquipmentBook.xml", "items"},
               {GEM, "GemBook.xml", "items"}};

  for (const auto& [type, file, list] : books) {
    for (const pugi::xml_node& item : server->data.root(file).child(list)) {
      if (item.attribute("rarity").value() == std::string_view("1star")) continue;
      const int id = item.attribute("id").as_int();
      EXPECT_TRUE(drops.contains({type, id})) << item.attribute("name").value();
    }
  }
}

}  // namespace
