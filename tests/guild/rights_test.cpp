// Tests the server's rules for membership and rights in a guild.

#include "dalcs/ChatDALC.h"
#include "dalcs/MailDALC.h"
#include "localserver/game/Holdings.h"
#include "tests/guild/GuildServer.h"

using testing::ElementsAre;

namespace {

// Restores the guild after each request, so that every request can be sent by every rank.
struct GuildRights : GuildServer {
  // Describes a request without sending it, so that one list can serve several tests. "what" is
  // worded to complete messages such as "Petra wants to kick".
  struct Request {
    const char* what;
    DALCAction action;
    Json values;
  };
  // The permission is what a rank below the leader needs. It is cut off when entries are copied
  // into a vector of plain requests, as the tests of the leader and of outsiders do.
  struct RestrictedRequest : Request {
    Permission permission;
  };
  // Names a player to send requests as. The key is a view that owns no text, so it must refer to a
  // constant that outlives the fixture.
  struct Member {
    std::string name;
    std::string_view permissions;  // key of the permissions of the member's rank
  };

  // Takes the snapshots that restoreWith() writes back. This must happen before a test sends its
  // first request, or the restored guild would already contain changes.
  GuildRights() {
    guildAtStart = guild().view();
    for (auto& [id, player] : server->accounts.players) playersAtStart[&player] = player.saved();
  }

  // Lists the permissions from MAY_PROMOTE up to, but not including, PERMISSION_COUNT, and leaves
  // out the excluded ones. An empty argument therefore yields all of them.
  static std::vector<int> allPermissionsExcept(const std::vector<int>& excluded) {
    std::vector<int> permissions;
    for (int each = MAY_PROMOTE; each < PERMISSION_COUNT; ++each)
      if (!std::ranges::count(excluded, each)) permissions.push_back(each);
    return permissions;
  }

  // Restores the guild. Gives the member's rank only these permissions, and the other ranks all
  // others.
  void restoreWith(const Member& member, const std::vector<int>& permissions) {
    // The other ranks get the exact complement. If Petra's rank has only MAY_KICK, soldiers and
    // recruits have everything but MAY_KICK, so her kick can succeed only if the server reads the
    // list of her own rank.
    const std::vector<int> others = allPermissionsExcept(permissions);

    server->change([&] {
      // A request such as leaving may change players as well as the guild, so both are put back.
      // Players whose saved state still equals the snapshot are left alone.
      for (const auto& [player, state] : playersAtStart)
        if (player->saved() != state) player->state() = state;
      Json& state = guild().state();
      // The snapshot brings its own permissions with it, so it has to be written before the lists
      // below, which would otherwise be lost.
      state = guildAtStart;
      // Gives all three ranks the complement first. The next line then replaces the list of the
      // member's own rank, so the order of these two matters.
      for (const Member& each : members) state[each.permissions] = others;
      state[member.permissions] = permissions;
    });
  }
  // For tests in which the ranks' permissions don't matter. The officers end up with none and the
  // other two ranks with all, while the leader has no list among these.
  void restore() { restoreWith(members[0], {}); }

  // Sends the request as this player and returns the error code of the reply, which is 0 on
  // success.
  int errorFor(const std::string& name, const Request& request) {
    return as(name).errorFor(request.action, request.values);
  }

  // Fields are initialized in the order of their declaration, so these ids must stay above the
  // requests that contain them.
  const int iris = who("Iris").id, corvin = who("Corvin").id, odo = who("Odo").id;
  // The arguments must be valid at the start, because the tests expect success once the permission
  // is there. Iris is a recruit and can rise, Corvin is a soldier and can fall, and Odo has
  // applied. None of them is in "members", so no sender is their own target. Quill, a recruit,
  // must be able to demote Corvin, who outranks him: the permission decides, not the sender's
  // rank.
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
  // These need membership but no permission. Leaving is among them and changes the guild for
  // whatever comes next, so tests in which it succeeds must restore the guild before each request.
  const std::vector<Request> unrestricted = {
      {"list members", GuildDALC::LOAD_MEMBERS, {}},
      {"read the announcement", GuildDALC::SET_LAST_SEEN, {}},
      {"leave", GuildDALC::GUILD_DISBAND, {}},
      {"chat", ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, "Hi"}}},
      {"read the chat", ChatDALC::LOAD_GUILDLOGS, {}},
  };
  // Kept out of both lists, because it is open to the leader but can't be granted to a rank
  // through a permission.
  const Request makeIrisLeader = {
      "name a new leader", GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, iris}}};

  // One member of each rank below the leader, who is the veteran.
  const std::vector<Member> members = {{"Petra", GUILD_OFFICERPERMISSIONS},
                                       {"Elowen", GUILD_SOLDIERPERMISSIONS},
                                       {"Quill", GUILD_MEMBERPERMISSIONS}};
  Json guildAtStart;
  // The keys are the addresses of players in the server's accounts, so the players must stay where
  // they are for as long as the fixture is used.
  std::map<Player*, Json> playersAtStart;
};

