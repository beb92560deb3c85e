// Tests the server's rules for membership and rights in a guild.

#include "dalcs/ChatDALC.h"
#include "dalcs/MailDALC.h"
#include "localserver/game/Holdings.h"
#include "tests/guild/GuildServer.h"

using testing::ElementsAre;

namespace {

// Restores the guild after each request, so that every request can be sent by every rank.
struct GuildRights : GuildServer {
  struct Request {
    const char* what;
    DALCAction action;
    Json values;
  };
  struct RestrictedRequest : Request {
    Permission permission;
  };
  struct Member {
    std::string name;
    std::string_view permissions;  // key of the permissions of the member's rank
  };

  GuildRights() {
    guildAtStart = guild().view();
    for (auto& [id, player] : server->accounts.players) playersAtStart[&player] = player.saved();
  }

  static std::vector<int> allPermissionsExcept(const std::vector<int>& excluded) {
    std::vector<int> permissions;
    for (int each = MAY_PROMOTE; each < PERMISSION_COUNT; ++each)
      if (!std::ranges::count(excluded, each)) permissions.push_back(each);
    return permissions;
  }

  // Restores the guild. Gives the member's rank only these permissions, and the other ranks all
  // others.
  void restoreWith(const Member& member, const std::vector<int>& permissions) {
    const std::vector<int> others = allPermissionsExcept(permissions);

    server->change([&] {
      for (const auto& [player, state] : playersAtStart)
        if (player->saved() != state) player->state() = state;
      Json& state = guild().state();
      state = guildAtStart;
      for (const Member& each : members) state[each.permissions] = others;
      state[member.permissions] = permissions;
    });
  }
  void restore() { restoreWith(members[0], {}); }

  int errorFor(const std::string& name, const Request& request) {
    return as(name).errorFor(request.action, request.values);
  }

  const int iris = who("Iris").id, corvin = who("Corvin").id, odo = who("Odo").id;
  const std::vector<RestrictedRequest> restricted = {
      {{"promote",
        GuildDALC::CHANGE_RANK,
        {{CHARACTER_ID, iris}, {GUILD_CHANGERANK, GuildDALC::PROMOTE}}},
       MAY_PROMOTE},
      {{"demote",
        GuildDALC::CHANGE_RANK,
        {{CHARACTER_ID, corvin}, {GUILD_CHANGERANK, GuildDALC::DEMOTE}}},
       MAY_PROMOTE},
      {{"kick",
        GuildDALC::CHANGE_RANK,
        {{CHARACTER_ID, iris}, {GUILD_CHANGERANK, GuildDALC::KICK}}},
       MAY_KICK},
      {{"edit permissions",
        GuildDALC::SAVE_PERMISSIONS,
        {{GUILD_MEMBERPERMISSIONS, {MAY_PROMOTE}},
         {GUILD_SOLDIERPERMISSIONS, {MAY_PROMOTE}},
         {GUILD_OFFICERPERMISSIONS, {MAY_PROMOTE}}}},
       MAY_EDIT_PERMISSIONS},
      {{"list applications", GuildDALC::LOAD_APPLICATIONS, {}}, MAY_INVITE},
      {{"accept an application",
        GuildDALC::RESPOND_APPLICATION,
        {{CHARACTER_ID, odo}, {GUILD_APPLICATIONSRESPONSE, true}}},
       MAY_INVITE},
      {{"decline all applications", GuildDALC::DECLINE_ALL_APPLICATIONS, {}}, MAY_INVITE},
      {{"invite",
        GuildDALC::INVITE_PLAYER,
        {{REFER_CODE, who("Pip").saved().at(CHARACTER_PLAYER_ID)}}},
       MAY_INVITE},
      {{"announce", GuildDALC::GUILD_OPTIONS, {{GUILD_OPTION, 1}, {GUILD_ANNOUNCEMENTS, "Hi"}}},
       MAY_ANNOUNCE},
      {{"open the guild",
        GuildDALC::GUILD_OPTIONS,
        {{GUILD_OPTION, 2}, {GUILD_OPEN, true}, {GUILD_RECRUITMENT_STARS, 1}}},
       MAY_SET_RECRUITMENT},
  };
  const std::vector<Request> unrestricted = {
      {"list members", GuildDALC::LOAD_MEMBERS, {}},
      {"read the announcement", GuildDALC::SET_LAST_SEEN, {}},
      {"leave", GuildDALC::GUILD_DISBAND, {}},
      {"chat", ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, "Hi"}}},
      {"read the chat", ChatDALC::LOAD_GUILDLOGS, {}},
  };
  const Request makeIrisLeader = {
      "name a new leader", GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, iris}}};

  // One member of each rank below the leader, who is the veteran.
  const std::vector<Member> members = {{"Petra", GUILD_OFFICERPERMISSIONS},
                                       {"Elowen", GUILD_SOLDIERPERMISSIONS},
                                       {"Quill", GUILD_MEMBERPERMISSIONS}};
  Json guildAtStart;
  std::map<Player*, Json> playersAtStart;
};

