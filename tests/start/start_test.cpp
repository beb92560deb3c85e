#include <filesystem>
#include <glib.h>
#include <gmock/gmock.h>
#include <thread>
#include <unistd.h>

#include "Droskans.h"
#include "Preloader.h"
#include "model/app/AppInfo.h"
#include "runtime/core/Loop.h"
#include "runtime/storage/Files.h"
#include "tests/OddNetwork.h"
#include "tests/start/Answering.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"

using testing::HasSubstr;

// The host name whose address is used for all names that end in "hotel.test".
static std::atomic<const char*> hotel;

extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** found) {
  const bool inHotel = name && std::string_view(name).ends_with("hotel.test");
  return lookUp(inHotel ? hotel.load() : name, service, hints, found);
}

namespace {

// Restarts the game with these launch parameters and this content of settings.xml.
void restart(const AppInfo::Parameters& parameters, const std::string& settings = "") {
  const Ref<Stage> stage = Droskans::STAGE();
  AppInfo::Parameters all = parameters;
  all.emplace("contentUrl", AppInfo::contentUrl());  // unless the parameters contain another one

  Droskans::shutDown();
  AppInfo::readSettings("<settings>" + settings + "</settings>");
  Droskans::init(stage, all);
}

constexpr double FRAME = 34;  // milliseconds

// Values of the launch parameter `platform`.
constexpr const char *WEB_PAGE = "0", *PHONE = "1", *SOCIAL_NETWORK = "5", *DESKTOP = "7";

// Starting the game blocks the screen for a moment, so the splash must already be visible.
TEST(Splash, HasOneFrameBeforeGameStarts) {
  const auto stage = make<Stage>(1280, 720);
  bool started = false;
  Preloader::show(*stage, [&] { started = true; });

  Loop::step(FRAME);
  EXPECT_FALSE(started);

  Loop::step(FRAME);
  EXPECT_TRUE(started);
}

Point centerOfSplash(const Stage& stage) {
  constexpr double SIZE = 512;  // on a large screen
  const Point corner = stage.at(0)->position();
  return {corner.x + SIZE / 2, corner.y + SIZE / 2};
}

TEST(Splash, StaysCenteredIfStartFails) {
  const auto stage = make<Stage>(1280, 720);
  Preloader::show(*stage, [] { throw std::runtime_error("a file is missing"); });
  Loop::step(FRAME);  // shows the splash
  Loop::step(FRAME);  // tries to start the game

  stage->setSize(1920, 1080);

  EXPECT_EQ(centerOfSplash(*stage), (Point{1920 / 2, 1080 / 2}));
}

// In an upright window, the game is a square at the top.
TEST(Splash, FitsIntoGameInUprightWindow) {
  const auto stage = make<Stage>(400, 700);

  Preloader::show(*stage, [] {});

  EXPECT_LE(stage->at(0)->bounds(nullptr).bottom(), 400);
}

// Checks that at least a quarter of the screen isn't black or almost black.
void expectLitScreen(Driver& game) {
  const Ref<Pixels> picture = game.screenshot();
  const std::size_t size = std::size_t(picture->width()) * picture->height();
  const std::span pixels(picture->data(), size);

  constexpr auto isLit = [](auto pixel) { return (pixel & 0xC0C0C0) != 0; };
  EXPECT_GT(std::ranges::count_if(pixels, isLit), size / 4) << game.tree();
}

// Plays for this many milliseconds, and checks the screen all the time.
void expectLitScreenFor(Driver& game, double milliseconds) {
  constexpr double PAUSE = 50;
  for (double time = 0; time < milliseconds; time += PAUSE) {
    expectLitScreen(game);
    game.wait(PAUSE);
  }
}

TEST(Start, ScreenIsNeverBlackBeforeLogIn) {
  Driver game;
  expectLitScreenFor(game, 2000);  // until the title screen has replaced the splash

  game.click("playBtn");
  expectLitScreenFor(game, 1000);

  EXPECT_TRUE(game.has("CharacterLoginWindow"));
}

TEST(Start, SplashDisappearsEvenAfterQuickLogIn) {
  Driver game;
  game.login("veteran");
  EXPECT_FALSE(game.has("Preloader"));
}

// The design area has at least 800 x 480 units. It is wider or taller if the screen has another
// shape, but never taller than wide.
TEST(Start, DesignAreaHasShapeOfScreen) {
  const struct {
    Point screen, area;
  } cases[] = {{{1600, 960}, {800, 480}},
               {{1600, 480}, {1600, 480}},
               {{800, 600}, {800, 600}},
               {{480, 800}, {800, 800}}};
  Driver game;
  for (const auto& [screen, area] : cases) {
    game.setSize(screen.x, screen.y);

    EXPECT_DOUBLE_EQ(Droskans::BOUNDS().width, area.x) << screen.x << " x " << screen.y;
    EXPECT_DOUBLE_EQ(Droskans::BOUNDS().height, area.y) << screen.x << " x " << screen.y;
  }
}

TEST(Start, ScalesDependOnDesignArea) {
  Driver game;

  game.setSize(2400, 960);  // twice the smallest height, so the area has 1200 x 480 units

  EXPECT_EQ(Droskans::STAGE_SCALE(), 2) << "pixels per unit";
  EXPECT_EQ(Droskans::SCREEN_SCALE(), 1200.0 / 800) << "units compared to the smallest area";
  EXPECT_EQ(Droskans::CENTER(), (Point{600, 240}));
}

// The game always uses a phone's longer side as its width.
TEST(Start, PhoneMayBeHeldUpright) {
  Driver game;
  game.setSize(480, 800);

  game.restart({{"platform", PHONE}});

  game.expect("LandingScreen");
  EXPECT_EQ(Droskans::STAGE_SCALE(), 1);
  EXPECT_EQ(Droskans::BOUNDS().height, 480);
}

// A window that is taller than wide. The game fills only a square at its top, although it contains
// a white area that is larger than the window.
struct UprightWindow : testing::Test {
  static constexpr int WIDTH = 400, HEIGHT = 700, GAME_BOTTOM = WIDTH;