// Sends each request twice for each rank, once with only the needed permission and once with all
// but that one. With 10 requests and 3 ranks, that makes 60 requests.
TEST_F(GuildRights, MembersNeedPermissionOfTheirRank) {
  for (const RestrictedRequest& request : restricted) {
    for (const Member& member : members) {
      // Adds this text to each failure reported until the end of the loop's body, so the
      // assertions below needn't name the member or the request.
      SCOPED_TRACE(member.name + " wants to " + request.what);

      restoreWith(member, {request.permission});
      EXPECT_EQ(errorFor(member.name, request), 0);

      // Now the other ranks have just the needed permission. A server that looked at the wrong
      // rank would accept the request and fail the test.
      restoreWith(member, allPermissionsExcept({request.permission}));
      // Must be taken after restoreWith(), which changes the permissions. The comparison below
      // then shows whether the rejected request left a trace in the guild.
      const Json before = guild().view();
      EXPECT_EQ(errorFor(member.name, request), ErrorCode::GUILD_PERMISSIONS);
      EXPECT_EQ(guild().view(), before);
    }
  }
}

TEST_F(GuildRights, MembersNeedNoPermissionToTakePart) {
  for (const Request& request : unrestricted) {
    for (const Member& member : members) {
      // Restoring inside the inner loop matters after "leave": without it, the member would send
      // the following requests from outside the guild.
      restoreWith(member, {});
      EXPECT_EQ(errorFor(member.name, request), 0) << member.name << " wants to " << request.what;
    }
  }
}

TEST_F(GuildRights, LeaderNeedsNoPermission) {
  std::vector<Request> requests = unrestricted;
  // Copies only the Request part of each entry. The permission is lost, which does no harm here
  // because the leader shouldn't need it.
  requests.insert(requests.end(), restricted.begin(), restricted.end());
  requests.push_back(makeIrisLeader);

  for (const Request& request : requests) {
    // Some of these requests cost the veteran the leadership, such as leaving or naming Iris as
    // leader, so each one has to start from the original guild.
    restore();
    EXPECT_EQ(errorFor("veteran", request), 0) << request.what;
  }
}

TEST_F(GuildRights, OnlyLeaderCanNameNewLeader) {
  for (const Member& member : members) {
    // Excluding nothing gives the member's rank all permissions, so a rejection can't be due to a
    // missing one.
    restoreWith(member, allPermissionsExcept({}));
    EXPECT_EQ(errorFor(member.name, makeIrisLeader), ErrorCode::GUILD_PERMISSIONS) << member.name;
  }

  // Shows that the request itself is valid, and that the members above were rejected for who they
  // are. It relies on their attempts having left the veteran in charge.
  EXPECT_EQ(errorFor("veteran", makeIrisLeader), 0);
}

// The staff's account has no guild.
TEST_F(GuildRights, OutsidersMayDoNothing) {
  // Takes in the unrestricted requests too, since even those demand membership. The expected code
  // is NOT_IN_A_GUILD rather than GUILD_PERMISSIONS, so membership has to be checked before
  // rights.
  std::vector<Request> requests = unrestricted;
  requests.insert(requests.end(), restricted.begin(), restricted.end());
  requests.push_back(makeIrisLeader);
  // One snapshot is enough for the whole loop: as each request should be rejected, nothing needs
  // restoring in between, and a single comparison at the end finds a change made by any of them.
  const Json before = guild().view();

  for (const Request& request : requests)
    EXPECT_EQ(errorFor("staff", request), ErrorCode::NOT_IN_A_GUILD) << request.what;

  EXPECT_EQ(guild().view(), before);
}