TEST_F(GuildRights, MembersNeedPermissionOfTheirRank) {
  for (const RestrictedRequest& request : restricted) {
    for (const Member& member : members) {
      SCOPED_TRACE(member.name + " wants to " + request.what);

      restoreWith(member, {request.permission});
      EXPECT_EQ(errorFor(member.name, request), 0);

      restoreWith(member, allPermissionsExcept({request.permission}));
      const Json before = guild().view();
      EXPECT_EQ(errorFor(member.name, request), ErrorCode::GUILD_PERMISSIONS);
      EXPECT_EQ(guild().view(), before);
    }
  }
}

TEST_F(GuildRights, MembersNeedNoPermissionToTakePart) {
  for (const Request& request : unrestricted) {
    for (const Member& member : members) {
      restoreWith(member, {});
      EXPECT_EQ(errorFor(member.name, request), 0) << member.name << " wants to " << request.what;
    }
  }
}

TEST_F(GuildRights, LeaderNeedsNoPermission) {
  std::vector<Request> requests = unrestricted;
  requests.insert(requests.end(), restricted.begin(), restricted.end());
  requests.push_back(makeIrisLeader);

  for (const Request& request : requests) {
    restore();
    EXPECT_EQ(errorFor("veteran", request), 0) << request.what;
  }
}

TEST_F(GuildRights, OnlyLeaderCanNameNewLeader) {
  for (const Member& member : members) {
    restoreWith(member, allPermissionsExcept({}));
    EXPECT_EQ(errorFor(member.name, makeIrisLeader), ErrorCode::GUILD_PERMISSIONS) << member.name;
  }

  EXPECT_EQ(errorFor("veteran", makeIrisLeader), 0);
}

TEST_F(GuildRights, OutsidersMayDoNothing) {
  std::vector<Request> requests = unrestricted;
  requests.insert(requests.end(), restricted.begin(), restricted.end());
  requests.push_back(makeIrisLeader);
  const Json before = guild().view();

  for (const Request& request : requests)
    EXPECT_EQ(errorFor("staff", request), ErrorCode::NOT_IN_A_GUILD) << request.what;

  EXPECT_EQ(guild().view(), before);
}

struct Guilds : GuildServer {
  int errorForRankChange(const std::string& name, const std::string& member, int change) {
    return as(name).errorFor(GuildDALC::CHANGE_RANK,
                             {{CHARACTER_ID, who(member).id}, {GUILD_CHANGERANK, change}});
  }
  int errorForAccepting(const std::string& name, const std::string& applicant) {
    return as(name).errorFor(GuildDALC::RESPOND_APPLICATION, {{CHARACTER_ID, who(applicant).id},
                                                              {GUILD_APPLICATIONSRESPONSE, true}});
  }
  void apply(const std::string& name, int guild) {
    as(name).ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, guild}});
  }
  std::string leaderName() { return guild().toJson().at(GUILD_LEADER); }
  void makeLeader(const std::string& member) {
    as(leaderName()).ask(GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, who(member).id}});
  }
  // Lets a member leave. The server chooses a new leader if necessary, and deletes the guild when
  // its last member leaves.
  void leave(const std::string& member) { as(member).ask(GuildDALC::GUILD_DISBAND); }
};

// Ranks

