#include "es/BattleAction.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/PetValues.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetData.h"
#include "model/skill/SkillBook.h"
#include "plugins/ServerPlugin.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

namespace {

constexpr int GAME = 1, ACCOUNT = 2;  // values of DALC_ID
enum { STORY, HARD, HEROIC };
constexpr int NOT_OPEN = ErrorCode::INVALID_BATTLEFIELD_BATTLE;

using LocalBattles = WithServer;

TEST_F(LocalBattles, ContainNoUnknownKeywords) {
  EXPECT_THAT(combatRules(*server).unknownWords(), IsEmpty());
}

double amountIn(const pugi::xml_node& items, int currency) {
  double sum = 0;
  for (const pugi::xml_node& element : items.children("item"))
    if (const Item item(element); item.type == CURRENCY && item.id == currency)
      sum += item.count * element.attribute("perc").as_double(100) / 100;
  return sum;
}

// Skips battles with a health value, because players can't repeat them without a reset.
TEST_F(LocalBattles, EarnLessThanRefillCosts) {
  const pugi::xml_node bundles = server->data.root("BundleBook.xml"), dailyBag = withId(bundles, 1);
  const auto priceOf = [](const pugi::xml_node& bundle) {
    return bundle.child("cost").attribute("qty").as_double();
  };
  // Gold buys Daily Bags, which may hold diamonds.
  constexpr double GOLD_BONUS = 2;  // with the highest VIP level and a potion
  const double diamondsPerGold = GOLD_BONUS * amountIn(dailyBag.child("items"), CREDITS) /
                                 (priceOf(dailyBag) - amountIn(dailyBag.child("items"), GOLD));

  for (const auto& [currency, book, cost] :
       {std::tuple(CurrencyRef::CURRENCY_ENERGY, "ZoneBook.xml", "ancestor::node/@energy"),
        {CurrencyRef::CURRENCY_TOKENS, "GuildZoneBook.xml", "@honor"}}) {
    double best = 0;  // diamonds earned per point spent
    for (const pugi::xpath_node& file : server->data.root(book).select_nodes("//zone/@xml"))
      for (const pugi::xpath_node& battle :
           server->data.root(file.attribute().value()).select_nodes("//battle[not(@health)]")) {
        double earned = 0;
        for (const std::string& link : XMLReader::texts(battle.node(), "loot")) {
          const pugi::xml_node loot = server->data.root("LootBook.xml")
                                          .find_child_by_attribute("link", link.c_str())
                                          .child("loot");
          earned += amountIn(loot, CREDITS) + amountIn(loot, GOLD) * diamondsPerGold;
        }
        best = std::max(best, earned / battle.node().select_node(cost).attribute().as_double());
      }

    int refills = 0;
    for (const pugi::xml_node& bundle : bundles.children("bundle")) {
      const double points = amountIn(bundle.child("items"), currency);
      if (points == 0 || bundle.child("cost").attribute("name").value() != std::string("Diamonds"))
        continue;
      ++refills;
      EXPECT_LT(best * points, priceOf(bundle)) << bundle.attribute("name").value();
    }
    EXPECT_GT(refills, 0) << book;
  }
}

struct Campaign : WithServer {
  void logIn(const std::string& name) {
    record = client->logIn(name + "@local.test");
    player = &account(name);
  }
  void set(std::string_view key, const Json& value) {
    player->state()[key] = value;
    server->accounts.save();
  }
  void setTeam(const std::vector<int>& uids) {
    ASSERT_EQ(
        errorOf(client->ask(
            ACCOUNT, 22, ServerObject().setInteger(TEAM_ID, 0).setIntegers(TEAM_PET_UIDS, uids))),
        0);
  }
  int have(std::string_view key) { return player->state().at(key); }
  static ServerObject zone(int id, int difficulty) {
    return ServerObject().setInteger(ZONE_ID, id).setInteger(ZONE_DIFFICULTY, difficulty);
  }

  // Starts a battle. Returns the error code, or 0.
  int enter(int zoneId, int difficulty, int node) {
    const int error =
        errorOf(client->ask(GAME, 1, zone(zoneId, difficulty).setInteger(ZONE_NODE_ID, node)));
    if (!error) entry = client->messages.at(1);
    return error;
  }

