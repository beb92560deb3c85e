#include <benchmark/benchmark.h>

#include "runtime/display/TextField.h"
#include "runtime/display/TextPicture.h"

namespace {

const TextFormat captions{.font = "Lilita One", .size = 18};

// Lays out and draws a changed caption with its outline, for a screen of 1600 x 960.
void changedCaption(benchmark::State& state) {
  int count = 0;
  for (auto _ : state) {
    StyledText text;
    text.append("BUY " + std::to_string(++count) + " GEMS NOW", captions);
    const TextLayout layout(text, captions, {});
    const TextPicture::Line onlyLine{.index = 0, .corner = {}};
    constexpr double scale = 2;  // the stage has 800 x 480 units
    TextPicture picture(layout, {onlyLine}, captions, TextEffect::shadow(), scale);
    benchmark::DoNotOptimize(&picture.pixelsOf(picture.tiles()[0]));
  }
}
BENCHMARK(changedCaption)->Unit(benchmark::kMicrosecond);

// Tries twenty font sizes, as the game does for a caption that is too long for its field.
void shrunkCaption(benchmark::State& state) {
  const auto field = make<TextField>(150, 24);
  int count = 0;
  for (auto _ : state) {
    field->setText("A RATHER LONG CAPTION " + std::to_string(++count));
    for (double size = 30; size > 10; --size) {
      field->setTextSize(size);
      benchmark::DoNotOptimize(field->textWidth());
    }
  }
}
BENCHMARK(shrunkCaption)->Unit(benchmark::kMicrosecond);

// Adds a message to a chat log of 50 messages.
void chatLog(benchmark::State& state) {
  const auto field = make<TextField>(400, 200);
  field->setWordWrap(true);
  std::string log;
  for (int i = 0; i < 50; ++i)
    log +=
        "<a href='event:charLink,5,Ann,7'><font color='#0077A3'>Ann</font></a>: has anybody seen "
        "the fire pets of the third zone today?<br>";
  int count = 0;
  for (auto _ : state) {
    field->setHtmlText(log + std::to_string(++count));
    field->setScrollLine(field->maxScrollLine());
  }
}
BENCHMARK(chatLog)->Unit(benchmark::kMicrosecond);

// Draws the glow around a square.
void glow(benchmark::State& state) {
  const auto picture = make<Pixels>(200, 200);
  for (int y = 50; y < 150; ++y) std::fill_n(&picture->at(50, y), 100, 0xFFFFFFFF);
  for (auto _ : state)
    benchmark::DoNotOptimize(picture->withShadow({.blur = 28, .strength = 2, .knockout = true}));
}
BENCHMARK(glow)->Unit(benchmark::kMicrosecond);

}  // namespace