// Petra is an officer. There can be four officers. Each change counts for the following cases.
TEST_F(Guilds, OfficersCanPromoteLowerRanksAndKickAllButLeader) {
  constexpr int nothing = 0;
  const struct {
    const char *member, *why;
    int change, error;
  } cases[] = {
      {"veteran", "leader", GuildDALC::KICK, ErrorCode::CANT_KICK_GUILD_LEADER},
      {"veteran", "leader", GuildDALC::DEMOTE, ErrorCode::GUILD_PERMISSIONS},
      {"Garrick", "another officer", GuildDALC::PROMOTE, ErrorCode::GUILD_PERMISSIONS},
      {"Petra", "herself", GuildDALC::DEMOTE, ErrorCode::GUILD_PERMISSIONS},
      {"Iris", "already the lowest rank", GuildDALC::DEMOTE, ErrorCode::GUILD_PERMISSIONS},
      {"Milo", "member of another guild", GuildDALC::KICK, ErrorCode::STALE_CLIENT_DATA},
      {"Iris", "unknown change", nothing, ErrorCode::BAD_CLIENT_DATA},
      {"Elowen", "soldier", GuildDALC::PROMOTE, 0},
      {"Corvin", "soldier", GuildDALC::PROMOTE, 0},
      {"Saffron", "would be the fifth officer", GuildDALC::PROMOTE, ErrorCode::GUILD_MAX_OFFICERS},
      {"Garrick", "another officer", GuildDALC::KICK, 0}};

  for (const auto& [member, why, change, error] : cases)
    EXPECT_EQ(errorForRankChange("Petra", member, change), error) << member << ", " << why;
}

TEST_F(Guilds, FormerLeaderBecomesOfficer) {
  makeLeader("Petra");

  EXPECT_EQ(guild().rankOf(who("Petra")), LEADER);
  EXPECT_EQ(guild().rankOf(who("veteran")), OFFICER);
}

// Petra and Garrick are officers already.
TEST_F(Guilds, FormerLeaderBecomesSoldierIfThereAreFourOfficers) {
  for (const char* soldier : {"Elowen", "Corvin"})
    ASSERT_EQ(errorForRankChange("veteran", soldier, GuildDALC::PROMOTE), 0);

  makeLeader("Iris");

  EXPECT_EQ(guild().rankOf(who("veteran")), SOLDIER);
}

TEST_F(Guilds, LeaderCannotPromoteOutsidersOrAcceptThemWithoutApplication) {
  EXPECT_EQ(
      as("veteran").errorFor(GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, who("Milo").id}}),
      ErrorCode::STALE_CLIENT_DATA);
  EXPECT_EQ(errorForAccepting("veteran", "Pip"), ErrorCode::STALE_CLIENT_DATA);
}

// Petra and Garrick are officers, Elowen, Corvin and Saffron are soldiers, and the others recruits.
// Within each rank, they joined in this order.
TEST_F(Guilds, NextLeaderIsOldestMemberOfHighestRank) {
  std::vector<std::string> leaders;
  while (Guild::find(*server, SKYWARDENS)) {
    leaders.push_back(leaderName());
    leave(leaders.back());
  }

  const std::string veteran = who("veteran").state().at(CHARACTER_NAME);
  EXPECT_THAT(leaders, ElementsAre(veteran, "Petra", "Garrick", "Elowen", "Corvin", "Saffron",
                                   "Iris", "Quill", "Sorrel"));
}

TEST_F(Guilds, FormerLeaderIsReplacedByExactlyOneMember) {
  leave("veteran");

  const auto leads = [this](const Player* member) { return guild().rankOf(*member) == LEADER; };
  EXPECT_EQ(std::ranges::count_if(guild().members(), leads), 1);
}

// The staff's account joins with the lowest rank. All other members are residents, who are played
// by the server.
TEST_F(Guilds, PlayersBecomeLeaderBeforeResidentsAndAreNotified) {
  server->change([this] { guild().admit(who("staff"), RECRUIT); });
  Client& staff = as("staff");

  leave("veteran");

  EXPECT_EQ(guild().rankOf(who("staff")), LEADER);
  staff.catchUp();
  EXPECT_TRUE(staff.heard(GuildDALC::GUILD_CHANGE, {{GUILD_PLAYER_OBJ, {{GUILD_RANK, LEADER}}}}));
}

// Joining

