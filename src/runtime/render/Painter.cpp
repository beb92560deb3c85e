#include "runtime/render/Painter.h"

#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>
#include <array>
#include <chrono>
#include <cmath>
#include <deque>
#include <optional>
#include <stdexcept>
#include <vector>

#include "runtime/core/Numbers.h"
#include "runtime/render/Context.h"
#include "runtime/render/DrawList.h"
#include "runtime/render/TextureCache.h"

namespace {

using Area = DrawList::Area;
using Batch = DrawList::Batch;
using Tint = DrawList::Tint;
using Vertex = DrawList::Vertex;

constexpr double tintUnit = 4096;
// Anything with a lower alpha is invisible, so it isn't drawn.
constexpr double faintest = 1.0 / 1024;
constexpr Tint noTint{4096, 4096, 4096, 4096};

std::int16_t toTint(double value) {
  return static_cast<std::int16_t>(std::lround(std::clamp(value * tintUnit, -32767.0, 32767.0)));
}

Tint tintOf(const ColorTransform& color, double alpha) {
  return {toTint(color.redMultiplier),    toTint(color.greenMultiplier),
          toTint(color.blueMultiplier),   toTint(alpha),
          toTint(color.redOffset / 255),  toTint(color.greenOffset / 255),
          toTint(color.blueOffset / 255), toTint(color.light)};
}

struct State {
  Matrix matrix;
  ColorTransform color;
  double alpha = 1;
  Tint tint = noTint;
};

// A rectangle after its transformation to device pixels. The corners are listed clockwise from the
// top left.
struct Quad {
  Quad(const Matrix& m, const Rect& r)
      : corners{m.apply(Point{r.x, r.y}), m.apply(Point{r.right(), r.y}),
                m.apply(Point{r.right(), r.bottom()}), m.apply(Point{r.x, r.bottom()})} {
    const auto& [a, b, c, d] = corners;
    left = std::min({a.x, b.x, c.x, d.x});
    right = std::max({a.x, b.x, c.x, d.x});
    top = std::min({a.y, b.y, c.y, d.y});
    bottom = std::max({a.y, b.y, c.y, d.y});
  }

  void move(double x, double y) {
    for (Point& corner : corners) corner = {corner.x + x, corner.y + y};
    left += x;
    right += x;
    top += y;
    bottom += y;
  }

  std::array<Point, 4> corners;
  double left, top, right, bottom;
};

enum class Target { screen, picture };
enum class Edges { sharp, smooth };

// Everything that is drawn on the screen, in a picture or in a group.
struct Frame : DrawList {
  int width = 1, height = 1;
  Target target = Target::screen;
  bool group = false;
  // Used only by groups.
  double alpha = 1;
  Area extent;
  const TexturePage* canvas = nullptr;
  std::vector<State> states;
  std::vector<Area> clips;

  void begin(int newWidth, int newHeight, Target newTarget) {
    width = newWidth;
    height = newHeight;
    target = newTarget;
    group = false;
    alpha = 1;
    canvas = nullptr;
    states.assign(1, {});
    clips.assign(1, {0, 0, width, height});
    clear();
  }

  // True if the frame is drawn directly on the window, where OpenGL's y axis points up.
  bool onWindow() const { return target == Target::screen && !group; }

  // Sets `extent` to the area that contains all vertices.
  void findExtent() {
    extent = {};
    if (vertices.empty()) return;

    const auto [left, right] = std::ranges::minmax(vertices, {}, &Vertex::x);
    const auto [top, bottom] = std::ranges::minmax(vertices, {}, &Vertex::y);
    const auto whole = [](double at, int max) {
      return static_cast<int>(std::clamp<double>(at, 0, max));
    };
    const Area around{whole(std::floor(left.x), width), whole(std::floor(top.y), height),
                      whole(std::ceil(right.x), width), whole(std::ceil(bottom.y), height)};
    extent = clips.front().intersection(around);
  }
};

constexpr int large = 10'000;  // pixels; smaller areas aren't worth optimising

constexpr int quadsPerCall = 16384;  // limited by 16-bit indices

constexpr char vertexShader[] = R"(
attribute vec2 place, texel;
attribute vec4 multiplier, offset;
uniform vec2 size;
varying vec2 at;
varying vec4 multiply, add;
void main() {
  gl_Position = vec4(place * size + vec2(-1.0, -sign(size.y)), 0.0, 1.0);
  at = texel;
  multiply = multiplier / 4096.0;
  add = offset / 4096.0;
})";

