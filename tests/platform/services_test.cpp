#include <asio/ip/tcp.hpp>

#include "Droskans.h"
#include "es/EsConstants.h"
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
#include "tests/TimeZone.h"
#include "tests/platform/Playing.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/social/SocialUtil.h"
#include "ui/supersonic/Supersonic.h"
#include "ui/supersonic/WatchBtn.h"

using localserver::Json;
using namespace testing;

namespace {

constexpr int ANDROID = AppInfo::PLATFORM_ANDROID, IOS = AppInfo::PLATFORM_IOS,
              STANDALONE = AppInfo::PLATFORM_STANDALONE, FACEBOOK = AppInfo::PLATFORM_FACEBOOK,
              WEB = AppInfo::PLATFORM_ARMOR_GAMES, STEAM = AppInfo::PLATFORM_STEAM;

constexpr std::string_view DESIGN = GameAnalyticsCategory::DESIGN;

constexpr double HOUR = 3'600'000;

// Phones find the current version in Version.xml, and web pages in swf_version.txt.
struct VersionFile {
  int platform;
  std::string path, content;
};

// Returns a text as some Windows editors save it: in UTF-16, after a byte order mark.
std::string inUtf16(const std::string& ascii) {
  std::string bytes = "\xFF\xFE";
  for (const char letter : ascii) {
    bytes += letter;
    bytes += '\0';
  }
  return bytes;
}

}  // namespace

// After finding a new version, the game would ask for an update instead of offering to reconnect.
TEST(VersionCheck, BrokenFileIsNotNewVersion) {
  const VersionFile brokenFiles[] = {{ANDROID, "/Version.xml", ""},
                                     {ANDROID, "/Version.xml", "<html><body>Come back later"},
                                     {WEB, "/swf_version.txt", "\n"}};
  for (const auto& [platform, path, content] : brokenFiles) {
    Playing app(platform);
    app.game.server().content().put(path, content);

    app.game.click("playBtn");

    app.game.expect("RevampedDialogWindow", "Reconnect");
  }
}

TEST(VersionCheck, PhoneIgnoresEncodingAndSpaces) {
  const std::string version = "<version id=' " + AppInfo::getVersion() + " ' platforms='android'/>";
  Playing app(ANDROID);
  app.game.server().content().put("/Version.xml", inUtf16("<a>" + version + "</a>"));

  app.game.click("playBtn");

  app.game.expect("MenuScreen");
}

TEST(VersionCheck, WebPageIgnoresByteOrderMarkAndLineBreak) {
  const std::string byteOrderMark = "\xEF\xBB\xBF";
  Playing app(WEB);
  app.game.server().content().put("/swf_version.txt",
                                  byteOrderMark + AppInfo::getVersion() + "\r\n");

  app.game.click("playBtn");

  app.game.expect("MenuScreen");
}

namespace {

// The veteran plays on a desktop. All tests share the game.
struct Analytics : Test {
  static void SetUpTestSuite() {
    app = std::make_unique<Playing>(STEAM);
    app->game.login("veteran");
  }
  static void TearDownTestSuite() { app.reset(); }

  // Waits until the server has received all events, which the game sends every three seconds.
  static void sendEvents() { app->game.wait(3000); }

  static inline std::unique_ptr<Playing> app;
};

}  // namespace

TEST_F(Analytics, EventsAreLimitedByTheirKind) {
  const double start = Loop::wallClock();
  for (const double hours : {0.0, 23.9, 24.1}) {
    Loop::setWallClock(start + hours * HOUR);
    GameAnalytics::instance().trackEvent(DESIGN, "always");
    GameAnalytics::instance().trackEventDaily(DESIGN, "daily");
    GameAnalytics::instance().trackEventOnce(DESIGN, "once");
  }
  sendEvents();

  EXPECT_THAT(app->tracked("always"), SizeIs(3));
  EXPECT_THAT(app->tracked("daily"), SizeIs(2));
  EXPECT_THAT(app->tracked("once"), SizeIs(1));
}

