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

  click({AREA.x + 1, AREA.y + 1});
  click({AREA.right() - 1, AREA.bottom() - 1});
  EXPECT_EQ(clicks, 2);

  click({AREA.right() + 2, AREA.y + 20});  // beside the button
  EXPECT_EQ(clicks, 2);
}

TEST_F(PlainButtons, CanShowSmallerTextWhilePressed) {
  const auto textSize = [this](StateButton::State state) {
    return Util::getTextField(button->state(state))->format().size;
  };
  const double usualSize = textSize(StateButton::up);

  Util::setButtonDownStateTextSize(*button, 12);

  EXPECT_EQ(textSize(StateButton::down), 12);
  EXPECT_EQ(textSize(StateButton::up), usualSize);
  EXPECT_EQ(textSize(StateButton::over), usualSize);
}

TEST_F(PlainButtons, ShowTheirText) { EXPECT_EQ(Util::getButtonText(*button), "Go"); }

TEST_F(Captions, FieldReplacesPlaceholder) {
  const auto window = make<Sprite>();
  auto& old = window->add(make<TextField>(80, 30));
  old.setFormat({.size = 21});
  old.setPosition(10.4, 5.6);
  window->add(make<Sprite>());

  const auto field = make<TextField>();
  Util::useTextFieldPlaceHolder(old, field);

  EXPECT_EQ(window->at(0), field);
  EXPECT_EQ(field->position(), (Point{10, 6}));
  EXPECT_EQ(field->width(), 80);
  EXPECT_EQ(field->format().size, 21);
  EXPECT_EQ(window->count(), 2);
}

TEST_F(Captions, WheelCanBeDisabledForAllTexts) {
  const auto window = make<Sprite>(), inner = make<Sprite>();
  window->add(inner);
  auto& field = inner->add(make<TextField>());

  Util::disableTextScrolling(*window);

  EXPECT_FALSE(field.wheelScrolls);
}

TEST_F(Captions, CounterShowsRateOfLastSecond) {
  const auto counter = make<FPSCounter>();
  layer.add(counter);
  const auto text = [&] { return dynamic_cast<TextField&>(*counter->at(0)).text(); };
  EXPECT_EQ(text(), "30.0 FPS");

  Loop::setFrameRate(15);
  wait(900);
  EXPECT_EQ(text(), "30.0 FPS");
  wait(1200);
  EXPECT_EQ(text(), "15.0 FPS");
}

}  // namespace
