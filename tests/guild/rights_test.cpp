// Tests the server's rules for membership and rights in a guild.

#include <numeric>

#include "dalcs/ChatDALC.h"
#include "dalcs/GuildDALC.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre;

namespace {

constexpr int GUILD = ServerPlugin::GUILD_DALC, CHAT = ServerPlugin::CHAT_DALC;
constexpr int SKYWARDENS = 1, MOSSY_PAWS = 2, EMBER_CIRCLE = 3, NIGHT_OWLS = 4;
constexpr int PROMOTE = 1, DEMOTE = 2, KICK = 3;

struct Guilds : WithServer {
  Player& who(const std::string& name) {
    Player* account = server->accounts.withLogin(name + "@local.test");
    return account ? *account : *server->accounts.withName(name);
  }
  Client& as(const std::string& name) {
    Ref<Client>& client = clients[name];
    if (!client) (client = make<Client>(*server))->logIn(who(name));
    client->catchUp();
    return *client;
  }
  int ask(const std::string& name, Action action, const Json& request = Json::object(),
          int dalc = GUILD) {
    return errorOf(as(name).ask(dalc, action.code, toServerObject(request)));
  }
  int change(const std::string& name, const std::string& member, int how) {
    return ask(name, GuildDALC::CHANGE_RANK,
               {{CHARACTER_ID, who(member).id}, {GUILD_CHANGERANK, how}});
  }
  int answer(const std::string& name, const std::string& applicant, bool accept = true) {
    return ask(name, GuildDALC::RESPOND_APPLICATION,
               {{CHARACTER_ID, who(applicant).id}, {GUILD_APPLICATIONSRESPONSE, accept}});
  }
  int invite(const std::string& guest) {
    return ask("veteran", GuildDALC::INVITE_PLAYER,
               {{REFER_CODE, who(guest).saved().at(CHARACTER_PLAYER_ID)}});
  }
  bool accept(const std::string& guest, int id) {
    server->change([&] { answerInvitation(*server, who(guest), id, true); });
    return guildIdOf(who(guest)) == id;
  }
  Guild guild(int id = SKYWARDENS) { return Guild::find(*server, id).value(); }

  std::map<std::string, Ref<Client>> clients;
};

}  // namespace

