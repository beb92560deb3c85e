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

TEST(Splash, StaysCenteredIfStartFails) {
  constexpr double size = 512;  // of the splash
  const auto stage = make<Stage>(1280, 720);
  Preloader::show(*stage, [] { throw std::runtime_error("a file is missing"); });
  Loop::step(FRAME);
  Loop::step(FRAME);

  stage->setSize(1920, 1080);
  ASSERT_EQ(stage->count(), 1);
  const DisplayObject& splash = *stage->at(0);
  EXPECT_EQ(splash.position(), (Point{(1920 - size) / 2, (1080 - size) / 2}));
  EXPECT_NEAR(splash.bounds(nullptr).center().x, 1920 / 2, 1);

  stage->setSize(420, 700);  // at this size, the game is a square at the top
  EXPECT_LE(splash.bounds(nullptr).bottom(), 420);
}

// Returns the share of the screen that isn't black or almost black.
double litShare(Driver& game) {
  const Ref<Pixels> picture = game.screenshot();
  const std::size_t size = std::size_t(picture->width()) * picture->height();
  const std::span pixels(picture->data(), size);

  constexpr auto isLit = [](auto pixel) { return (pixel & 0xC0C0C0) != 0; };
  return double(std::ranges::count_if(pixels, isLit)) / double(size);
}

// Plays until the screen appears, and checks that at least this share of each picture is lit.
void expectLitUntil(Driver& game, const std::string& screen, double share) {
  for (int i = 0; i < 60 && !game.has(screen); ++i) {
    EXPECT_GT(litShare(game), share) << "before " << screen << "\n" << game.tree();
    game.wait(50);
  }
  EXPECT_TRUE(game.has(screen));
}

TEST(Start, ScreenIsNeverBlackBeforeLogIn) {
  Driver game;
  expectLitUntil(game, "LandingScreen", 0.3);

  // The splash disappears once the title screen covers it.
  for (int i = 0; i < 12; ++i) {
    EXPECT_GT(litShare(game), 0.3) << i;
    game.wait(50);
  }
  EXPECT_FALSE(game.has("Preloader"));

  game.click("playBtn");
  expectLitUntil(game, "CharacterLoginWindow", 0.5);
}

TEST(Start, SplashDisappearsEvenAfterQuickLogIn) {
  Driver game;
  game.login("veteran");
  EXPECT_FALSE(game.has("Preloader"));
}

