/*
 * Exercises the helpers that animate, tint, caption, price and place display objects, and the way
 * such objects handle the back key, pages and removal. The cases build on one small box in the
 * dialog layer, and the derived fixtures add a button, a priced button or a placeholder. A case
 * calls a helper, lets time pass with wait() if the effect is animated, and then reads position,
 * colour, children or parent from the display tree. Effects that change at once are checked before
 * the first wait, their end state after it.
 */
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

TEST_F(Effects, ObjectSlidesInFromOffset) {
  Util::tweenIn(box, {.dx = 5, .dy = -20});
  // The offset and the transparency must apply at once, before a frame passes, or the box would
  // flash at its final place. It starts at (105, 80).
  EXPECT_EQ(box->bounds(&layer), (Rect{100 + 5, 100 - 20, 40, 40}));
  EXPECT_EQ(box->alpha(), 0);

  wait(600);
  EXPECT_EQ(box->bounds(&layer), (Rect{100, 100, 40, 40}));
  EXPECT_EQ(box->alpha(), 1);
}

TEST_F(Effects, SlideEndsInNewPlaceIfLayoutChanges) {
  Util::tweenIn(box, {.dy = -20});
  wait(100);

  // The move comes in mid-slide. An end point fixed at the start would pull the box back to x =
  // 100, so the slide has to respect the new x while y still ends at 100.
  box->setX(400);
  wait(600);

  EXPECT_EQ(box->bounds(&layer), (Rect{400, 100, 40, 40}));
}

TEST_F(Effects, ObjectIsRemovedAfterSlidingOut) {
  Util::tweenOut(box);
  // The flag is set as soon as the slide begins, while removal comes with its end.
  EXPECT_TRUE(box->leaving);

  wait(600);
  EXPECT_TRUE(box->isRemoved());
}

TEST_F(Effects, ObjectCanBeShownAgainAfterSlidingOut) {
  // Without destroy the box is just taken from its parent, so it can be added again.
  Util::tweenOut(box, {.dy = 20, .destroy = false});
  wait(600);
  EXPECT_FALSE(box->parent());

  layer.add(box);
  Util::tweenIn(box);
  wait(600);

  // The slide out moved the box by 20 and faded it. Showing it again must undo both, so y is 100
  // and not 120, and must clear the leaving flag.
  EXPECT_EQ(box->bounds(&layer), (Rect{100, 100, 40, 40}));
  EXPECT_EQ(box->alpha(), 1);
  EXPECT_FALSE(box->leaving);
}

TEST_F(Effects, DisabledObjectDoesNotSlideOut) {
  box->disable();

  Util::tweenOut(box);
  wait(600);

  EXPECT_TRUE(box->parent());
}

// A glow is a child of the box, so glows are counted as extra children. The base constructor has
// already added the rectangle when countWithoutGlow is set, so the rectangle isn't counted.
struct Glows : Effects {
  int count() { return box->count() - countWithoutGlow; }
  const int countWithoutGlow = box->count();
};

TEST_F(Glows, DisappearWhenObjectIsPressed) {
  Util::glow(box);
  EXPECT_EQ(count(), 1);

  click(*box);
  EXPECT_EQ(count(), 0);
}

TEST_F(Glows, ReplaceEachOther) {
  Util::glow(box);
  Util::glow(box);

  EXPECT_EQ(count(), 1);
}

TEST_F(Glows, LetObjectPulseUntilItIsPressed) {
  Util::glow(box);
  wait(400);
  EXPECT_GT(box->color().redOffset, 0);

  click(*box);
  // The press may come at any point of the pulse, so the whole colour transform must be reset, not
  // just the glow child removed.
  EXPECT_EQ(box->color(), ColorTransform{});
}

TEST_F(Glows, CanStayUntilTheyAreRemoved) {
  Util::addGlow(box);
  // Unlike glow(), addGlow() survives a press, so its caller has to end it with removeGlow().
  click(*box);
  EXPECT_EQ(count(), 1);

  Util::removeGlow(box);
  EXPECT_EQ(count(), 0);
}

