// Checks that new players can win their first fights, and that residents respond to players.

#include "dalcs/ChatDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/Switches.h"
#include "localserver/game/Guilds.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"
#include "tests/events/EventServer.h"

namespace {

// A typical first team. These are ids in PetBook.xml.
constexpr int STATICAT = 14, CINDERCUB = 2, GLIMMOTH = 4, PEBBLIT = 3;

// Gives a new player the pets that are typical at this stage, but no equipment.
struct FirstFights : EventServer {
  struct Pet {
    int id, level;
  };

  void startWith(std::initializer_list<Pet> team) {
    login = "newcomer@local.test";
    server->change([&] {
      Json& pets = me().state().at(CHARACTER_PETS);
      Json pet = pets.at(0);
      pets.clear();
      for (const auto& [id, level] : team) {
        pet.update({{PET_UID, pets.size() + 1},
                    {PET_ID, id},
                    {PET_LEVEL, level},
                    {PET_FUSION, 0},
                    {PET_TRAINING, 0}});
        pets.push_back(pet);
      }
      me().state().at(CHARACTER_TEAMS).at(0)[TEAM_PET_UIDS] = all;
    });
    connect();
  }

  // Fights the first available opponent of an event once a day for a week, with the first `size`
  // pets. Returns the number of victories.
  int winsIn(int event, int team, int size = 4) {
    const std::vector<int> uids(all.begin(), all.begin() + size);
    int wins = 0;
    for (int day = 0; day < 7; ++day) {
      ask(EventDALC::EVENT_ENTER, event);
      saveTeam(event, {{TEAM_ID, team}, {TEAM_PET_UIDS, uids}});
      EXPECT_EQ(errorOf(ask(EventDALC::EVENT_BATTLE, event, {{EVENT_OPPONENTS, 0}})), 0);
      if (client->playOut()) ++wins;
      tellServer("clock +86400");
    }
    return wins;
  }

  // Some events have teams of their own.
  void saveTeam(int event, const Json& team) {
    const bool hasOwnTeams = !kindOf(event).teams.empty();
    if (hasOwnTeams)
      ask(EventDALC::EVENT_SAVE_TEAM, event, team);
    else
      client->ask(PetDALC::SAVE_TEAM, team);
  }

  // Fights the easiest battle of a raid or spirit well once an hour for seven hours. Returns the
  // number of victories.
  int winsInGuildZone(int site) {
    tellServer("residents summon");  // the guild's leader summons the raid
    int wins = 0;
    for (int hour = 0; hour < 7; ++hour) {
      client->catchUp();
      client->ask(GameDALC::RAID_BATTLE,
                  {{GUILD_ZONE_RAID_ID, site}, {GUILD_RAID_BATTLE_NODEID, 0}});
      if (client->playOut()) ++wins;
      tellServer("clock +3600");
    }
    return wins;
  }

  const std::vector<int> all{1, 2, 3, 4};  // the uids of the team
};

TEST_F(FirstFights, EventFightsCanBeWonRightAfterTutorial) {
  startWith({{STATICAT, 1}, {CINDERCUB, 2}, {GLIMMOTH, 1}, {PEBBLIT, 2}});
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_ARENA, PetTeam::TYPE_ARENA), 5);
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_PVP, PetTeam::TYPE_PVP), 4);
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_BOSS_PVP, PetTeam::TYPE_BOSS_PVP_ATTACK, 3), 3);
}

TEST_F(FirstFights, DungeonFightsCanBeWonHalfwayThroughFirstIsle) {
  startWith({{STATICAT, 6}, {CINDERCUB, 6}, {GLIMMOTH, 6}, {PEBBLIT, 6}});
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_DAILY_DUNGEON, PetTeam::TYPE_DAILY_DUNGEON), 6);
}

TEST_F(FirstFights, GuildFightsCanBeWonAsSoonAsPlayerMayJoin) {
  constexpr int raid = 1, well = 2;
  tellServer("guild newcomer MossyPaws");
  startWith({{STATICAT, 8}, {CINDERCUB, 9}, {GLIMMOTH, 8}, {PEBBLIT, 8}});
  EXPECT_GE(winsInGuildZone(raid), 5);
  EXPECT_GE(winsInGuildZone(well), 5);
  EXPECT_GE(winsIn(EventRef::EVENT_TYPE_ARENA_GUILD, PetTeam::TYPE_ARENA_GUILD), 5);
}

// In tests, residents only act when they are told to.
struct Residents : WithServer {
  // Logs in an account, or a resident, who then counts as a player.
  Ref<Client> enter(const std::string& name) {
    std::istringstream word(name);
    const auto client = make<Client>(*server);
    EXPECT_EQ(errorOf(client->logIn(readPlayer(*server, word))), 0) << name;
    return client;
  }

