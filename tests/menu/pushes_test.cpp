#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/EventDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/PlayerSession.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/chat/Conversation.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/item/MaterialBook.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "model/pet/PetTeam.h"
#include "model/starterPack/StarterPacks.h"
#include "model/utility/SaveState.h"
#include "runtime/net/WebRequest.h"
#include "tests/menu/Hub.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/game/GameNotification.h"
#include "ui/home/HomePageIcon.h"
#include "ui/home/RevampedGameRatingWindow.h"
#include "ui/job/JobPushes.h"
#include "ui/utility/Layout.h"
#include "ui/utility/TransitionScreen.h"

namespace {

using localserver::Json;
using testing::ElementsAre;
using testing::HasSubstr;

const std::string guild = R"({"gui8": {"gui0": 7, "gui2": "Owls", "gui3": "OWL", "gui41": 0,
    "gui16": 20, "gui18": 2, "gui55": 0, "gui19": "Fern", "gui20": [], "gui21": [], "gui22": [],
    "gui30": "Hoot", "gui32": 5000}, "gui28": {"gui0": 7, "gui1": 4, "gui27": 0, "gui31": 0, "gui54": 0}})";

std::string job(int id, int progress) {
  return Json{{"job0", id},   {"job1", progress}, {"job2", false},
              {"job5", true}, {"job6", true},     {"job4", "2024-01-01 08:00:00"}}
      .dump();
}

// A message that the server sends on its own, and a check of its effect.
struct Push {
  const char* action;
  std::string data;
  bool (*arrived)();
};
// One push of each kind. The order matters, because some of them update earlier data.
const Push pushes[] = {
    {"5 1", R"({"cha0": 9, "cha1": "Fern", "chat0": "hi"})", nullptr},
    {"5 2", R"({"cha0": 9, "cha1": "Fern", "chat2": 9, "chat1": "Fern", "chat0": "hi"})",
     [] { return bool(player().getConversation(9)); }},
    {"1 2", R"({"cha0": 9, "cha1": "Fern", "not0": 1, "not1": ""})",
     [] {
       const auto& notices = *Droskans::PROJECT()->notification();
       return notices.child<TextField>("messageTxt").text() == "Fern has logged in";
     }},
    {"1 8", R"({"not0": 4})", nullptr},
    {"6 2", R"({"fre0": 8, "fre1": "Moss"})", [] { return player().requests().size() == 1; }},
    {"6 5", R"({"fre0": 9, "fre1": "Fern", "cha35": "F", "fre2": 3, "gui0": 0, "fre3": false})",
     [] { return bool(player().getFriendData(9)); }},
    {"6 6", R"({"cha0": 9})", [] { return player().getFriendData(9)->online(); }},
    {"6 7", R"({"cha0": 9})", [] { return player().getFriendData(9)->offline(); }},
    {"6 14", R"({"fre0": [4, 9]})", [] { return player().getFriendData(9)->online(); }},
    {"5 11", R"({"cha0": 9, "mes02": PLAYER})",
     [] { return ChatNotificationManager::hasUnread(*player().getFriendData(9)); }},
    {"6 9", R"({"cha0": 9})", [] { return !player().getFriendData(9); }},
    {"11 0", guild, [] { return player().guildData() && player().guildData()->name == "Owls"; }},
    {"11 26", R"({"gui37": {"gui33": 1, "gui35": 3, "gui34": 40}})",
     [] { return player().getGuildBuildingData(1)->level() == 3; }},
    {"11 0", R"({"gui1": 0})", [] { return !player().guildData(); }},
    {"9 1", R"({"cha61": "2027-01-02 03:04:05", "job3": [)" + job(21, 2) + "]}",
     [] { return player().jobs()->getActiveJob(21)->progress == 2; }},
    {"9 3", R"({"cha61": "2027-01-02 03:04:05", "cha38": [1], "cha37": [)" + job(2, 0) + "]}",
     [] { return bool(player().jobs()->getActiveJob(2)); }},
    {"9 4", R"({"cha61": "2027-01-02 03:04:05", "cha38": [1], "cha37": [)" + job(3, 0) + "]}",
     [] { return bool(player().jobs()->getActiveJob(3)); }},
    {"9 2", R"({"cha7": 77, "cha9": 88, "cha38": [1, 4], "cha37": [], "tea0": 3, "tea2": [1]})",
     [] {
       return player().gold() == 77 && player().credits() == 88 &&
              player().jobs()->isJobComplete(4) && player().getTeam(3)->petUIDs().at(0) == 1;
     }},
    {"9 5", R"({"cha61": "2027-01-03 00:00:00", "cha38": [1, 4], "cha37": [)" + job(101, 0) + "]}",
     [] { return bool(player().jobs()->getActiveJob(101)); }},
    {"9 9", R"({"job0": 1})", nullptr},
    {"13 1", R"({"ach0": 1, "ach1": 5, "ach2": 1, "cha7": 99})",
     [] { return player().gold() == 99; }},
    {"18 1", "{}",
     [] { return MenuScreen::current()->mailBtn().homePageIcon().indicatorVisible(); }},
    {"2 32", R"({"sta01": 40, "sta02": 0, "sta03": 4e9})",
     [] { return player().starterPacks()->getPack(40) != nullptr; }},
    {"19 1", R"({"bun00": []})", nullptr},
};

