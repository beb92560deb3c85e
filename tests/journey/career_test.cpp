#include "tests/journey/Career.h"

#include <set>

using testing::IsEmpty;
using testing::Not;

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

  double averageMoves() const { return double(allMoves) / battles; }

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
  EXPECT_LT(averageMoves(), 29);
  EXPECT_LE(mostMoves, 60) << "in the longest battle";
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

  // Returns the names of all items above one star in this list of a data file.
  std::map<int, std::string> betterItems(const char* file, const char* list) {
    std::map<int, std::string> names;  // by the item's id
    for (const pugi::xml_node& item : server->data.root(file).child(list)) {
      const std::string_view rarity = item.attribute("rarity").value();
      if (rarity != "1star") names[item.attribute("id").as_int()] = item.attribute("name").value();
    }
    return names;
  }

  void expectInDrops(int type, const std::map<int, std::string>& items) {
    EXPECT_THAT(items, Not(IsEmpty()));
    const std::set<Kind> drops = allDrops();
    for (const auto& [id, name] : items) EXPECT_TRUE(drops.contains({type, id})) << name;
  }
};

TEST_F(Drops, ContainEveryItemAboveOneStar) {
  expectInDrops(MATERIAL, betterItems("MaterialBook.xml", "materials"));
  expectInDrops(EQUIPMENT, betterItems("EquipmentBook.xml", "items"));
  expectInDrops(GEM, betterItems("GemBook.xml", "items"));
}

}  // namespace