  // Makes a move, and returns the server's battle actions in reply.
  std::vector<ServerObject> send(int action, ServerObject keys = {}) {
    client->unread.clear();
    client->move(action, std::move(keys));
    std::erase_if(client->unread, [](const ServerObject& message) {
      return message.getInteger(DALC_ID) != ServerPlugin::BATTLE_PLUGIN;
    });
    return client->unread;
  }

  // Plays automatically, and returns the last action: the results, the offer to revive, or the end
  // of the battle.
  ServerObject playOut() {
    for (int i = 0; i < 1000; ++i) {
      const auto actions = send(BattleAction::AUTO_PLAY);
      if (actions.empty()) break;
      for (int end : {BattleAction::RESULTS, BattleAction::COMPLETE})
        if (actions.back().getInteger(ACTION_TYPE) == end) return actions.back();
      if (actions.back().has(BATTLE_REVIVE_ACTION)) return actions.back();
    }
    return {};
  }

  Ref<Client> client = make<Client>(*server);
  Player* player = nullptr;
  ServerObject record, entry;
};

std::vector<int> codesOf(const std::vector<ServerObject>& actions) {
  std::vector<int> codes;
  for (const ServerObject& action : actions) codes.push_back(action.getInteger(ACTION_TYPE));
  return codes;
}

TEST_F(Campaign, PetStatsAndSkillIdsMatchClient) {
  logIn("veteran");
  Catalogues::build(client->login);
  const Ref<Character> character = Character::fromEsObject(record);
  for (const Json& pet : player->state().at(CHARACTER_PETS)) {
    const Stats stats = statsOf(*server, pet, player);
    for (int stat = ATTACK; stat < STAT_COUNT; ++stat)
      EXPECT_EQ(stats[stat],
                character->getPet(pet.at(PET_UID))->getStatTotal(stat, character->petCollection()))
          << pet << " " << statNames[stat];
  }
  const CombatRules rules = combatRules(*server);
  EXPECT_EQ(SkillBook::lookupBuff(rules.skill("stun").actions[0].buffs[0].id)->link(), "stunned");
  EXPECT_EQ(SkillBook::lookupFX(rules.skill("meteor").actions[0].effect)->link(), "meteor");
}

TEST_F(Campaign, PetsLearnSkillsAddedToCatalogue) {
  logIn("newcomer");
  replaceInData("PetBook.xml", "</skills>", "<skill id=\"4\" link=\"hush\"/></skills>");
  const Fighter pet = fightersOf(*server, *player, std::vector{1}).at(0);
  EXPECT_THAT(pet.record.at(PET_SKILL_SLOTS), ElementsAre(1, 2, 4));
  EXPECT_EQ(pet.skills.at(4), "hush");
}

TEST_F(Campaign, EnemiesDefeatedBeforeFirstMoveAppearAlive) {
  logIn("newcomer");
  setTeam({1});
  replaceInData("PetBook.xml", "</skills>", R"(<skill id="4" link="aura"/></skills>)");
  replaceInData("SkillBook.xml", "</skills>", R"(
      <skill link="aura"><action target="self"><buff type="passive"><trigger type="turnstart">
        <action type="healthchange" minAmount="-9999" maxAmount="-9999" target="enemyteam"/>
      </trigger></buff></action></skill></skills>)");
  ASSERT_EQ(enter(1, STORY, 1), 0);
  for (const ServerObject& foe : entry.getObjects(BATTLE_PLAYERS)[1].getObjects(BATTLE_PETS))
    EXPECT_GT(foe.getInteger(BATTLE_PET_CURRENT_HEALTH), 0);
  EXPECT_TRUE(client->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::RESULTS));
}

