#include <asio/ip/tcp.hpp>

#include "Droskans.h"
#include "extensions/DroskansNative.h"
#include "model/achievements/AchievementBook.h"
#include "model/achievements/Achievements.h"
#include "model/adjust/AdjustController.h"
#include "model/app/AppInfo.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/gamecenter/GameCenter.h"
#include "model/pet/PetBook.h"
#include "model/supersonic/VideoOfferBook.h"
#include "model/utility/SaveState.h"
#include "runtime/display/TextField.h"
#include "runtime/net/Network.h"
#include "runtime/net/WebRequest.h"
#include "tests/platform/Playing.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/social/SocialUtil.h"
#include "ui/supersonic/Supersonic.h"
#include "ui/supersonic/WatchBtn.h"

using localserver::Json;
using namespace testing;

constexpr std::string_view DESIGN = GameAnalyticsCategory::DESIGN;

TEST(VersionCheck, BrokenFileIsNotNewVersion) {
  const struct {
    int platform;
    const char *path, *content;
  } cases[] = {{1, "/Version.xml", ""},
               {1, "/Version.xml", "<html><body>Come back later"},
               {6, "/swf_version.txt", "\n"}};
  for (const auto& [platform, path, content] : cases) {
    Playing start(platform);
    start.game.server().content().put(path, content);
    start.play("click playBtn; expect RevampedDialogWindow Reconnect");
  }
}

TEST(VersionCheck, AcceptsFilesSavedByWindowsEditors) {
  const std::u16string list = u"\uFEFF<a><version id=' 1.2.4\n' platforms='android'/></a>";
  const struct {
    int platform;
    const char* path;
    std::string content;
  } cases[] = {{1, "/Version.xml", {reinterpret_cast<const char*>(list.data()), 2 * list.size()}},
               {6, "/swf_version.txt", "\uFEFF1.2.4\r\n"}};
  for (const auto& [platform, path, content] : cases) {
    Playing start(platform);
    start.game.server().content().put(path, content);
    start.play("click playBtn; until MenuScreen");
  }
}

TEST(Analytics, EventsAreSignedAndLimitedByKind) {
  Playing app(7);
  GameAnalytics::instance().trackEvent(DESIGN, "too_early");
  Device::current().system = "Mac OS 10.13.6";
  app.game.login("veteran");
  for (double hours : {0.0, 23.9, 0.2}) {
    Loop::setWallClock(Loop::wallClock() + hours * 3'600'000);
    GameAnalytics::instance().trackEvent(DESIGN, "always", {{"name", "Rex"}, {"won", true}});
    GameAnalytics::instance().trackEventDaily(DESIGN, "daily");
    GameAnalytics::instance().trackEventOnce(DESIGN, "once");
  }
  app.game.wait(3000);
  for (const auto& [id, count] :
       {std::pair("too_early", 0u), {"login", 1}, {"always", 3}, {"daily", 2}, {"once", 1}})
    EXPECT_EQ(app.tracked(id).size(), count) << id;
  const Json event = app.tracked("always").at(0);
  EXPECT_EQ(event.at("data"), (Json{{"name", "Rex"}, {"won", true}}));
  EXPECT_EQ(event.at("os_version"), "mac_osx 10.13");
  EXPECT_EQ(event.at("user_id"), std::to_string(app.player().id()));
  EXPECT_FALSE(app.tracked("once").at(0).contains("data"));

  int status = 0;
  WebRequest::postJson(
      AppInfo::address("analyticsUrl") + "/v2/" + AppInfo::setting("analyticsGameKey") + "/events",
      "[]", nullptr, [&](const WebReply& reply) { status = reply.status; },
      {.headers = {{"Authorization", "forged"}}});
  app.game.wait(50);
  EXPECT_EQ(status, 401);
}

TEST(Services, FailuresNeverPreventLogIn) {
  for (const char* switches : {"games:silent,advertising:silent,billing:silent",
                               "games:garbage,advertising:garbage,billing:garbage",
                               "games:absent,social:absent,advertising:fail,billing:fail"}) {
    SCOPED_TRACE(switches);
    Playing app(1, switches);
    app.play("server web analytics 200 <html>; wait 9000; login veteran; wait 4000");
    EXPECT_EQ(app.player().name(), "Rowan");
    EXPECT_FALSE(DialogManager::isLoading());
    app.play(R"(device heard supersonic ["init","0000a001","phone-of-rowan"])");
  }
}