TEST_F(Guilds, OnlyOneOfTwoRivalsGetsLastPlace) {
  for (const char* name :
       {"Pip", "Tansy", "Bram", "Odo", "Clover", "Iris", "Quill", "Sorrel", "Lark"})
    tellServer("guild " + std::string(name) + " MossyPaws");
  tellServer("guild Petra none");
  ASSERT_EQ(guild(MOSSY_PAWS).size(), guild(MOSSY_PAWS).maxMembers() - 1);

  // Both requests are sent before the server reads either of them.
  const ServerObject join = toServerObject({{DALC_ID, GuildDALC::JOIN_GUILD.dalc},
                                            {ACTION_TYPE, GuildDALC::JOIN_GUILD.code},
                                            {GUILD_ID, MOSSY_PAWS}});
  Client* const rivals[] = {&as("staff"), &as("Petra")};
  for (Client* rival : rivals)
    rival->connection->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), join);

  int refusals = 0;
  for (Client* rival : rivals) {
    rival->catchUp();
    if (rival->heard(GuildDALC::JOIN_GUILD, {{ACTION_ERROR, ErrorCode::GUILD_FULL}})) ++refusals;
  }
  EXPECT_EQ(refusals, 1);
  EXPECT_TRUE(guild(MOSSY_PAWS).isFull());
}

TEST_F(Guilds, ApplicantsKeepWaitingWhileGuildIsFull) {
  apply("Fennel", MOSSY_PAWS);
  for (const char* name :
       {"Pip", "Tansy", "Bram", "Odo", "Clover", "Iris", "Quill", "Sorrel", "Lark", "Petra"})
    tellServer("guild " + std::string(name) + " MossyPaws");
  ASSERT_TRUE(guild(MOSSY_PAWS).isFull());

  EXPECT_EQ(errorForAccepting("Hazel", "Fennel"), ErrorCode::GUILD_FULL);

  EXPECT_THAT(guild(MOSSY_PAWS).applicants(), ElementsAre(who("Fennel").id));
}

TEST_F(Guilds, JoiningGuildWithdrawsOtherApplications) {
  apply("staff", NIGHT_OWLS);
  apply("staff", SKYWARDENS);

  tellServer("residents admit");  // the leader of the NightOwls accepts the first application

  ASSERT_EQ(guildIdOf(who("staff")), NIGHT_OWLS);
  EXPECT_THAT(guild(SKYWARDENS).applicants(), testing::Not(testing::Contains(who("staff").id)));
  EXPECT_EQ(errorForAccepting("veteran", "staff"), ErrorCode::ALREADY_IN_A_GUILD);
}

TEST_F(Guilds, SecondApplicationToSameGuildIsRejected) {
  apply("staff", SKYWARDENS);

  EXPECT_EQ(as("staff").errorFor(GuildDALC::APPLY_GUILD, {{GUILD_ID, SKYWARDENS}}),
            ErrorCode::GUILD_APPLIED);
}

TEST_F(Guilds, RejectedJoiningChangesNothing) {
  const struct {
    const char* player;
    int guild, error;
  } cases[] = {{"newcomer", MOSSY_PAWS, ErrorCode::GUILD_JOIN_ZONE_NOT_YET_COMPLETED},
               {"Pip", EMBER_CIRCLE, ErrorCode::GUILD_NOT_ENOUGH_STARS},
               {"Pip", NIGHT_OWLS, ErrorCode::GUILD_NOT_OPEN},
               {"Pip", 77, ErrorCode::GUILD_NOT_OPEN}};  // this guild doesn't exist
  for (const auto& [player, guild, error] : cases) {
    Client& client = as(player);
    const Json before = who(player).saved();

    EXPECT_EQ(client.errorFor(GuildDALC::JOIN_GUILD, {{GUILD_ID, guild}}), error) << guild;

    EXPECT_EQ(who(player).saved(), before);
  }
}

// Founding

Json newGuild(const std::string& name, const std::string& initials,
              const std::string& location = "EU") {
  return {{GUILD_NAME, name}, {GUILD_INITIALS, initials}, {GUILD_LOCATION, location}};
}

