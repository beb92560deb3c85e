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

constexpr int width = 1920, height = 1080;
constexpr int pets = 12, petsInRow = 6;
constexpr char drawn[] = "build/drawings/zembo_assets/swfs/pets";
constexpr char packed[] = "localserver/content/zembo_assets/spine/pets";

// Returns the contents of all files with pets in this folder.
std::vector<std::string> readPets(const char* folder) {
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator(Files::project(folder))) {
    // The folder also contains the spirits that appear when a pet faints.
    const bool isSpirit = entry.path().stem().string().starts_with("death_");
    if (entry.is_regular_file() && !isSpirit) files.push_back(entry.path());
  }
  std::ranges::sort(files);

  std::vector<std::string> contents;
  for (const auto& file : files) contents.push_back(Files::read(file));
  return contents;
}

// Places the pets in rows that fill the stage.
void addPets(Stage& stage, const char* folder,
             Ref<DisplayObject> (*create)(const std::string& file)) {
  const std::vector<std::string> files = readPets(folder);
  for (int i = 0; i < pets; ++i) {
    const int column = i % petsInRow, row = i / petsInRow;
    const auto pet = create(files[i % files.size()]);
    pet->setPosition(150 + column * 320, 500 + row * 400);
    pet->setScale(1.1);
    stage.add(pet);
  }
}

// Shows the next frame. Returns the milliseconds that passed before the first call to OpenGL.
double showFrame(Stage& stage) {
  Painter& painter = Painter::shared();
  const double start = milliseconds();
  Loop::step(FRAME);
  painter.beginScreen(width, height);
  stage.paint(painter);
  const double ownTime = milliseconds() - start;

  painter.endScreen();
  glFinish();
  return ownTime;
}

void battle(benchmark::State& state, const char* folder,
            Ref<DisplayObject> (*create)(const std::string& file)) {
  const auto stage = make<Stage>(width, height);
  const auto window = make<Window>(stage, "bench", Window::Mode::hidden);
  const auto background = make<Bitmap>(make<Pixels>(width, height));
  stage->add(background);
  addPets(*stage, folder, create);

  // The first frames take longer, because they create the textures.
  for (int i = 0; i < 60; ++i) showFrame(*stage);

  std::vector<double> ownTimes;
  for (auto _ : state) ownTimes.push_back(showFrame(*stage));
  state.counters["own_ms"] = median(ownTimes);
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
