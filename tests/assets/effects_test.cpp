/*
 * Checks what players see while content loads, and small effects of the user interface: the
 * picture loader, the wipe between views, the sparkle of a button, the speech bubble and the
 * banner. Most tests create an object, advance the clock with Loop::step() and look at its state.
 * Tests of slow loading also control the content host: they hold back its answers or let it send a
 * picture piece by piece. Some of them count how often the session times out meanwhile.
 */
#include "es/EsConstants.h"
#include "plugins/ServerPlugin.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "tests/BareStage.h"
#include "tests/assets/Host.h"
#include "tools/Client.h"
#include "ui/assets/ImageLoader.h"
#include "ui/utility/ButtonSparkle.h"
#include "ui/utility/PurpleBanner.h"
#include "ui/utility/SpeechBubble.h"
#include "ui/utility/TransitionScreen.h"

namespace {

const std::string picture = "zembo_assets/images/picture.png";

struct LoadingCircle : Host {
  // Returns the width of the circle in a box of this size.
  static double widthIn(double width, double height) {
    const auto loader =
        make<ImageLoader>(picture, ImageLoader::Options{.width = width, .height = height});
    return loader->child("loadingCircle").width();
  }
};

TEST_F(LoadingCircle, HasSixtyPercentOfLongerSide) {
  EXPECT_NEAR(widthIn(50, 40), 0.6 * 50, 1e-6);
  EXPECT_NEAR(widthIn(40, 60), 0.6 * 60, 1e-6);
}

// Sixty per cent of 300 would be 180, so the upper limit of 100 applies.
TEST_F(LoadingCircle, IsNeverWiderThanHundredUnits) { EXPECT_NEAR(widthIn(300, 200), 100, 1e-6); }

// The centre of a box of 40 x 60 units moves, so that the anchor stays at the origin.
TEST_F(Host, AnchorMovesPicture) {
  // With the anchor at the top left, the centre lies half a box to the right and below: 40 / 2 =
  // 20 and 60 / 2 = 30. Anchors at the right or bottom give negative values.
  const struct {
    ImageLoader::Anchor anchor;
    Point center;
  } cases[] = {{ImageLoader::ANCHOR_CENTER, {0, 0}},
               {ImageLoader::ANCHOR_TOP_LEFT, {20, 30}},
               {ImageLoader::ANCHOR_TOP_MIDDLE, {0, 30}},
               {ImageLoader::ANCHOR_LEFT_MIDDLE, {20, 0}},
               {ImageLoader::ANCHOR_BOTTOM_RIGHT, {-20, -30}}};

  for (const auto& [anchor, center] : cases) {
    const ImageLoader::Options options{.width = 40, .height = 60, .anchor = anchor};
    EXPECT_EQ(make<ImageLoader>(picture, options)->position(), center) << anchor;
  }
}

TEST_F(Host, LoadedPictureTakesSizeOfBox) {
  files[picture] = png(100, 60);
  const auto loader = make<ImageLoader>(picture, ImageLoader::Options{.width = 50, .height = 50});

  settle();

  ASSERT_FALSE(loader->find("loadingCircle")) << "the picture has loaded";
  // The picture of 100 x 60 is stretched to the square box without keeping its proportions, and is
  // centred on the origin.
  EXPECT_EQ(loader->bounds(), (Rect{-25, -25, 50, 50}));
}

TEST_F(Host, LoadedPictureReplacesLoadingCircle) {
  files[picture] = png(100, 60);
  const auto loader = make<ImageLoader>(picture, ImageLoader::Options{});
  EXPECT_TRUE(loader->find("loadingCircle"));

  settle();

  EXPECT_FALSE(loader->find("loadingCircle"));
}

// The loader dispatches event::render as soon as it shows the picture.
TEST_F(Host, LoadedPictureIsReportedOnce) {
  files[picture] = png(100, 60);
  const auto loader = make<ImageLoader>(picture, ImageLoader::Options{});
  int reports = 0;
  loader->on(event::render, nullptr, [&] { ++reports; });

  settle();

  EXPECT_EQ(reports, 1);
}

TEST_F(Host, LoadedPictureKeepsItsSizeWithoutPlaceholder) {
  files[picture] = png(100, 60);
  const auto loader = make<ImageLoader>(picture, ImageLoader::Options{.usePlaceholder = false});

  settle();

  EXPECT_EQ(loader->width(), 100);
  EXPECT_EQ(loader->height(), 60);
}

// The position is that of the picture's centre.
TEST_F(Host, TopLeftCornerStaysAtOriginWhenPictureLoads) {
  files[picture] = png(100, 60);
  const ImageLoader::Options options{.anchor = ImageLoader::ANCHOR_TOP_LEFT,
                                     .usePlaceholder = false};
  const auto loader = make<ImageLoader>(picture, options);

  settle();

  // Without a placeholder the picture keeps its 100 x 60 units. Its centre must therefore move to
  // (50, 30) once the size is known.
  EXPECT_EQ(loader->position(), (Point{100 / 2, 60 / 2}));
}

TEST_F(Host, LoaderWithoutPathShowsNoLoadingCircle) {
  const auto loader = make<ImageLoader>("", ImageLoader::Options{});

  EXPECT_FALSE(loader->find("loadingCircle"));
}

// A wipe from one view to another. The new view needs a picture that the host doesn't send yet.
struct Transition : Host {
  Transition() {
    files[picture] = png(100, 60);
    after->setVisible(false);
    wipe->on(event::complete, listener, [this] { completed = true; });
  }
  void receivePicture() {
    answers.unlock();
    settle();
    Loop::step(1000);
  }