TEST_F(Guilds, RejectedFoundingCostsNothing) {
  tellServer("set staff " + std::string(CHARACTER_GOLD) + " 4999");  // a guild costs 5000
  const std::string tooLong(21, 'a');
  const struct {
    const char *why, *player;
    Json guild;
    int error;
  } cases[] = {
      {"too little gold", "staff", newGuild("Foxes", "FOX"), ErrorCode::NOT_ENOUGH_GOLD},
      {"already in a guild", "veteran", newGuild("Foxes", "FOX"), ErrorCode::ALREADY_IN_A_GUILD},
      {"name taken", "Pip", newGuild("nightowls", "FOX"), ErrorCode::GUILD_NAME_IS_TAKEN},
      {"initials taken", "Pip", newGuild("Foxes", "owl"), ErrorCode::GUILD_INITIALS_ARE_TAKEN},
      {"markup in name", "Pip", newGuild("<b>Foxes", "FOX"), ErrorCode::ERROR_CREATING_GUILD},
      {"name too long", "Pip", newGuild(tooLong, "FOX"), ErrorCode::ERROR_CREATING_GUILD},
      {"four initials", "Pip", newGuild("Foxes", "FOXY"), ErrorCode::ERROR_CREATING_GUILD},
      {"no initials", "Pip", newGuild("Foxes", ""), ErrorCode::ERROR_CREATING_GUILD},
      {"unknown place", "Pip", newGuild("Foxes", "FOX", "MOON"), ErrorCode::ERROR_CREATING_GUILD}};
  const std::size_t guilds = Guild::all(*server).size();

  for (const auto& [why, player, guild, error] : cases) {
    Client& client = as(player);
    const Json before = who(player).saved();
    EXPECT_EQ(client.errorFor(GuildDALC::GUILD_CREATE, guild), error) << why;
    EXPECT_EQ(who(player).saved(), before) << why;
  }

  EXPECT_EQ(Guild::all(*server).size(), guilds);
}

TEST_F(Guilds, NameOfDeletedGuildCanBeUsedByItsApplicants) {
  ASSERT_THAT(guild().applicants(), testing::Contains(who("Odo").id));
  while (Guild::find(*server, SKYWARDENS)) leave(leaderName());  // until nobody is left

  EXPECT_EQ(as("Odo").errorFor(GuildDALC::GUILD_CREATE, newGuild("Skywardens", "SKY")), 0);
}

// Searching

struct GuildSearch : GuildServer {
  enum Recruiting { OPEN, BY_APPLICATION, ALL };
  struct Filters {
    int minMembers = 1, maxMembers = 30, hallLevel = 1;
    Recruiting recruiting = ALL;
    std::string location = "";
  };

  // Returns the initials of the guilds that match.
  std::vector<std::string> search(const Json& request) {
    std::vector<std::string> initials;
    const ServerObject reply = as("staff").ask(GuildDALC::SEARCH_GUILD, request);
    for (const ServerObject& entry : reply.getObjects(GUILD_LISTOBJ))
      initials.push_back(entry.getObject(GUILD_DATAOBJ).getString(GUILD_INITIALS));
    return initials;
  }
  std::vector<std::string> searchByName(const std::string& text) {
    return search({{GUILD_SEARCHNAME, text}});
  }
  std::vector<std::string> searchWith(const Filters& filters) {
    return search({{GUILD_SEARCHNAME, ""},
                   {GUILD_MEMBERSOBJ, {filters.minMembers, filters.maxMembers}},
                   {GUILD_HALL_LEVEL, filters.hallLevel},
                   {GUILD_OPEN, filters.recruiting},
                   {GUILD_LOCATION, filters.location}});
  }
};

TEST_F(GuildSearch, FindsPartsOfNamesAndInitials) {
  EXPECT_THAT(searchByName("t ow"), ElementsAre("OWL"));
  EXPECT_THAT(searchByName("stc"), ElementsAre("STC"));
}

TEST_F(GuildSearch, AppliesEachFilter) {
  EXPECT_THAT(searchWith({.recruiting = OPEN}), ElementsAre("MOS", "EMB"));
  EXPECT_THAT(searchWith({.minMembers = 3, .maxMembers = 8, .recruiting = BY_APPLICATION}),
              ElementsAre("STC"));
  EXPECT_THAT(searchWith({.hallLevel = 6}), ElementsAre("SKY", "STC"));
  EXPECT_THAT(searchWith({.location = "AS"}), ElementsAre("OWL"));
}