// Sends each request as a member of each rank, once with every permission except the required one
// and once with only the required one.
TEST_F(Guilds, RequestsRequireTheirPermission) {
  constexpr int leaderOnly = -1;
  const int ivy = who("Iris").id, corvin = who("Corvin").id;
  const struct {
    Action action;
    Json request;
    int right, dalc = GUILD;
  } rows[] = {
      {GuildDALC::CHANGE_RANK, {{CHARACTER_ID, ivy}, {GUILD_CHANGERANK, PROMOTE}}, MAY_PROMOTE},
      {GuildDALC::CHANGE_RANK, {{CHARACTER_ID, corvin}, {GUILD_CHANGERANK, DEMOTE}}, MAY_PROMOTE},
      {GuildDALC::CHANGE_RANK, {{CHARACTER_ID, ivy}, {GUILD_CHANGERANK, KICK}}, MAY_KICK},
      {GuildDALC::SAVE_PERMISSIONS, Json::parse(R"({"gui20": [1], "gui21": [1], "gui22": [1]})"),
       MAY_EDIT_PERMISSIONS},
      {GuildDALC::LOAD_APPLICATIONS, Json::object(), MAY_INVITE},
      {GuildDALC::RESPOND_APPLICATION,
       {{CHARACTER_ID, who("Odo").id}, {GUILD_APPLICATIONSRESPONSE, true}},
       MAY_INVITE},
      {GuildDALC::DECLINE_ALL_APPLICATIONS, Json::object(), MAY_INVITE},
      {GuildDALC::INVITE_PLAYER,
       {{REFER_CODE, who("Pip").saved().at(CHARACTER_PLAYER_ID)}},
       MAY_INVITE},
      {GuildDALC::GUILD_OPTIONS, {{GUILD_OPTION, 1}, {GUILD_ANNOUNCEMENTS, "Hi"}}, MAY_ANNOUNCE},
      {GuildDALC::GUILD_OPTIONS,
       {{GUILD_OPTION, 2}, {GUILD_OPEN, true}, {GUILD_RECRUITMENT_STARS, 1}},
       MAY_SET_RECRUITMENT},
      {GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, ivy}}, leaderOnly},
      {GuildDALC::LOAD_MEMBERS, Json::object(), ANY_MEMBER},
      {GuildDALC::SET_LAST_SEEN, Json::object(), ANY_MEMBER},
      {GuildDALC::GUILD_DISBAND, Json::object(), ANY_MEMBER},
      {ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, "Hi"}}, ANY_MEMBER, CHAT},
      {ChatDALC::LOAD_GUILDLOGS, Json::object(), ANY_MEMBER, CHAT},
  };
  const std::pair<const char*, std::string_view> ranks[] = {{"veteran", ""},
                                                            {"Petra", GUILD_OFFICERPERMISSIONS},
                                                            {"Elowen", GUILD_SOLDIERPERMISSIONS},
                                                            {"Quill", GUILD_MEMBERPERMISSIONS},
                                                            {"staff", ""}};
  for (const auto& [name, list] : ranks) as(name);
  const Json start = guild().view();
  std::map<Player*, Json> people;
  for (auto& [id, player] : server->accounts.players) people[&player] = player.saved();

  for (const auto& row : rows)
    for (const auto& [name, list] : ranks)
      for (bool granted : {false, true}) {
        SCOPED_TRACE(std::string(name) + " " + std::to_string(row.action.code) +
                     row.request.dump() + (granted ? " with the right" : " without"));
        std::vector<int> all(PERMISSION_COUNT - 1);
        std::iota(all.begin(), all.end(), int{MAY_PROMOTE});
        server->change([&, list = list] {
          for (const auto& [player, state] : people)
            if (player->saved() != state) player->state() = state;
          guild().state() = start;
          for (std::size_t i = 1; i <= 3; ++i)  // the other ranks get the opposite permissions
            guild().state()[ranks[i].second] = granted ? std::vector<int>() : all;
          std::erase(all, row.right);
          if (!list.empty()) guild().state()[list] = granted ? std::vector{row.right} : all;
        });
        const Json before = guild().view();
        const Rank rank = guild().rankOf(who(name));
        const bool may = rank == LEADER || row.right == ANY_MEMBER || (granted && row.right > 0);
        const int expected = rank == NO_RANK ? ErrorCode::NOT_IN_A_GUILD
                             : may           ? 0
                                             : ErrorCode::GUILD_PERMISSIONS;
        EXPECT_EQ(ask(name, row.action, row.request, row.dalc), expected);
        if (expected) EXPECT_EQ(guild().view(), before);
      }
}

TEST_F(Guilds, PermissionsDoNotApplyToLeaderSelfOrOtherGuilds) {
  const struct {
    const char* member;
    int how, error;
  } cases[] = {{"veteran", KICK, ErrorCode::CANT_KICK_GUILD_LEADER},
               {"veteran", DEMOTE, ErrorCode::GUILD_PERMISSIONS},
               {"Garrick", PROMOTE, ErrorCode::GUILD_PERMISSIONS},
               {"Petra", DEMOTE, ErrorCode::GUILD_PERMISSIONS},
               {"Iris", DEMOTE, ErrorCode::GUILD_PERMISSIONS},
               {"Milo", KICK, ErrorCode::STALE_CLIENT_DATA},
               {"Iris", 0, ErrorCode::BAD_CLIENT_DATA},
               {"Elowen", PROMOTE, 0},
               {"Corvin", PROMOTE, 0},
               {"Saffron", PROMOTE, ErrorCode::GUILD_MAX_OFFICERS},
               {"Garrick", KICK, 0}};
  for (const auto& [member, how, error] : cases)
    EXPECT_EQ(change("Petra", member, how), error) << member << " " << how;
  EXPECT_EQ(answer("Petra", "Pip"), ErrorCode::STALE_CLIENT_DATA);  // Pip hasn't applied
  EXPECT_EQ(ask("veteran", GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, who("Milo").id}}),
            ErrorCode::STALE_CLIENT_DATA);

  // The guild already has four officers, so the former leader becomes a soldier.
  ASSERT_EQ(change("veteran", "Saffron", PROMOTE), 0);
  ASSERT_EQ(ask("veteran", GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, who("Iris").id}}), 0);
  EXPECT_EQ(guild().rankOf(who("veteran")), SOLDIER);
}