// Wraps the requests of the following tests in short calls that take players by name. Unlike
// GuildRights it restores nothing, so within a test each call builds on the changes of those
// before it.
struct Guilds : GuildServer {
  // The change is one of GuildDALC's PROMOTE, DEMOTE and KICK, though a test may pass another
  // number to see it rejected.
  int errorForRankChange(const std::string& name, const std::string& member, int change) {
    return as(name).errorFor(GuildDALC::CHANGE_RANK,
                             {{CHARACTER_ID, who(member).id}, {GUILD_CHANGERANK, change}});
  }
  // Succeeds only if the applicant has applied to the guild, belongs to no guild yet, and there is
  // a free place.
  int errorForAccepting(const std::string& name, const std::string& applicant) {
    return as(name).errorFor(GuildDALC::RESPOND_APPLICATION, {{CHARACTER_ID, who(applicant).id},
                                                              {GUILD_APPLICATIONSRESPONSE, true}});
  }
  // Joins directly, without an application, which works only in guilds that are open to the
  // player.
  int errorForJoining(const std::string& name, int guild) {
    return as(name).errorFor(GuildDALC::JOIN_GUILD, {{GUILD_ID, guild}});
  }
  void apply(const std::string& name, int guild) {
    as(name).ask(GuildDALC::APPLY_GUILD, {{GUILD_ID, guild}});
  }
  // Reads the name from the current state of the guild, so it stays right after the leadership has
  // changed hands.
  std::string leaderName() { return guild().toJson().at(GUILD_LEADER); }
  // The request has to come from whoever leads at the moment, as the server rejects it from
  // others.
  void makeLeader(const std::string& member) {
    as(leaderName()).ask(GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, who(member).id}});
  }
  // Lets a member leave. The server chooses a new leader if necessary, and deletes the guild when
  // its last member leaves.
  void leave(const std::string& member) { as(member).ask(GuildDALC::GUILD_DISBAND); }

  // Adds members to the MossyPaws until only this many others can join.
  void fillMossyPaws(int freePlaces = 0) {
    // The size is read again for each name, because each accepted command changes it. Once the
    // target is reached, the remaining names are skipped.
    for (const std::string name :
         {"Pip", "Tansy", "Bram", "Odo", "Clover", "Iris", "Quill", "Sorrel", "Lark", "Garrick"})
      if (guild(MOSSY_PAWS).size() < guild(MOSSY_PAWS).maxMembers() - freePlaces)
        tellServer("guild " + name + " MossyPaws");
    // Fails if these ten names were too few. A fatal assertion leaves only the function it stands
    // in, which must return void for that reason.
    ASSERT_EQ(guild(MOSSY_PAWS).size(), guild(MOSSY_PAWS).maxMembers() - freePlaces);
  }
};

// Ranks

// Petra and Garrick are officers. The veteran leads their guild.
struct Officers : Guilds {
  // This and the next two calls act as Petra, with the permissions that officers have at the
  // start.
  int errorForPromoting(const std::string& member) {
    return errorForRankChange("Petra", member, GuildDALC::PROMOTE);
  }
  int errorForDemoting(const std::string& member) {
    return errorForRankChange("Petra", member, GuildDALC::DEMOTE);
  }
  int errorForKicking(const std::string& member) {
    return errorForRankChange("Petra", member, GuildDALC::KICK);
  }
};

TEST_F(Officers, CanNeitherKickNorDemoteLeader) {
  // Kicking the leader has an error code of its own, whereas demoting him is reported as a missing
  // right.
  EXPECT_EQ(errorForKicking("veteran"), ErrorCode::CANT_KICK_GUILD_LEADER);
  EXPECT_EQ(errorForDemoting("veteran"), ErrorCode::GUILD_PERMISSIONS);
}