// Use the highest precision, because it is much faster if there is no graphics card.
constexpr char precision[] = R"(
#ifdef GL_FRAGMENT_PRECISION_HIGH
precision highp float;
precision highp sampler2D;
#else
precision mediump float;
#endif
uniform sampler2D page;
varying vec2 at;
varying vec4 multiply, add;
)";

// Draws pictures in their own colours, which is the usual case.
constexpr char copyShader[] = R"(
void main() {
  gl_FragColor = texture2D(page, at).ORDER;
})";

// Colours are premultiplied, so the offsets must be multiplied by alpha too.
constexpr char tintShader[] = R"(
void main() {
  vec4 color = texture2D(page, at).ORDER;
  color.rgb = clamp(color.rgb * multiply.rgb + color.a * add.rgb, 0.0, color.a);
  gl_FragColor = color * multiply.a * vec4(1.0, 1.0, 1.0, 1.0 - add.a);
})";

// The order in which a shader reads the colours of a texture.
constexpr char sameOrder[] = "#define ORDER rgba\n";
constexpr char redAndBlueSwapped[] = "#define ORDER bgra\n";

// Pictures are stored as BGRA. If the device doesn't know this format, the shader converts them.
bool knowsPictureFormat() { return TextureCache::shared().format() == GL_BGRA_EXT; }
const char* pictureOrder() { return knowsPictureFormat() ? sameOrder : redAndBlueSwapped; }

enum Attribute { place, texel, multiplier, offset };

class Program {
 public:
  Program(const char* fragmentShader, const char* colorOrder) : id_(glCreateProgram()) {
    attach(GL_VERTEX_SHADER, {vertexShader});
    attach(GL_FRAGMENT_SHADER, {colorOrder, precision, fragmentShader});
    glBindAttribLocation(id_, place, "place");
    glBindAttribLocation(id_, texel, "texel");
    glBindAttribLocation(id_, multiplier, "multiplier");
    glBindAttribLocation(id_, offset, "offset");
    glLinkProgram(id_);
    GLint linked = 0;
    glGetProgramiv(id_, GL_LINK_STATUS, &linked);
    if (!linked) throw std::runtime_error("the graphics driver rejected a shader");
    size_ = glGetUniformLocation(id_, "size");
  }

  // `x` and `y` are the size of a pixel in OpenGL's coordinates, which range from -1 to 1.
  void use(float x, float y) const {
    glUseProgram(id_);
    glUniform2f(size_, x, y);
  }

 private:
  void attach(GLenum kind, const std::vector<const char*>& parts) {
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, static_cast<GLsizei>(parts.size()), parts.data(), nullptr);
    glCompileShader(shader);
    glAttachShader(id_, shader);
    glDeleteShader(shader);
  }

  GLuint id_;
  GLint size_;
};

// Everything in graphics memory except pictures.
struct Device {
  Device() {
    createIndices();
    glGenBuffers(1, &vertices);
    glGenFramebuffers(1, &target);
    if (!knowsPictureFormat()) canvas.emplace(tintShader, sameOrder);
  }

  // Creates the list of corners from which OpenGL builds two triangles for each quad.
  void createIndices() {
    std::vector<std::uint16_t> corners;
    for (int quad = 0; quad < quadsPerCall; ++quad) {
      for (int corner : {0, 1, 2, 0, 2, 3}) corners.push_back(quad * 4 + corner);
    }
    glGenBuffers(1, &indices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, corners.size() * sizeof corners[0], corners.data(),
                 GL_STATIC_DRAW);
  }

  static std::unique_ptr<TexturePage> newCanvas(int width, int height) {
    auto canvas = std::make_unique<TexturePage>(width, height);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    return canvas;
  }

  // Returns a canvas for a group. The canvas is in use until the frame has been drawn.
  const TexturePage& nextCanvas(int width, int height) {
    if (canvasesUsed == canvases.size()) canvases.emplace_back();
    std::unique_ptr<TexturePage>& page = canvases[canvasesUsed];
    ++canvasesUsed;
    if (!page || page->width != width || page->height != height) page = newCanvas(width, height);
    return *page;
  }