TEST_F(Campaign, VictoryPaysOnceAndUnlocksNextNode) {
  logIn("newcomer");
  EXPECT_EQ(enter(1, STORY, 2), NOT_OPEN);
  ASSERT_EQ(enter(1, STORY, 1), 0);
  ASSERT_THAT(client->messages, SizeIs(3)) << "the reply, the entry, the first turn";
  EXPECT_EQ(client->messages[0].getInteger(CHARACTER_ENERGY), 57);
  EXPECT_THAT(codesOf(client->messages[2].getObjects(MESSAGE_LIST)),
              ElementsAre(BattleAction::START_BATTLE, BattleAction::CURRENT_PLAYER));
  const ServerObject first = entry.getObjects(BATTLE_PLAYERS)[0].getObjects(BATTLE_PETS)[0];
  EXPECT_THAT(first.getIntegers(PET_SKILL_SLOTS), ElementsAre(1, 2)) << "the third needs training";

  const ServerObject results = playOut();
  ASSERT_EQ(results.getInteger(ACTION_TYPE), BattleAction::RESULTS);
  EXPECT_EQ(results.getInteger(ZONE_STARS), 3);
  EXPECT_THAT(results.getObjects(ITEM_LIST), SizeIs(3));
  EXPECT_THAT(send(BattleAction::AUTO_PLAY), IsEmpty());
  EXPECT_EQ(results.getInteger(BATTLE_GOLD), 80);
  EXPECT_EQ(have(CHARACTER_GOLD), 1080);
  EXPECT_EQ(have(CHARACTER_EXP), 255);
  EXPECT_EQ(player->saved().at(CHARACTER_ZONES), Json::parse(R"([
      {"zon0": 1, "zon4": 0, "zon1": 0, "zon6": 0, "zon3": [0, 1], "zon7": [-1, 3]}])"));
  EXPECT_EQ(enter(1, STORY, 2), 0);
  EXPECT_TRUE(player->session->room);
}

TEST_F(Campaign, LootTableParsingMatchesClient) {
  logIn("newcomer");
  server->data.put("LootBook.xml", R"(<x><table link="Zone1_STORY"><loot>
      <item type="Pet" id="20" qty=""/><item type="boost" id="1"/></loot></table></x>)");
  ASSERT_EQ(enter(1, STORY, 1), 0);
  std::vector<std::pair<int, int>> loot;
  for (const ServerObject& item : playOut().getObjects(ITEM_LIST))
    loot.emplace_back(item.getInteger(ITEM_TYPE), item.getInteger(ITEM_ID));
  EXPECT_THAT(loot, ElementsAre(std::pair(PET, 20), std::pair(SHARD, 20), std::pair(SHARD, 20)));
}

TEST_F(Campaign, RejectedBattleCostsNoEnergy) {
  logIn("newcomer");
  EXPECT_EQ(enter(2, STORY, 1), NOT_OPEN);
  EXPECT_EQ(enter(1, HARD, 1), NOT_OPEN);
  EXPECT_EQ(enter(1, STORY, 99), NOT_OPEN);
  EXPECT_EQ(enter(9, STORY, 1), ErrorCode::BAD_CLIENT_DATA);
  setTeam({});
  EXPECT_EQ(enter(1, STORY, 1), ErrorCode::NOT_ENOUGH_TEAM_PETS);
  EXPECT_EQ(have(CHARACTER_ENERGY), 60);
  setTeam({1});
  set(CHARACTER_ENERGY, 2);
  EXPECT_EQ(enter(1, STORY, 1), ErrorCode::NOT_ENOUGH_ENERGY);
  EXPECT_FALSE(player->session->room);
}

TEST_F(Campaign, TeamMustMeetRestrictions) {
  logIn("newcomer");  // a martial pet and two mundane ones, all with one star and at level 1
  const std::pair<const char*, bool> cases[] = {
      {"type='petcount' maxAmount='3'", true},
      {"type='petcount' maxAmount='2'", false},
      {"type='pettypelimit' maxAmount='1' value='martial'", true},
      {"type='pettypelimit' maxAmount='0' value='martial'", false},
      {"type='pettypeforce' value='martial'", false},
      {"type='pettypeforce' value='marshal'", true},
      {"type='petlevel' minAmount='2'", false},
      {"type='petlevel' minAmount='2' value='dark'", true},
      {"type='petrarity' maxAmount='2' value='1star'", false},
      {"type='petrarity' maxAmount='0' value='5star'", true},
      {"type='petduplicates' maxAmount='1'", true}};
  for (const auto& [rule, passes] : cases) {
    server->data.put("Zone1.xml",
                     std::string("<data><zone><difficulty type='story'><nodes>"
                                 "<node id='1' requiredNodes='8, 9'><battles><battle><restrictions>"
                                 "<restriction ") +
                         rule +
                         "/></restrictions>"
                         "<pets><pet id='1' skillSlots='1'/></pets></battle>"
                         "</battles></node></nodes></difficulty></zone></data>");
    EXPECT_EQ(enter(1, STORY, 1), passes ? 0 : ErrorCode::BATTLE_RESTRICTIONS) << rule;
  }
}