// Returns a picture of a disc with a shadow.
Ref<Pixels> discWithShadow(double radius, Color shadowColor) {
  const auto disc = make<Sprite>();
  disc->graphics().fill(0);
  disc->graphics().circle(0, 0, radius);
  // Each call draws a new disc, so a shared result must be found by shape and colour and not by
  // the sprite object.
  return Util::getBitmap(*disc, {.color = shadowColor})->pixels();
}

// Drawing a shadow is slow, so a list of equal tiles must not draw one for each of them.
TEST_F(Effects, EqualShapesShareTheirShadow) {
  constexpr Color red = 0xFF0000, green = 0x00FF00;
  const Ref<Pixels> first = discWithShadow(20, red);

  EXPECT_EQ(discWithShadow(20, red), first);

  EXPECT_NE(discWithShadow(21, red), first);
  EXPECT_NE(discWithShadow(20, green), first);
}

TEST_F(Effects, ScreenEffectsDisappearByThemselves) {
  // The layer already holds the box, so the effects are counted against this number. Each of the
  // two adds one child.
  const int before = layer.count();

  Util::flashScreenToWhite(&layer);
  constexpr double radius = 200, delay = 0.2;
  Util::flashyCircle(&layer, radius, delay);
  EXPECT_EQ(layer.count(), before + 2);

  wait(1200);
  EXPECT_EQ(layer.count(), before);
}

TEST_F(Effects, ObjectCanBeDarkenedAndRestored) {
  Util::adjustColor(box, 0.3);
  // An amount of 0.3 leaves 1 - 0.3 = 0.7 of each colour. The amount replaces the previous one and
  // doesn't multiply it, which is why 0 restores the plain colours below.
  EXPECT_EQ(box->color(), (ColorTransform{0.7, 0.7, 0.7, 0, 0, 0}));

  Util::adjustColor(box, 0);
  EXPECT_EQ(box->color(), ColorTransform{});
}

TEST_F(Effects, BrighteningKeepsTint) {
  Util::adjustColor(box, 0.3);

  Util::offsetColorTransform(box, 20);

  EXPECT_EQ(box->color(), (ColorTransform{0.7, 0.7, 0.7, 20, 20, 20}));
}

TEST(Colors, ConsistOfRedGreenAndBlue) {
  constexpr int red = 0xF2, green = 0xF1, blue = 0xD0;

  EXPECT_EQ(Util::RGBToHex(red, green, blue), 0xF2F1D0u);
}

TEST(Colors, AreMixedInEachOfTheirParts) {
  constexpr double half = 0.5;

  // Each byte is mixed by itself, the top one too: FF and 00 give 127.5, cut to 7F, and 10 and 20
  // give 18. Mixing the whole numbers would carry from one colour into the next.
  EXPECT_EQ(Util::interpolateColor(0xFF000010, 0x00FF0020, half), 0x7F7F0018u);
}

// The members depend on each other in the order of declaration: button refers to sprite, and
// caption to a field in the button's first state. Changing the order would use a member before it
// is set.
struct ButtonCaptions : Effects {
  double middle() const { return caption.y() + caption.textHeight() / 2; }

  const Ref<Sprite> sprite = Art::create("StandardBlueButton");
  StateButton& button = dynamic_cast<StateButton&>(*sprite);
  const TextField& caption = *Util::getTextField(button.states()[0]);
};

TEST_F(ButtonCaptions, AreCapitals) {
  Util::setButtonText(button, "Überlange Aufschrift");

  EXPECT_EQ(Util::getButtonText(button), "ÜBERLANGE AUFSCHRIFT");
}

TEST_F(ButtonCaptions, ShrinkToFit) {
  Util::setButtonText(button, "Overlong caption is here");

  EXPECT_LT(caption.textWidth(), caption.width());
}