  void drawOn(const TexturePage& canvas) const {
    glBindFramebuffer(GL_FRAMEBUFFER, target);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, canvas.texture, 0);
  }

  const Program& programFor(const Batch& batch) const {
    if (canvas && isCanvas(batch.page)) return *canvas;
    return batch.tinted ? tint : copy;
  }

  bool isCanvas(const TexturePage* page) const {
    return std::ranges::any_of(canvases, [&](const auto& canvas) { return canvas.get() == page; });
  }

  Program copy{copyShader, pictureOrder()}, tint{tintShader, pictureOrder()};
  // Draws canvases if their colour order differs from that of pictures. Otherwise empty.
  std::optional<Program> canvas;
  GLuint vertices, indices, target;
  std::vector<std::unique_ptr<TexturePage>> canvases;
  std::size_t canvasesUsed = 0;
};

// Rounds a coordinate to a pixel from 0 to `limit`. NaN becomes 0.
int pixel(double value, int limit) {
  return value > 0 ? static_cast<int>(std::min(value, double(limit)) + 0.5) : 0;
}

// Places vertices on a quad and on its texture.
struct Surface {
  Point origin, across, down;  // the top left corner and two edges, in device pixels
  Rect texels;                 // the part of the texture that the quad shows
  double textureWidth, textureHeight;

  // Returns the vertex at a relative position. (0, 0) is the top left corner and (1, 1) the bottom
  // right corner.
  Vertex at(const Point& p, const Tint& tint) const {
    return {static_cast<float>(origin.x + p.x * across.x + p.y * down.x),
            static_cast<float>(origin.y + p.x * across.y + p.y * down.y),
            static_cast<float>((texels.x + p.x * texels.width) / textureWidth),
            static_cast<float>((texels.y + p.y * texels.height) / textureHeight), tint};
  }
};

void addSharpQuad(std::vector<Vertex>& vertices, const Surface& surface, const Tint& tint) {
  for (const Point& corner : {Point{0, 0}, {1, 0}, {1, 1}, {0, 1}})
    vertices.push_back(surface.at(corner, tint));
}

// Adds a quad that is half a pixel smaller on each side, and a border of one pixel that fades out.
void addSmoothQuad(std::vector<Vertex>& vertices, const Surface& surface, const Tint& tint) {
  // Half a pixel, relative to the size of the quad.
  const double x = std::min(0.5, 0.5 / std::hypot(surface.across.x, surface.across.y));
  const double y = std::min(0.5, 0.5 / std::hypot(surface.down.x, surface.down.y));
  const Point inner[] = {{x, y}, {1 - x, y}, {1 - x, 1 - y}, {x, 1 - y}};
  const Point outer[] = {{-x, -y}, {1 + x, -y}, {1 + x, 1 + y}, {-x, 1 + y}};
  Tint transparent = tint;
  transparent[3] = 0;

  for (const Point& corner : inner) vertices.push_back(surface.at(corner, tint));
  for (int corner = 0; corner < 4; ++corner) {
    const int next = (corner + 1) % 4;
    vertices.push_back(surface.at(outer[corner], transparent));
    vertices.push_back(surface.at(outer[next], transparent));
    vertices.push_back(surface.at(inner[next], tint));
    vertices.push_back(surface.at(inner[corner], tint));
  }
}

}  // namespace

struct Painter::Impl {
  double frameBudget = INFINITY;
  std::chrono::steady_clock::time_point screenBegan;
  std::deque<Frame> frames{1};  // the first is a placeholder, and the last is the current frame
  Frame* frame = &frames.front();
  std::vector<Frame> groups;  // groups in the current frame; nested groups come first
  std::vector<Frame> spare;
  double stageScale = 1;
  bool smoothEdges = false;
  Counters counters;
  unsigned context = 0;
  int screenWidth = 1, screenHeight = 1;
  int uploadsBefore = 0;
  std::optional<Device> device;

  const State& state() const { return frame->states.back(); }
  const Area& clip() const { return frame->clips.back(); }

  void begin(int width, int height, Target target);
  void end();
  void drawGroups();
  void draw(const Frame& frame) const;
  void upload(const std::vector<Vertex>& vertices) const;
  void drawBatch(const Frame& frame, const Batch& batch) const;
  static void limitTo(const Frame& frame, const Area& area);
  void apply(const Frame& frame, const Batch& batch) const;

