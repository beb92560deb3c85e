#include <GLES2/gl2.h>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <filesystem>
#include <vector>

#include "bench/Measures.h"
#include "runtime/art/Figure.h"
#include "runtime/art/Symbol.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Bitmap.h"
#include "runtime/display/Window.h"
#include "runtime/storage/Files.h"

// Draws a battle with twelve animated pets. The counter "own_ms" is the time that the game itself
// needs for a frame, before the first call to OpenGL.

namespace {

constexpr int width = 1920, height = 1080, pets = 12;
constexpr char drawn[] = "build/drawings/zembo_assets/swfs/pets";
constexpr char packed[] = "localserver/content/zembo_assets/spine/pets";

std::vector<std::string> content(const char* folder) {
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator(Files::project(folder)))
    if (entry.is_regular_file() && !entry.path().stem().string().starts_with("death_"))
      files.push_back(entry.path());
  std::ranges::sort(files);
  std::vector<std::string> found;
  for (const auto& file : files) found.push_back(Files::read(file));
  return found;
}

void battle(benchmark::State& state, const char* folder,
            Ref<DisplayObject> (*read)(const std::string& file)) {
  const auto stage = make<Stage>(width, height);
  const auto window = make<Window>(stage, "bench", Window::Mode::hidden);
  stage->add(make<Bitmap>(make<Pixels>(width, height)));
  const auto files = content(folder);
  for (int i = 0; i < pets; ++i) {
    const auto pet = read(files[i % files.size()]);
    pet->setPosition(150 + i % 6 * 320, 500 + i / 6 * 400);
    pet->setScale(1.1);
    stage->add(pet);
  }
  Painter& painter = Painter::shared();
  std::vector<double> times;
  const auto show = [&] {
    const double start = milliseconds();
    Loop::step(FRAME);
    painter.beginScreen(width, height);
    stage->paint(painter);
    times.push_back(milliseconds() - start);
    painter.endScreen();
    glFinish();
  };
  for (int i = 0; i < 60; ++i) show();  // draws everything once
  times.clear();
  for (auto _ : state) show();
  state.counters["own_ms"] = median(times);
}

BENCHMARK_CAPTURE(battle, clips, drawn, [](const std::string& file) -> Ref<DisplayObject> {
  return Symbol::read(file, Svg::Source::untrusted)->group.create();
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(battle, figures, packed, [](const std::string& file) -> Ref<DisplayObject> {
  const auto model = make<Figure::Model>(FigurePackage::read(file));
  const auto figure = make<Figure>(model);
  figure->play("Idle", true);
  return figure;
})->Unit(benchmark::kMillisecond);

}  // namespace
