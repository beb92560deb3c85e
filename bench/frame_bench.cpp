/*
 * Each iteration computes one list of looks and hands it first to a bare OpenGL loop and then to
 * the objects on a stage. Both halves end with glFinish, so that neither pays for graphics work
 * which the other left behind. A look depends only on its arguments, and both halves use icon i %
 * 64 for picture i. The medians of the collected times become the counters, while the benchmark's
 * reported time is that of the display tree alone.
 */
#include <GLES2/gl2.h>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cmath>
#include <cstddef>
#include <vector>

#include "bench/Measures.h"
#include "runtime/display/Bitmap.h"
#include "runtime/display/Window.h"

// Compares the display tree with a bare loop that only fills and draws a single buffer. Both draw
// the same moving, tinted, half-transparent pictures. They take turns, so that other work on the
// machine affects both equally.

namespace {

constexpr int iconSize = 48, iconsInRow = 8, icons = iconsInRow * iconsInRow;

// Position and colours of a picture in one frame.
struct Look {
  double x, y;
  ColorTransform color;
  double alpha;
};

// Keeps the whole picture on the stage, because x runs from 0 to width - 48 and y from 0 to height
// - 48. For picture 0 in frame 0 at 800 x 480, x is 0.5 * 752 = 376 and y is 432.
Look look(int index, int frame, int width, int height) {
  const double phase = index * 0.618 + frame * 0.02;
  return {(std::sin(phase) + 1) / 2 * (width - iconSize),
          (std::cos(phase * 1.3 + index) + 1) / 2 * (height - iconSize),
          {1, 0.8, 1.2, index % 50 * 1.0, -20, 0},
          0.9};
}

// Returns a disc with a colour gradient. Its amount of red depends on the index.
Ref<Pixels> icon(int index) {
  constexpr double radius = iconSize / 2.0;
  const auto pixels = make<Pixels>(iconSize, iconSize);
  for (int y = 0; y < iconSize; ++y) {
    for (int x = 0; x < iconSize; ++x) {
      const double distanceToEdge = radius - std::hypot(x - radius, y - radius);
      // The edge fades within one pixel. In the row y = 24, the alpha is 0 at x = 0 and already
      // 255 at x = 1. In the corners, the distance is negative and becomes 0.
      const std::uint32_t alpha = std::clamp(distanceToEdge, 0.0, 1.0) * 255;
      // The colours are premultiplied by alpha.
      const std::uint32_t red = alpha * (index % 8) / 8;
      const std::uint32_t green = alpha * x / iconSize;
      const std::uint32_t blue = alpha * y / iconSize;
      pixels->at(x, y) = (alpha << 24) | (red << 16) | (green << 8) | blue;
    }
  }
  return pixels;
}

// Keeps all icons on one texture page and all pictures in one vertex buffer, so that a frame needs
// a single draw call. The constructor and the destructor call OpenGL, so both need a current
// context.
class BareLoop {
 public:
  BareLoop() {
    program_ = glCreateProgram();
    attach(GL_VERTEX_SHADER, R"(
      attribute vec2 place, texel;
      attribute vec4 multiplier, offset;
      uniform vec2 size;
      varying vec2 at;
      varying vec4 multiply, add;
      void main() {
        gl_Position = vec4(place.x / size.x * 2.0 - 1.0, 1.0 - place.y / size.y * 2.0, 0.0, 1.0);
        at = texel;
        multiply = multiplier;
        add = offset;
      })");
    // A pixel is 0xAARRGGBB, which a little-endian machine stores as blue, green, red, alpha. The
    // upload declares these bytes as GL_RGBA, so .bgra puts red and blue back in place. The offset
    // is scaled by alpha and the sum is clamped to it, because the colours are premultiplied.
    attach(GL_FRAGMENT_SHADER, R"(
      precision highp float;
      uniform sampler2D page;
      varying vec2 at;
      varying vec4 multiply, add;
      void main() {
        vec4 color = texture2D(page, at).bgra;
        color.rgb = clamp(color.rgb * multiply.rgb + color.a * add.rgb, 0.0, color.a);
        gl_FragColor = color * multiply.a;
      })");
    const char* names[] = {"place", "texel", "multiplier", "offset"};
    // Locations only take effect when the program is linked, so this must come first. They have to
    // match the numbers that draw() passes to field().
    for (int i = 0; i < 4; ++i) glBindAttribLocation(program_, i, names[i]);
    glLinkProgram(program_);

    glGenTextures(1, &texture_);
    glBindTexture(GL_TEXTURE_2D, texture_);
    // The default filter expects mipmaps. With only level 0, the texture would be incomplete
    // without this line.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, pageSize, pageSize, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                 nullptr);
    for (int i = 0; i < icons; ++i) {
      glTexSubImage2D(GL_TEXTURE_2D, 0, i % iconsInRow * cell, i / iconsInRow * cell, iconSize,
                      iconSize, GL_RGBA, GL_UNSIGNED_BYTE, icon(i)->data());
    }
    glGenBuffers(2, buffers_);
  }
  ~BareLoop() {
    glDeleteProgram(program_);
    glDeleteTextures(1, &texture_);
    glDeleteBuffers(2, buffers_);
  }

