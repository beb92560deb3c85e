#include <filesystem>
#include <glib.h>
#include <gmock/gmock.h>
#include <httplib.h>
#include <thread>

#include "Droskans.h"
#include "Preloader.h"
#include "model/app/AppInfo.h"
#include "runtime/core/Loop.h"
#include "runtime/storage/Files.h"
#include "tests/OddNetwork.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"

using testing::HasSubstr;

// Host name that is looked up instead of all names ending in "hotel.test".
static std::atomic<const char*> hotel;

extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** found) {
  const bool there = name && std::string_view(name).ends_with("hotel.test");
  return lookUp(there ? hotel.load() : name, service, hints, found);
}

namespace {

// A web server on this machine that answers every request with the same text.
class Answering {
 public:
  explicit Answering(std::string text) {
    host_.set_keep_alive_max_count(1);                                 // allows an immediate stop
    host_.new_task_queue = [] { return new httplib::ThreadPool(1); };  // avoids races on `asked`
    host_.Get(".*", [this, text = std::move(text)](const auto& request, auto& response) {
      asked = request.target;
      response.set_content(text, "application/json");
    });
    address = "http://127.0.0.1:" + std::to_string(host_.bind_to_any_port("127.0.0.1")) + "/";
    thread_ = std::thread([this] { host_.listen_after_bind(); });
  }
  ~Answering() {
    host_.stop();
    thread_.join();
  }
  std::string address, asked;