TEST_F(Officers, CanKickEachOtherButNotChangeTheirRanks) {
  EXPECT_EQ(errorForPromoting("Garrick"), ErrorCode::GUILD_PERMISSIONS);
  EXPECT_EQ(errorForDemoting("Petra"), ErrorCode::GUILD_PERMISSIONS) << "herself";
  // Comes last, because Garrick is no longer a member afterwards and the attempts to change ranks
  // would fail for another reason.
  EXPECT_EQ(errorForKicking("Garrick"), 0);
}

TEST_F(Officers, CanPromoteSoldiersUntilThereAreFourOfficers) {
  // Petra and Garrick are the first two officers, so Elowen becomes the third and Corvin the
  // fourth. Saffron would be the fifth.
  EXPECT_EQ(errorForPromoting("Elowen"), 0);
  EXPECT_EQ(errorForPromoting("Corvin"), 0);
  EXPECT_EQ(errorForPromoting("Saffron"), ErrorCode::GUILD_MAX_OFFICERS);
}

TEST_F(Officers, CannotMakeImpossibleChanges) {
  // Must differ from the values of PROMOTE, DEMOTE and KICK.
  constexpr int unknownChange = 0;

  // Three kinds of failure have to be told apart: a change the rules forbid, a target who isn't in
  // the guild, and a number that means no change at all.
  EXPECT_EQ(errorForDemoting("Iris"), ErrorCode::GUILD_PERMISSIONS) << "has the lowest rank";
  EXPECT_EQ(errorForKicking("Milo"), ErrorCode::STALE_CLIENT_DATA) << "is in another guild";
  EXPECT_EQ(errorForRankChange("Petra", "Iris", unknownChange), ErrorCode::BAD_CLIENT_DATA);
}

TEST_F(Guilds, FormerLeaderBecomesOfficer) {
  // Petra's rise frees her place among the officers. With Garrick and the veteran there are two
  // again, well below the limit of four.
  makeLeader("Petra");

  EXPECT_EQ(guild().rankOf(who("Petra")), LEADER);
  EXPECT_EQ(guild().rankOf(who("veteran")), OFFICER);
}

// Petra and Garrick are officers already.
TEST_F(Guilds, FormerLeaderBecomesSoldierIfThereAreFourOfficers) {
  for (const char* soldier : {"Elowen", "Corvin"})
    ASSERT_EQ(errorForRankChange("veteran", soldier, GuildDALC::PROMOTE), 0);

  // Iris is a recruit, so her rise frees no place among the four officers. Naming one of the
  // officers instead would leave room for the veteran and miss the case.
  makeLeader("Iris");

  EXPECT_EQ(guild().rankOf(who("veteran")), SOLDIER);
}

TEST_F(Guilds, LeaderCannotPromoteOutsidersOrAcceptThemWithoutApplication) {
  // Milo belongs to another guild and Pip has sent no application. Both requests refer to
  // something that doesn't exist on the server, hence the same code.
  EXPECT_EQ(
      as("veteran").errorFor(GuildDALC::SWITCH_GUILD_LEADER, {{CHARACTER_ID, who("Milo").id}}),
      ErrorCode::STALE_CLIENT_DATA);
  EXPECT_EQ(errorForAccepting("veteran", "Pip"), ErrorCode::STALE_CLIENT_DATA);
}

// Petra and Garrick are officers, Elowen, Corvin and Saffron are soldiers, and the others recruits.
// Within each rank, they joined in this order.
TEST_F(Guilds, NextLeaderIsOldestMemberOfHighestRank) {
  std::vector<std::string> leaders;
  // In each pass the current leader leaves and the server picks the next. The ninth departure
  // empties the guild, which is then deleted, so that it isn't found and the loop ends.
  while (Guild::find(*server, SKYWARDENS)) {
    leaders.push_back(leaderName());
    leave(leaders.back());
  }

  // leaderName() returns the name of a character, which needn't be "veteran", the name by which
  // the tests address this player.
  const std::string veteran = who("veteran").state().at(CHARACTER_NAME);
  EXPECT_THAT(leaders, ElementsAre(veteran, "Petra", "Garrick", "Elowen", "Corvin", "Saffron",
                                   "Iris", "Quill", "Sorrel"));
}

