/*
 * Checks the helpers of Util for buttons and text fields, and the frame rate display. Fixtures put
 * their control on the dialog layer of the stage from Screen, and the tests then click it, let
 * time pass or read its text.
 */
#include "ui/utility/Captions.h"

#include "Screen.h"
#include "runtime/art/Art.h"
#include "ui/utility/FPSCounter.h"

namespace {

struct Captions : Screen {
  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
};

struct PlainButtons : Captions {
  PlainButtons() { layer.add(button).setPosition(AREA.x, AREA.y); }

  static constexpr Rect AREA{50, 50, 120, 40};
  const Ref<StateButton> button =
      Util::createButton(AREA.width, AREA.height, "Go", {.fill = 0x203060, .border = 2});
};

TEST_F(PlainButtons, CanBeClickedInRequestedArea) {
  int clicks = 0;
  button->on(event::click, stage, [&] { ++clicks; });

  // Clicks one unit inside two opposite corners, so a button that is smaller than requested or
  // shifted would miss one of them.
  click({AREA.x + 1, AREA.y + 1});
  click({AREA.right() - 1, AREA.bottom() - 1});
  EXPECT_EQ(clicks, 2);

  click({AREA.right() + 2, AREA.y + 20});  // beside the button
  EXPECT_EQ(clicks, 2);
}

TEST_F(PlainButtons, CanShowSmallerTextWhilePressed) {
  // Finds the text field inside the look for one state, because each state can have its own text
  // size.
  const auto textSize = [this](StateButton::State state) {
    return Util::getTextField(button->state(state))->format().size;
  };
  const double usualSize = textSize(StateButton::up);

  Util::setButtonDownStateTextSize(*button, 12);

  EXPECT_EQ(textSize(StateButton::down), 12);
  EXPECT_EQ(textSize(StateButton::up), usualSize);
  EXPECT_EQ(textSize(StateButton::over), usualSize);
}

TEST_F(PlainButtons, ShowTheirText) {
  const auto goButton = Util::createButton(120, 40, "Go");

  EXPECT_EQ(Util::getButtonText(*goButton), "Go");
}

TEST_F(Captions, FieldTakesOverLookOfPlaceholder) {
  const auto window = make<Sprite>();
  TextField& placeholder = window->add(make<TextField>(80, 30));
  placeholder.setFormat({.size = 21});
  const auto field = make<TextField>();

  Util::useTextFieldPlaceHolder(placeholder, field);

  EXPECT_EQ(field->parent(), window);
  EXPECT_EQ(field->width(), 80);
  EXPECT_EQ(field->format().size, 21);
}

TEST_F(Captions, WheelCanBeDisabledForNestedTexts) {
  const auto window = make<Sprite>(), inner = make<Sprite>();
  window->add(inner);
  auto& field = inner->add(make<TextField>());
  ASSERT_TRUE(field.wheelScrolls);

  Util::disableTextScrolling(*window);

  EXPECT_FALSE(field.wheelScrolls);
}

struct FrameCounter : Captions {
  FrameCounter() { layer.add(counter); }
  // The frame rate belongs to Loop and outlives the test. Without this reset, later tests would
  // run at 15 frames per second, and this one expects 30 at its start.
  ~FrameCounter() override { Loop::setFrameRate(30); }

  std::string text() const { return Util::getTextField(counter)->text(); }
  const Ref<FPSCounter> counter = make<FPSCounter>();
};

TEST_F(FrameCounter, ShowsNewRateAfterOneSecond) {
  Loop::setFrameRate(15);

  // The display still shows the old rate after 0.9 seconds. At 2.1 seconds, it must have measured
  // the new one.
  wait(900);
  EXPECT_EQ(text(), "30.0 FPS");

  wait(1200);
  EXPECT_EQ(text(), "15.0 FPS");
}

}  // namespace