  UprightWindow() {
    whiteArea->graphics().fill(0xFFFFFF);
    whiteArea->graphics().rect(-100, -100, 1000, 1500);
    Droskans::CONTAINER()->addToLayer(whiteArea, GameContainer::LAYER_DEBUG);
  }

  Driver game{WIDTH, HEIGHT};
  const Ref<Sprite> whiteArea = make<Sprite>();
};

TEST_F(UprightWindow, StaysBlackBelowGame) {
  constexpr Color WHITE = 0xFFFFFFFF, BLACK = 0xFF000000;
  constexpr int x = WIDTH / 2;

  const Ref<Pixels> picture = game.screenshot();

  EXPECT_EQ(picture->at(x, GAME_BOTTOM - 1), WHITE);
  for (int y = GAME_BOTTOM; y < HEIGHT; ++y) ASSERT_EQ(picture->at(x, y), BLACK) << y;
}

TEST_F(UprightWindow, IgnoresClicksBelowGame) {
  Stage& stage = *Droskans::STAGE();
  constexpr int x = WIDTH / 2;

  EXPECT_EQ(&stage.objectAt({x, GAME_BOTTOM - 1}), whiteArea);
  EXPECT_NE(&stage.objectAt({x, GAME_BOTTOM + 1}), whiteArea);
}

TEST(Start, WaitsForFinalWindowSize) {
  Driver game;
  for (int width = 801; width <= 806; ++width) {
    game.wait(500);
    EXPECT_FALSE(game.has("LandingScreen"));
    game.setSize(width, 480);
  }

  // The size is final after a second without changes.
  game.wait(900);
  EXPECT_FALSE(game.has("LandingScreen"));
  game.wait(200);
  EXPECT_TRUE(game.has("LandingScreen"));
}

// Starts the game on a social network that answers the question for the user's ID with this text.
void restartOnNetwork(Driver& game, const std::string& answer) {
  const Answering network(answer);
  restart({{"platform", SOCIAL_NETWORK}, {"userID", "visitor"}, {"userToken", "a&b"}},
          "<fbGraphUrl>" + network.address + "</fbGraphUrl>");
  game.wait(1500);
  EXPECT_THAT(network.asked, HasSubstr("access_token=a%26b"));
}

TEST(Start, SocialNetworkReplacesUserId) {
  Driver game;
  restartOnNetwork(game, R"({"token_for_business": "keeper"})");

  EXPECT_EQ(AppInfo::userID(), "keeper");
  EXPECT_TRUE(game.has("LandingScreen")) << game.tree();
  EXPECT_FALSE(game.has("RevampedDialogWindow"));
}

TEST(Start, StopsIfSocialNetworkSendsNoUserId) {
  Driver game;
  for (const char* answer : {R"({"token_for_business": ""})", "<html>"}) {
    SCOPED_TRACE(answer);
    restartOnNetwork(game, answer);

    game.expect("RevampedDialogWindow", "try again");
    EXPECT_FALSE(game.has("LandingScreen"));
  }
}

// Sets the address that phones contact to find out whether they are online.
void setProbeUrl(const std::string& address) {
  AppInfo::readSettings("<settings><probeUrl>" + address + "</probeUrl></settings>");
}

TEST(Start, PhonesWaitForNetwork) {
  Driver game;
  restart({{"platform", PHONE}});
  setProbeUrl("http://127.0.0.1:1/");  // nobody answers there
  game.expect("RevampedDialogWindow", "Try Again");

  const Answering network("");
  setProbeUrl(network.address);
  game.click("\"Try Again\"");

  game.expect("LandingScreen");
}

TEST(Start, PhonesContactContentHostWithoutProbeUrl) {
  Driver game;
  restart({{"platform", PHONE}});
  game.expect("LandingScreen");
}

// Presses the key and returns whether a message is open afterwards.
bool messageIsOpenAfter(Driver& game, const std::string& key) {
  game.key(key);
  game.wait(600);
  return game.has("RevampedDialogWindow");
}

TEST(Start, WebPageIgnoresBackKeys) {
  Driver game;
  game.wait(3000);
  EXPECT_FALSE(messageIsOpenAfter(game, "ESC"));
  EXPECT_FALSE(messageIsOpenAfter(game, "F1"));
}

TEST(Start, BackKeysOpenAndCloseQuestionBeforeLeavingGame) {
  Driver game;
  restart({{"platform", DESKTOP}});
  game.wait(3000);
  for (const char* key : {"ESC", "F1"}) {
    EXPECT_TRUE(messageIsOpenAfter(game, key)) << key << " should open the question";
    EXPECT_FALSE(messageIsOpenAfter(game, key)) << key << " should close the question";
  }
}

// On a desktop, Escape asks whether to leave the game. This question stays in front of other
// messages.
TEST(Start, EscapeKeepsQuestionWhileAnotherMessageIsOpen) {
  Driver game;
  restart({{"platform", DESKTOP}});
  game.wait(3000);
  EXPECT_TRUE(messageIsOpenAfter(game, "ESC"));
  DialogManager::showMessage("News", "It is raining");

  game.key("ESC");
  game.wait(600);

  game.click("noBtn");  // the answer to the question, which is still in front
  game.expect("RevampedDialogWindow", "It is raining");
}

// Makes the system use a pictures folder with a German name. Removes the folder at the end.
class PicturesFolder {
 public:
  PicturesFolder() {
    std::filesystem::create_directories(path);
    Files::write(home_ / "user-dirs.dirs", "XDG_PICTURES_DIR=\"" + path.string() + "\"\n");
    setenv("XDG_CONFIG_HOME", home_.c_str(), 1);
    g_reload_user_special_dirs_cache();
  }
  ~PicturesFolder() {
    unsetenv("XDG_CONFIG_HOME");
    g_reload_user_special_dirs_cache();
    std::filesystem::remove_all(home_);
  }