TEST_F(GuildSearch, HidesAnnouncements) {
  const ServerObject reply = as("staff").ask(GuildDALC::SEARCH_GUILD, {{GUILD_SEARCHNAME, "stc"}});

  const ServerObject found = reply.getObjects(GUILD_LISTOBJ).at(0).getObject(GUILD_DATAOBJ);
  EXPECT_EQ(found.getString(GUILD_ANNOUNCEMENTS), "");
}

// Invitations

struct GuildInvitations : Guilds {
  int errorForInviting(const std::string& guest) {
    return as("veteran").errorFor(GuildDALC::INVITE_PLAYER,
                                  {{REFER_CODE, who(guest).saved().at(CHARACTER_PLAYER_ID)}});
  }
  // Lets a player accept an invitation. Returns false if that doesn't make them a member.
  bool accept(const std::string& guest, int guild) {
    server->change([&] { acceptInvitation(*server, who(guest), guild); });
    return guildIdOf(who(guest)) == guild;
  }
};

TEST_F(GuildInvitations, AreRejectedForPlayersWhoCannotJoin) {
  EXPECT_EQ(errorForInviting("newcomer"), ErrorCode::GUILD_INVITE_ZONE_NOT_YET_COMPLETED);
  EXPECT_EQ(errorForInviting("Milo"), ErrorCode::ALREADY_IN_A_GUILD);
}

TEST_F(GuildInvitations, ArriveByMailAndWorkOnce) {
  Client& staff = as("staff");
  ASSERT_EQ(errorForInviting("staff"), 0);
  EXPECT_EQ(errorForInviting("staff"), ErrorCode::GUILD_ALREADY_INVITED);
  staff.catchUp();
  EXPECT_TRUE(staff.heard(MailDALC::NEW_MESSAGE));

  EXPECT_FALSE(accept("staff", NIGHT_OWLS)) << "this guild hasn't invited the player";
  EXPECT_TRUE(accept("staff", SKYWARDENS));

  ASSERT_EQ(errorForRankChange("veteran", "staff", GuildDALC::KICK), 0);
  EXPECT_FALSE(accept("staff", SKYWARDENS));
}

TEST_F(GuildInvitations, AreCancelledByKick) {
  ASSERT_EQ(errorForInviting("Odo"), 0);
  ASSERT_EQ(errorForAccepting("veteran", "Odo"), 0);  // Odo joins without using the invitation

  ASSERT_EQ(errorForRankChange("veteran", "Odo", GuildDALC::KICK), 0);

  EXPECT_FALSE(accept("Odo", SKYWARDENS));
}

TEST_F(GuildInvitations, ExpireAfterWeek) {
  constexpr int week = 7 * 24 * 60 * 60;
  ASSERT_EQ(errorForInviting("Pip"), 0);
  tellServer("clock +" + std::to_string(week + 1));
  tellServer("residents follow");  // residents accept their invitations
  EXPECT_EQ(guildIdOf(who("Pip")), 0);

  ASSERT_EQ(errorForInviting("Pip"), 0);
  tellServer("residents follow");
  EXPECT_EQ(guildIdOf(who("Pip")), SKYWARDENS);
}

// Chat

struct GuildChat : Guilds {
  void say(const std::string& text) {
    as("veteran").ask(ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, text}});
  }
};

TEST_F(GuildChat, ReachesOnlyMembers) {
  for (const char* name : {"Iris", "Quill", "Milo"}) as(name);  // logs them in
  ASSERT_EQ(errorForRankChange("veteran", "Quill", GuildDALC::KICK), 0);

  say("Hello");

  const auto hears = [this](const std::string& name) {
    return as(name).heard(ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, "Hello"}}).has_value();
  };
  EXPECT_TRUE(hears("veteran"));
  EXPECT_TRUE(hears("Iris"));
  EXPECT_FALSE(hears("Quill")) << "a former member";
  EXPECT_FALSE(hears("Milo")) << "a member of another guild";
}

TEST_F(GuildChat, KeepsLatestHundredMessages) {
  for (int number = 1; number <= 101; ++number) say(std::to_string(number));

  const auto log = as("Iris").ask(ChatDALC::LOAD_GUILDLOGS).getObjects(GUILD_MSG_OBJ);

  ASSERT_EQ(log.size(), 100u);
  EXPECT_EQ(log.front().getString(CHAT_MESSAGE), "2");
  EXPECT_EQ(log.back().getString(CHAT_MESSAGE), "101");
}

}  // namespace