TEST_F(Guilds, OnlyOneOfTwoRivalsGetsLastPlace) {
  for (const char* name :
       {"Pip", "Tansy", "Bram", "Odo", "Clover", "Iris", "Quill", "Sorrel", "Lark"})
    tellServer("guild " + std::string(name) + " MossyPaws");
  ASSERT_EQ(guild(MOSSY_PAWS).size(), guild(MOSSY_PAWS).room() - 1);
  ASSERT_EQ(ask("Fennel", GuildDALC::APPLY_GUILD, {{GUILD_ID, MOSSY_PAWS}}), 0);
  tellServer("guild Petra none");

  // Both requests are sent before the server reads either of them.
  const ServerObject join = toServerObject(
      {{DALC_ID, GUILD}, {ACTION_TYPE, GuildDALC::JOIN_GUILD.code}, {GUILD_ID, MOSSY_PAWS}});
  Client* rivals[] = {&as("staff"), &as("Petra")};
  for (Client* rival : rivals)
    rival->connection->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), join);
  int refused = 0;
  for (Client* rival : rivals) {
    rival->catchUp();
    refused +=
        rival->heard(GUILD, GuildDALC::JOIN_GUILD.code, {{ACTION_ERROR, ErrorCode::GUILD_FULL}})
            .has_value();
  }
  EXPECT_EQ(refused, 1);
  EXPECT_EQ(guildIdOf(who("staff")) + guildIdOf(who("Petra")), MOSSY_PAWS);
  EXPECT_EQ(answer("Hazel", "Fennel"), ErrorCode::GUILD_FULL);
  EXPECT_EQ(guild(MOSSY_PAWS).size(), guild(MOSSY_PAWS).room());
  EXPECT_THAT(guild(MOSSY_PAWS).applicants(), ElementsAre(who("Fennel").id));
}

TEST_F(Guilds, JoiningGuildWithdrawsOtherApplications) {
  ASSERT_EQ(ask("staff", GuildDALC::APPLY_GUILD, {{GUILD_ID, NIGHT_OWLS}}), 0);
  EXPECT_EQ(ask("staff", GuildDALC::APPLY_GUILD, {{GUILD_ID, NIGHT_OWLS}}),
            ErrorCode::GUILD_APPLIED);
  ASSERT_EQ(ask("staff", GuildDALC::APPLY_GUILD, {{GUILD_ID, SKYWARDENS}}), 0);
  tellServer("residents admit");
  EXPECT_TRUE(as("staff").heard(GUILD, 0, {{GUILD_PLAYER_OBJ, {{GUILD_ID, NIGHT_OWLS}}}}));
  EXPECT_THAT(guild().applicants(), ElementsAre(who("Clover").id, who("Odo").id));
  EXPECT_EQ(answer("veteran", "staff"), ErrorCode::ALREADY_IN_A_GUILD);
}