  const BareStage game;
  // Members are initialized in the order of their declaration. The answers must be held before
  // `wipe` is created, because its initializer already requests the picture.
  std::unique_lock<std::mutex> answers = holdAnswers();
  const Ref<Sprite> before = make<Sprite>(), after = make<Sprite>();
  const Ref<TransitionScreen> wipe =
      make<TransitionScreen>(before, after, AssetLoader::getDisplayAsset(picture));
  // The wipe can outlive the test, so its listener must not be called any more.
  const Ref<Dispatcher> listener = make<Dispatcher>();
  bool completed = false;
};

TEST_F(Transition, StartsOnceItIsOnStage) {
  // Time alone doesn't start the wipe: away from the stage it stays at its first frame.
  Loop::step(1000);
  EXPECT_EQ(wipe->frame(), 1);

  game.stage->add(wipe);
  Loop::step(1000);
  EXPECT_GT(wipe->frame(), 1);
}

// The old view is replaced behind the wipe, which then waits for the picture of the new one.
TEST_F(Transition, CoversScreenUntilPictureHasArrived) {
  game.stage->add(wipe);
  Loop::step(3000);
  EXPECT_FALSE(before->visible());
  EXPECT_TRUE(after->visible());
  EXPECT_TRUE(wipe->child<TextField>("percTxt").visible());
  EXPECT_EQ(wipe->child<TextField>("percTxt").text(), "0%");
  EXPECT_FALSE(completed);

  receivePicture();
  EXPECT_TRUE(completed);
  EXPECT_FALSE(wipe->parent());
}

// Whoever waits for the end must not wait forever.
TEST_F(Transition, CompletesEvenIfItWasRemoved) {
  game.stage->add(wipe);
  Loop::step(3000);

  // The picture arrives only after the removal, so the wipe has to complete without being on the
  // stage.
  wipe->remove();
  receivePicture();

  EXPECT_TRUE(completed);
}

// Returns how often the session times out within this many seconds while chat messages keep
// arriving.
int timeoutsWithin(
    int seconds, const std::function<void()>& eachStep = [] {}) {
  constexpr int step = 5;
  int timeouts = 0;
  // The subscription ends with this object. It must not outlive the call, because the callback
  // changes a local variable.
  const auto listener = make<Object>();
  ServerPlugin::init(0, "");
  ServerPlugin::engine().on(event::silence, listener, [&] { ++timeouts; });
  const std::string plugin(EsPlugins::SERVER_PLUGIN);
  const ServerObject chat =
      ServerObject().setInteger(EsConstants::DALC_ID, ServerPlugin::CHAT_DALC);
  PluginMessageEvent message(plugin, false, chat);

  for (int passed = 0; passed < seconds; passed += step) {
    eachStep();
    // The clock advances before the message is sent, so the session gets a chat message every five
    // seconds. A caller's own step comes first and takes effect before that time passes.
    Loop::step(1000 * step);
    ServerPlugin::engine().dispatch(message);
  }
  return timeouts;
}

// The host never answers. A request fails after half a minute, but this picture has to wait for 30
// others first.
struct SilentContentHost : Host {
  // The lock is already held when these requests are made, as members are initialized before the
  // constructor's body runs. That is why they occupy the queue ahead of the picture.
  SilentContentHost() {
    for (int i = 0; i < 30; ++i)
      AssetLoader::getDisplayAsset("zembo_assets/images/" + std::to_string(i) + ".png");
  }
  const BareStage game;
  const std::unique_lock<std::mutex> noAnswers = holdAnswers();
};

TEST_F(SilentContentHost, EndsSessionAfterMinuteOfTransition) {
  const Ref<Asset> missing = AssetLoader::getDisplayAsset(picture);
  game.stage->add(make<TransitionScreen>(nullptr, nullptr, missing));

  // The two calls add up to 65 seconds, so the limit of a minute falls into the second one. Chat
  // messages arrive all the time and don't postpone it.
  EXPECT_EQ(timeoutsWithin(55), 0);
  EXPECT_EQ(timeoutsWithin(10), 1);
}

// A transition waits for a picture that arrives in small pieces, one every five seconds.
struct SlowDownload : Host {
  // Returns how often the session times out within a few minutes.
  int timeouts(bool hostSendsLength) {
    sendSlowly(picture, hostSendsLength);
    art = AssetLoader::getDisplayAsset(picture);
    int arrived = 0;
    art->on(event::change, nullptr, [&] { ++arrived; });
    game.stage->add(make<TransitionScreen>(nullptr, nullptr, art));

    const auto receivePiece = [&] {
      const int before = arrived;
      sendNextPiece();
      // The piece has to arrive before the simulated clock moves on. Otherwise five seconds could
      // pass without data, and the count of timeouts would depend on the speed of the machine.
      if (!until([&] { return arrived > before; }))
        throw std::runtime_error("no further data has arrived");
    };
    const int count = timeoutsWithin(400, receivePiece);
    // The asset is a member and lives longer than `arrived`, which the callback refers to.
    art->off(event::change, nullptr);
    return count;
  }