TEST_F(ButtonCaptions, StayVerticallyCenteredWhenTheyShrink) {
  const double before = middle();

  Util::setButtonText(button, "Overlong caption is here");

  // A smaller font lowers textHeight, so y must grow by half the difference. If the height falls
  // from 20 to 14, y has to rise by 3.
  EXPECT_NEAR(middle(), before, 0.01);
}

TEST_F(ButtonCaptions, ReturnToOriginalSizeWhenShortAgain) {
  const double originalSize = caption.format().size;
  Util::setButtonText(button, "Overlong caption is here");
  EXPECT_LT(caption.format().size, originalSize);

  Util::setButtonText(button, "ok");

  // The size must be worked out from the original one each time. Starting from the current size
  // would leave the caption small after one long text.
  EXPECT_EQ(caption.format().size, originalSize);
}

TEST_F(ButtonCaptions, KeepMinimumSizeHoweverLongTheyAre) {
  Util::setButtonText(button, std::string(300, 'w'));

  // No width fits 300 letters, so shrinking has to stop at 6 even though the text is still too
  // wide.
  EXPECT_EQ(caption.format().size, 6);
}

TEST_F(Effects, DisabledButtonCanBeEnabledAgain) {
  Util::disableButton(box);
  EXPECT_FALSE(box->mouseEnabled);

  Util::enableButton(box);
  EXPECT_TRUE(box->mouseEnabled);
  EXPECT_EQ(box->alpha(), 1);
}

TEST_F(ButtonCaptions, AreNotDistortedWhenButtonIsResized) {
  const auto placeholder = rectangle({0, 0, 220, 60});
  layer.add(placeholder);

  Util::usePlaceHolder(placeholder, sprite);

  EXPECT_NEAR(sprite->width(), 220, 0.01);
  EXPECT_NEAR(sprite->height(), 60, 0.01);
  // The button is stretched to 220 by 60, so the caption needs the opposite scale to end at 1 on
  // the screen.
  EXPECT_EQ(caption.globalMatrix().scale(), 1);
}

TEST_F(ButtonCaptions, StayInMiddleOfResizedButton) {
  const Point before = caption.bounds(sprite).center();

  sprite->setWidth(2 * sprite->width());

  const Point after = caption.bounds(sprite).center();
  EXPECT_NEAR(after.x, before.x, 0.01);
  EXPECT_NEAR(after.y, before.y, 0.01);
}

struct Prices : Effects {
  Prices() { layer.add(sprite).setPosition(300, 300); }
  DisplayObject* icon() const { return button.states()[0]->find("textIcon"); }
  // Returns the left edge of the text with which the caption ends.
  double leftEdgeOf(const std::string& end) const {
    const TextField& caption = *Util::getTextField(button.states()[0]);
    // size() counts bytes, which equals the number of characters for ASCII endings such as
    // "1,500", where the last five are taken.
    const int start = caption.length() - static_cast<int>(end.size());
    return caption.x() + caption.characterBounds(start)->x;
  }

  const Ref<Sprite> sprite = Art::create("StandardGreenButton");
  StateButton& button = dynamic_cast<StateButton&>(*sprite);
};

TEST_F(Prices, ShowCurrencyIconBeforeNumber) {
  const std::string price = "1,500";

  Util::setButtonCost(button, 1500, "gems.png");

  EXPECT_TRUE(Util::getButtonText(button).ends_with(price));
  // The next line dereferences the icon, so the test must stop here if there is none.
  ASSERT_TRUE(icon());
  EXPECT_LT(icon()->x(), leftEdgeOf(price));
}

TEST_F(Prices, HaveNoIconIfFree) {
  // The first cost puts an icon there, so that the second call has one to remove. At a cost of 0
  // the last argument becomes the caption.
  Util::setButtonCost(button, 250, "gems.png");

  Util::setButtonCost(button, 0, "gems.png", "Enter");

  EXPECT_EQ(Util::getButtonText(button), "ENTER");
  EXPECT_FALSE(icon());
}