 private:
  // Other runs of this test use folders of their own.
  const std::filesystem::path home_ =
      std::filesystem::temp_directory_path() / ("start-test-home-" + std::to_string(getpid()));

 public:
  const std::filesystem::path path = home_ / "Bilder";
};

TEST(Start, ScreenshotsOverwriteNothing) {
  const PicturesFolder pictures;
  const std::string existing = pictures.path / "Screenshot1.png";
  Files::write(existing, "from last year");
  Driver game;

  game.key("F8");

  EXPECT_EQ(Files::read(existing), "from last year");
  EXPECT_THAT(Files::read(pictures.path / "Screenshot2.png"), HasSubstr("PNG"));
}

TEST(Title, DrawsNoFrameWhileNothingMoves) {
  Driver game;
  game.wait(8000);  // until the title screen has come to rest
  Droskans::STAGE()->takeChanged();

  game.wait(2000);
  EXPECT_FALSE(Droskans::STAGE()->takeChanged());

  game.find("playBtn").setVisible(false);
  EXPECT_TRUE(Droskans::STAGE()->takeChanged());
}

// Returns a list of game servers, whose IDs count from 1.
std::string serverList(std::initializer_list<const char*> names) {
  std::string list;
  int id = 0;
  for (const std::string name : names) {
    ++id;
    list += "<server id='" + std::to_string(id) + "' name='" + name + "'/>";
  }
  return "<data><servers>" + list + "</servers></data>";
}

// Opens the title screen with the servers of this host, as at a new start of the program.
void openTitle(Driver& game, const Answering& host) {
  AppInfo::setServerID(0);
  restart({{"contentUrl", host.address}});
  game.wait(3000);
}

void chooseThirdServer(Driver& game) {
  constexpr int ROW_HEIGHT = 43;
  const Rect header = game.find("RevampedDropdown").bounds(nullptr);
  const double firstRow = header.bottom() + 28;
  game.click("RevampedDropdown");
  game.click(Point{header.center().x, firstRow + 2 * ROW_HEIGHT});
}

TEST(Title, PlayerChoosesAmongSeveralServers) {
  Driver game;
  const Answering host(serverList({"Dawn", "Noon", "Dusk"}));
  openTitle(game, host);
  EXPECT_EQ(AppInfo::serverID(), 1);

  chooseThirdServer(game);
  EXPECT_EQ(AppInfo::serverID(), 3);
  EXPECT_TRUE(game.has("LandingScreen"));

  openTitle(game, host);
  EXPECT_EQ(AppInfo::serverID(), 3) << "the choice must be remembered";
  EXPECT_THAT(game.tree("RevampedDropdown"), HasSubstr("Dusk"));
}

// Without the list, such a click starts the game.
TEST(Title, ClickBesideServersClosesOnlyTheirList) {
  Driver game;
  const Answering host(serverList({"Dawn", "Noon", "Dusk"}));
  openTitle(game, host);
  game.click("RevampedDropdown");
  ASSERT_TRUE(game.has("\"Noon\""));  // an entry of the list

  constexpr Point background{400, 300};
  game.click(background);
  game.wait(1000);

  EXPECT_FALSE(game.has("\"Noon\""));
  EXPECT_TRUE(game.has("LandingScreen"));
}

TEST(Title, SingleServerReplacesRememberedOne) {
  Driver game;
  const Answering three(serverList({"Dawn", "Noon", "Dusk"})), one(serverList({"Dawn"}));
  openTitle(game, three);
  chooseThirdServer(game);
  ASSERT_EQ(AppInfo::serverID(), 3);

  openTitle(game, one);

  EXPECT_FALSE(game.has("RevampedDropdown"));
  EXPECT_EQ(AppInfo::serverID(), 1);
}

TEST(Title, BackKeyOffersToLeaveWithoutServer) {
  Driver game;
  restart({{"contentUrl", "http://127.0.0.1:9/"}, {"platform", DESKTOP}});
  game.until("RevampedDialogWindow", "Try Again");
  game.key("F1");
  game.expect("yesBtn");
}

// A network that resolves every name to its own log-in page until the guest has logged in. Runs
// its tests on several platforms.
struct HotelNetwork : testing::TestWithParam<const char*> {
  HotelNetwork() {
    const std::string realAddress = AppInfo::contentUrl();
    const std::string port = realAddress.substr(realAddress.rfind(':'));
    const std::string platform = GetParam();
    hotel = "3.test";  // 127.0.0.3, where nobody answers
    restart({{"contentUrl", "http://" + platform + "hotel.test" + port}, {"platform", platform}});
  }

  static void logInGuest() {
    // Real time has to pass, because the age of connections is measured in whole seconds.
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    hotel = "1.test";  // 127.0.0.1, the content host
  }

  Driver game;
};

TEST_P(HotelNetwork, LetsGamePlayAfterGuestHasLoggedIn) {
  game.until("RevampedDialogWindow", "Try Again");

  logInGuest();
  game.click("\"Try Again\"");
  game.click("playBtn");

  game.gone("LandingScreen");
}

INSTANTIATE_TEST_SUITE_P(, HotelNetwork, testing::Values(WEB_PAGE, PHONE));

// This content host only has a list of servers, so the log-in fails and its pictures are missing.
TEST(Title, NextScreenIsNotBlackIfPicturesAreMissing) {
  Driver game;
  const Answering host(serverList({"Dawn"}));
  restart({{"contentUrl", host.address}});

  game.click("playBtn");
  game.expect("RevampedDialogWindow");
  game.wait(1000);

  constexpr Color BLACK = 0xFF000000;
  EXPECT_NE(game.screenshot()->at(20, 300), BLACK) << "to the left of the message";
}

}  // namespace