  void draw(const std::vector<Look>& looks, int width, int height) {
    std::vector<Vertex> vertices;
    std::vector<std::uint16_t> corners;
    vertices.reserve(looks.size() * 4);
    corners.reserve(looks.size() * 6);
    const auto fixed = [](double value) { return static_cast<GLshort>(value * 4096); };
    for (std::size_t i = 0; i < looks.size(); ++i) {
      const auto& [x, y, color, alpha] = looks[i];
      const float u = i % icons % iconsInRow * cell, v = i % icons / iconsInRow * cell;
      // Two triangles share the diagonal from corner 0 to corner 2, so picture 1 uses the indices
      // 4, 5, 6 and 4, 6, 7. An index has 16 bits, which is enough for 16,384 pictures.
      for (int corner : {0, 1, 2, 0, 2, 3}) corners.push_back(i * 4 + corner);
      for (const auto& [right, down] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
        vertices.push_back({std::floor(float(x)) + right * iconSize,
                            std::floor(float(y)) + down * iconSize,
                            (u + right * iconSize) / pageSize,
                            (v + down * iconSize) / pageSize,
                            {fixed(color.redMultiplier), fixed(color.greenMultiplier),
                             fixed(color.blueMultiplier), fixed(alpha)},
                            {fixed(color.redOffset / 255), fixed(color.greenOffset / 255),
                             fixed(color.blueOffset / 255), 0}});
      }
    }
    // The display tree draws between two calls of this method, so the state is set again each
    // time.
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glViewport(0, 0, width, height);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glUseProgram(program_);
    glUniform2f(glGetUniformLocation(program_, "size"), width, height);
    glBindTexture(GL_TEXTURE_2D, texture_);
    glBindBuffer(GL_ARRAY_BUFFER, buffers_[0]);
    glBufferData(GL_ARRAY_BUFFER, vertices.size() * sizeof(Vertex), vertices.data(),
                 GL_STREAM_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, corners.size() * 2, corners.data(), GL_STREAM_DRAW);
    const auto field = [](int index, int size, GLenum type, std::size_t offset) {
      glEnableVertexAttribArray(index);
      // The last argument is an offset into the buffer that is bound to GL_ARRAY_BUFFER at this
      // moment, so the vertex buffer must be bound before.
      glVertexAttribPointer(index, size, type, false, sizeof(Vertex),
                            reinterpret_cast<void*>(offset));
    };
    field(0, 2, GL_FLOAT, offsetof(Vertex, x));
    field(1, 2, GL_FLOAT, offsetof(Vertex, u));
    field(2, 4, GL_SHORT, offsetof(Vertex, multiplier));
    field(3, 4, GL_SHORT, offsetof(Vertex, offset));
    glDrawElements(GL_TRIANGLES, corners.size(), GL_UNSIGNED_SHORT, nullptr);
  }

 private:
  // The gap of two pixels keeps linear filtering from mixing in a neighbouring icon. Eight cells
  // of 50 pixels take 400 of the page's 512, and icon 10 starts at (100, 50).
  static constexpr int cell = iconSize + 2, pageSize = 512;

  struct Vertex {
    float x, y, u, v;
    GLshort multiplier[4], offset[4];
  };

  void attach(GLenum kind, const char* source) {
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    glAttachShader(program_, shader);
    // This only marks the shader for deletion. It stays alive while it is attached to the program.
    glDeleteShader(shader);
  }

  GLuint program_, texture_, buffers_[2];
};

// Compares the display tree with a bare loop. The counter "own_ms" is the time that the display
// tree needs before its first call to OpenGL.
void frames(benchmark::State& state) {
  const int count = state.range(0), width = state.range(1), height = state.range(2);
  const auto stage = make<Stage>(width, height);
  const auto window = make<Window>(stage, "bench", Window::Mode::hidden);
  std::vector<Ref<Pixels>> pixels;
  for (int i = 0; i < icons; ++i) pixels.push_back(icon(i));
  for (int i = 0; i < count; ++i) stage->add(make<Bitmap>(pixels[i % icons]));
  // Declared after the window, so that it is also destroyed before it.
  BareLoop bare;
  Painter& painter = Painter::shared();

  std::vector<double> bareTimes, treeTimes, ownTimes;
  int frame = 0;
  for (auto _ : state) {
    std::vector<Look> looks;
    for (int i = 0; i < count; ++i) looks.push_back(look(i, frame, width, height));
    ++frame;

    const double start = milliseconds();
    bare.draw(looks, width, height);
    glFinish();
    const double between = milliseconds();
    for (int i = 0; i < count; ++i) {
      DisplayObject& object = *stage->at(i);
      object.setPosition(looks[i].x, looks[i].y);
      object.setColor(looks[i].color);
      object.setAlpha(looks[i].alpha);
    }
    painter.beginScreen(width, height);
    stage->paint(painter);
    const double collected = milliseconds();
    painter.endScreen();
    glFinish();
    const double end = milliseconds();

    // The library expects seconds. UseManualTime below makes it report this value, which leaves
    // out the bare loop and the computation of the looks.
    state.SetIterationTime((end - between) / 1000);
    bareTimes.push_back(between - start);
    treeTimes.push_back(end - between);
    ownTimes.push_back(collected - between);
  }
  const double bareTime = median(bareTimes), treeTime = median(treeTimes);
  state.counters["bare_ms"] = bareTime;
  state.counters["tree_ms"] = treeTime;
  state.counters["ratio"] = treeTime / bareTime;
  state.counters["own_ms"] = median(ownTimes);
}

BENCHMARK(frames)
    ->ArgNames({"pictures", "width", "height"})
    ->ArgsProduct({{200, 2000}, {800}, {480}})
    ->ArgsProduct({{200, 2000}, {1920}, {1080}})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
