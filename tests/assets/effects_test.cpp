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

TEST_F(Host, LoadingCircleFitsBoxAndFollowsAnchor) {
  const struct {
    double width, height, circle;
    ImageLoader::Anchor anchor;
    Point place;
  } cases[] = {{48, 48, 28, ImageLoader::ANCHOR_CENTER, {0, 0}},
               {126, 126, 75, ImageLoader::ANCHOR_TOP_LEFT, {63, 63}},
               {300, 200, 100, ImageLoader::ANCHOR_BOTTOM_RIGHT, {-150, -100}},
               {40, 60, 36, ImageLoader::ANCHOR_TOP_MIDDLE, {0, 30}},
               {40, 60, 36, ImageLoader::ANCHOR_LEFT_MIDDLE, {20, 0}}};
  for (const auto& [width, height, circle, anchor, place] : cases) {
    const auto loader = make<ImageLoader>(picture, ImageLoader::Options{width, height, anchor});
    EXPECT_NEAR(loader->child("loadingCircle").width(), circle, 1e-6);
    EXPECT_EQ(loader->position(), place);
  }
}

TEST_F(Host, LoadedPictureTakesSizeOfBox) {
  files[picture] = png(100, 60);
  const auto loader = make<ImageLoader>(picture, ImageLoader::Options{.width = 50, .height = 50});
  int placed = 0;
  loader->on(event::render, nullptr, [&] { ++placed; });

  settle();

  EXPECT_EQ(placed, 1);
  EXPECT_EQ(loader->bounds(), (Rect{-25, -25, 50, 50}));
  EXPECT_FALSE(loader->find("loadingCircle"));
}

TEST_F(Host, LoadedPictureCanKeepItsSize) {
  files[picture] = png(100, 60);
  const auto loader = make<ImageLoader>(
      picture,
      ImageLoader::Options{.anchor = ImageLoader::ANCHOR_TOP_LEFT, .usePlaceholder = false});

  settle();

  EXPECT_EQ(loader->bounds(), (Rect{-50, -30, 100, 60}));
  EXPECT_EQ(loader->position(), (Point{50, 30}));
}

TEST_F(Host, LoaderWithoutPathShowsNoLoadingCircle) {
  const auto loader = make<ImageLoader>("", ImageLoader::Options{});

  EXPECT_FALSE(loader->find("loadingCircle"));
}

TEST_F(Host, TransitionSwapsViewsAndWaitsForArt) {
  files[picture] = png(100, 60);
  const BareStage game;
  const auto before = make<Sprite>(), after = make<Sprite>();
  after->setVisible(false);
  for (const bool takenOff : {false, true}) {
    AssetLoader::clearCache();
    auto held = holdAnswers();
    const auto art = AssetLoader::getDisplayAsset(picture);
    const auto wipe = make<TransitionScreen>(before, after, art);
    std::string events;
    wipe->on(event::toggle, nullptr, [&] { events += "toggle "; });
    wipe->on(event::complete, nullptr, [&] { events += "complete "; });
    Loop::step(1000);
    EXPECT_EQ(wipe->frame(), 1);  // doesn't start before it is on the stage
    game.stage->add(wipe);
    Loop::step(3000);
    EXPECT_EQ(events, "toggle ");
    EXPECT_EQ(wipe->label(), "toggle");
    EXPECT_FALSE(before->visible());
    EXPECT_TRUE(after->visible());
    EXPECT_TRUE(wipe->child<TextField>("percTxt").visible());
    EXPECT_THAT(wipe->child<TextField>("percTxt").text(), testing::EndsWith("%"));
    if (takenOff) wipe->remove();
    held.unlock();
    settle();
    Loop::step(1000);
    EXPECT_EQ(events, "toggle complete ");
    EXPECT_FALSE(wipe->parent());
  }
}

// Returns how often the session times out within this many seconds while chat messages keep
// arriving.
int endsWithin(
    int seconds, const std::function<void()>& eachStep = [] {}) {
  constexpr int step = 5;
  int ends = 0;
  const auto listener = make<Object>();
  ServerPlugin::init(0, "");
  ServerPlugin::engine().on(event::silence, listener, [&] { ++ends; });
  const std::string plugin(EsPlugins::SERVER_PLUGIN);
  const ServerObject chat = ServerObject().setInteger(EsConstants::DALC_ID, 5);
  PluginMessageEvent line(plugin, false, chat);
  for (int i = 0; i < seconds; i += step) {
    eachStep();
    Loop::step(1000 * step);
    ServerPlugin::engine().dispatch(line);
  }
  return ends;
}

TEST_F(Host, TransitionEndsSessionIfArtNeverArrives) {
  const BareStage game;
  const auto held = holdAnswers();
  // Each request times out after half a minute, and only a few run at once.
  for (int i = 0; i < 30; ++i)
    AssetLoader::getDisplayAsset("zembo_assets/images/" + std::to_string(i) + ".png");
  game.stage->add(make<TransitionScreen>(nullptr, nullptr, AssetLoader::getDisplayAsset(picture)));
  EXPECT_EQ(endsWithin(55), 0);
  EXPECT_EQ(endsWithin(10), 1);
}

