#include "tests/journey/Career.h"

#include <set>

using testing::IsEmpty;

namespace {

struct WholeCampaign : Career {
  // Plays on until a battle can't be won.
  void playAllBattles() {
    const std::vector<Stop> stops = road();
    Stop familiar = stops.front();
    for (std::size_t i = 0; i < stops.size() && unwonBattle.empty(); ++i) {
      const Stop& stop = stops[i];
      const std::span<const Stop> earlierStops = std::span(stops).first(i);
      catchUpOnQuests(earlierStops);

      prepareFor(stop);
      const Outcome outcome = fightUntilWon(stop, familiar, MAX_DEFEATS);

      record(stop, outcome);
      if (outcome.defeats == 0 && isFreeToRepeat(stop)) familiar = stop;
    }
  }

  void record(const Stop& stop, const Outcome& outcome) {
    if (outcome.moves == 0) unwonBattle = stop.node.attribute("name").value();
    if (stop.difficulty == STORY) restsInStory = rests;
    ++battles;
    defeats += outcome.defeats;
    allMoves += outcome.moves;
    mostMoves = std::max(mostMoves, outcome.moves);
  }

  std::vector<Json> openQuests() {
    std::vector<Json> open;
    for (const Json& job : state().at(CHARACTER_JOBS_ACTIVE))
      if (isQuest(job)) open.push_back(job);
    return open;
  }

  static constexpr int MAX_DEFEATS = 14;  // before a battle counts as unwon
  std::string unwonBattle;
  int battles = 0, defeats = 0, restsInStory = 0;
  int allMoves = 0, mostMoves = 0;  // in a battle until the victory
};

// Plays the campaign on all three difficulties. One test checks everything, because the player
// needs the rewards of all earlier battles. The limits are a little above what a player needs now.
TEST_F(WholeCampaign, CanBeWonInShortBattles) {
  playAllBattles();

  EXPECT_EQ(unwonBattle, "");
  EXPECT_LE(defeats, 40);
  EXPECT_LE(allMoves / battles, 28) << "moves in the average battle";
  EXPECT_LE(mostMoves, 60) << "moves in the longest battle";
  EXPECT_EQ(restsInStory, 0) << "the energy must be enough for the story";
  EXPECT_LE(rests, 15) << "waits for energy on the other difficulties";
  EXPECT_THAT(openQuests(), IsEmpty());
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