TEST_F(Analytics, EventContainsItsDataPlayerAndSystem) {
  Device::current().system = "Mac OS 10.13.6";

  GameAnalytics::instance().trackEvent(DESIGN, "battle", {{"name", "Rex"}, {"won", true}});
  sendEvents();

  ASSERT_THAT(app->tracked("battle"), SizeIs(1));
  const Json event = app->tracked("battle").front();
  EXPECT_EQ(event.at("data"), (Json{{"name", "Rex"}, {"won", true}}));
  EXPECT_EQ(event.at("user_id"), std::to_string(app->player().id()));
  EXPECT_EQ(event.at("os_version"), "mac_osx 10.13");
}

TEST_F(Analytics, ServerRejectsEventsWithWrongSignature) {
  const std::string address =
      AppInfo::address("analyticsUrl") + "/v2/" + AppInfo::setting("analyticsGameKey") + "/events";
  int status = 0;

  WebRequest::postJson(address, "[]", nullptr,
                       [&](const WebReply& reply) { status = reply.status; },
                       {.headers = {{"Authorization", "forged"}}});
  app->game.wait(50);

  EXPECT_EQ(status, 401);
}

namespace {

// A phone on which all services fail in the same way, which is a mode in Simulation.h.
struct PhoneWithoutServices : Playing {
  explicit PhoneWithoutServices(const std::string& mode)
      : Playing(ANDROID, "games:" + mode + ",advertising:" + mode + ",billing:" + mode) {
    play("server web analytics 200 <html>");
    game.wait(9000);  // the game waits eight seconds for the games service
  }
};

}  // namespace

TEST(Services, FailuresNeverPreventLogIn) {
  for (const std::string failure : {"silent", "garbage", "absent"}) {
    SCOPED_TRACE(failure);
    PhoneWithoutServices phone(failure);

    phone.game.login("veteran");
    phone.game.wait(4000);  // until the game has also sent events to the analytics service

    EXPECT_EQ(phone.player().name(), "Rowan");
    phone.game.gone("LoadingWindow");
  }
}

namespace {

// The title screen for a player who has logged in on this device before.
struct TitleScreen : Playing {
  explicit TitleScreen(int platform, const std::string& modes = "") : Playing(platform, modes) {
    game.login("veteran");
    game.restart(launch);
  }
  void expectLogInWorks() {
    game.login("veteran");
    EXPECT_EQ(player().name(), "Rowan");
  }
};

}  // namespace

TEST(SocialLogIn, FailureIsExplained) {
  const std::pair<std::string, std::string> failures[] = {{"absent", "currently unsupported"},
                                                          {"cancel", "Error logging into"}};
  for (const auto& [failure, message] : failures) {
    SCOPED_TRACE(failure);
    TitleScreen title(ANDROID, "social:" + failure);

    title.game.click("facebookBtn");

    title.game.expect("descTxt", message);
    title.game.click("\"Close\"");
    title.expectLogInWorks();
  }
}

TEST(SocialLogIn, CanBeRepeatedAfterInvalidToken) {
  Playing app(IOS, "social:garbage");
  app.game.click("facebookBtn");
  app.game.expect("descTxt", "try again");
  app.game.click("\"Close\"");

  app.setService("social", "ok");
  app.game.click("facebookBtn");

  app.game.expect("CharacterSelectWindow");
}

// The phone's account belongs to Rowan, but the one in the social network belongs to Wren.
TEST(SocialLogIn, PlayerCanKeepAccountOfPhone) {
  Playing app(IOS);

  app.game.click("facebookBtn");
  app.game.click("CharacterSelectTile\"Rowan\"");
  app.game.click("yesBtn");

  app.game.until("MenuScreen");
  EXPECT_EQ(app.player().name(), "Rowan");
}

