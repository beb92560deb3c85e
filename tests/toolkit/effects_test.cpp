#include "ui/utility/Effects.h"

#include "Screen.h"
#include "runtime/art/Art.h"
#include "ui/game/Page.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Glow.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"

namespace {

using testing::ElementsAre;

struct Effects : Screen {
  Effects() {
    box->add(rectangle({0, 0, 40, 40}));
    layer.add(box).setPosition(100, 100);
  }
  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
  const Ref<GameSprite> box = make<GameSprite>();
};

TEST_F(Effects, SlideAlwaysEndsInPlace) {
  Util::tweenIn(box, {.dx = 5, .dy = -20});
  EXPECT_EQ(box->bounds(&layer), (Rect{105, 80, 40, 40}));
  EXPECT_EQ(box->alpha(), 0);
  wait(100);
  Util::tweenIn(box, {.dy = 20});  // interrupts the first slide
  wait(100);
  Util::shake(box);
  wait(50);
  box->setX(400);  // the layout changes during the slide
  wait(1000);
  EXPECT_EQ(box->bounds(&layer), (Rect{400, 100, 40, 40}));
  EXPECT_EQ(box->alpha(), 1);
}

TEST_F(Effects, SlideOutRemovesOrKeepsObject) {
  Util::tweenOut(box, {.dy = 20, .destroy = false});
  EXPECT_TRUE(box->leaving);
  wait(600);
  EXPECT_FALSE(box->parent());
  EXPECT_FALSE(box->leaving);
  EXPECT_EQ(box->position(), (Point{100, 100}));
  layer.add(box);
  box->disable();
  Util::tweenOut(box);
  wait(600);
  EXPECT_TRUE(box->parent());
  box->enable();
  Util::tweenOut(box);
  wait(600);
  EXPECT_TRUE(box->isRemoved());
}

TEST_F(Effects, GlowEndsWithClickOrOnRequest) {
  const auto glows = [&, own = box->count()] { return box->count() - own; };
  Util::glow(box);
  Util::glow(box);
  EXPECT_EQ(glows(), 1);
  wait(400);
  EXPECT_GT(box->color().redOffset, 0);  // the object pulses too
  shoot("glow");
  click(*box);
  EXPECT_EQ(glows(), 0);
  EXPECT_EQ(box->color(), ColorTransform{});
  Util::addGlow(box);
  click(*box);
  EXPECT_EQ(glows(), 1);
  Util::removeGlow(box);
  EXPECT_EQ(glows(), 0);
}

TEST_F(Effects, EqualShapesShareTheirShadow) {
  const auto shadow = [](double radius, Color color) {
    const auto disc = make<Sprite>();
    disc->graphics().radialGradient({{0, 1, 0}, {0, 1, 1}}, {0, 0}, radius);
    disc->graphics().circle(0, 0, radius);
    return Util::getBitmap(*disc, {.color = color})->pixels();
  };
  const Ref<Pixels> first = shadow(20, 0xFF0000);
  EXPECT_EQ(shadow(20, 0xFF0000), first);
  EXPECT_NE(shadow(21, 0xFF0000), first);
  EXPECT_NE(shadow(20, 0x00FF00), first);
}

TEST_F(Effects, ScreenEffectsCleanUp) {
  const int before = layer.count();
  Util::flashScreenToWhite(&layer);
  Util::flashyCircle(&layer, 200, 0.2);
  wait(700);
  EXPECT_EQ(layer.count(), before + 2);
  wait(500);
  EXPECT_EQ(layer.count(), before);
}

TEST_F(Effects, ColorsBlend) {
  Util::adjustColor(box, 0.3);
  EXPECT_EQ(box->color(), (ColorTransform{0.7, 0.7, 0.7, 0, 0, 0}));
  Util::offsetColorTransform(box, 20);
  EXPECT_EQ(box->color(), (ColorTransform{0.7, 0.7, 0.7, 20, 20, 20}));
  Util::adjustColor(box, 0);
  EXPECT_EQ(box->color(), ColorTransform{});
  EXPECT_EQ(Util::RGBToHex(242, 241, 208), 15921616u);
  EXPECT_EQ(Util::interpolateColor(0xFF000010, 0x00FF0020, 0.5), 0x7F7F0018u);
}

TEST_F(Effects, ButtonCaptionsFit) {
  const Ref<Sprite> sprite = Art::create("StandardBlueButton");
  auto& button = dynamic_cast<StateButton&>(*sprite);
  const TextField& caption = *Util::getTextField(button.states()[0]);
  const double size = caption.format().size, middle = caption.y() + caption.textHeight() / 2;
  Util::setButtonText(button, "Überlange Aufschrift hier");
  EXPECT_EQ(Util::getButtonText(button), "ÜBERLANGE AUFSCHRIFT HIER");
  EXPECT_LT(caption.format().size, size);
  EXPECT_LE(caption.textWidth() + 21, caption.width());
  EXPECT_NEAR(caption.y() + caption.textHeight() / 2, middle, 0.01);
  Util::setButtonText(button, "ok");
  EXPECT_EQ(caption.format().size, size);
  EXPECT_NEAR(caption.y() + caption.textHeight() / 2, middle, 0.01);
  Util::setButtonText(button, std::string(300, 'w'));  // too long for any text size
  EXPECT_EQ(caption.format().size, 6);

  Util::disableButton(&button);
  EXPECT_FALSE(button.mouseEnabled);
  Util::enableButton(&button);
  EXPECT_TRUE(button.mouseEnabled);
  EXPECT_EQ(button.alpha(), 1);
}

TEST_F(Effects, ButtonsResizeWithoutDistortion) {
  const Ref<Sprite> button = Art::create("StandardBlueButton");
  const auto placeholder = rectangle({0, 0, 220, 60});
  layer.add(placeholder).setPosition(300, 200);
  Util::usePlaceHolder(placeholder, button);
  EXPECT_NEAR(button->width(), 220, 0.01);
  EXPECT_NEAR(button->height(), 60, 0.01);
  const TextField& caption = *Util::getTextField(dynamic_cast<StateButton&>(*button).states()[0]);
  EXPECT_EQ(caption.globalMatrix().scale(), 1);
  EXPECT_NEAR(caption.bounds(button).center().x, 0, 0.01);
  EXPECT_NEAR(caption.bounds(button).center().y, 0, 2);
}

TEST_F(Effects, PricesShowCurrencyIcon) {
  const Ref<Sprite> sprite = Art::create("StandardGreenButton");
  auto& button = dynamic_cast<StateButton&>(*sprite);
  layer.add(sprite).setPosition(300, 300);
  const auto icon = [&] { return button.states()[0]->find("textIcon"); };
  Util::setButtonCost(button, 1500, "gems.png");
  EXPECT_TRUE(Util::getButtonText(button).ends_with(" 1,500"));
  Util::setButtonCost(button, 250, "gems.png");
  ASSERT_TRUE(icon());
  const TextField& caption = *Util::getTextField(button.states()[0]);
  const Rect digit = *caption.characterBounds(caption.length() - 3);
  EXPECT_LT(icon()->x(), caption.x() + digit.x);
  shoot("price");
  Util::setButtonCost(button, 0, "gems.png", "Enter");
  EXPECT_EQ(Util::getButtonText(button), "ENTER");
  EXPECT_FALSE(icon());
  Util::setButtonCost(button, 250, "gems.png");
  Util::setButtonText(button, "Sold");
  EXPECT_FALSE(icon());
}

TEST_F(Effects, TextsStayVerticallyCentered) {
  const auto field = make<TextField>(100, 60);
  field->setWordWrap(true);
  for (const char* text : {"One", "Some more lines of text that need their room", "One"}) {
    Util::verticalAlignTextfield(*field, text);
    EXPECT_DOUBLE_EQ(field->y() + field->textHeight() / 2, 30);
  }
}

TEST_F(Effects, ElementsFollowTheirEdge) {
  resize(1000, 480);  // 100 more units on each side
  const double x[] = {0, 100, 200, 200, 200, 100, 0, 0, 100};
  for (int position = -1; position <= 9; ++position) {
    box->setPosition(0, 0);
    Util::reposition(box, position);
    EXPECT_EQ(box->position(), (Point{position >= 0 && position <= 8 ? x[position] : 0, 0}));
  }
}

TEST_F(Effects, PlaceholdersAreReplacedInPlace) {
  const auto holder = make<Sprite>(), below = make<Sprite>(), above = make<Sprite>();
  const auto area = rectangle({-30, -20, 60, 40});
  holder->add(below);
  holder->add(area).setPosition(10.4, 20.6);
  holder->add(above);
  Util::usePlaceHolder(area, nullptr);
  EXPECT_EQ(area->parent(), holder);
  Util::usePlaceholderResizeWithinBounds(area, box);
  EXPECT_EQ(box->width(), 40);
  const Rect fitted = box->bounds(holder);
  EXPECT_NEAR(fitted.center().x, 10.4, 1e-9);
  EXPECT_NEAR(fitted.center().y, 20.6, 1e-9);
  Util::usePlaceHolder(area, box);
  EXPECT_EQ(holder->indexOf(box), 1);
  EXPECT_FALSE(area->parent());
  EXPECT_EQ(box->position(), (Point{10, 21}));
  EXPECT_EQ(box->width(), 60);
  EXPECT_THROW(Util::usePlaceholderResizeWithinBounds(area, box), std::logic_error);
}

TEST_F(Effects, BackKeyHasOneHandler) {
  std::string calls;
  EXPECT_FALSE(box->doBack());
  box->listenForBack([&] { calls += 'a'; });
  box->listenForBack([&] { calls += 'b'; });
  EXPECT_TRUE(box->doBack());
  box->disable();
  EXPECT_FALSE(box->doBack());
  box->enable();
  box->clearBackListener();
  box->listenForBack([&] { calls += 'c'; });
  EXPECT_TRUE(box->doBack());
  EXPECT_EQ(calls, "ac");
}

TEST_F(Effects, PagesAreFoundByLink) {
  EXPECT_EQ(Page::getPageIDFromLink("market"), Page::PAGE_SHOP);
  EXPECT_EQ(Page::getPageIDFromLink("shop"), -1);
  EXPECT_STREQ(Page::getPageName(Page::PAGE_GUILD_ZONE), "Guild Zone");
  EXPECT_FALSE(Page::getPageName(Page::PAGE_HOME));
  EXPECT_FALSE(Page::getPageLabel(Page::PAGE_GUILD_ZONE));
  const auto page = make<Page>(Page::PAGE_SHOP),
             open = make<Page>(Page::PAGE_HOME, PageOptions{.persistant = true, .windowed = false});
  EXPECT_EQ(page->position(), Droskans::CENTER());
  EXPECT_EQ(open->position(), Point{});
  int left = 0;
  page->on(event::clear, nullptr, [&] { ++left; });
  EXPECT_TRUE(page->doBack());
  EXPECT_EQ(left, 1);
}

TEST_F(Effects, RemovingObjectRemovesDescendants) {
  std::vector<std::string> ended;
  const auto inner = make<GameSprite>(), sibling = make<GameSprite>();
  const auto plain = make<Sprite>();
  box->add(sibling);
  box->add(plain);
  box->add(inner);
  inner->on(event::close, nullptr, [&] {
    ended.push_back("inner");
    sibling->remove();  // before the box removes it
  });
  sibling->on(event::close, nullptr, [&] { ended.push_back("sibling"); });
  box->on(event::close, nullptr, [&] { ended.push_back("box"); });
  int heard = 0;
  Loop::phases().on(event::frame, box, [&] { ++heard; });
  box->remove();
  EXPECT_THAT(ended, ElementsAre("inner", "sibling", "box"));
  EXPECT_EQ(box->count(), 0);
  EXPECT_FALSE(plain->parent());
  wait(100);
  EXPECT_EQ(heard, 0);
}

}  // namespace