  void alignAtRest(Matrix& matrix) const;
  Area area(const Rect& box) const {
    return {pixel(box.x, frame->width), pixel(box.y, frame->height),
            pixel(box.right(), frame->width), pixel(box.bottom(), frame->height)};
  }
  bool isLarge(const Quad& quad) const {
    return (quad.right - quad.left) * (quad.bottom - quad.top) > large;
  }
  bool seen(const Quad& quad) const { return clip().meets(quad) && state().alpha > 0; }
  bool hidesOthers(const Quad& quad) const;
  void cover(const Quad& quad, const Rect& part, const Rect& opaque);
  Batch& batchFor(const Quad& quad, const TexturePage* page, bool tinted);
  void addTiles(const Quad& quad, const Pixels& pixels);
  void add(const Quad& quad, const TexturePage* page, const Rect& texels, Edges edges);
  // Smooth only edges that aren't parallel to the pixels.
  Edges edges() const {
    const Matrix& m = state().matrix;
    const bool isTurned = !m.upright() && (m.a != 0 || m.d != 0);
    return smoothEdges && isTurned ? Edges::smooth : Edges::sharp;
  }
};

Painter::Painter() : impl_(std::make_unique<Impl>()) { impl_->frame->begin(1, 1, Target::picture); }
Painter::~Painter() = default;

Painter& Painter::shared() {
  // Never destroyed, because its context may no longer exist at exit.
  static auto* painter = new Painter;
  return *painter;
}

void Painter::Impl::begin(int width, int height, Target target) {
  const unsigned current = Context::enter();
  const bool isOutermost = frames.size() == 1;
  if (isOutermost) {
    TextureCache::shared().begin(current);
    uploadsBefore = TextureCache::shared().uploads();
  }
  if (current != context) {
    device.emplace();
    context = current;
  }
  if (isOutermost) device->canvasesUsed = 0;

  // Use an old frame again, because its vectors already have their memory.
  if (spare.empty()) spare.emplace_back();
  frames.push_back(std::move(spare.back()));
  spare.pop_back();
  frame = &frames.back();
  frame->begin(width, height, target);
}

void Painter::Impl::end() {
  frame->removeHidden();
  draw(*frame);
  counters.quads = static_cast<int>(frame->quads());
  counters.batches = static_cast<int>(frame->batches.size());
  counters.uploads = TextureCache::shared().uploads() - uploadsBefore;
  counters.textures = TexturePage::count();

  spare.push_back(std::move(frames.back()));
  frames.pop_back();
  frame = &frames.back();
}

void Painter::beginScreen(int width, int height) {
  // Clean up, in case an exception interrupted the previous frame.
  impl_->frames.resize(1);
  impl_->groups.clear();

  impl_->screenBegan = std::chrono::steady_clock::now();
  impl_->begin(width, height, Target::screen);
  impl_->screenWidth = width;
  impl_->screenHeight = height;
}

void Painter::endScreen() {
  impl_->drawGroups();
  impl_->end();
}

void Painter::beginPicture(int width, int height) { impl_->begin(width, height, Target::picture); }

static std::uint32_t withRedAndBlueSwapped(std::uint32_t pixel) {
  return (pixel & 0xFF00FF00) | (pixel & 0xFF) << 16 | (pixel >> 16 & 0xFF);
}

// Returns the contents of the current framebuffer, in the order in which OpenGL counts its rows.
static Ref<Pixels> readPixels(int width, int height) {
  const auto pixels = make<Pixels>(width, height);
  std::uint32_t* data = pixels->data();
  glPixelStorei(GL_PACK_ALIGNMENT, 4);
  glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, data);

  const std::size_t count = static_cast<std::size_t>(width) * height;
  std::transform(data, data + count, data, withRedAndBlueSwapped);
  return pixels;
}

Ref<Pixels> Painter::screen() const {
  const auto pixels = readPixels(impl_->screenWidth, impl_->screenHeight);
  // Reverse the rows, because a window has its first row at the bottom.
  const int width = pixels->width();
  for (int top = 0, bottom = pixels->height() - 1; top < bottom; ++top, --bottom) {
    std::uint32_t* upper = &pixels->at(0, top);
    std::swap_ranges(upper, upper + width, &pixels->at(0, bottom));
  }
  return pixels;
}