TEST(Services, FailedSignInLeavesTitleScreenUsable) {
  const struct {
    int platform;
    const char *switches, *lines;
  } cases[] = {
      {1, "social:absent",
       "click facebookBtn; expect descTxt currently unsupported; click \"Close\""},
      {1, "social:cancel", "click facebookBtn; expect descTxt Error logging into; click \"Close\""},
      {2, "social:silent",
       "click facebookBtn; skip 180000; expect descTxt Error logging into; click \"Close\""},
      {2, "social:garbage",
       "click facebookBtn; expect descTxt try again; click \"Close\"; device social ok; click "
       "facebookBtn;"
       "until CharacterSelectWindow; click CharacterSelectTile\"Rowan\"; click yesBtn; until "
       "MenuScreen"},
      // An address that only mentions the success page doesn't count as a log-in.
      {7, "social:garbage",
       "click facebookBtn; wait 1000; click FacebookLogin/closeBtn; click \"Close\""},
      {1, "games:absent", "click googleplayBtn"},
      {1, "games:fail",
       "until playBtn; wait 2000; device games silent; click googleplayBtn; wait 51000"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.switches);
    Playing app(each.platform, each.switches);
    // The player has logged in on this device before.
    app.game.login("veteran");
    app.game.restart(app.launch);
    app.play(each.lines);
    if (!app.game.has("MenuScreen")) app.game.login("veteran");
    EXPECT_EQ(app.player().name(), "Rowan");
  }
}

TEST(Services, SlowSignInSucceedsOnNextTry) {
  Playing app(1, "social:silent");
  app.play("click facebookBtn; skip 180000; click \"Close\"; device social ok");
  Device::current().sharing->authenticate("");  // the player finishes logging in only now
  app.play("wait 1000; click facebookBtn; until CharacterSelectWindow");
}

TEST(Services, OfferWallPaysLoggedInPlayer) {
  Playing app(1, "games:slow");
  app.play("until playBtn; wait 120000; login veteran");
  EXPECT_THAT(app.heard("supersonic"), ElementsAre(EndsWith(R"("rowan"])")));
}

TEST(Services, MissingBusinessTokenShowsError) {
  for (const char* answer : {"500", "200 <html>", R"(200 {"token_for_business": ""})"}) {
    Playing app(3);
    app.play(std::string("server web social ") + answer + "; expect descTxt try again");
    EXPECT_FALSE(DialogManager::isLoading());
    app.play("server web social ok; click \"Try Again\"; device heard reload; login veteran");
  }
}

TEST(Services, PageWithoutPlayerShowsError) {
  Playing app(3, "social:slow");
  app.play("wait 20000; expect descTxt try again; gone LoadingWindow");
  app.play("wait 100000; until LandingScreen; gone descTxt; login veteran");
  app.game.restart({{"platform", "3"}, {"device", ""}});
  app.play("expect descTxt try again; gone LoadingWindow");
}