  const BareStage game;
  Ref<Asset> art;
};

TEST_F(SlowDownload, ShowsProgressAndDoesNotEndSession) {
  constexpr bool hostSendsLength = true;
  EXPECT_EQ(timeouts(hostSendsLength), 0);
  EXPECT_GT(art->loadedPerc(), 0);
}

TEST_F(SlowDownload, OfUnknownLengthDoesNotEndSession) {
  constexpr bool hostSendsLength = false;
  EXPECT_EQ(timeouts(hostSendsLength), 0);
  // Without a total length there is no percentage to show, but the arriving data still keeps the
  // session alive.
  EXPECT_EQ(art->loadedPerc(), 0);
}

struct SparklingButton : Host {
  SparklingButton() {
    // The button needs a parent before it can get a sparkle, because the sparkle is added to that
    // parent. The position is the button's, not the page's.
    stage->add(page).add(button).setPosition(70, 80);
    Util::addButtonSparkleTo(button);
  }
  ButtonSparkle& sparkle() { return dynamic_cast<ButtonSparkle&>(*page->at(1)); }
  void waitForEndOfSparkle() {
    EXPECT_TRUE(sparkle().playing());
    const double frame = 1000 / Loop::frameRate();
    constexpr int tenSeconds = 10'000;
    // Single frames let the loop stop right at the end of the sparkle, so that the pause after it
    // can be measured from there. The limit keeps a sparkle that never ends from blocking the
    // test.
    for (double passed = 0; passed < tenSeconds && sparkle().playing(); passed += frame)
      Loop::step(frame);
    EXPECT_FALSE(sparkle().playing());
  }