Ref<Pixels> Painter::endPicture() {
  impl_->drawGroups();
  auto canvas = Device::newCanvas(impl_->frame->width, impl_->frame->height);
  impl_->device->drawOn(*canvas);
  impl_->end();

  const auto pixels = readPixels(canvas->width, canvas->height);
  // Delete the canvas while it is still bound. Otherwise, the framebuffer keeps its memory.
  canvas.reset();
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
  return pixels;
}

void Painter::beginGroup() {
  const Frame& outer = *impl_->frame;
  impl_->begin(outer.width, outer.height, outer.target);
  impl_->frame->group = true;
  impl_->frame->states.front().matrix = outer.states.back().matrix;
  impl_->frame->clips.front() = outer.clips.back();
}

void Painter::endGroup() {
  Frame& group = impl_->groups.emplace_back(std::move(impl_->frames.back()));
  impl_->frames.pop_back();
  impl_->frame = &impl_->frames.back();
  group.findExtent();
  group.removeHidden();
  const Area& area = group.extent;
  if (area.size() == 0) return;

  // Draw the canvas of the group now. drawGroups() fills it before this frame is drawn.
  group.canvas = &impl_->device->nextCanvas(group.width, group.height);
  const Rect box{double(area.left), double(area.top), double(area.right - area.left),
                 double(area.bottom - area.top)};
  push({}, {}, group.alpha);
  impl_->add({{}, box}, group.canvas, box, Edges::sharp);
  pop();
}

// Called after all pictures have been uploaded, because uploads would have to wait for the drawing.
void Painter::Impl::drawGroups() {
  for (Frame& group : groups) {
    if (group.canvas) {
      device->drawOn(*group.canvas);
      draw(group);
    }
    spare.push_back(std::move(group));
  }
  groups.clear();
}

void Painter::push(const Matrix& matrix, const ColorTransform& color, double alpha) {
  Frame& frame = *impl_->frame;
  const bool isGroupItself = frame.group && frame.states.size() == 1;
  if (isGroupItself && alpha >= faintest) {
    // endGroup() applies the alpha to the whole group.
    frame.alpha = alpha;
    alpha = 1;
  }
  frame.states.push_back(frame.states.back());
  State& state = frame.states.back();
  state.matrix = matrix.then(state.matrix);
  impl_->alignAtRest(state.matrix);
  if (alpha == 1 && color == ColorTransform{}) return;

  state.alpha *= std::clamp(alpha, 0.0, 1.0);
  state.color = color.then(state.color);
  state.tint = tintOf(state.color, state.alpha);
}

// Aligns an object at the stage's own scale with whole pixels, so that it stays sharp.
void Painter::Impl::alignAtRest(Matrix& matrix) const {
  const auto isAtRest = [&](double scale) {
    return std::fabs(std::fabs(scale) - stageScale) < 1e-6;
  };
  if (!matrix.upright() || !isAtRest(matrix.a) || !isAtRest(matrix.d)) return;
  matrix.tx = roundHalfUp(matrix.tx);
  matrix.ty = roundHalfUp(matrix.ty);
}

void Painter::pop() { impl_->frame->states.pop_back(); }
const Matrix& Painter::matrix() const { return impl_->state().matrix; }
void Painter::setSmoothEdges(bool smooth) { impl_->smoothEdges = smooth; }
void Painter::setStageScale(double pixelsPerUnit) { impl_->stageScale = pixelsPerUnit; }
double Painter::stageScale() const { return impl_->stageScale; }
const Painter::Counters& Painter::counters() const { return impl_->counters; }

double Painter::drawingScale() const {
  const Matrix& m = matrix();
  const double scale = std::sqrt(std::max(m.a * m.a + m.b * m.b, m.c * m.c + m.d * m.d));
  const double relative = std::clamp(scale / impl_->stageScale, 1.0 / 64, 64.0);
  // A picture is drawn only once, so use the exact scale.
  if (impl_->frame->target == Target::picture) return relative * impl_->stageScale;

  // Change the scale in large steps, so that a growing drawing isn't rendered again in every frame.
  // The stage's own scale is one of these steps.
  constexpr double stepsPerDoubling = 2;
  constexpr double tolerance = 0.25;  // in steps; a drawing is stretched by less than a tenth
  const double step = std::ceil(stepsPerDoubling * std::log2(relative) - tolerance);
  return impl_->stageScale * std::exp2(step / stepsPerDoubling);
}