TEST_F(Guilds, AlwaysHaveLeader) {
  as("Petra");
  ASSERT_EQ(ask("veteran", GuildDALC::GUILD_DISBAND), 0);
  EXPECT_TRUE(as("Petra").heard(GUILD, 0, {{GUILD_PLAYER_OBJ, {{GUILD_RANK, LEADER}}}}));
  ASSERT_EQ(ask("Petra", GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, who("Iris").id}}), 0);
  EXPECT_EQ(guild().rankOf(who("Petra")), OFFICER);

  std::vector<std::string> leaders;
  while (Guild::find(*server, SKYWARDENS)) {
    const auto leads = [&](Player* member) { return guild().rankOf(*member) == LEADER; };
    ASSERT_EQ(std::ranges::count_if(guild().members(), leads), 1);
    leaders.push_back(guild().toJson().at(GUILD_LEADER));
    ASSERT_EQ(ask(leaders.back(), GuildDALC::GUILD_DISBAND), 0);
  }
  EXPECT_THAT(leaders, ElementsAre("Iris", "Petra", "Garrick", "Elowen", "Corvin", "Saffron",
                                   "Quill", "Sorrel"));
  // Once the guild is gone, its applicants can found a new guild with the same name.
  EXPECT_EQ(ask("Odo", GuildDALC::GUILD_CREATE,
                {{GUILD_NAME, "Skywardens"}, {GUILD_INITIALS, "SKY"}, {GUILD_LOCATION, "EU"}}),
            0);
}

TEST_F(Guilds, PlayersBecomeLeaderBeforeResidents) {
  server->change([&] { guild().admit(who("staff"), RECRUIT); });
  ASSERT_EQ(ask("veteran", GuildDALC::GUILD_DISBAND), 0);
  EXPECT_EQ(guild().rankOf(who("staff")), LEADER);
}

TEST_F(Guilds, RejectedFoundingOrJoiningCostsNothing) {
  tellServer("set staff cha7 4999");
  const auto named = [](const std::string& name, const char* initials, const char* where = "EU") {
    return Json{{GUILD_NAME, name}, {GUILD_INITIALS, initials}, {GUILD_LOCATION, where}};
  };
  const Action found = GuildDALC::GUILD_CREATE, join = GuildDALC::JOIN_GUILD;
  const struct {
    const char* player;
    Action action;
    Json request;
    int error;
  } cases[] = {
      {"staff", found, named("Foxes", "FOX"), ErrorCode::NOT_ENOUGH_GOLD},
      {"Pip", found, named("nightowls", "FOX"), ErrorCode::GUILD_NAME_IS_TAKEN},
      {"Pip", found, named("Foxes", "owl"), ErrorCode::GUILD_INITIALS_ARE_TAKEN},
      {"Pip", found, named("<b>Foxes", "FOX"), ErrorCode::ERROR_CREATING_GUILD},
      {"Pip", found, named(std::string(21, 'a'), "FOX"), ErrorCode::ERROR_CREATING_GUILD},
      {"Pip", found, named("Foxes", "FOXY"), ErrorCode::ERROR_CREATING_GUILD},
      {"Pip", found, named("Foxes", ""), ErrorCode::ERROR_CREATING_GUILD},
      {"Pip", found, named("Foxes", "FOX", "MOON"), ErrorCode::ERROR_CREATING_GUILD},
      {"veteran", found, named("Foxes", "FOX"), ErrorCode::ALREADY_IN_A_GUILD},
      {"newcomer", join, {{GUILD_ID, MOSSY_PAWS}}, ErrorCode::GUILD_JOIN_ZONE_NOT_YET_COMPLETED},
      {"Pip", join, {{GUILD_ID, EMBER_CIRCLE}}, ErrorCode::GUILD_NOT_ENOUGH_STARS},
      {"Pip", join, {{GUILD_ID, NIGHT_OWLS}}, ErrorCode::GUILD_NOT_OPEN},
      {"Pip", join, {{GUILD_ID, 77}}, ErrorCode::GUILD_NOT_OPEN}};
  for (const auto& [name, action, request, error] : cases) {
    as(name);
    const Json before = who(name).saved();
    EXPECT_EQ(ask(name, action, request), error) << request;
    EXPECT_EQ(who(name).saved(), before);
  }
  EXPECT_EQ(Guild::all(*server).size(), 5u);
}