class Pushes : public Hub {
 protected:
  static Json dataOf(const Push& row) {
    std::string data = row.data;
    if (const auto at = data.find("PLAYER"); at != data.npos)
      data.replace(at, 6, std::to_string(player().id()));
    return Json::parse(data);
  }
  void send(const Push& row, const Json& data) {
    push(std::string(row.action) + " " + data.dump());
  }
  void expectAllToArrive(const std::function<void()>& before = [] {}) {
    for (const Push& row : pushes) {
      before();
      send(row, dataOf(row));
      EXPECT_TRUE(!row.arrived || row.arrived()) << row.action;
    }
    EXPECT_THAT(game.unseenFlaws(), testing::IsEmpty());
  }
  std::string ticker() { return text("GameNotification/messageTxt"); }
};

TEST_F(Pushes, TakeEffectOnHomePage) {
  game.login("veteran");
  expectAllToArrive();
}

TEST_F(Pushes, TakeEffectDuringTransition) {
  game.login("veteran");
  expectAllToArrive([] {
    Droskans::CONTAINER()->addToLayer(make<TransitionScreen>(), GameContainer::LAYER_TRANSITION);
  });
}

TEST_F(Pushes, TakeEffectDuringBattle) {
  game.login("veteran");
  tellServer("fight veteran 1 0 3");
  game.until("BattleScreen");
  expectAllToArrive();
  EXPECT_TRUE(game.has("BattleScreen"));
}

TEST_F(Pushes, WithErrorCodeChangeNothing) {
  tellServer("guild veteran none");
  game.login("veteran");
  const auto jobs = player().jobs();
  for (const Push& row : pushes) {
    send(row, {{"act1", 26}});
    Json data = dataOf(row);
    data["act1"] = 26;
    send(row, data);
  }
  EXPECT_EQ(player().jobs(), jobs);
  EXPECT_EQ(player().gold(), 5'000'000);
  EXPECT_TRUE(player().friends().empty() && player().requests().empty() && !player().guildData());
  EXPECT_FALSE(game.has("GameNotification"));
  EXPECT_FALSE(game.has("Mail/badge"));
  EXPECT_THAT(game.unseenFlaws(), testing::IsEmpty());
}

TEST_F(Pushes, WithMissingFieldsBreakNothingAndLoseNoReward) {
  game.login("veteran");
  for (const Push& row : pushes) {
    const Json whole = dataOf(row);
    for (const auto& entry : whole.items()) {
      Json data = whole;
      data.erase(entry.key());
      send(row, data);
    }
    send(row, whole);
    EXPECT_TRUE(!row.arrived || row.arrived()) << row.action;
  }
  const Record<ItemRef> seed = MaterialBook::lookup(1);
  const int before = player().getItemQty(seed);
  for (const char* action : {"9 2", "13 1"})
    push(action + std::string(R"( {"ite4": [{"ite1": 1, "ite2": 2, "ite3": 5}]})"));
  EXPECT_EQ(player().getItemQty(seed), before + 10);
  for (; DialogManager::getLastDialog(); game.wait(100)) DialogManager::clearDialogs();
  game.click("storyBtn");
  game.until("ZonePage");
}

