// Checks that new players can win their first fights, and that residents respond to players.

#include "dalcs/GameDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/game/Guilds.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"
#include "tests/PlayTest.h"
#include "tests/events/EventServer.h"

namespace {

// Gives a new player the pets that are typical at this stage, but no equipment.
struct FirstFights : EventServer {
  struct Pet {
    int id, level, fusion = 0, training = 0;
  };

  void startWith(std::initializer_list<Pet> team) {
    login = "newcomer@local.test";
    server->change([&] {
      Json& pets = me().state().at(CHARACTER_PETS);
      Json pet = pets.at(0);
      pets.clear();
      for (const auto& [id, level, fusion, training] : team) {
        pet.update({{PET_UID, pets.size() + 1},
                    {PET_ID, id},
                    {PET_LEVEL, level},
                    {PET_FUSION, fusion},
                    {PET_TRAINING, training}});
        pets.push_back(pet);
      }
      me().state().at(CHARACTER_TEAMS).at(0)[TEAM_PET_UIDS] = all;
    });
    connect();
  }

  // Fights the first available opponent once a day for a week, and returns the number of victories.
  int winsIn(int type, int team, int size = 4) {
    const Json keys = {{TEAM_ID, team},
                       {TEAM_PET_UIDS, std::vector(all.begin(), all.begin() + size)}};
    int wins = 0;
    for (int day = 0; day < 7; ++day, tellServer("clock +86400")) {
      ask(EventDALC::EVENT_ENTER, type);
      if (kindOf(type).teams.empty())
        client->ask(ServerPlugin::PET_DALC, PetDALC::SAVE_TEAM.code, toServerObject(keys));
      else
        ask(EventDALC::EVENT_SAVE_TEAM, type, keys);
      EXPECT_EQ(errorOf(ask(EventDALC::EVENT_BATTLE, type, {{EVENT_OPPONENTS, 0}})), 0);
      wins += client->playOut();
    }
    return wins;
  }

  int winsInGuildZone(int site) {
    int wins = 0;
    tellServer("residents summon");
    for (int hour = 0; hour < 7; ++hour, tellServer("clock +3600")) {
      client->catchUp();
      const Json easy = {{GUILD_ZONE_RAID_ID, site}, {GUILD_RAID_BATTLE_NODEID, 0}};
      EXPECT_EQ(errorOf(client->ask(ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE.code,
                                    toServerObject(easy))),
                0);
      wins += client->playOut();
    }
    return wins;
  }

  const std::vector<int> all{1, 2, 3, 4};
};

TEST_F(FirstFights, EventFightsCanBeWonRightAfterTutorial) {
  startWith({{14, 1}, {2, 2}, {4, 1}, {3, 2}});
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_ARENA, PetTeam::TYPE_ARENA), 5);
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_PVP, PetTeam::TYPE_PVP), 4);
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_BOSS_PVP, PetTeam::TYPE_BOSS_PVP_ATTACK, 3), 3);
}

TEST_F(FirstFights, DungeonFightsCanBeWonHalfwayThroughFirstIsle) {
  startWith({{14, 6}, {2, 6}, {4, 6}, {3, 6}});
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_DAILY_DUNGEON, PetTeam::TYPE_DAILY_DUNGEON), 6);
}

TEST_F(FirstFights, GuildFightsCanBeWonAsSoonAsPlayerMayJoin) {
  constexpr int raid = 1, well = 2;
  tellServer("guild newcomer MossyPaws");
  startWith({{14, 8}, {2, 9}, {4, 8}, {3, 8}});
  EXPECT_GE(winsInGuildZone(raid), 5);
  EXPECT_GE(winsInGuildZone(well), 5);
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_ARENA_GUILD, PetTeam::TYPE_ARENA_GUILD), 5);
}

using Residents = PlayTest;

TEST_F(Residents, AnswerOnceAndOnlyIfPlayerIsAlone) {
  for (const auto& [kind, habit] : {std::pair{"5 1", "answer"}, {"5 3", "talk"}}) {
    const std::string chat = kind, turn = std::string("server residents ") + habit;
    const std::string say = "as veteran ask " + chat + R"( {"chat0": "Hello?"})";
    play({say, "as veteran heard " + chat + R"( {"cha1": "Rowan"})"});
    play({chat == "5 1" ? turn : turn + " Iris", "as veteran heard " + chat,
          "as veteran unheard " + chat});
    play({"as Petra enter", say, "as veteran heard " + chat, turn, "as veteran unheard " + chat,
          "as Petra leave"});
  }
}

TEST_F(Residents, AdmitAndGreetApplicantsWhileLeaderIsAway) {
  play(
      {"as veteran enter", R"(as staff ask 11 6 {"gui0": 1})", "server residents admit",
       "as staff unheard 11 0", "as veteran leave", "server residents admit", "as staff heard 11 0",
       "server residents talk Iris",
       R"(as staff heard 5 3 {"chat0": "Welcome, Warden! The Vault has a share for you every day."})"});
  EXPECT_THAT(localserver::Guild::find(game.server(), 1)->applicants(), testing::SizeIs(2));
}

TEST_F(Residents, SendOneFriendRequestAndNoneDuringTutorial) {
  play({"as newcomer enter", "as veteran enter", "server residents approach",
        "as newcomer unheard 6 2", R"(as veteran heard 6 2 {"cha1": "Pip"})",
        R"(as veteran ask 6 4 {"cha0": $Pip})", "server residents approach",
        "as veteran unheard 6 2"});
}

}  // namespace