TEST_F(Guilds, FormerLeaderIsReplacedByExactlyOneMember) {
  leave("veteran");

  // The members are pointers while rankOf() takes a reference. Counting leaders catches both
  // mistakes: none chosen, and more than one.
  const auto leads = [this](const Player* member) { return guild().rankOf(*member) == LEADER; };
  EXPECT_EQ(std::ranges::count_if(guild().members(), leads), 1);
}

// Residents are played by the server. All other members are residents, and have a higher rank.
TEST_F(Guilds, PlayersBecomeLeaderBeforeResidents) {
  // Puts the player into the guild directly, without a request. As the newest recruit, this player
  // would be last in line by rank and age, so only the preference for players can explain the
  // result.
  server->change([this] { guild().admit(who("staff"), RECRUIT); });

  leave("veteran");

  EXPECT_EQ(guild().rankOf(who("staff")), LEADER);
}

TEST_F(Guilds, NewLeaderIsNotified) {
  // Petra must be connected before the change, since the message is sent to her unasked.
  as("Petra");  // logs in

  leave("veteran");

  // The rank is nested in a player object within the message, so the pattern has to be nested in
  // the same way.
  const Json newRank = {{GUILD_RANK, LEADER}};
  EXPECT_TRUE(as("Petra").heard(GuildDALC::GUILD_CHANGE, {{GUILD_PLAYER_OBJ, newRank}}));
}

// Joining

struct GuildRivals : Guilds {
  // Sends a request for each player before the server reads any of them. Returns the error codes,
  // which are 0 for those who have joined.
  std::vector<int> errorsForJoiningAtOnce(const std::vector<std::string>& names, int guild) {
    // The loop that sends looks each client up with at(), which needs an entry for the name.
    // Logging in beforehand also keeps logins from coming between the requests.
    for (const std::string& name : names) as(name);  // logs in
    // Built by hand, because errorFor() would wait for a reply before the next player could send.
    // The message doesn't say who is joining, so the same one works for each connection.
    const ServerObject join = toServerObject({{DALC_ID, GuildDALC::JOIN_GUILD.dalc},
                                              {ACTION_TYPE, GuildDALC::JOIN_GUILD.code},
                                              {GUILD_ID, guild}});
    for (const std::string& name : names)
      clients.at(name)->connection->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), join);

    std::vector<int> errors;
    // value() throws if a player got no reply, so a lost request can't pass for a success. A reply
    // without an error code counts as 0.
    for (const std::string& name : names)
      errors.push_back(as(name).heard(GuildDALC::JOIN_GUILD).value().value(ACTION_ERROR, 0));
    return errors;
  }
};

TEST_F(GuildRivals, CannotBothGetLastPlace) {
  constexpr int freePlaces = 1;
  fillMossyPaws(freePlaces);

  const std::vector<int> errors = errorsForJoiningAtOnce({"staff", "Fennel"}, MOSSY_PAWS);

  // Either player may win, so the order is ignored. What counts is exactly one success and one
  // rejection.
  EXPECT_THAT(errors, testing::UnorderedElementsAre(0, ErrorCode::GUILD_FULL));
  EXPECT_TRUE(guild(MOSSY_PAWS).isFull());
}

TEST_F(Guilds, ApplicantsKeepWaitingWhileGuildIsFull) {
  // The application has to be sent while there is still room, before the guild is filled.
  apply("Fennel", MOSSY_PAWS);
  fillMossyPaws();

  EXPECT_EQ(errorForAccepting("Hazel", "Fennel"), ErrorCode::GUILD_FULL) << "Hazel is the leader";

  // The failed acceptance must not use up the application, so that Hazel can accept it once a
  // place is free.
  EXPECT_THAT(guild(MOSSY_PAWS).applicants(), ElementsAre(who("Fennel").id));
}

TEST_F(Guilds, JoiningGuildWithdrawsOtherApplications) {
  // Both applications must be pending before either is accepted, or there would be nothing to
  // withdraw.
  apply("staff", NIGHT_OWLS);
  apply("staff", SKYWARDENS);

  tellServer("residents admit");  // the leader of the NightOwls accepts the first application

  ASSERT_EQ(guildIdOf(who("staff")), NIGHT_OWLS);
  EXPECT_THAT(guild(SKYWARDENS).applicants(), testing::Not(testing::Contains(who("staff").id)));
  // Although the application is gone, the expected code isn't the STALE_CLIENT_DATA that Pip's
  // missing application causes. Membership in another guild has to be checked first.
  EXPECT_EQ(errorForAccepting("veteran", "staff"), ErrorCode::ALREADY_IN_A_GUILD);
}