// The driver would wait for these requests, so this test runs the loop itself.
TEST(Services, UnansweredRequestsBlockNothing) {
  asio::ip::tcp::acceptor mute(Network::context(), {asio::ip::address_v4::loopback(), 0});
  const std::string address = "http://127.0.0.1:" + std::to_string(mute.local_endpoint().port());
  Playing app(5);
  app.game.login("veteran");
  AppInfo::readSettings("<settings><analyticsUrl>" + address + "</analyticsUrl><fbGraphUrl>" +
                        address + "/</fbGraphUrl></settings>");
  for (int batch = 0; batch < 8; ++batch) {
    GameAnalytics::instance().trackEvent(DESIGN, "again");
    Loop::step(3000);
  }
  bool downloaded = false;
  const auto download = WebRequest::get(AppInfo::getServerListURL(), nullptr,
                                        [&](const WebReply& reply) { downloaded = reply.ok(); });
  for (int i = 0; i < 5000 && !downloaded; ++i) {
    Network::wait(1);
    Loop::step(0);
  }
  EXPECT_TRUE(downloaded);
  download->cancel();

  app.game.restart(app.launch);
  Loop::step(0);
  Loop::step(30'000);
  app.play("expect descTxt try again; gone LoadingWindow");
}

TEST(Services, DefaultPagesAreOnThisMachine) {
  Playing app(1);
  for (const std::string& page : {AppInfo::TOS_URL(), AppInfo::FB_URL(), AppInfo::FB_FAN_PAGE_URL(),
                                  AppInfo::ANDROID_APP_URL(), AppInfo::IOS_APP_URL()})
    EXPECT_THAT(page, StartsWith(AppInfo::contentUrl() + "web/pages/"));
}

TEST(Reminders, KeepTheirIdAndSkipNearEvents) {
  Playing app(1);
  app.play("server clock 2027-03-01 12:00:00; login veteran; leave; return; wait 9900; leave");
  EXPECT_THAT(app.heard("\"set\""), IsEmpty());

  const auto afterLeavingWith = [&](int energy) {
    app.play("return; wait 10100");
    app.player().setEnergy(energy);
    app.player().setEnergyMilliseconds(-121000);
    app.play("leave");
    return app.heard("notification [\"set\"");
  };
  const auto retention = HasSubstr(R"("set","",)");
  EXPECT_THAT(afterLeavingWith(50),
              ElementsAre(retention, retention, retention, EndsWith("full!\",1200,3]"),
                          AllOf(HasSubstr("Recruitment"), EndsWith(",4]"))));
  EXPECT_THAT(afterLeavingWith(59), ElementsAre(retention, retention, retention, EndsWith(",4]")));
  Droskans::SAVE_STATE().setNotificationEnergy(false);
  EXPECT_THAT(afterLeavingWith(50), ElementsAre(retention, retention, retention, EndsWith(",3]")));
}

// Uses the time zone of Los Angeles, where it is still the day before.
TEST(Reminders, FreeBagIsAnnouncedForMidnightUtc) {
  setenv("TZ", "America/Los_Angeles", 1);
  tzset();
  Playing app(1);
  app.play("server clock 2027-03-02 02:00:00; login veteran; wait 10100; leave");
  EXPECT_THAT(app.heard(R"("set","Recruitment)"), ElementsAre(HasSubstr("ready!\",791")));
  setenv("TZ", "UTC", 1);
  tzset();
}

TEST(GamesService, ReceivesOnlyNewAchievements) {
  const std::string book = R"(server spoil AchievementBook.xml <data><achievements>
      <achievement id="1" achGoogle="five" achiOS="five"><ranks><rank/><rank/><rank/><rank/><rank/></ranks></achievement>
      <achievement id="2" achGoogle="one" achiOS="one"><ranks><rank/></ranks></achievement>
      </achievements></data>)";
  for (int platform : {1, 2}) {
    Playing app(platform);
    std::string line = book;
    std::erase(line, '\n');
    app.play(line + "; login veteran");
    const auto sync = [&](int five, int one) {
      app.player().achievements()->getAchievement(1)->setRank(five);
      app.player().achievements()->getAchievement(2)->setRank(one);
      GameCenter::loadAchievements();
      app.game.wait(500);
      return app.heard("submitAchievement");
    };
    if (platform == 2) {
      EXPECT_THAT(sync(3, 0), ElementsAre(EndsWith(R"("five",60.0])")));
      continue;
    }
    EXPECT_THAT(sync(1, 0), ElementsAre(EndsWith(R"("five",1.0])")));
    EXPECT_THAT(sync(3, 1), ElementsAre(EndsWith(R"("five",2.0])"), EndsWith(R"("one",0.0])")));
    EXPECT_THAT(sync(2, 0), IsEmpty());
    app.play("device games garbage");
    EXPECT_THAT(sync(3, 0), IsEmpty());
  }
}

TEST(Attribution, MilestoneIsReportedOncePerInstallation) {
  Playing app(1);
  for (int run = 0; run < 2; ++run) {
    AdjustController::trackEvent(AdjustActions::getZoneNodeAdjustActions(1, 4));
    AdjustController::trackEvent(AdjustActions::getZoneNodeAdjustActions(1, 2));
    app.game.restart(app.launch);
  }
  EXPECT_THAT(app.heard("attribution event"), ElementsAre(HasSubstr("zone14")));
}