  // Writes to a chat, and waits for the copy that the player receives, too.
  static void sayHello(Client& client, const DALCAction& chat) {
    client.ask(chat, {{CHAT_MESSAGE, "Hello?"}});
    ASSERT_TRUE(hears(client, chat, {{CHAT_MESSAGE, "Hello?"}}));
  }

  // These functions let residents act, if they have a reason. Iris belongs to the veteran's guild.
  void letIrisTalkInGuild() { tellServer("residents talk Iris"); }
  void letResidentsAdmitApplicants() { tellServer("residents admit"); }
  void letResidentsApproachPlayers() { tellServer("residents approach"); }

  // Returns true if the client has received such a message. Each message counts only once.
  static bool hears(Client& client, const DALCAction& message,
                    const Json& values = Json::object()) {
    client.catchUp();
    return client.heard(message, values).has_value();
  }

  // Returns how many such messages the client has received since the last call.
  static int countNew(const DALCAction& message, Client& client) {
    int count = 0;
    while (hears(client, message)) ++count;
    return count;
  }
};

TEST_F(Residents, AnswerOnceInGlobalChatIfPlayerIsAlone) {
  const auto& chat = ChatDALC::GLOBAL_MESSAGE;
  const auto player = enter("veteran");
  sayHello(*player, chat);
  tellServer("residents answer");
  EXPECT_EQ(countNew(chat, *player), 1);

  const auto otherPlayer = enter("Petra");
  sayHello(*player, chat);
  tellServer("residents answer");
  EXPECT_EQ(countNew(chat, *player), 0) << "the other player can answer";
}

TEST_F(Residents, AnswerPlayerWhoIsAloneInGuildChat) {
  const auto veteran = enter("veteran");
  sayHello(*veteran, ChatDALC::GUILD_MESSAGE);

  letIrisTalkInGuild();

  EXPECT_EQ(countNew(ChatDALC::GUILD_MESSAGE, *veteran), 1);
}

TEST_F(Residents, LeaveAnswerInGuildChatToOtherPlayers) {
  const auto veteran = enter("veteran");
  const auto petra = enter("Petra");  // a member of the same guild
  sayHello(*veteran, ChatDALC::GUILD_MESSAGE);

  letIrisTalkInGuild();

  EXPECT_EQ(countNew(ChatDALC::GUILD_MESSAGE, *veteran), 0);
}

// The staff account applies to a guild that the veteran leads.
struct GuildApplicant : Residents {
  static constexpr int GUILD = 1;

  GuildApplicant() { applicant->ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, GUILD}}); }

  const Ref<Client> applicant = enter("staff");
};

TEST_F(GuildApplicant, IsAdmittedWhileLeaderIsAway) {
  const auto leader = enter("veteran");
  letResidentsAdmitApplicants();
  EXPECT_FALSE(hears(*applicant, GuildDALC::GUILD_CHANGE)) << "the leader decides";

  const std::size_t applicants = Guild::find(*server, GUILD)->applicants().size();
  leader->leave();
  letResidentsAdmitApplicants();
  EXPECT_TRUE(hears(*applicant, GuildDALC::GUILD_CHANGE));
  EXPECT_THAT(Guild::find(*server, GUILD)->applicants(), testing::SizeIs(applicants - 1));
}

TEST_F(GuildApplicant, IsGreetedAfterAdmission) {
  letResidentsAdmitApplicants();

  letIrisTalkInGuild();

  EXPECT_TRUE(hears(*applicant, ChatDALC::GUILD_MESSAGE,
                    {{CHAT_MESSAGE, "Welcome, Warden! The Vault has a share for you every day."}}));
}

TEST_F(Residents, SendFriendRequestsOnlyAfterTutorial) {
  const auto newcomer = enter("newcomer");  // is still in the tutorial
  const auto veteran = enter("veteran");

  letResidentsApproachPlayers();

  EXPECT_FALSE(hears(*newcomer, FriendDALC::RECEIVE_REQUEST));
  EXPECT_TRUE(hears(*veteran, FriendDALC::RECEIVE_REQUEST));
}

TEST_F(Residents, SendNoFriendRequestsAfterPlayerHasDeclined) {
  const auto veteran = enter("veteran");
  letResidentsApproachPlayers();
  veteran->catchUp();
  const auto request = veteran->heard(FriendDALC::RECEIVE_REQUEST);
  ASSERT_TRUE(request);

  veteran->ask(FriendDALC::DENY_REQUEST, {{CHARACTER_ID, request->at(CHARACTER_ID)}});
  letResidentsApproachPlayers();

  EXPECT_FALSE(hears(*veteran, FriendDALC::RECEIVE_REQUEST));
}

}  // namespace