TEST_F(Guilds, SecondApplicationToSameGuildIsRejected) {
  apply("staff", SKYWARDENS);

  EXPECT_EQ(as("staff").errorFor(GuildDALC::APPLY_GUILD, {{GUILD_ID, SKYWARDENS}}),
            ErrorCode::GUILD_APPLIED);
}

// The EmberCircle demands more stars than Pip has, and the NightOwls demand an application.
TEST_F(Guilds, CanBeJoinedOnlyIfOpenToPlayer) {
  constexpr int unknownGuild = 77;

  // Each line violates a different condition. A guild that doesn't exist gives the same code as
  // one that isn't open.
  EXPECT_EQ(errorForJoining("newcomer", MOSSY_PAWS), ErrorCode::GUILD_JOIN_ZONE_NOT_YET_COMPLETED);
  EXPECT_EQ(errorForJoining("Pip", EMBER_CIRCLE), ErrorCode::GUILD_NOT_ENOUGH_STARS);
  EXPECT_EQ(errorForJoining("Pip", NIGHT_OWLS), ErrorCode::GUILD_NOT_OPEN);
  EXPECT_EQ(errorForJoining("Pip", unknownGuild), ErrorCode::GUILD_NOT_OPEN);

  // An id of 0 stands for no guild, so none of the rejected attempts has made Pip a member.
  EXPECT_EQ(guildIdOf(who("Pip")), 0);
}

// Founding

struct GuildFounding : Guilds {
  // The defaults form a valid request. A test names only the field it wants to spoil, so a
  // rejection can be traced to that field.
  struct NewGuild {
    std::string name = "Foxes", initials = "FOX", location = "EU";
  };

  int errorForFounding(const std::string& founder, const NewGuild& guild) {
    return as(founder).errorFor(GuildDALC::GUILD_CREATE, {{GUILD_NAME, guild.name},
                                                          {GUILD_INITIALS, guild.initials},
                                                          {GUILD_LOCATION, guild.location}});
  }
  // Reads the player's saved data on the server rather than a number from a reply, so it shows
  // what was really charged.
  int goldOf(const std::string& name) { return who(name).saved().at(CHARACTER_GOLD); }
  void setGold(const std::string& name, int gold) {
    tellServer("set " + name + " " + std::string(CHARACTER_GOLD) + " " + std::to_string(gold));
  }
};

TEST_F(GuildFounding, NeedsEnoughGold) {
  constexpr int price = 5000;

  // Tests both sides of the limit: 4999 is rejected and remains untouched, while 5000 is enough
  // and leaves 0.
  setGold("staff", price - 1);
  EXPECT_EQ(errorForFounding("staff", {}), ErrorCode::NOT_ENOUGH_GOLD);
  EXPECT_EQ(goldOf("staff"), price - 1);

  setGold("staff", price);
  EXPECT_EQ(errorForFounding("staff", {}), 0);
  EXPECT_EQ(goldOf("staff"), 0);
}

TEST_F(GuildFounding, IsRejectedForMembersOfOtherGuilds) {
  EXPECT_EQ(errorForFounding("veteran", {}), ErrorCode::ALREADY_IN_A_GUILD);
}

TEST_F(GuildFounding, NeedsValidNameInitialsAndLocation) {
  // One string for the whole array. At 21 letters it exceeds the permitted length of a name.
  const std::string tooLong(21, 'a');
  // Covers a name that is too long, a name with markup, initials that are missing, initials of
  // four letters, and an unknown location.
  const NewGuild invalid[] = {{.name = tooLong},
                              {.name = "<b>Foxes"},
                              {.initials = ""},
                              {.initials = "FOXY"},
                              {.location = "MOON"}};
  const int gold = goldOf("Pip");

  for (const NewGuild& guild : invalid)
    EXPECT_EQ(errorForFounding("Pip", guild), ErrorCode::ERROR_CREATING_GUILD)
        << guild.name << ", " << guild.initials << ", " << guild.location;

  EXPECT_EQ(goldOf("Pip"), gold) << "a rejected request costs nothing";
}