// Desktops log in on a web page, which finally leads to an address of the game. In this mode, it
// leads to http://elsewhere.example/?ADDRESS instead.
TEST(SocialLogIn, IgnoresAddressOfOtherHost) {
  TitleScreen title(STEAM, "social:garbage");
  title.game.click("facebookBtn");
  title.game.wait(1000);  // until the page has led to the other host

  title.game.click("FacebookLogin/closeBtn");  // still open

  title.game.expect("descTxt", "Error logging into");
}

TEST(SocialLogIn, SucceedsOnNextTryIfPlayerWasTooSlow) {
  Playing app(ANDROID, "social:silent");
  app.game.click("facebookBtn");
  app.game.skip(180'000);  // the game waits three minutes
  app.game.expect("descTxt", "Error logging into");
  app.game.click("\"Close\"");

  app.finishSocialLogIn();  // the first one, which the game has given up
  app.game.click("facebookBtn");

  app.game.expect("CharacterSelectWindow");
}

TEST(GamesService, MissingServiceLeavesTitleScreenUsable) {
  TitleScreen title(ANDROID, "games:absent");

  title.game.click("googleplayBtn");

  title.expectLogInWorks();
}

TEST(GamesService, SilentServiceLeavesTitleScreenUsable) {
  TitleScreen title(ANDROID, "games:fail");  // the player isn't signed in at first
  title.game.until("playBtn");
  title.game.wait(2000);
  title.setService("games", "silent");

  title.game.click("googleplayBtn");
  title.game.wait(51'000);  // the game waits 50 seconds

  title.expectLogInWorks();
}

// The offer wall has to know who gets its rewards.
TEST(Services, OfferWallGetsPlayerIdOfGamesService) {
  Playing app(ANDROID);

  app.game.login("veteran");

  EXPECT_THAT(app.heard("supersonic"), ElementsAre(HasSubstr("\"rowan\"")));
}

TEST(Services, OfferWallGetsPhoneIdWithoutGamesService) {
  Playing app(ANDROID, "games:absent");

  app.game.login("veteran");

  EXPECT_THAT(app.heard("supersonic"), ElementsAre(HasSubstr("\"phone-of-rowan\"")));
}

// On this platform, the game can't start before the social network has said who plays.
TEST(Services, GameCanBeReloadedIfSocialNetworkFails) {
  for (const std::string answer : {"500", "200 <html>", R"(200 {"token_for_business": ""})"}) {
    SCOPED_TRACE(answer);
    Playing app(STANDALONE);
    app.play("server web social " + answer);
    app.game.expect("descTxt", "try again");

    app.play("server web social ok");
    app.game.click("\"Try Again\"");

    app.game.expect("LandingScreen");
  }
}

// The page needs two minutes to say who plays, but the game waits only 20 seconds.
TEST(Services, LateAnswerOfPageStillOpensTitleScreen) {
  Playing app(STANDALONE, "social:slow");
  app.game.wait(20'000);
  app.game.expect("descTxt", "try again");
  app.game.gone("LoadingWindow");

  app.game.wait(100'000);

  app.game.expect("LandingScreen");
  app.game.gone("descTxt");
}

TEST(Services, PageWithoutPlayerShowsError) {
  Playing app(STANDALONE);

  app.game.restart({{"platform", std::to_string(STANDALONE)}, {"device", ""}});  // without a page

  app.game.expect("descTxt", "try again");
  app.game.gone("LoadingWindow");
}

namespace {

// A web service that accepts connections, but never answers. The driver would wait for such
// requests, so these tests run the loop themselves.
struct MuteService : Test {
  // Uses this service instead of the one whose address is in this setting.
  void useInsteadOf(const std::string& setting) const {
    const std::string port = std::to_string(acceptor.local_endpoint().port());
    AppInfo::readSettings("<settings><" + setting + ">http://127.0.0.1:" + port + "/</" + setting +
                          "></settings>");
  }
  // Tracks events until the game has sent this many requests to the analytics service.
  static void sendEvents(int requests) {
    for (int i = 0; i < requests; ++i) {
      GameAnalytics::instance().trackEvent(DESIGN, "again");
      Loop::step(GameAnalytics::SEND_SECONDS_DELAY * 1000);
    }
  }
  static bool canDownload(const std::string& address) {
    bool downloaded = false;
    const auto download =
        WebRequest::get(address, nullptr, [&](const WebReply& reply) { downloaded = reply.ok(); });
    until([&] { return downloaded; });
    download->cancel();  // in case it is still running
    return downloaded;
  }

  asio::ip::tcp::acceptor acceptor{Network::context(), {asio::ip::address_v4::loopback(), 0}};
};

}  // namespace

TEST_F(MuteService, DoesNotDelayDownloads) {
  Playing app(FACEBOOK);
  app.game.login("veteran");
  useInsteadOf("analyticsUrl");

  sendEvents(8);  // more requests than the downloads that may run at the same time

  EXPECT_TRUE(canDownload(AppInfo::getServerListURL()));
}

// The game asks the social network who plays.
TEST_F(MuteService, ShowsErrorInsteadOfSocialLogIn) {
  Playing app(FACEBOOK);
  useInsteadOf("fbGraphUrl");

  app.game.restart(app.launch);
  Loop::step(0);       // sends the request
  Loop::step(30'000);  // the request times out

  app.game.expect("descTxt", "try again");
  app.game.gone("LoadingWindow");
}

TEST(Services, DefaultPagesAreOnThisMachine) {
  Playing app(ANDROID);
  for (const std::string& page : {AppInfo::TOS_URL(), AppInfo::FB_URL(), AppInfo::FB_FAN_PAGE_URL(),
                                  AppInfo::ANDROID_APP_URL(), AppInfo::IOS_APP_URL()})
    EXPECT_THAT(page, StartsWith(AppInfo::contentUrl() + "web/pages/"));
}

namespace {

// The game schedules reminders on the phone when the player leaves it. All tests share the game.
struct Reminders : Test {
  struct Reminder {
    std::string title;
    int seconds;
  };

  static void SetUpTestSuite() {
    app = std::make_unique<Playing>(ANDROID);
    app->game.login("veteran");
  }
  static void TearDownTestSuite() { app.reset(); }
  void TearDown() override { Droskans::SAVE_STATE().setNotificationEnergy(true); }

  // Returns the scheduled reminders by their ids. Leaves out the general ones, which have no title.
  static std::map<int, Reminder> scheduled() {
    std::map<int, Reminder> reminders;
    for (const std::string& call : app->heard("notification [\"set\"")) {
      const Json arguments = Json::parse(call.substr(call.find('[')));
      const std::string title = arguments.at(1);
      if (!title.empty()) reminders[arguments.at(4)] = {title, arguments.at(3)};
    }
    return reminders;
  }
  static int secondsUntil(const std::string& title) {
    for (const auto& [id, reminder] : scheduled())
      if (reminder.title == title) return reminder.seconds;
    throw std::runtime_error("there is no reminder " + title);
  }
  static auto isCalled(const std::string& title) { return Field(&Reminder::title, title); }

  // The player comes back, has this much of 60 energy, and leaves again after ten seconds. Shorter
  // visits don't schedule reminders.
  static void visitWithEnergy(int energy) {
    app->play("return; wait 10100");
    app->player().setEnergy(energy);
    app->player().setEnergyMilliseconds(-121'000);  // the next point comes in two minutes
    app->play("leave");
  }
  static void visit() { visitWithEnergy(50); }

  static inline std::unique_ptr<Playing> app;
};

}  // namespace

TEST_F(Reminders, AnnounceFullEnergyAndFreeBag) {
  visitWithEnergy(50);

  const std::map<int, Reminder> reminders = scheduled();
  ASSERT_THAT(reminders, ElementsAre(Pair(3, isCalled("Energy full")),
                                     Pair(4, isCalled("Recruitment ready"))));
  EXPECT_EQ(reminders.at(3).seconds, 10 * 120);  // two minutes for each missing point
}

TEST_F(Reminders, KeepTheirIdsIfOthersAreTooNear) {
  visitWithEnergy(59);  // full in two minutes

  EXPECT_THAT(scheduled(), ElementsAre(Pair(4, isCalled("Recruitment ready"))));
}

TEST_F(Reminders, CanBeSwitchedOff) {
  Droskans::SAVE_STATE().setNotificationEnergy(false);

  visitWithEnergy(50);

  EXPECT_THAT(scheduled(), ElementsAre(Pair(3, isCalled("Recruitment ready"))));
}

TEST_F(Reminders, AreNotScheduledAfterShortVisit) {
  app->play("leave; return");
  scheduled();  // forgets those of the first visit

  app->play("wait 9900; leave");

  EXPECT_THAT(scheduled(), IsEmpty());
}

namespace {

constexpr int MINUTE = 60;  // seconds

}  // namespace

// The server gives away the next bag at midnight in UTC, not at the player's midnight.
TEST_F(Reminders, AnnounceFreeBagForMidnightUtc) {
  const TimeZone losAngeles("America/Los_Angeles");
  app->play("server clock 2027-03-02 21:00:00");  // in UTC
  app->game.restart(app->launch);
  app->game.login("veteran");

  visit();

  EXPECT_NEAR(secondsUntil("Recruitment ready"), 3 * 60 * MINUTE, MINUTE);
}

namespace {

// A game with two achievements: "five" has five ranks, and "one" has one.
struct Achiever : Playing {
  explicit Achiever(int platform) : Playing(platform) {
    game.server().data.spoil("AchievementBook.xml", R"(
        <data><achievements>
          <achievement id="1" achGoogle="five" achiOS="five">
            <ranks><rank/><rank/><rank/><rank/><rank/></ranks>
          </achievement>
          <achievement id="2" achGoogle="one" achiOS="one">
            <ranks><rank/></ranks>
          </achievement>
        </achievements></data>)");
    game.login("veteran");
  }

  // Gives the player these ranks. Returns what the game then submits to the games service: the
  // names of the achievements, and their progress.
  std::vector<std::pair<std::string, double>> submit(int rankOfFive, int rankOfOne) {
    player().achievements()->getAchievement(1)->setRank(rankOfFive);
    player().achievements()->getAchievement(2)->setRank(rankOfOne);
    GameCenter::loadAchievements();
    game.wait(500);

    std::vector<std::pair<std::string, double>> submitted;
    for (const std::string& call : heard("submitAchievement")) {
      const Json arguments = Json::parse(call.substr(call.find('[')));
      submitted.emplace_back(arguments.at(1), arguments.at(2));
    }
    return submitted;
  }
};

}  // namespace

// Android counts steps. An achievement with a single rank has none, so it is submitted with 0.
TEST(GamesService, AndroidReceivesOnlyNewRanks) {
  Achiever player(ANDROID);

  EXPECT_THAT(player.submit(1, 0), ElementsAre(Pair("five", 1)));
  EXPECT_THAT(player.submit(3, 1), ElementsAre(Pair("five", 3 - 1), Pair("one", 0)));
  EXPECT_THAT(player.submit(2, 0), IsEmpty()) << "the service already knows three ranks";
}

TEST(GamesService, ReceivesNothingIfItsOwnCountIsUnreadable) {
  Achiever player(ANDROID);
  player.setService("games", "garbage");

  EXPECT_THAT(player.submit(3, 0), IsEmpty());
}

TEST(GamesService, IosReceivesPercentage) {
  Achiever player(IOS);

  EXPECT_THAT(player.submit(3, 0), ElementsAre(Pair("five", 100 * 3 / 5)));
}

TEST(Attribution, MilestoneIsReportedOncePerInstallation) {
  Playing app(ANDROID);
  const std::string milestone = AdjustActions::getZoneNodeAdjustActions(1, 4);

  AdjustController::trackEvent(milestone);
  app.game.restart(app.launch);
  AdjustController::trackEvent(milestone);

  EXPECT_THAT(app.heard("attribution event"), ElementsAre(HasSubstr(milestone)));
}

TEST(Attribution, OnlySomeNodesAreMilestones) {
  EXPECT_EQ(AdjustActions::getZoneNodeAdjustActions(1, 2), "");
}

namespace {

constexpr int PET = 3;

// Shares that the player has received a new pet.
void sharePet(Playing& app) {
  SocialUtil::postToFacebookFeedRequest(SocialBook::lookupByEvent(SocialBook::SOCIAL_ACQUIRE_CURIO),
                                        PET);
  app.game.wait(500);
}

}  // namespace

TEST(Sharing, PostNamesPlayerAndPet) {
  Playing app(ANDROID);
  app.game.login("veteran");

  sharePet(app);

  EXPECT_THAT(app.heard("social share"), ElementsAre(AllOf(HasSubstr("Rowan has a new"),
                                                           HasSubstr(PetBook::lookup(PET)->name()),
                                                           HasSubstr("pets/thumbnail/"))));
}

TEST(Sharing, WebPageShowsPost) {
  Playing app(FACEBOOK);
  app.game.login("veteran");

  sharePet(app);

  EXPECT_THAT(app.heard("showFBFeed"), ElementsAre(HasSubstr("Wren has a new")));
}

// To share something, the player first has to log in to the social network, but cancels that.
// Later, the player logs in for another reason.
TEST(Sharing, CancelledPostIsNotSharedAfterLaterLogIn) {
  Playing app(ANDROID, "social:cancel");
  app.game.login("veteran");
  sharePet(app);

  app.setService("social", "ok");
  int status = SocialUtil::LOGIN_STATUS_ERROR;
  SocialUtil::facebookLogin(nullptr, [&](SocialEvent& login) { status = login.status; });
  app.game.wait(500);

  EXPECT_EQ(status, SocialUtil::LOGIN_STATUS_OK);
  EXPECT_THAT(app.heard("social share"), IsEmpty());
}

namespace {

// Shows buttons for three videos.
struct Videos : Test {
  static constexpr int ENERGY = 13, TOKENS = 14, DAILY_BAG = 1;

  Videos() {
    app.game.login("veteran");
    addButton("energyVideo", ENERGY, 100);
    addButton("tokensVideo", TOKENS, 200);
    addButton("bagVideo", DAILY_BAG, 300);
  }
  static void addButton(const std::string& name, int bundle, double y) {
    const ::Ref<WatchBtn> button = WatchBtn::forBundle(bundle);
    button->name = name;
    button->setPosition(400, y);
    Droskans::CONTAINER()->addToLayer(button, GameContainer::LAYER_DIALOG);
  }
  // Watches a video to its end, and closes the window with its reward.
  void watch(const std::string& button) {
    app.game.click(button);
    app.game.until("RevampedItemLootWindow");
    DialogManager::clearDialogs();
    EXPECT_THAT(app.heard("showAd"), SizeIs(1));
  }

  Playing app{ANDROID};
};

}  // namespace

// The player stops watching the first video, so only the second one has a reward.
TEST_F(Videos, RewardBelongsToWatchedVideo) {
  const int energy = app.player().energy();
  app.setService("video", "cancel");
  app.game.click("bagVideo");
  app.game.wait(1000);

  app.setService("video", "ok");
  app.game.click("energyVideo");
  app.game.until("RevampedItemLootWindow");

  EXPECT_EQ(app.player().energy(), energy + 50);
  app.game.expect("bagVideo", "Watch");  // still available
}

// The player may watch one video every four hours, for either energy or tokens.
TEST_F(Videos, EnergyVideoDelaysTokensVideo) {
  watch("energyVideo");

  app.game.expect("tokensVideo", "3:59:");
  app.game.click("tokensVideo");
  EXPECT_THAT(app.heard("showAd"), IsEmpty());
}

TEST_F(Videos, EnergyVideoDoesNotDelayDailyBag) {
  watch("energyVideo");

  app.game.expect("bagVideo", "Watch");
}

namespace {

// Web pages with offers that cover the game and pay diamonds on the server.
struct OfferWall : Test {
  OfferWall() { app.game.login("veteran"); }

  static void open() { Supersonic::showOfferwall(); }
  static void close() { DroskansNative::instance().dispatch(DroskansNativeEvent::SONICCLOSED); }
  void setDiamondsOnServer(int count) { app.onServer()[EsConstants::CHARACTER_CREDITS] = count; }

  Playing app{ANDROID, "video:silent"};  // the offer wall doesn't close by itself
};

}  // namespace

TEST_F(OfferWall, UpdatesDiamondsEvenAfterTenMinutes) {
  open();
  setDiamondsOnServer(777);
  app.game.wait(600'000);
  app.game.gone("MenuScreen");

  close();

  app.game.expect("MenuScreen");
  EXPECT_EQ(app.player().credits(), 777);
  app.game.gone("LoadingWindow");
}

namespace {

// A phone with a text field in the lower half of the screen, where the keyboard would cover it.
struct PhoneKeyboard : Test {
  PhoneKeyboard() {
    app.game.setSize(1600, 960);
    app.game.until("playBtn");  // until then, the title screen is still appearing
  }

  static ::Ref<TextField> addField(double x, double y) {
    const auto field = make<TextField>();
    field->setEditable(true);
    field->setPosition(x, y);
    Droskans::CONTAINER()->addToLayer(field, GameContainer::LAYER_WARNINGS);
    return field;
  }
  // Opens the keyboard, and waits until the screen has moved.
  void edit(TextField& field) {
    Droskans::STAGE()->setFocus(&field);
    app.game.wait(600);
  }
  void tap(const TextField& field) { app.game.click(field.bounds(nullptr).center()); }
  static double topOf(const TextField& field) { return field.bounds(nullptr).y; }
  static double screenPosition() { return Droskans::CONTAINER()->y(); }

  static constexpr double ABOVE_KEYBOARD = 200;

  Playing app{IOS};
  ::Ref<TextField> field = addField(100, 400);
};

}  // namespace

TEST_F(PhoneKeyboard, ScreenMakesRoomUntilPlayerTapsElsewhere) {
  edit(*field);
  EXPECT_NEAR(topOf(*field), ABOVE_KEYBOARD, 1);

  app.game.hold(Point{5, 5});
  EXPECT_NEAR(topOf(*field), ABOVE_KEYBOARD, 1) << "the screen must not move while it is pressed";

  app.game.release();
  app.game.wait(600);
  EXPECT_EQ(screenPosition(), 0);
}

TEST_F(PhoneKeyboard, ScreenMovesOnToNextField) {
  const auto next = addField(300, 300);
  edit(*field);

  tap(*next);
  app.game.wait(600);

  EXPECT_NEAR(topOf(*next), ABOVE_KEYBOARD, 1);
}

TEST_F(PhoneKeyboard, InterruptionMovesScreenBack) {
  const std::pair<const char*, std::function<void()>> interruptions[] = {
      {"the player leaves the game", [&] { app.play("leave; return"); }},
      {"a message covers the field", [] { DialogManager::showMessage("", "No."); }},
      {"the phone is rotated", [&] { app.game.setSize(960, 540); }}};
  for (const auto& [description, interrupt] : interruptions) {
    SCOPED_TRACE(description);
    edit(*field);
    EXPECT_LT(screenPosition(), 0);

    interrupt();
    app.game.wait(600);

    EXPECT_EQ(screenPosition(), 0);
  }
}

// The back key may close a window while the player is typing in it.
TEST_F(PhoneKeyboard, RemovedFieldMovesScreenBack) {
  edit(*field);
  EXPECT_LT(screenPosition(), 0);

  field->detach();
  field = nullptr;
  app.game.wait(700);

  EXPECT_EQ(screenPosition(), 0);
}