// The design area has at least 800 x 480 units. One side is longer if the screen has another shape,
// but the area is never taller than wide.
TEST(Start, DesignAreaFitsEveryScreen) {
  constexpr double minWidth = 800, minHeight = 480;
  const struct {
    Point screen;  // in pixels
    Point area;
  } cases[] = {{{800, 480}, {minWidth, minHeight}},
               {{1920, 1080}, {minHeight * 1920 / 1080, minHeight}},
               {{1024, 768}, {minWidth, minWidth * 768 / 1024}},
               {{480, 800}, {minWidth, minWidth}}};
  Driver game;

  for (const auto& [screen, area] : cases) {
    SCOPED_TRACE(screen.x);
    game.setSize(screen.x, screen.y);

    EXPECT_DOUBLE_EQ(Droskans::BOUNDS().width, area.x);
    EXPECT_DOUBLE_EQ(Droskans::BOUNDS().height, area.y);
    EXPECT_EQ(Droskans::CENTER(), Droskans::BOUNDS().center());
    EXPECT_DOUBLE_EQ(Droskans::STAGE_SCALE(), screen.x / area.x);
    const double growth = std::max(area.x / minWidth, area.y / minHeight);
    EXPECT_DOUBLE_EQ(Droskans::SCREEN_SCALE(), growth);
  }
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

TEST(Start, NothingShowsBelowGameInUprightWindow) {
  constexpr unsigned WHITE = 0xFFFFFFFF, BLACK = 0xFF000000;
  constexpr int GAME_HEIGHT = 420;  // the game is a square at the top
  Driver game(420, 700);
  game.wait(3000);
  const auto scenery = make<Sprite>();
  scenery->graphics().fill(0xFFFFFF);
  scenery->graphics().rect(-100, -100, 1000, 1500);  // larger than the window

  Droskans::CONTAINER()->addToLayer(scenery, GameContainer::LAYER_DEBUG);

  const Ref<Pixels> picture = game.screenshot();
  constexpr int x = 210;
  EXPECT_EQ(picture->at(x, GAME_HEIGHT - 1), WHITE);
  for (int y = GAME_HEIGHT; y < 700; ++y) ASSERT_EQ(picture->at(x, y), BLACK) << y;

  // The hidden part can't be clicked either.
  Stage& stage = *Droskans::STAGE();
  EXPECT_EQ(&stage.objectAt({x, GAME_HEIGHT - 1}), scenery);
  EXPECT_NE(&stage.objectAt({x, GAME_HEIGHT + 1}), scenery);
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

constexpr const char* LAUNCH_ID = "visitor";  // the user's ID in the launch parameters

// Starts the game on a social network that answers the question for the user's ID with this text.
void restartOnNetwork(Driver& game, const std::string& answer) {
  const Answering network(answer);
  restart({{"platform", SOCIAL_NETWORK}, {"userID", LAUNCH_ID}, {"userToken", "a&b"}},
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

    EXPECT_EQ(AppInfo::userID(), LAUNCH_ID);
    EXPECT_FALSE(game.has("LandingScreen")) << game.tree();
    EXPECT_TRUE(game.has("RevampedDialogWindow"));
  }
}

TEST(Start, PhonesWaitForNetwork) {
  Driver game;
  restart({{"platform", PHONE}},
          "<probeUrl>http://127.0.0.1:1/</probeUrl>");  // nobody answers there
  game.wait(1500);
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("TRY AGAIN"));

  const Answering network("");
  AppInfo::readSettings("<settings><probeUrl>" + network.address + "</probeUrl></settings>");
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(100);

  EXPECT_TRUE(game.has("LandingScreen")) << game.tree();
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

// The question stays in front of the message.
TEST(Start, EscapeDoesNotCloseQuestionAfterMessageHasOpened) {
  Driver game;
  restart({{"platform", DESKTOP}});
  game.wait(3000);
  ASSERT_TRUE(messageIsOpenAfter(game, "ESC"));  // asks whether to leave the game
  DialogManager::showMessage("News", "Something else");

  game.key("ESC");
  game.wait(600);

  game.click("RevampedDialogWindow/noBtn");     // closes the question
  game.click("RevampedDialogWindow/closeBtn");  // closes the message
  game.gone("RevampedDialogWindow");
  EXPECT_TRUE(game.has("LandingScreen"));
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
  Driver game;

  game.key("F8");
  game.key("F8");

  for (const char* file : {"Screenshot1.png", "Screenshot2.png"})
    EXPECT_GT(std::filesystem::file_size(pictures.path / file), 100u);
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

// Hotel networks resolve every name to their own log-in page until the guest has logged in.
TEST(Title, TryAgainLooksUpAddressAgain) {
  Driver game;
  const std::string address = AppInfo::contentUrl();
  const std::string port = address.substr(address.rfind(':'));

  for (const std::string platform : {WEB_PAGE, PHONE}) {
    hotel = "3.test";  // 127.0.0.3, where nobody answers
    restart({{"contentUrl", "http://" + platform + "hotel.test" + port}, {"platform", platform}});
    game.until("RevampedDialogWindow", "Try Again");

    // Real time has to pass, because the age of connections is measured in whole seconds.
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    hotel = "1.test";  // 127.0.0.1, the content host
    game.click("RevampedDialogWindow/closeBtn");
    game.click("playBtn");

    game.gone("LandingScreen");
  }
}

// This content host only has a list of servers, so the log-in fails and its pictures are missing.
TEST(Title, NextScreenIsNotBlackIfPicturesAreMissing) {
  constexpr Color BLACK = 0xFF000000;
  Driver game;
  const Answering host(serverList({"Dawn"}));
  restart({{"contentUrl", host.address}});

  game.click("playBtn");
  game.expect("RevampedDialogWindow");
  game.wait(1000);

  EXPECT_NE(game.screenshot()->at(20, 300), BLACK);
}

}  // namespace