// The NightOwls have the initials OWL.
TEST_F(GuildFounding, NeedsNameAndInitialsThatNoGuildHas) {
  // The lower case shows that letter case is ignored. The other field keeps its default in both
  // requests, so only one of the two can clash at a time.
  EXPECT_EQ(errorForFounding("Pip", {.name = "nightowls"}), ErrorCode::GUILD_NAME_IS_TAKEN);
  EXPECT_EQ(errorForFounding("Pip", {.initials = "owl"}), ErrorCode::GUILD_INITIALS_ARE_TAKEN);
}

// The server deletes a guild when its last member leaves.
TEST_F(GuildFounding, CanReuseNameOfDeletedGuild) {
  while (Guild::find(*server, SKYWARDENS)) leave(leaderName());

  EXPECT_EQ(errorForFounding("Odo", {.name = "Skywardens", .initials = "SKY"}), 0)
      << "Odo had applied to the deleted guild";
}

// Searching

struct GuildSearch : GuildServer {
  // The values are sent to the server as the numbers 0 to 2, so their order must not change.
  enum Recruiting { OPEN, BY_APPLICATION, ALL };
  // Lets a test set just the filters it is about, by name, while searchWith() sends the complete
  // set each time.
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
  // The first text comes from the middle of a name and the second is in lower case, so a match may
  // start anywhere and ignores case.
  EXPECT_THAT(searchByName("t ow"), ElementsAre("OWL"));
  EXPECT_THAT(searchByName("stc"), ElementsAre("STC"));
}

TEST_F(GuildSearch, AppliesEachFilter) {
  EXPECT_THAT(searchWith({.recruiting = OPEN}), ElementsAre("MOS", "EMB"));
  // Needs both filters. The NightOwls demand applications too, so it must be their size that
  // excludes them, and the nine members of the Skywardens are above the maximum of 8.
  EXPECT_THAT(searchWith({.minMembers = 3, .maxMembers = 8, .recruiting = BY_APPLICATION}),
              ElementsAre("STC"));
  EXPECT_THAT(searchWith({.hallLevel = 6}), ElementsAre("SKY", "STC"));
  EXPECT_THAT(searchWith({.location = "AS"}), ElementsAre("OWL"));
}

TEST_F(GuildSearch, HidesAnnouncements) {
  // This text matches a single guild, so the first entry of the reply is the right one.
  const ServerObject reply = as("staff").ask(GuildDALC::SEARCH_GUILD, {{GUILD_SEARCHNAME, "stc"}});

  const ServerObject found = reply.getObjects(GUILD_LISTOBJ).at(0).getObject(GUILD_DATAOBJ);
  EXPECT_EQ(found.getString(GUILD_ANNOUNCEMENTS), "");
}

// Invitations

struct GuildInvitations : Guilds {
  // The code is the guest's player id, not the character id that the other requests use.
  int errorForInviting(const std::string& guest) {
    return as("veteran").errorFor(GuildDALC::INVITE_PLAYER,
                                  {{REFER_CODE, who(guest).saved().at(CHARACTER_PLAYER_ID)}});
  }
  // Lets a player accept an invitation. Returns false if that doesn't make them a member.
  bool accept(const std::string& guest, int guild) {
    server->change([&] { acceptInvitation(*server, who(guest), guild); });
    // This would also be true for a guest who was in the guild before, so the tests call it only
    // for players who are outside at that moment.
    return guildIdOf(who(guest)) == guild;
  }
};

TEST_F(GuildInvitations, AreRejectedForPlayersWhoCannotJoin) {
  // The guest has the same shortcoming as in the test of joining, but invitations report it with a
  // separate code.
  EXPECT_EQ(errorForInviting("newcomer"), ErrorCode::GUILD_INVITE_ZONE_NOT_YET_COMPLETED);
  EXPECT_EQ(errorForInviting("Milo"), ErrorCode::ALREADY_IN_A_GUILD);
}

TEST_F(GuildInvitations, AreMailedOnlyOnce) {
  // The guest must be online before the invitation is sent in order to hear of the new mail.
  as("staff");  // logs in
  EXPECT_EQ(errorForInviting("staff"), 0);
  EXPECT_TRUE(as("staff").heard(MailDALC::NEW_MESSAGE));

  EXPECT_EQ(errorForInviting("staff"), ErrorCode::GUILD_ALREADY_INVITED);
}