TEST_F(Campaign, InvalidMovesAreAnsweredWithCurrentTurn) {
  logIn("veteran");
  ASSERT_EQ(enter(3, HARD, 1), 0);
  const auto skill = [](int pet, int id, int side) {
    return ServerObject()
        .setInteger(PET_NAME, pet)
        .setInteger(BATTLE_SKILL_ID, id)
        .setInteger(BATTLE_TARGET_PLAYER_INDEX, side)
        .setInteger(BATTLE_TARGET_PET_INDEX, 0);
  };
  const std::pair<int, ServerObject> moves[] = {
      {BattleAction::SKILL, skill(37, 1, 1)},  // not this pet's turn
      {BattleAction::SKILL, skill(36, 1, 0)},
      {BattleAction::SKILL, {}},
      {BattleAction::REVIVE, {}},
      {BattleAction::SEND_CURRENT_PET, ServerObject().setInteger(BATTLE_CURRENT_PET_INDEX, 1)},
      {BattleAction::SKILL_TIMEOUT, {}}};
  for (const auto& [action, keys] : moves) {
    const auto answer = send(action, keys);
    ASSERT_THAT(codesOf(answer), ElementsAre(BattleAction::CURRENT_PLAYER)) << keys.dump();
    EXPECT_EQ(answer[0].getInteger(BATTLE_CURRENT_PET_INDEX), 0);
  }
  EXPECT_EQ(codesOf(send(BattleAction::SKILL, skill(36, 1, 1))).at(0), BattleAction::SKILL);
  const Json before = player->state().at(CHARACTER_ZONES);
  EXPECT_THAT(codesOf(send(BattleAction::CONCEDE)),
              ElementsAre(BattleAction::CONCEDE, BattleAction::COMPLETE));
  EXPECT_EQ(player->state().at(CHARACTER_ZONES), before);
}

TEST_F(Campaign, DefeatedTeamCanBeRevivedOnceForDiamonds) {
  logIn("veteran");
  setTeam({6});
  set(CHARACTER_CREDITS, 19);
  ASSERT_EQ(enter(3, HARD, 1), 0);
  ASSERT_EQ(playOut().getInteger(ACTION_TYPE), BattleAction::REVIVE);
  EXPECT_THAT(send(BattleAction::AUTO_PLAY), IsEmpty());
  EXPECT_EQ(errorOf(send(BattleAction::REVIVE).at(0)), ErrorCode::INSUFFICIENT_FUNDS);
  set(CHARACTER_CREDITS, 25);
  const auto revived = send(BattleAction::REVIVE);
  EXPECT_THAT(codesOf(revived), ElementsAre(BattleAction::REVIVE, BattleAction::HEALTH_CHANGE,
                                            BattleAction::CURRENT_PLAYER));
  EXPECT_EQ(revived.at(0).getInteger(CHARACTER_CREDITS), 5);
  const ServerObject end = playOut();
  EXPECT_EQ(end.getInteger(ACTION_TYPE), BattleAction::COMPLETE);
  EXPECT_EQ(end.getInteger(BATTLE_PLAYER_INDEX), 1);
}

TEST_F(Campaign, InterruptedBattleRefundsRevival) {
  const auto drop = [&] { server->control("drop"); };
  const auto callOff = [&] { server->change([&] { callOffBattles(*server); }); };
  const std::tuple<bool, std::function<void()>, int> ways[] = {
      {false, drop, 25}, {true, drop, 5}, {true, callOff, 25}};
  for (const auto& [wasSeen, breakOff, left] : ways) {
    client = make<Client>(*server);
    logIn("veteran");
    setTeam({6});
    set(CHARACTER_CREDITS, 25);
    ASSERT_EQ(enter(1, HARD, 10), 0);
    ASSERT_EQ(playOut().getInteger(ACTION_TYPE), BattleAction::REVIVE);
    ASSERT_EQ(send(BattleAction::REVIVE).at(0).getInteger(CHARACTER_CREDITS), 5);
    if (wasSeen) send(BattleAction::SKILL_TIMEOUT);
    breakOff();
    EXPECT_EQ(have(CHARACTER_CREDITS), left);
  }
}