  const Ref<Stage> stage = make<Stage>(800, 480);
  const Ref<Sprite> page = make<Sprite>(), button = make<Sprite>();
};

TEST_F(SparklingButton, HasSparkleInItsPlace) {
  EXPECT_EQ(sparkle().position(), button->position());
}

TEST_F(SparklingButton, SparklesAgainAfterTwoSeconds) {
  waitForEndOfSparkle();

  // The pause lasts two seconds: 1900 ms are too short, and 2100 ms are enough.
  Loop::step(1900);
  EXPECT_FALSE(sparkle().playing());

  Loop::step(200);
  EXPECT_TRUE(sparkle().playing());
}

TEST_F(SparklingButton, RestsWhileHidden) {
  button->setVisible(false);
  Loop::step(5000);

  EXPECT_FALSE(sparkle().playing());
}

TEST_F(SparklingButton, HasOnlyOneSparkle) {
  Util::addButtonSparkleTo(button);

  EXPECT_EQ(page->count(), 2) << "the button and its sparkle";
}

TEST_F(SparklingButton, KeepsSparkleWhilePageIsAway) {
  // The button stays in its page here, so the sparkle must stay as well. It goes only when the
  // button itself leaves its parent.
  page->detach();
  stage->add(page);

  EXPECT_EQ(page->count(), 2) << "the button and its sparkle";
}

TEST_F(SparklingButton, TakesSparkleWithIt) {
  button->detach();

  EXPECT_TRUE(page->empty());
}

TEST_F(SparklingButton, NeedsParentToSparkle) {
  const auto loose = make<Sprite>();

  Util::addButtonSparkleTo(loose);

  EXPECT_FALSE(loose->parent());
}

struct Bubble : Host {
  static constexpr double fadeTime = 1, fadeDelay = 1;  // seconds
  const Ref<SpeechBubble> bubble = make<SpeechBubble>();
  const TextField& text = bubble->child<TextField>("contentTxt");
};

TEST_F(Bubble, IsHiddenUntilItHasText) {
  EXPECT_FALSE(bubble->visible());

  bubble->showText("Ward!");
  EXPECT_TRUE(bubble->visible());
}

TEST_F(Bubble, DisappearsAfterItsTime) {
  bubble->showText("Fireball!", fadeTime, fadeDelay);
  // The bubble is still fully opaque 100 ms before the fade begins. The next step leads to 2100
  // ms, just after delay and fade have ended at 2000 ms.
  Loop::step(1000 * fadeDelay - 100);
  EXPECT_EQ(bubble->alpha(), 1);
  EXPECT_EQ(bubble->scaleX(), 1);

  Loop::step(1000 * fadeTime + 200);
  EXPECT_FALSE(bubble->visible());
}

TEST_F(Bubble, StartsAgainWithNewText) {
  bubble->showText("Fireball!", fadeTime, fadeDelay);
  Loop::step(1000 * fadeDelay + 200);
  EXPECT_LT(bubble->alpha(), 1) << "it has begun to fade";

  bubble->showText("Ward!", fadeTime, fadeDelay);
  // Since the first text, 2100 ms have passed, enough for the bubble to vanish. It is opaque only
  // because the second text restarted the delay, of which 900 ms are over.
  Loop::step(1000 * fadeDelay - 100);

  EXPECT_EQ(bubble->alpha(), 1);
}

// The bubble is drawn around its origin.
TEST_F(Bubble, KeepsTextCentered) {
  bubble->showText("Two<br>lines");

  EXPECT_NEAR(text.x(), -text.width() / 2, 1);
  EXPECT_NEAR(text.y(), -text.height() / 2, 1e-6);
}

// A single line has its place in the artwork.
TEST_F(Bubble, ReturnsSingleLineToItsPlace) {
  bubble->showText("Fireball!");
  // The place is read from a single line first, as two lines move the field to centre it
  // vertically.
  const double place = text.y();

  bubble->showText("Two<br>lines");
  bubble->showText("Ward!");

  EXPECT_EQ(text.y(), place);
}

TEST_F(Host, BannerShowsCenteredCapitals) {
  const auto banner = make<PurpleBanner>("Mossback");
  const auto& text = banner->child<TextField>("bannerTxt");
  EXPECT_EQ(text.text(), "MOSSBACK");

  banner->setBannerText("Titanbloom of the Isles");
  // The longer text makes the field wider, so its left edge has to move for the centre to remain
  // at 0.
  EXPECT_NEAR(text.x() + text.width() / 2, 0, 1e-6);
}

}  // namespace