TEST_F(Guilds, SearchAppliesAllCriteriaAndHidesAnnouncements) {
  const auto found = [&](const char* request) {
    std::string initials;
    const ServerObject reply =
        as("staff").ask(GUILD, GuildDALC::SEARCH_GUILD.code, toServerObject(Json::parse(request)));
    for (const ServerObject& entry : reply.getObjects(GUILD_LISTOBJ)) {
      initials += entry.getObject(GUILD_DATAOBJ).getString(GUILD_INITIALS) + " ";
      EXPECT_EQ(entry.getObject(GUILD_DATAOBJ).getString(GUILD_ANNOUNCEMENTS), "");
    }
    return initials;
  };
  EXPECT_EQ(found(R"({"gui7": "t ow"})"), "OWL ");
  EXPECT_EQ(found(R"({"gui7": "stc"})"), "STC ");
  EXPECT_EQ(found(R"({"gui7": "", "gui13": [1, 30], "gui39": 1, "gui40": 0, "gui38": ""})"),
            "MOS EMB ");
  EXPECT_EQ(found(R"({"gui7": "", "gui13": [3, 8], "gui39": 1, "gui40": 1, "gui38": ""})"), "STC ");
  EXPECT_EQ(found(R"({"gui7": "", "gui13": [1, 30], "gui39": 6, "gui40": 2, "gui38": ""})"),
            "SKY STC ");
  EXPECT_EQ(found(R"({"gui7": "", "gui13": [1, 30], "gui39": 1, "gui40": 2, "gui38": "AS"})"),
            "OWL ");
}

TEST_F(Guilds, InvitationWorksOnceWithinOneWeek) {
  EXPECT_EQ(invite("newcomer"), ErrorCode::GUILD_INVITE_ZONE_NOT_YET_COMPLETED);
  EXPECT_EQ(invite("Milo"), ErrorCode::ALREADY_IN_A_GUILD);
  as("staff");
  ASSERT_EQ(invite("staff"), 0);
  EXPECT_EQ(invite("staff"), ErrorCode::GUILD_ALREADY_INVITED);
  EXPECT_TRUE(as("staff").heard(ServerPlugin::MAIL_DALC, 1));
  EXPECT_FALSE(accept("staff", NIGHT_OWLS));
  EXPECT_TRUE(accept("staff", SKYWARDENS));
  ASSERT_EQ(change("veteran", "staff", KICK), 0);
  EXPECT_FALSE(accept("staff", SKYWARDENS));

  // Kicking a player also cancels an unused invitation.
  ASSERT_EQ(invite("Odo"), 0);
  ASSERT_EQ(answer("veteran", "Odo"), 0);
  ASSERT_EQ(change("veteran", "Odo", KICK), 0);
  EXPECT_FALSE(accept("Odo", SKYWARDENS));

  ASSERT_EQ(invite("Pip"), 0);
  tellServer("clock +604801");
  tellServer("residents follow");
  EXPECT_EQ(guildIdOf(who("Pip")), 0);
  ASSERT_EQ(invite("Pip"), 0);
  tellServer("residents follow");
  EXPECT_EQ(guildIdOf(who("Pip")), SKYWARDENS);
}

TEST_F(Guilds, ChatReachesOnlyMembers) {
  for (const char* name : {"Iris", "Quill", "Milo"}) as(name);
  ASSERT_EQ(change("veteran", "Quill", KICK), 0);
  for (int i = 1; i <= 101; ++i)
    ask("veteran", ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, std::to_string(i)}}, CHAT);
  const Json last = {{CHARACTER_NAME, "Rowan"}, {CHAT_MESSAGE, "101"}};
  for (const auto& [name, hears] :
       {std::pair{"veteran", true}, {"Iris", true}, {"Quill", false}, {"Milo", false}})
    EXPECT_EQ(as(name).heard(CHAT, ChatDALC::GUILD_MESSAGE.code, last).has_value(), hears) << name;
  const auto log = as("Iris").ask(CHAT, ChatDALC::LOAD_GUILDLOGS.code).getObjects(GUILD_MSG_OBJ);
  ASSERT_EQ(log.size(), 100u);
  EXPECT_EQ(log[0].getString(CHAT_MESSAGE), "2");
}