void Painter::setFrameBudget(double milliseconds) { impl_->frameBudget = milliseconds; }

double Painter::frameBudget() const {
  const bool isUnlimited = std::isinf(impl_->frameBudget);
  if (impl_->frame->target == Target::picture || isUnlimited) return INFINITY;

  const std::chrono::duration<double, std::milli> spent =
      std::chrono::steady_clock::now() - impl_->screenBegan;
  return impl_->frameBudget - spent.count();
}

bool Painter::visible(const Rect& area) const { return impl_->seen({matrix(), area}); }

void Painter::pushClip(const Rect& area) {
  impl_->frame->clips.push_back(impl_->clip().intersection(impl_->area(matrix().apply(area))));
}

void Painter::popClip() { impl_->frame->clips.pop_back(); }

// Returns how often a picture has to be halved to fit into a texture and to look smooth at this
// scale. See TextureCache::find().
static int levelFor(const Pixels& pixels, double scale, int largestTexture) {
  int level = 0;
  int longest = std::max(pixels.width(), pixels.height()) + 2;  // including its border
  while (longest > largestTexture || (scale < 0.5 && longest > 3)) {
    longest = (longest + 1) / 2 + 1;
    scale *= 2;
    ++level;
  }
  return level;
}

void Painter::picture(const Pixels& pixels, const Rect& to) {
  picture(pixels, {0, 0, double(pixels.width()), double(pixels.height())}, to);
}

void Painter::picture(const Pixels& pixels, const Rect& part, const Rect& to) {
  if (part.empty() || to.empty()) return;
  const Matrix& m = matrix();
  Quad quad(m, to);
  if (!impl_->seen(quad) || impl_->state().alpha < faintest) return;

  // Device pixels per pixel of the picture.
  const double wide = to.width / part.width, high = to.height / part.height;
  const double across = std::sqrt(m.a * m.a + m.b * m.b) * wide;
  const double down = std::sqrt(m.c * m.c + m.d * m.d) * high;

  // Align a picture that isn't scaled with whole pixels, so that it stays sharp.
  const auto isExact = [](double scale, double length) {
    return std::fabs(scale - 1) * length < 0.01;
  };
  if (m.upright() && isExact(across, part.width) && isExact(down, part.height))
    quad.move(roundHalfUp(quad.left) - quad.left, roundHalfUp(quad.top) - quad.top);

  TextureCache& cache = TextureCache::shared();
  const double scale = std::max(across, down);
  const bool isWhole = part.width == pixels.width() && part.height == pixels.height();
  const bool isTiled = cache.isHuge(pixels) && isWhole && scale >= 0.5 && m.upright();
  const int level = isTiled ? 0 : levelFor(pixels, scale, cache.largest());
  if (impl_->hidesOthers(quad)) {
    // Exclude the outermost pixels, because filtering blends them with their surroundings.
    impl_->cover(quad, part, pixels.opaque().grown(-(1 << level)).intersection(part));
  }
  if (isTiled) return impl_->addTiles(quad, pixels);

  const Copy& copy = cache.find(pixels, level);
  const double smaller = 1.0 / (1 << level);
  const Rect texels{copy.place.x + 1 + part.x * smaller, copy.place.y + 1 + part.y * smaller,
                    part.width * smaller, part.height * smaller};
  // Smooth only the edges of whole pictures, because parts of a picture may have to fit together
  // without a seam.
  impl_->add(quad, copy.page.get(), texels, isWhole ? impl_->edges() : Edges::sharp);
}

// Aligns a rectangle with whole pixels, but keeps thin lines visible.
static Rect wholePixels(const Rect& area) {
  const double left = roundHalfUp(area.x), top = roundHalfUp(area.y);
  const double minWidth = area.width < 0.5 ? 0 : 1;
  const double minHeight = area.height < 0.5 ? 0 : 1;
  return {left, top, std::max(roundHalfUp(area.right()) - left, minWidth),
          std::max(roundHalfUp(area.bottom()) - top, minHeight)};
}