 private:
  httplib::Server host_;
  std::thread thread_;
};

void restart(const AppInfo::Parameters& parameters, const std::string& settings = "") {
  const Ref<Stage> stage = Droskans::STAGE();
  AppInfo::Parameters all = parameters;
  all.emplace("contentUrl", AppInfo::contentUrl());
  Droskans::shutDown();
  AppInfo::readSettings("<settings>" + settings + "</settings>");
  Droskans::init(stage, all);
}

TEST(Splash, IsCenteredAndStaysIfStartFails) {
  const auto stage = make<Stage>(1280, 720);
  bool started = false;
  Preloader::show(*stage, [&] {
    started = true;
    throw std::runtime_error("a file is missing");
  });
  Loop::step(34);
  EXPECT_FALSE(started);
  Loop::step(34);
  EXPECT_TRUE(started);
  stage->setSize(1920, 1080);
  ASSERT_EQ(stage->count(), 1);
  EXPECT_EQ(stage->at(0)->position(), (Point{704, 284}));
  EXPECT_NEAR(stage->at(0)->bounds(nullptr).center().x, 960, 1);
  stage->setSize(420, 700);  // at this size, the game is a square at the top
  EXPECT_LT(stage->at(0)->bounds(nullptr).bottom(), 421);
}

// Returns the share of the screen that isn't black or almost black.
double lit(Driver& game) {
  const Ref<Pixels> picture = game.screenshot();
  const std::span pixels(picture->data(), std::size_t(picture->width()) * picture->height());
  return double(std::ranges::count_if(pixels, [](auto pixel) { return pixel & 0xC0C0C0; })) /
         double(pixels.size());
}

TEST(Start, ScreenIsNeverBlackBeforeLogIn) {
  Driver game;
  const auto watch = [&](const char* goal) {
    double darkest = 1;
    for (int i = 0; i < 60 && !game.has(goal); ++i, game.wait(50))
      darkest = std::min(darkest, lit(game));
    EXPECT_TRUE(game.has(goal));
    return darkest;
  };
  EXPECT_GT(watch("LandingScreen"), 0.3);
  for (int i = 0; i < 12; ++i, game.wait(50)) EXPECT_GT(lit(game), 0.3) << i;
  EXPECT_FALSE(game.has("Preloader"));
  game.click("playBtn");
  EXPECT_GT(watch("CharacterLoginWindow"), 0.5);
}

TEST(Start, SplashDisappearsEvenAfterQuickLogIn) {
  Driver game;
  game.login("veteran");
  EXPECT_FALSE(game.has("Preloader"));
}

TEST(Start, DesignAreaFitsEveryScreen) {
  Driver game;
  const struct {
    int width, height;
    double stageScale, screenScale;
    Point area;
  } cases[] = {{800, 480, 1, 1, {800, 480}},
               {1920, 1080, 2.25, 16 / 15.0, {2560 / 3.0, 480}},
               {1024, 768, 1.28, 1.25, {800, 600}},
               {480, 800, 0.6, 5 / 3.0, {800, 800}}};
  for (const auto& each : cases) {
    game.setSize(each.width, each.height);
    const Rect area = Droskans::BOUNDS();
    EXPECT_DOUBLE_EQ(Droskans::STAGE_SCALE(), each.stageScale);
    EXPECT_DOUBLE_EQ(Droskans::SCREEN_SCALE(), each.screenScale);
    EXPECT_DOUBLE_EQ(area.width, each.area.x);
    EXPECT_DOUBLE_EQ(area.height, each.area.y);
    EXPECT_EQ(Droskans::CENTER(), area.center());
  }

  game.restart({{"platform", "1"}});  // a phone that is held upright
  game.expect("LandingScreen");
  EXPECT_EQ(Droskans::STAGE_SCALE(), 1);
  EXPECT_EQ(Droskans::BOUNDS().height, 480);
}

TEST(Start, NothingShowsBelowGameInUprightWindow) {
  Driver game(420, 700);
  game.wait(3000);
  const auto scenery = make<Sprite>();
  scenery->graphics().fill(0xFFFFFF);
  scenery->graphics().rect(-100, -100, 1000, 1500);
  Droskans::CONTAINER()->addToLayer(scenery, GameContainer::LAYER_DEBUG);
  const Ref<Pixels> picture = game.screenshot();
  EXPECT_EQ(picture->at(210, 419), 0xFFFFFFFF);
  for (int y = 420; y < 700; ++y) ASSERT_EQ(picture->at(1, y), 0xFF000000) << y;
  EXPECT_EQ(&Droskans::STAGE()->objectAt({210, 419}), scenery);
  EXPECT_NE(&Droskans::STAGE()->objectAt({210, 421}), scenery);
}

TEST(Start, WaitsForFinalWindowSize) {
  Driver game;
  for (int i = 0; i < 6; ++i) {
    game.wait(500);
    EXPECT_FALSE(game.has("LandingScreen"));
    game.setSize(801 + i, 480);
  }
  game.wait(900);
  EXPECT_FALSE(game.has("LandingScreen"));
  game.wait(200);
  EXPECT_TRUE(game.has("LandingScreen"));
}

TEST(Start, SocialNetworkReplacesUserId) {
  const struct {
    const char* answer;
    bool starts;
  } cases[] = {{R"({"token_for_business": "keeper"})", true},
               {R"({"token_for_business": ""})", false},
               {"<html>", false}};
  Driver game;
  for (const auto& [answer, starts] : cases) {
    const Answering network(answer);
    restart({{"platform", "5"}, {"userID", "visitor"}, {"userToken", "a&b"}},
            "<fbGraphUrl>" + network.address + "</fbGraphUrl>");
    game.wait(1500);
    EXPECT_THAT(network.asked, HasSubstr("access_token=a%26b"));
    EXPECT_EQ(AppInfo::userID(), starts ? "keeper" : "visitor") << answer;
    EXPECT_EQ(game.has("LandingScreen"), starts) << answer << "\n" << game.tree();
    EXPECT_EQ(game.has("RevampedDialogWindow"), !starts) << answer;
  }
}

TEST(Start, PhonesWaitForNetwork) {
  Driver game;
  restart({{"platform", "1"}}, "<probeUrl>http://127.0.0.1:1/</probeUrl>");
  game.wait(1500);
  EXPECT_THAT(game.tree("RevampedDialogWindow"), HasSubstr("TRY AGAIN"));
  const Answering network("");
  AppInfo::readSettings("<settings><probeUrl>" + network.address + "</probeUrl></settings>");
  game.click("RevampedDialogWindow/closeBtn");
  game.wait(100);
  EXPECT_TRUE(game.has("LandingScreen")) << game.tree();
  restart({{"platform", "1"}});  // without a probeUrl, the game contacts the content host
  game.expect("LandingScreen");
}

TEST(Start, BackKeysAskBeforeLeavingGame) {
  Driver game;
  const auto asks = [&](const char* key) {
    game.key(key);
    game.wait(600);
    return game.has("RevampedDialogWindow");
  };
  game.wait(3000);
  EXPECT_FALSE(asks("ESC") || asks("F1"));  // a web page has its own back button
  restart({{"platform", "7"}});
  game.wait(3000);
  for (const char* key : {"ESC", "F1"}) {
    EXPECT_TRUE(asks(key)) << key;
    EXPECT_FALSE(asks(key)) << key;
  }
  EXPECT_TRUE(asks("ESC"));
  DialogManager::showMessage("News", "Something else");
  EXPECT_TRUE(asks("ESC"));  // another message covers the question
  game.click("RevampedDialogWindow/noBtn");
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_TRUE(game.has("LandingScreen"));
  EXPECT_FALSE(game.has("RevampedDialogWindow"));
}

TEST(Start, ScreenshotsOverwriteNothing) {
  Driver game;
  const auto folder = std::filesystem::temp_directory_path() / "start-test-home";
  const auto pictures = folder / "Bilder";  // the German name of the pictures folder
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(pictures);
  Files::write(folder / "user-dirs.dirs", "XDG_PICTURES_DIR=\"" + pictures.string() + "\"\n");
  setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
  g_reload_user_special_dirs_cache();
  game.key("F8");
  game.key("F8");
  unsetenv("XDG_CONFIG_HOME");
  for (const char* name : {"Screenshot1.png", "Screenshot2.png"})
    EXPECT_GT(std::filesystem::file_size(pictures / name), 100u);
  std::filesystem::remove_all(folder);
}

TEST(Title, DrawsNoFrameWhileNothingMoves) {
  Driver game;
  game.wait(8000);
  game.screenshot();
  EXPECT_FALSE(Droskans::STAGE()->takeChanged());
  game.wait(2000);
  EXPECT_FALSE(Droskans::STAGE()->takeChanged());
  game.find("playBtn").setVisible(false);
  EXPECT_TRUE(Droskans::STAGE()->takeChanged());
}

std::string serverList(std::initializer_list<const char*> names) {
  std::string list;
  int id = 0;
  for (const char* name : names)
    list += "<server id='" + std::to_string(++id) + "' name='" + name + "'/>";
  return "<data><servers>" + list + "</servers></data>";
}

TEST(Title, PlayerChoosesAmongSeveralServers) {
  Driver game;
  const Answering three(serverList({"Dawn", "Noon", "Dusk"})), one(serverList({"Dawn"}));
  restart({{"contentUrl", three.address}});
  game.wait(3000);
  EXPECT_EQ(AppInfo::serverID(), 1);
  game.click("RevampedDropdown");
  const Rect header = game.find("RevampedDropdown").bounds(nullptr);
  game.click(Point{400, 300});  // beside the list
  EXPECT_TRUE(game.has("LandingScreen"));
  game.click("RevampedDropdown");
  game.click(Point{header.center().x, header.bottom() + 28 + 2 * 43});
  EXPECT_EQ(AppInfo::serverID(), 3);
  EXPECT_TRUE(game.has("LandingScreen"));

  AppInfo::setServerID(0);
  restart({{"contentUrl", three.address}});
  game.wait(3000);
  EXPECT_EQ(AppInfo::serverID(), 3) << "the choice must be remembered";
  EXPECT_THAT(game.tree("RevampedDropdown"), HasSubstr("Dusk"));

  AppInfo::setServerID(0);
  restart({{"contentUrl", one.address}});
  game.wait(3000);
  EXPECT_FALSE(game.has("RevampedDropdown"));
  EXPECT_EQ(AppInfo::serverID(), 1) << "the remembered server no longer exists";
}

TEST(Title, BackKeyOffersToLeaveWithoutServer) {
  Driver game;
  restart({{"contentUrl", "http://127.0.0.1:9/"}, {"platform", "7"}});
  game.until("RevampedDialogWindow", "Try Again");
  game.key("F1");
  game.expect("yesBtn");
}

// Hotel networks resolve every name to their own log-in page until the guest has logged in.
TEST(Title, TryAgainLooksUpAddressAgain) {
  Driver game;
  const std::string port = AppInfo::contentUrl().substr(AppInfo::contentUrl().rfind(':'));
  for (const std::string platform : {"0", "1"}) {
    hotel = "3.test";
    restart({{"contentUrl", "http://" + platform + "hotel.test" + port}, {"platform", platform}});
    game.until("RevampedDialogWindow", "Try Again");
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // connection ages are in seconds
    hotel = "1.test";
    game.click("RevampedDialogWindow/closeBtn");
    game.click("playBtn");
    game.gone("LandingScreen");
  }
}

TEST(Title, NextScreenShowsSkyIfPicturesAreMissing) {
  Driver game;
  const Answering host(serverList({"Dawn"}));
  restart({{"contentUrl", host.address}});
  game.click("playBtn");
  game.expect("RevampedDialogWindow");
  game.wait(1000);
  EXPECT_NE(game.screenshot()->at(20, 300), 0xFF000000);
}

}  // namespace