TEST_F(Prices, DisappearWithTheirIconWhenCaptionChanges) {
  Util::setButtonCost(button, 250, "gems.png");

  Util::setButtonText(button, "Sold");

  EXPECT_EQ(Util::getButtonText(button), "SOLD");
  EXPECT_FALSE(icon());
}

TEST_F(Effects, TextsStayVerticallyCentered) {
  const auto field = make<TextField>(100, 60);
  field->setWordWrap(true);
  for (const char* text : {"One", "Some more lines of text that need their room", "One"}) {
    Util::verticalAlignTextfield(*field, text);
    // The field is 60 high, so its middle is 30. The short text returns at the end to show that y
    // is computed afresh and doesn't add up over calls.
    EXPECT_DOUBLE_EQ(field->y() + field->textHeight() / 2, 30);
  }
}

// The area stands between two siblings, so an object added at the wrong index is noticed. It is
// drawn from (-30, -20) with size 60 by 40, which puts its origin at its centre.
struct Placeholders : Effects {
  Placeholders() {
    holder->add(make<Sprite>());
    holder->add(area).setPosition(10.4, 20.6);
    holder->add(make<Sprite>());
  }
  const Ref<Sprite> holder = make<Sprite>();
  const Ref<Sprite> area = rectangle({-30, -20, 60, 40});
};

TEST_F(Placeholders, GiveTheirPlaceAndSizeToObject) {
  // Index and width are read first because the area leaves its holder in the call. The box is then
  // stretched from 40 to 60.
  const int index = holder->indexOf(area);
  const double width = area->width();

  Util::usePlaceHolder(area, box);

  EXPECT_FALSE(area->parent());
  EXPECT_EQ(holder->indexOf(box), index);
  EXPECT_EQ(box->width(), width);
}

TEST_F(Placeholders, PutObjectOnWholePixels) {
  area->setPosition(10.4, 20.6);

  Util::usePlaceHolder(area, box);

  // Coordinates are rounded, not cut: 10.4 becomes 10 and 20.6 becomes 21.
  EXPECT_EQ(box->position(), (Point{10, 21}));
}

TEST_F(Placeholders, StayIfThereIsNoObject) {
  Util::usePlaceHolder(area, nullptr);

  EXPECT_EQ(area->parent(), holder);
}

TEST_F(Placeholders, CanBeFilledWithoutDistortion) {
  Util::usePlaceholderResizeWithinBounds(area, box);

  const Rect fitted = box->bounds(holder);
  // The smaller of 60 / 40 and 40 / 40 decides, so the scale is 1 and the width stays 40. The box
  // is centred on the area, and here the centre isn't rounded to whole pixels.
  EXPECT_EQ(box->width(), 40);
  EXPECT_NEAR(fitted.center().x, 10.4, 1e-9);
  EXPECT_NEAR(fitted.center().y, 20.6, 1e-9);
}

TEST_F(Placeholders, CannotBeFilledWithoutParent) {
  area->detach();

  EXPECT_THROW(Util::usePlaceholderResizeWithinBounds(area, box), std::logic_error);
}

TEST_F(Effects, BackKeyCallsOnlyFirstHandler) {
  std::vector<std::string> calls;
  box->listenForBack([&] { calls.push_back("first"); });
  box->listenForBack([&] { calls.push_back("second"); });

  EXPECT_TRUE(box->doBack());

  EXPECT_THAT(calls, ElementsAre("first"));
}

TEST_F(Effects, HandlerOfBackKeyCanBeReplacedAfterClearing) {
  std::vector<std::string> calls;
  box->listenForBack([&] { calls.push_back("old"); });

  box->clearBackListener();
  // The result tells whether a handler was called, so it is false once the listener is cleared.
  EXPECT_FALSE(box->doBack());

  box->listenForBack([&] { calls.push_back("new"); });
  EXPECT_TRUE(box->doBack());
  EXPECT_THAT(calls, ElementsAre("new"));
}