TEST_F(Campaign, PotionRaisesRewardsAndLastNodeCompletesZone) {
  logIn("veteran");
  set("_boosts", {{{ITEM_ID, 3}, {"end", Loop::wallClock() + 1000}}});
  ASSERT_EQ(enter(1, STORY, 10), 0);
  const ServerObject results = playOut();
  EXPECT_EQ(results.getInteger(BATTLE_GOLD), 100);
  EXPECT_EQ(results.getInteger(BATTLE_EXP), 1688);
  EXPECT_EQ(player->state().at(CHARACTER_ZONES)[0].at(ZONE_COMPLETES), 2);
}

TEST_F(Campaign, HeroicNodesCanBeWonOncePerReset) {
  replaceInData("Zone1.xml", "resetTimer=\"8\"", "resetTimer=\"0.5\"");
  logIn("veteran");
  const auto reset = [&](int difficulty) { return client->ask(ACCOUNT, 8, zone(1, difficulty)); };
  EXPECT_EQ(enter(1, HEROIC, 1), NOT_OPEN);
  EXPECT_NE(errorOf(reset(STORY)), 0);
  const double stamp = reset(HEROIC).getNumber(ZONE_RESET_STAMP);
  EXPECT_NEAR(stamp, Loop::wallClock() + 1'800'000, 1);
  EXPECT_EQ(enter(1, HEROIC, 2), NOT_OPEN);
  ASSERT_EQ(enter(1, HEROIC, 1), 0);
  EXPECT_EQ(playOut().getNumber(ZONE_RESET_STAMP), stamp);
  EXPECT_EQ(enter(1, HEROIC, 1), NOT_OPEN);
  EXPECT_NE(errorOf(reset(HEROIC)), 0);
  tellServer("clock 2025-01-01 12:00:00");  // corrects a clock that was fast
  logIn("veteran");
  EXPECT_EQ(errorOf(reset(HEROIC)), 0);
}

TEST_F(Campaign, StrongestTeamWinsEveryBattle) {
  logIn("veteran");
  const Waves team{fightersOf(*server, *player, 0)};
  const CombatRules rules = combatRules(*server);
  for (const pugi::xml_node& zone : server->data.root("ZoneBook.xml").child("zones")) {
    for (const auto& battle :
         server->data.root(zone.attribute("xml").value()).select_nodes("//battle")) {
      Combat combat(rules, team, enemiesOf(*server, battle.node()), 1);
      combat.begin();
      for (int i = 0; i < 1000 && !combat.winner(); ++i) combat.autoMove();
      EXPECT_EQ(combat.winner(), 0) << battle.node().parent().parent().attribute("name").value();
    }
  }
}

TEST_F(Campaign, QuestsCountDefeatedPetsByKindAndPlace) {
  server->data.put("JobBook.xml", R"(<x><jobs>
      <job id="1" objective="defeat" target="pet" count="9"/>
      <job id="2" objective="defeat" target="pet" petID="3" count="9"/>
      <job id="3" objective="defeat" target="pet" zoneID="1" nodeID="1" difficulty="0" count="9"/>
      <job id="4" objective="defeat" target="pet" zoneID="2" count="9"/>
      <job id="5" objective="defeat" target="pet" difficulty="1" count="9"/></jobs></x>)");
  logIn("newcomer");
  ASSERT_EQ(enter(1, STORY, 1), 0);
  ASSERT_EQ(playOut().getInteger(ACTION_TYPE), BattleAction::RESULTS);
  client = make<Client>(*server);  // quests progress only after the player has left the battle
  logIn("newcomer");
  Json jobs = player->state().at(CHARACTER_JOBS_ACTIVE);
  for (const auto& [id, progress] : {std::pair(1, 2), {2, 1}, {3, 2}, {4, 0}, {5, 0}})
    EXPECT_EQ(findEntry(jobs, JOB_ID, id)->at(JOB_PROGRESS), progress) << id;
}

TEST_F(Campaign, DisconnectEndsBattle) {
  logIn("veteran");
  ASSERT_EQ(enter(1, STORY, 1), 0);
  const Weak<GameRoom> room = player->session->room;
  tellServer("drop");
  EXPECT_FALSE(room);
}

}  // namespace