void Painter::rectangle(const Rect& area, Color color, double alpha) {
  if (area.empty()) return;

  // Draw a white rectangle and multiply it by the colour.
  const auto channel = [&](int shift) { return (color >> shift & 0xFF) / 255.0; };
  push({}, {channel(16), channel(8), channel(0)}, alpha);
  const Matrix& m = matrix();
  const Quad quad = m.upright() ? Quad({}, wholePixels(m.apply(area))) : Quad(m, area);
  if (impl_->seen(quad)) {
    constexpr Rect whole{0, 0, 1, 1};
    if (impl_->hidesOthers(quad)) impl_->cover(quad, whole, whole);
    constexpr double middle = TextureCache::whiteSize / 2;
    constexpr TexturePage* anyPage = nullptr;
    impl_->add(quad, anyPage, {middle, middle, 0, 0}, impl_->edges());
  }
  pop();
}

// True if an opaque picture in this place would hide something that was drawn before it, and if it
// is large enough to be worth recording.
bool Painter::Impl::hidesOthers(const Quad& quad) const {
  const bool isFirst = frame->quads() == 0;
  const bool isTransparent = state().alpha < 1 || state().color.light > 0;
  return !isFirst && !isTransparent && state().matrix.upright() && isLarge(quad);
}

// Records the area that a quad is about to hide. The quad shows `part` of a picture, and `opaque`
// is the opaque area within that part.
void Painter::Impl::cover(const Quad& quad, const Rect& part, const Rect& opaque) {
  const Point &from = quad.corners[0], &to = quad.corners[2];
  const double across = (to.x - from.x) / part.width, down = (to.y - from.y) / part.height;
  const Matrix toDevice{across, 0, 0, down, from.x - part.x * across, from.y - part.y * down};
  const Rect box = toDevice.apply(opaque);

  // Include only pixels that are covered completely.
  const Area& shown = clip();
  const auto whole = [](double at, int min, int max) {
    return static_cast<int>(std::clamp<double>(at, min, max));
  };
  const Area area{whole(std::ceil(box.x), shown.left, shown.right),
                  whole(std::ceil(box.y), shown.top, shown.bottom),
                  whole(std::floor(box.right()), shown.left, shown.right),
                  whole(std::floor(box.bottom()), shown.top, shown.bottom)};
  if (area.size() > large) frame->covers.push_back({area, frame->quads()});
}

// Returns the last batch if the quad can join it, or else a new one. `page` is null for a plain
// rectangle, which can use any page with a white corner.
Batch& Painter::Impl::batchFor(const Quad& quad, const TexturePage* page, bool tinted) {
  const Area& area = clip();
  if (!frame->batches.empty()) {
    Batch& last = frame->batches.back();
    const bool samePage =
        page == last.page || (!page && last.page->hasWhite) || (!last.page && page->hasWhite);
    // Different clip areas don't matter if neither of them cuts off a part of the quad.
    const bool sameClip = area == last.clip || (area.contains(quad) && last.clip.contains(quad));
    // A small quad is drawn faster in this batch than in a batch of its own.
    const bool sameColors = tinted == last.tinted || (last.tinted && !isLarge(quad));
    if (samePage && sameClip && sameColors) {
      if (!last.page) last.page = page;
      return last;
    }
  }
  return frame->batches.emplace_back(Batch{page, tinted, area, frame->quads(), 0});
}

// Adds a quad that shows this part of a page. `page` is null for a plain rectangle.
void Painter::Impl::add(const Quad& quad, const TexturePage* page, const Rect& texels,
                        Edges edges) {
  // Pictures in memory always use the general shader, because preparing another one takes time.
  const bool tinted =
      frame->target == Target::picture || edges == Edges::smooth || state().tint != noTint;
  Batch& batch = batchFor(quad, page, tinted);

  const Point &origin = quad.corners[0], &right = quad.corners[1], &bottom = quad.corners[3];
  const double sharedSize = TextureCache::shared().sharedSize();
  const Surface surface{.origin = origin,
                        .across = {right.x - origin.x, right.y - origin.y},
                        .down = {bottom.x - origin.x, bottom.y - origin.y},
                        .texels = texels,
                        .textureWidth = page ? page->width : sharedSize,
                        .textureHeight = page ? page->height : sharedSize};
  const std::size_t before = frame->quads();
  if (edges == Edges::smooth)
    addSmoothQuad(frame->vertices, surface, state().tint);
  else
    addSharpQuad(frame->vertices, surface, state().tint);
  batch.count += frame->quads() - before;
}

