// Wrong values in a database that has seen some life: they can be read as JSON, and make no sense.

#include "dalcs/ChatDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "model/event/EventRef.h"
#include "runtime/core/Flaws.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::HasSubstr, testing::IsEmpty;

namespace {

constexpr double DAY = 86'400'000;

// Of a list, and of what is kept by numbers, the first entry stands for all.
void addPlaces(const Json& value, const Json::json_pointer& place,
               std::vector<Json::json_pointer>& places) {
  places.push_back(place);
  bool counted = false;
  for (const auto& [key, part] : value.items())
    if (value.is_structured() && !(std::isdigit(key[0]) && std::exchange(counted, true)))
      addPlaces(part, value.is_array() ? place / 0 : place / key, places);
}

void spoil(Json& record, int round) {
  static const Json damages[] = {nullptr, "x", -1, 2'000'000'000, 1e30, Json::array(), {{"x", 1}}};
  std::vector<Json::json_pointer> places;
  addPlaces(record, Json::json_pointer(), places);
  record[places[round % places.size()]] =
      damages[(round + round / places.size()) % std::size(damages)];
  if (record.is_null()) record = "x";  // or there would be none
}

struct Damage : testing::Test {
  Damage() {
    Loop::setWallClock(SCRIPT_DATE);
    server = make<Server>(testSettings(file));
  }
  ~Damage() override {
    catchFlaws(nullptr);
    server = nullptr;
    std::filesystem::remove_all(folder);
    Loop::setWallClock(SCRIPT_DATE);
  }

  void control(const std::string& line) { ASSERT_EQ(server->control(line), "ok") << line; }
  void ask(const char* player, int dalc, Action action, const Json& request) {
    const auto client = make<Client>(*server);
    client->enter(std::string(player) + "@local.test");
    ASSERT_EQ(errorOf(client->ask(dalc, action.code, toServerObject(request))), 0) << request;
  }
  void enterGauntlet(const char* player) {
    ask(player, ServerPlugin::EVENT_DALC, EventDALC::EVENT_ENTER,
        {{EVENT_TYPE, EventRef::EVENT_TYPE_PVP}});
  }

  void live() {
    constexpr int chat = ServerPlugin::CHAT_DALC, friends = ServerPlugin::FRIEND_DALC;
    ask("veteran", ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_SUMMON,
        {{GUILD_ZONE_RAID_ID, 1}});
    for (const char* line :
         {"guild newcomer MossyPaws 4", "friends veteran newcomer staff", "strike veteran 1 300",
          "mail newcomer {}", "mail veteran {}", "score veteran 1 320", "residents chat"})
      control(line);
    enterGauntlet("veteran");
    ask("veteran", chat, ChatDALC::ONE_TO_ONE_MESSAGE, {{CHARACTER_ID, 1}, {CHAT_MESSAGE, "Hi"}});
    ask("veteran", chat, ChatDALC::IGNORE, {{CHARACTER_ID, 5}});
    ask("newcomer", friends, FriendDALC::SEND_CHARID_REQUEST, {{CHARACTER_ID, 6}});
    ask("newcomer", friends, FriendDALC::SEND_GIFT, {{FRIEND_GIFT_ALL, true}, {FRIEND_CHARID, 0}});
    ask("staff", chat, ChatDALC::MUTE,
        {{CHARACTER_ID, 1},
         {CHARACTER_CHAT_MUTE_TIME, 3600},
         {CHARACTER_CHAT_MUTE_REASON, 1},
         {CHAT_LOG, ""}});
  }

  // Somebody changes what is stored. Gives what the server says of that at its start.
  std::string restartAfter(const std::function<void(Accounts& accounts)>& change) {
    server = nullptr;
    {
      Accounts accounts(file);
      change(accounts);
      accounts.save();
    }
    testing::internal::CaptureStderr();
    server = make<Server>(testSettings(file));
    return testing::internal::GetCapturedStderr();
  }

  void expectLogIn(const char* player) {
    const std::string login = std::string(player) + "@local.test";
    EXPECT_EQ(errorOf(make<Client>(*server)->enter(login)), 0) << player;
  }

  const std::string folder = testing::TempDir() + "damage" + std::to_string(getpid());
  const std::string file = folder + "/accounts.db";
  Ref<Server> server;
};

TEST_F(Damage, OfAnEventIsNamedAndCostsNobodyTheirPointsOrTheGame) {
  live();
  const auto firstRun = [](const Accounts& accounts) {
    for (const auto& [key, run] : accounts.shelf("eventRuns").all())
      if (run.at("type") == EventRef::EVENT_TYPE_PVP) return key;
    return Json();
  };
  const auto pointsOf = [&] {
    return *server->accounts.shelf("event " + firstRun(server->accounts).get<std::string>())
                .find(2);
  };
  const Json before = pointsOf();
  for (const auto& [key, value] : std::initializer_list<std::pair<const char*, Json>>{
           {"type", 50}, {"start", 1e12}, {"end", 1e12}, {"hours", -1}, {"event", "x"}}) {
    SCOPED_TRACE(key);
    const std::string said = restartAfter([&, &key = key, &value = value](Accounts& accounts) {
      accounts.shelf("eventRuns").edit(firstRun(accounts))[key] = value;
    });
    EXPECT_THAT(said, HasSubstr("of \"eventRuns\" can't be read and is put aside"));
    expectLogIn("veteran");
    enterGauntlet("veteran");
    EXPECT_EQ(pointsOf().at(EVENT_POINTS), before.at(EVENT_POINTS));
  }
}

TEST_F(Damage, OfOnePlayerKeepsNobodyElseFromTheirPrizes) {
  live();
  restartAfter([](Accounts& accounts) { accounts.withId(2)->state().erase(CHARACTER_TICKETS); });
  Loop::setWallClock(SCRIPT_DATE + 8 * DAY);
  testing::internal::CaptureStderr();
  Loop::step(1000);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("player 2 at the end of an event"));
  for (const auto& [key, run] : server->accounts.shelf("eventRuns").all())
    EXPECT_EQ(run.contains("settled"), run.at("end") < Loop::wallClock()) << key;
}

// Round by round something else is wrong on each shelf and in two players. The others play on.
struct DamageOfAnyKind : Damage, testing::WithParamInterface<int> {};

TEST_P(DamageOfAnyKind, KeepsNobodyElseOutAndStopsNothing) {
  live();
  server = nullptr;
  const auto whole = folder + "/whole";
  std::filesystem::copy(file, whole);
  std::vector<std::string> failures;
  catchFlaws([&](const std::string& flaw) {
    if (flaw.starts_with("the server failed")) failures.push_back(flaw);
  });
  for (int round = GetParam(); round < 70; round += 7) {
    SCOPED_TRACE("round " + std::to_string(round));
    std::filesystem::copy(whole, file, std::filesystem::copy_options::overwrite_existing);
    Loop::setWallClock(SCRIPT_DATE);
    restartAfter([&](Accounts& accounts) {
      std::vector<std::string> shelves{"approachedBy",   "chatRates", "counters",  "eventRuns",
                                       "friendRequests", "friends",   "gifts",     "guildChats",
                                       "guilds",         "ignored",   "mailboxes", "mutes",
                                       "residents",      "sayings",   "setUp",     "talks"};
      for (const auto& [key, run] : accounts.shelf("eventRuns").all())
        shelves.push_back("event " + key.get<std::string>());
      for (const std::string& name : shelves)
        for (const auto& [key, record] : accounts.shelf(name).all()) {
          spoil(accounts.shelf(name).edit(key), round);
          break;
        }
      for (int player : {3, 5}) spoil(accounts.withId(player)->state(), round);
    });
    for (double days : {0, 1, 8}) {
      Loop::setWallClock(SCRIPT_DATE + days * DAY + 60'000);
      Loop::step(1000);
      for (const char* player : {"newcomer", "veteran"}) expectLogIn(player);
      for (const char* habit : {"chat", "answer", "befriend", "gift", "admit", "talk", "raid"})
        control(std::string("residents ") + habit);
    }
    EXPECT_THAT(failures, IsEmpty());
    failures.clear();
    server = nullptr;
  }
}

INSTANTIATE_TEST_SUITE_P(, DamageOfAnyKind, testing::Range(0, 7));

}  // namespace