TEST_F(Effects, BackKeyIsIgnoredWhileObjectIsDisabled) {
  box->listenForBack([] {});

  box->disable();
  EXPECT_FALSE(box->doBack());

  box->enable();
  // Disabling silences the handler but keeps it, so it needn't be registered again.
  EXPECT_TRUE(box->doBack());
}

TEST_F(Effects, PagesAreFoundByLink) {
  EXPECT_EQ(Page::getPageIDFromLink("market"), Page::PAGE_SHOP);
  EXPECT_EQ(Page::getPageIDFromLink("shop"), -1);
}

TEST_F(Effects, SomePagesHaveNoNameOrLabel) {
  EXPECT_STREQ(Page::getPageName(Page::PAGE_GUILD_ZONE), "Guild Zone");
  // A missing label or name is a null pointer, which callers must check before using it as text.
  EXPECT_FALSE(Page::getPageLabel(Page::PAGE_GUILD_ZONE));
  EXPECT_FALSE(Page::getPageName(Page::PAGE_HOME));
}

TEST_F(Effects, OnlyWindowedPagesStandAtCenter) {
  const auto windowed = make<Page>(Page::PAGE_SHOP);
  const auto partOfScreen = make<Page>(Page::PAGE_HOME, PageOptions{.windowed = false});

  EXPECT_EQ(windowed->position(), Droskans::CENTER());
  EXPECT_EQ(partOfScreen->position(), Point{});
}

// The menu closes a page that dispatches event::clear.
TEST_F(Effects, BackKeyLeavesPage) {
  const auto page = make<Page>(Page::PAGE_SHOP);
  int closed = 0;
  page->on(event::clear, nullptr, [&] { ++closed; });

  EXPECT_TRUE(page->doBack());

  EXPECT_EQ(closed, 1);
}

TEST_F(Effects, RemovingObjectRemovesDescendants) {
  const auto inner = make<GameSprite>();
  const auto plain = make<Sprite>();
  box->add(inner);
  box->add(plain);

  box->remove();

  EXPECT_EQ(box->count(), 0);
  EXPECT_TRUE(inner->isRemoved());
  // A plain Sprite is just detached, while a nested GameSprite is also marked as removed.
  EXPECT_FALSE(plain->parent());
}

TEST_F(Effects, ObjectsCloseBeforeTheirParent) {
  std::vector<std::string> closed;
  GameSprite& child = box->add(make<GameSprite>());
  child.on(event::close, nullptr, [&] { closed.push_back("child"); });
  box->on(event::close, nullptr, [&] { closed.push_back("parent"); });

  box->remove();

  EXPECT_THAT(closed, ElementsAre("child", "parent"));
}

// Children are removed from the last to the first.
TEST_F(Effects, ObjectMayRemoveItsSiblingWhenItCloses) {
  GameSprite& sibling = box->add(make<GameSprite>());
  GameSprite& last = box->add(make<GameSprite>());
  int closed = 0;
  sibling.on(event::close, nullptr, [&] { ++closed; });
  // The last child closes first and takes its sibling out while the parent is still going through
  // its children. The parent must cope with the shorter list, and the sibling must close once, not
  // twice.
  last.on(event::close, nullptr, [&] { sibling.remove(); });

  box->remove();

  EXPECT_EQ(closed, 1);
}

TEST_F(Effects, RemovedObjectHearsNothing) {
  int frames = 0;
  // The listener is registered with the box as its owner, so removing the box must end it although
  // the loop runs on.
  Loop::phases().on(event::frame, box, [&] { ++frames; });

  box->remove();
  wait(100);

  EXPECT_EQ(frames, 0);
}

}  // namespace