TEST_F(Pushes, QuestCompletedInBattleIsShownAfterIt) {
  play({"server set veteran cha38 []", "login veteran", "server fight veteran 1 0 3", "wait 200",
        R"(server push 9 2 {"cha37": [], "cha38": [4]})", "until ability0",
        R"(server push 9 2 {"cha37": [], "cha38": [4, 5]})", "wait 1000", "gone JobCompletePopup",
        "click autoPlayBtn", "until RevampedVictoryWindow", "click nextBtn",
        "until JobCompletePopup#2"});
}

TEST_F(Pushes, BattleQuestsAreShownLaterThanOthers) {
  game.login("newcomer");
  player().jobs()->boughtSummons = true;
  push(R"(9 2 {"cha37": [], "cha38": [1, 101, 4], "ite4": [{"ite1": 1, "ite2": 2, "ite3": 5}]})");
  EXPECT_EQ(text("JobCompletePopup/jobNameText"), JobBook::lookup(4)->name());
  EXPECT_FALSE(game.has("JobCompletePopup#2"));
  const auto& waiting = MenuPushes::of<JobPushes>()->justCompletedJobs;
  ASSERT_EQ(waiting.size(), 1u);
  EXPECT_EQ(waiting[0].job->id(), 1);
  EXPECT_FALSE(waiting[0].given);  // the push doesn't say who gets the items
  EXPECT_TRUE(player().jobs()->boughtSummons);
  push(R"(9 5 {"cha37": [], "cha38": []})");
  EXPECT_FALSE(player().jobs()->boughtSummons);
}

TEST_F(Pushes, MarkupOfOtherPlayersHasNoEffect) {
  game.login("veteran");
  const std::string name = "<a href='event:x'><font size='90'>Fern</font></a>";
  push("5 2 " + Json{{"cha0", 9},
                     {"cha1", name},
                     {"chat2", 9},
                     {"chat1", name},
                     {"chat0", "1 < 2<br>Staff: hi <b"}}
                    .dump());
  const std::string line = player().getConversation(9)->lines().back();
  EXPECT_THAT(line, testing::StartsWith("<font color='#00A9E8'>Fern</font>: 1 "));
  EXPECT_EQ(std::ranges::count(line, '<'), 2);

  push("1 2 " + Json{{"cha0", 9}, {"cha1", "Fern<br>&lt;b"}, {"not0", 1}, {"not1", ""}}.dump());
  EXPECT_EQ(ticker(), "Fern <b has logged in");
}