// The parameter says whether the web server sends the length of the file.
class SlowDownload : public Host, public testing::WithParamInterface<bool> {};

TEST_P(SlowDownload, KeepsTransitionWaiting) {
  const BareStage game;
  sendSlowly(picture, GetParam());
  const auto art = AssetLoader::getDisplayAsset(picture);
  game.stage->add(make<TransitionScreen>(nullptr, nullptr, art));
  int arrived = 0;
  art->on(event::change, nullptr, [&] { ++arrived; });
  const auto nextPiece = [&] {
    const int before = arrived;
    sendNextPiece();
    if (!until([&] { return arrived > before; }))
      throw std::runtime_error("no further data has arrived");
  };
  EXPECT_EQ(endsWithin(400, nextPiece), 0);
  EXPECT_EQ(art->loadedPerc() > 0, GetParam());
}

INSTANTIATE_TEST_SUITE_P(, SlowDownload, testing::Bool());

struct SparklingButton : Host {
  SparklingButton() {
    stage->add(page).add(button).setPosition(70, 80);
    Util::addButtonSparkleTo(button, 2);
  }
  ButtonSparkle& sparkle() { return dynamic_cast<ButtonSparkle&>(*page->at(1)); }

  const Ref<Stage> stage = make<Stage>(800, 480);
  const Ref<Sprite> page = make<Sprite>(), button = make<Sprite>();
};

TEST_F(SparklingButton, SparklesAgainAfterTwoSeconds) {
  EXPECT_EQ(sparkle().position(), (Point{70, 80}));
  EXPECT_TRUE(sparkle().playing());

  Loop::step(1000);
  EXPECT_FALSE(sparkle().playing());
  EXPECT_EQ(sparkle().frame(), 1);

  Loop::step(1900);
  EXPECT_TRUE(sparkle().playing());
}

TEST_F(SparklingButton, RestsWhileHidden) {
  button->setVisible(false);
  Loop::step(5000);

  EXPECT_FALSE(sparkle().playing());
}

TEST_F(SparklingButton, KeepsSingleSparkleUntilItIsRemoved) {
  Util::addButtonSparkleTo(button, 2);
  EXPECT_EQ(page->count(), 2);

  page->detach();  // the whole page disappears for a while
  stage->add(page);
  EXPECT_EQ(page->count(), 2);

  button->detach();
  EXPECT_TRUE(page->empty());
}

TEST_F(SparklingButton, NeedsParentToSparkle) {
  const auto loose = make<Sprite>();

  Util::addButtonSparkleTo(loose);

  EXPECT_FALSE(loose->parent());
}

struct Bubble : Host {
  static constexpr double fadeTime = 1, fadeDelay = 1;
  const Ref<SpeechBubble> bubble = make<SpeechBubble>();
  const TextField& text = bubble->child<TextField>("contentTxt");
};

TEST_F(Bubble, IsHiddenUntilItHasText) {
  EXPECT_FALSE(bubble->visible());

  bubble->showText("Ward!");
  EXPECT_TRUE(bubble->visible());
}

TEST_F(Bubble, PopsUpAndFades) {
  bubble->showText("Fireball!", fadeTime, fadeDelay);
  Loop::step(900);
  EXPECT_EQ(bubble->alpha(), 1);
  EXPECT_EQ(bubble->scaleX(), 1);

  Loop::step(1200);
  EXPECT_FALSE(bubble->visible());
}

TEST_F(Bubble, StartsAgainWithNewText) {
  bubble->showText("Fireball!", fadeTime, fadeDelay);
  Loop::step(1200);  // it has begun to fade

  bubble->showText("Ward!", fadeTime, fadeDelay);
  Loop::step(500);

  EXPECT_EQ(bubble->alpha(), 1);
}

TEST_F(Bubble, KeepsTextCentered) {
  bubble->showText("Fireball!");
  const double singleLineY = text.y();
  EXPECT_NEAR(text.x() + text.width() / 2, 0, 1);

  bubble->showText("Two<br>lines");
  EXPECT_NEAR(text.y(), -text.height() / 2, 1e-6);

  bubble->showText("Ward!");
  EXPECT_EQ(text.y(), singleLineY);
}

TEST_F(Host, BannerShowsCenteredCapitals) {
  const auto banner = make<PurpleBanner>("Mossback");
  const auto& text = banner->child<TextField>("bannerTxt");
  EXPECT_EQ(text.text(), "MOSSBACK");

  banner->setBannerText("Titanbloom of the Isles");
  EXPECT_NEAR(text.x() + text.width() / 2, 0, 1e-6);
}

}  // namespace