// Adds the visible tiles of a huge picture. The quad must be upright.
void Painter::Impl::addTiles(const Quad& quad, const Pixels& pixels) {
  const Point &from = quad.corners[0], &to = quad.corners[2];
  const Matrix place{(to.x - from.x) / pixels.width(),  0,      0,
                     (to.y - from.y) / pixels.height(), from.x, from.y};
  constexpr int size = TextureCache::tileSize;
  for (int top = 0; top < pixels.height(); top += size) {
    for (int left = 0; left < pixels.width(); left += size) {
      const double width = std::min(size, pixels.width() - left);
      const double height = std::min(size, pixels.height() - top);
      const Quad tile(place, {double(left), double(top), width, height});
      if (!seen(tile)) continue;

      const Copy& copy = TextureCache::shared().findTile(pixels, left, top);
      constexpr double border = 1;
      add(tile, copy.page.get(), {border, border, width, height}, Edges::sharp);
    }
  }
}

void Painter::Impl::draw(const Frame& frame) const {
  if (frame.onWindow()) glBindFramebuffer(GL_FRAMEBUFFER, 0);
  glViewport(0, 0, frame.width, frame.height);
  glDisable(GL_SCISSOR_TEST);
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_CULL_FACE);

  const float backgroundAlpha = frame.onWindow() ? 1 : 0;
  glClearColor(0, 0, 0, backgroundAlpha);
  if (frame.group) limitTo(frame, frame.extent);
  glClear(GL_COLOR_BUFFER_BIT);

  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  glActiveTexture(GL_TEXTURE0);
  upload(frame.vertices);
  for (const Batch& batch : frame.batches) {
    if (batch.count > 0) drawBatch(frame, batch);
  }
  glDisable(GL_SCISSOR_TEST);
}

void Painter::Impl::upload(const std::vector<Vertex>& vertices) const {
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, device->indices);
  glBindBuffer(GL_ARRAY_BUFFER, device->vertices);
  glBufferData(GL_ARRAY_BUFFER, vertices.size() * sizeof(Vertex), vertices.data(), GL_STREAM_DRAW);
  for (Attribute attribute : {place, texel, multiplier, offset})
    glEnableVertexAttribArray(attribute);
}

void Painter::Impl::drawBatch(const Frame& frame, const Batch& batch) const {
  apply(frame, batch);
  for (std::size_t done = 0; done < batch.count; done += quadsPerCall) {
    const std::size_t start = (batch.first + done) * 4 * sizeof(Vertex);
    const auto field = [&](Attribute attribute, int size, GLenum type, std::size_t offset) {
      glVertexAttribPointer(attribute, size, type, GL_FALSE, sizeof(Vertex),
                            reinterpret_cast<const void*>(start + offset));
    };
    constexpr std::size_t multipliers = offsetof(Vertex, tint);
    constexpr std::size_t offsets = multipliers + 4 * sizeof(std::int16_t);
    field(place, 2, GL_FLOAT, offsetof(Vertex, x));
    field(texel, 2, GL_FLOAT, offsetof(Vertex, u));
    field(multiplier, 4, GL_SHORT, multipliers);
    field(offset, 4, GL_SHORT, offsets);

    const std::size_t count = std::min<std::size_t>(batch.count - done, quadsPerCall);
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(count * 6), GL_UNSIGNED_SHORT, nullptr);
  }
}

// Draws nothing outside this area from now on.
void Painter::Impl::limitTo(const Frame& frame, const Area& area) {
  // Only the window counts its rows from the bottom.
  const int firstRow = frame.onWindow() ? frame.height - area.bottom : area.top;
  glEnable(GL_SCISSOR_TEST);
  glScissor(area.left, firstRow, area.right - area.left, area.bottom - area.top);
}

// Selects the clip area, shader and texture of a batch.
void Painter::Impl::apply(const Frame& frame, const Batch& batch) const {
  limitTo(frame, batch.clip);
  const float down = frame.onWindow() ? -1 : 1;
  device->programFor(batch).use(2.0f / frame.width, down * 2.0f / frame.height);
  const TexturePage& page = batch.page ? *batch.page : TextureCache::shared().sharedPage();
  glBindTexture(GL_TEXTURE_2D, page.texture);
}