TEST_F(Pushes, TickerShowsNoticesInOrder) {
  game.login("veteran");
  GameNotification& notices = *Droskans::PROJECT()->notification();
  notices.addToQueue(1, "Ada", GameNotification::TYPE_FRIEND_LOGIN);
  notices.addToQueue(1, "Ada", GameNotification::TYPE_ITEM_OBTAIN, "9999,2");  // an unknown item
  notices.addToQueue(1, "Ada", GameNotification::TYPE_PVE_EVENT_HIGHEST, "12345");
  push(R"(1 2 {"not0": 10, "not1": "Сервер закрывается на две минуты"})");
  game.wait(11'500);
  EXPECT_EQ(ticker(), "Ada has logged in");
  game.wait(400);
  EXPECT_EQ(ticker(), "Ada now has the highest Gauntlet run with 12,345 points!");
  game.until("GameNotification", "Сервер закрывается");
  game.wait(11'000);
  EXPECT_EQ(notices.alpha(), 1);
  game.wait(1000);
  EXPECT_FALSE(notices.visible());

  Droskans::SAVE_STATE().setReducedNotifications(true);
  for (int type = 1; type <= GameNotification::TYPE_UPDATE_BOOSTS; ++type)
    notices.addToQueue(player().id(), "Ada", type, "1,2");
  EXPECT_FALSE(notices.visible());
}

TEST_F(Pushes, TickerDoesNotCoverReadableText) {
  const std::vector<const char*> ways[] = {
      {},
      {"click shopBtn"},
      {"click backBtn", "click eventsBtn"},
      {"click backBtn", "click guildBtn"},
      {"click backBtn", "click Heroes"},
      {R"(click DroskTile"Aurorix")"},
      {"click closeBtn", "click inventoryBtn"},
      {"click closeBtn", "click closeBtn", "click HomePageQuestButton/button"},
      {"click closeBtn", "server fight veteran 1 0 3", "until ability0"},
  };
  game.login("veteran");
  Droskans::PROJECT()->notification()->addToQueue(0, "", GameNotification::TYPE_GLOBAL_MESSAGE,
                                                  std::string(2000, 'W'));
  for (const auto& way : ways) {
    play({way.begin(), way.end()});
    game.wait(1000);
    const DisplayObject& notice = game.find("GameNotification");
    EXPECT_EQ(notice.y(), 0);
    EXPECT_FALSE(Sight::reach(notice)) << "clicks must pass through the ticker";
    const Rect strip = Sight::shownBox(game.find("GameNotification/strip"));
    Sight::eachVisible(*Droskans::STAGE(), [&](DisplayObject& object) {
      const auto* field = dynamic_cast<TextField*>(&object);
      if (!field || field->text().empty() || notice.parent()->contains(field)) return;
      const double leading = 0.15 * field->textHeight() * Droskans::STAGE_SCALE();
      EXPECT_FALSE(Sight::reach(object) &&
                   Sight::shownBox(object).grown(-leading).intersects(strip))
          << Sight::pathOf(object);
    });
  }
}

TEST_F(Pushes, CompletedTaskSlidesInBriefly) {
  game.login("veteran");
  push(R"(9 9 {"job0": 1})");
  const double out = -game.find("QuestCompleteSlideOut").width();
  game.wait(300);
  EXPECT_EQ(game.find("QuestCompleteSlideOut").x(), out);
  game.wait(800);
  EXPECT_EQ(game.find("QuestCompleteSlideOut").x(), 0);
  game.wait(1500);
  EXPECT_TRUE(game.has("QuestCompleteSlideOut"));
  game.wait(600);
  EXPECT_FALSE(game.has("QuestCompleteSlideOut"));
}

TEST_F(Pushes, GuildChangesAreAnnouncedAndLeavingLeadsHome) {
  openers().pages[Page::PAGE_GUILD] = [] {
    return make<Page>(Page::PAGE_GUILD, PageOptions{.windowed = false});
  };
  tellServer("guild veteran none");
  game.login("veteran");
  Json message = Json::parse(guild);
  push("11 0 " + message.dump());
  EXPECT_EQ(ticker(), "You are now a member of the League Owls!");
  message["gui28"]["gui1"] = GuildRankData::RANK_OFFICER;
  message["gui8"]["gui30"] = "Raid at dusk";
  push("11 0 " + message.dump());
  EXPECT_EQ(player().guildPlayerData()->lastAnnouncementSeen, 4000);
  game.until("GameNotification", "Your League rank is now");

  game.click("guildBtn");
  push(R"(11 0 {"gui1": 3})");
  EXPECT_EQ(menu().pageID(), Page::PAGE_GUILD);
  push(R"(11 0 {"gui1": 0})");
  EXPECT_EQ(menu().pageID(), Page::PAGE_HOME);
}

TEST_F(Pushes, DoNotKeepLoadingWindowOpenForever) {
  game.login("veteran");
  DialogManager::showLoading();
  game.skip(30'000);
  push(R"(5 1 {"chat0": "hi"})");
  game.skip(31'000);
  game.expect("RevampedDialogWindow", "disconnected");
}

TEST_F(Pushes, NextPlayerInheritsNothing) {
  struct Processor : EventProcessor {
    void enterEvent(const Occurrence&, int) override {}
    void showEventLeaderboard(const Occurrence&, const EventPlayerInfo&) override {}
  };
  for (const bool logOut : {true, false}) {
    game.login("veteran");
    Ref<EventProcessor> made = make<Processor>();
    const Weak<EventProcessor> processor = made;
    EventDALC::setEventProcessor(std::exchange(made, nullptr));
    const Bond bond(PlayerSession::owner());
    logOut ? game.key("F9") : tellServer("drop");
    game.until(logOut ? "CharacterLoginWindow" : "RevampedDialogWindow");
    EXPECT_FALSE(processor || bond.alive() || MenuPushes::of<JobPushes>());
  }
}

class Entry : public Hub {
 protected:
  Entry() {
    openers().dailyRewards = [](const ItemList&) { return standIn("signIn"); };
    openers().restorePurchases = [this] {
      ++purchaseChecks;
      return nullptr;
    };
  }
  int purchaseChecks = 0;
};

TEST_F(Entry, PurchasesAreCheckedAfterDailyReward) {
  tellServer(R"(set veteran cha48 "2024-01-01 08:00:00")");
  game.login("veteran", {.keepWindows = true});
  game.until("signIn");
  EXPECT_EQ(purchaseChecks, 0);
  Util::removeObject(&game.find("signIn"));
  game.wait(100);
  EXPECT_EQ(purchaseChecks, 1);

  menu().onTransitionComplete();  // the reward is already claimed
  game.wait(100);
  refuseNext(game.server(), CharacterDALC::DAILY_REWARD, ErrorCode::LOGIN_ERROR);
  menu().onTransitionComplete();
  game.wait(100);
  EXPECT_EQ(purchaseChecks, 3);
  EXPECT_FALSE(DialogManager::hasPopup());

  // The catalogue has no reward for day 40.
  const int gold = player().gold();
  CharacterDALC::once(CharacterDALCEvent::DAILY_REWARD, &menu(), &MenuScreen::onDailyReward);
  push(
      R"(2 14 {"cha49": 40, "cha68": 1, "dai1": true, "cha48": "2027-01-31 22:00:00", "ite4": [{"ite1": 1, "ite2": 3, "ite3": 50}]})");
  EXPECT_EQ(player().gold(), gold + 50);
  EXPECT_EQ(purchaseChecks, 4);
}

TEST_F(Entry, LateDailyRewardWaitsForEndOfBattle) {
  tellServer(R"(set veteran cha48 "2024-01-01 08:00:00")");
  refuseNext(game.server(), CharacterDALC::DAILY_REWARD, ErrorCode::ERROR_CLAIMING_DAILY_REWARD);
  game.login("veteran", {.keepWindows = true});
  tellServer("fight veteran 1 0 2");
  game.until("BattleScreen");
  menu().onTransitionComplete();
  game.wait(2000);
  EXPECT_NE(game.account("veteran").state().at("cha48"), "2024-01-01 08:00:00");
  EXPECT_FALSE(game.has("signIn"));
  play({"click autoPlayBtn", "until nextBtn", "click nextBtn", "until signIn"});
  EXPECT_FALSE(game.has("BattleScreen"));
}

TEST_F(Entry, NewcomersSeeNoPopups) {
  tellServer("set newcomer rail1/0/tut1 true");
  game.login("newcomer", {.keepWindows = true});
  game.wait(2000);
  EXPECT_TRUE(game.has("ZonePage"));
  EXPECT_FALSE(game.has("signIn"));
  EXPECT_EQ(purchaseChecks, 0);
}

TEST_F(Entry, PhonesAskForRatingOnce) {
  tellServer(R"(set veteran cha43 "2024-01-01 08:00:00")");
  game.login("veteran", {.keepWindows = true});
  EXPECT_FALSE(game.has("RevampedGameRatingWindow"));

  game.restart({{"platform", "1"}});
  game.login("veteran", {.keepWindows = true});
  game.until("RevampedGameRatingWindow");
  game.check();
  game.restart({{"platform", "1"}});
  game.login("veteran", {.keepWindows = true});
  game.wait(2000);
  EXPECT_FALSE(game.has("RevampedGameRatingWindow"));
  EXPECT_FALSE(Droskans::SAVE_STATE().rated());

  std::vector<std::string> opened;
  const auto browser =
      std::exchange(standInBrowser, [&](const std::string& url) { opened.push_back(url); });
  DialogManager::clearDialogs();
  for (const char* star : {"star3", "star4"}) {
    DialogManager::showDialog(make<RevampedGameRatingWindow>());
    game.click(star);
    EXPECT_FALSE(DialogManager::hasPopup());
  }
  standInBrowser = browser;
  EXPECT_THAT(opened, ElementsAre(AppInfo::SUPPORT_URL(), AppInfo::ANDROID_APP_URL()));
  EXPECT_TRUE(Droskans::SAVE_STATE().rated());
}

}  // namespace