TEST(Sharing, PostIsFilledInAndWaitsOnlyForItsOwnLogIn) {
  Playing app(1);
  app.play("login veteran; device social cancel");
  const auto share = [&] {
    SocialUtil::postToFacebookFeedRequest(
        SocialBook::lookupByEvent(SocialBook::SOCIAL_ACQUIRE_CURIO), 3);
    app.game.wait(500);
  };
  share();
  app.play("device social ok");
  std::vector<int> statuses;
  SocialUtil::facebookLogin(nullptr, [&](SocialEvent& login) { statuses.push_back(login.status); });
  app.game.wait(500);
  EXPECT_THAT(statuses, ElementsAre(SocialUtil::LOGIN_STATUS_OK));
  EXPECT_THAT(app.heard("social share"), IsEmpty());

  SocialUtil::facebookLogout();
  const auto filledIn = AllOf(HasSubstr("Rowan has a new"), HasSubstr(PetBook::lookup(3)->name()),
                              HasSubstr("pets/thumbnail/"));
  share();
  EXPECT_THAT(app.heard("social share"), ElementsAre(filledIn));
  app.play("restart platform=5; login veteran");
  share();
  EXPECT_THAT(app.heard("showFBFeed"), ElementsAre(HasSubstr("Wren has a new")));
}

TEST(Videos, RewardBelongsToWatchedOfferAndItsGroupWaits) {
  constexpr int ENERGY = 13, TOKENS = 14, DAILY_BAG = 1;
  Playing app(1);
  app.play("login veteran; device video cancel");
  for (int bundle : {ENERGY, TOKENS, DAILY_BAG}) {
    const ::Ref<WatchBtn> button = WatchBtn::forBundle(bundle);
    button->name = "offer" + std::to_string(bundle);
    button->setPosition(400, 100 + 15 * bundle + (bundle == TOKENS ? 50 : 0));
    Droskans::CONTAINER()->addToLayer(button, GameContainer::LAYER_DIALOG);
  }
  const int energy = app.player().energy();
  app.play("click offer1; wait 1000; device video ok; click offer13; until RevampedItemLootWindow");
  DialogManager::clearDialogs();
  EXPECT_EQ(app.player().energy(), energy + 50);
  app.play("expect offer14 3:59:58; expect offer1 Watch; click offer14");
  EXPECT_THAT(app.heard("showAd"), SizeIs(2));
}

TEST(Videos, OfferWallUpdatesBalanceFromServer) {
  Playing app(1, "video:silent");
  app.game.login("veteran");
  Supersonic::showOfferwall();
  app.onServer()["cha9"] = 777;
  app.play("gone MenuScreen; wait 600000; gone MenuScreen");
  DroskansNative::instance().dispatch(DroskansNativeEvent::SONICCLOSED);
  app.play("expect MenuScreen");
  EXPECT_EQ(app.player().credits(), 777);
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST(Phones, ScreenMakesRoomForKeyboard) {
  Playing app(2);
  app.game.setSize(1600, 960);
  auto field = make<TextField>();
  field->setEditable(true);
  field->setPosition(100, 400);
  Droskans::CONTAINER()->addToLayer(field, GameContainer::LAYER_WARNINGS);
  Droskans::STAGE()->setFocus(field);
  app.game.wait(600);
  EXPECT_NEAR(field->bounds(nullptr).y, 200, 1);
  app.game.hold(Point{5, 5});
  EXPECT_NEAR(field->bounds(nullptr).y, 200, 1) << "the screen must not move while it is pressed";
  app.play("release; wait 600");
  EXPECT_EQ(Droskans::CONTAINER()->y(), 0);

  const auto next = make<TextField>();
  next->setEditable(true);
  next->setPosition(300, 300);
  Droskans::CONTAINER()->addToLayer(next, GameContainer::LAYER_WARNINGS);
  Droskans::STAGE()->setFocus(field);
  app.game.wait(600);
  app.game.click(next->bounds(nullptr).center());
  app.game.wait(600);
  EXPECT_NEAR(next->bounds(nullptr).y, 200, 1);

  // The keyboard closes when the player leaves the game, a message covers the field, or the phone
  // is rotated.
  for (const std::function<void()>& interrupt :
       {std::function<void()>([&] { app.play("leave; return"); }),
        std::function<void()>([] { DialogManager::showMessage("", "No."); }),
        std::function<void()>([&] { app.game.setSize(960, 540); })}) {
    Droskans::STAGE()->setFocus(field);
    app.game.wait(600);
    EXPECT_LT(Droskans::CONTAINER()->y(), 0);
    interrupt();
    app.game.wait(600);
    EXPECT_EQ(Droskans::CONTAINER()->y(), 0);
  }

  // The back key may close a window while the player is typing in it.
  Droskans::STAGE()->setFocus(field);
  app.game.wait(600);
  std::exchange(field, nullptr)->detach();
  app.game.wait(700);
  EXPECT_EQ(Droskans::CONTAINER()->y(), 0);
}