TEST_F(GuildInvitations, LetPlayerJoinOnlyTheirGuild) {
  ASSERT_EQ(errorForInviting("staff"), 0);

  // The attempt with the wrong guild comes first, which also shows that it doesn't use up the
  // invitation.
  EXPECT_FALSE(accept("staff", NIGHT_OWLS));
  EXPECT_TRUE(accept("staff", SKYWARDENS));
}

TEST_F(GuildInvitations, CannotBeUsedAgainAfterKick) {
  ASSERT_EQ(errorForInviting("staff"), 0);
  ASSERT_TRUE(accept("staff", SKYWARDENS));

  // The kick makes the guest an outsider again. If accepting hadn't used up the invitation, the
  // guest could now return against the guild's will.
  ASSERT_EQ(errorForRankChange("veteran", "staff", GuildDALC::KICK), 0);

  EXPECT_FALSE(accept("staff", SKYWARDENS));
}

TEST_F(GuildInvitations, AreCancelledByKick) {
  ASSERT_EQ(errorForInviting("Odo"), 0);
  ASSERT_EQ(errorForAccepting("veteran", "Odo"), 0);  // Odo joins without using the invitation

  // At this point the invitation is still unused. The kick itself has to cancel it, unlike in the
  // test above, where accepting did.
  ASSERT_EQ(errorForRankChange("veteran", "Odo", GuildDALC::KICK), 0);

  EXPECT_FALSE(accept("Odo", SKYWARDENS));
}

TEST_F(GuildInvitations, ExpireAfterWeek) {
  // In seconds, 604800. The clock is moved one second further, so the invitation is just past its
  // end.
  constexpr int week = 7 * 24 * 60 * 60;
  ASSERT_EQ(errorForInviting("Pip"), 0);

  tellServer("clock +" + std::to_string(week + 1));

  EXPECT_FALSE(accept("Pip", SKYWARDENS));
}

TEST_F(GuildInvitations, AreAcceptedByResidents) {
  ASSERT_EQ(errorForInviting("Pip"), 0);

  tellServer("residents follow");  // lets residents do what they have been invited to

  EXPECT_EQ(guildIdOf(who("Pip")), SKYWARDENS);
}

// Chat

struct GuildChat : Guilds {
  void say(const std::string& text) {
    as("veteran").ask(ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, text}});
  }
  // Looks among the messages this player has received. It is meaningful only for players who were
  // logged in when the message was sent.
  bool hears(const std::string& name, const std::string& text) {
    return as(name).heard(ChatDALC::GUILD_MESSAGE, {{CHAT_MESSAGE, text}}).has_value();
  }
};

TEST_F(GuildChat, ReachesOnlyMembers) {
  for (const char* name : {"Iris", "Quill", "Milo"}) as(name);  // logs them in
  // Quill is kicked after logging in, so his client is still connected when the veteran speaks.
  // The server has to choose the recipients by their membership at that time.
  ASSERT_EQ(errorForRankChange("veteran", "Quill", GuildDALC::KICK), 0);

  say("Hello");

  // Shows that the message was delivered at all, without which the two negative checks would prove
  // nothing.
  EXPECT_TRUE(hears("Iris", "Hello"));
  EXPECT_FALSE(hears("Quill", "Hello")) << "a former member";
  EXPECT_FALSE(hears("Milo", "Hello")) << "a member of another guild";
}

TEST_F(GuildChat, KeepsLatestHundredMessages) {
  // One message more than the log holds: number 1 is dropped, and 2 to 101 remain, oldest first.
  for (int number = 1; number <= 101; ++number) say(std::to_string(number));

  const auto log = as("Iris").ask(ChatDALC::LOAD_GUILDLOGS).getObjects(GUILD_MSG_OBJ);

  ASSERT_EQ(log.size(), 100u);
  EXPECT_EQ(log.front().getString(CHAT_MESSAGE), "2");
  EXPECT_EQ(log.back().getString(CHAT_MESSAGE), "101");
}

}  // namespace
