#include "runtime/render/Painter.h"

#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>
#include <array>
#include <chrono>
#include <cmath>
#include <deque>
#include <optional>
#include <stdexcept>
#include <tuple>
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
    std::tie(left, right) = std::minmax({a.x, b.x, c.x, d.x});
    std::tie(top, bottom) = std::minmax({a.y, b.y, c.y, d.y});
  }
  void move(double x, double y) {
    for (Point& corner : corners) corner = {corner.x + x, corner.y + y};
    left += x, right += x, top += y, bottom += y;
  }
  std::array<Point, 4> corners;
  double left, top, right, bottom;
};

struct Frame : DrawList {
  int width = 1, height = 1;
  bool picture = false, group = false;
  // Used only by groups.
  double alpha = 1;
  Area extent;
  const TexturePage* canvas = nullptr;
  std::vector<State> states;
  std::vector<Area> clips;

  void begin(int newWidth, int newHeight, bool isPicture) {
    width = newWidth;
    height = newHeight;
    picture = isPicture;
    group = false;
    alpha = 1;
    canvas = nullptr;
    states.assign(1, {});
    clips.assign(1, {0, 0, width, height});
    clear();
  }
  // True if the frame is drawn directly on the window, where OpenGL's y axis points up.
  bool onWindow() const { return !picture && !group; }

  void findExtent() {
    extent = {};
    if (vertices.empty()) return;
    const auto [left, right] = std::ranges::minmax(vertices, {}, &Vertex::x);
    const auto [top, bottom] = std::ranges::minmax(vertices, {}, &Vertex::y);
    const auto whole = [](double at, int max) { return int(std::clamp<double>(at, 0, max)); };
    extent = clips.front().intersection(
        {whole(std::floor(left.x), width), whole(std::floor(top.y), height),
         whole(std::ceil(right.x), width), whole(std::ceil(bottom.y), height)});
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

enum Attribute { place, texel, multiplier, offset };

class Program {
 public:
  explicit Program(const char* fragmentShader,
                   bool bgra = TextureCache::shared().format() == GL_BGRA_EXT)
      : id_(glCreateProgram()) {
    attach(GL_VERTEX_SHADER, {vertexShader});
    attach(GL_FRAGMENT_SHADER,
           {bgra ? "#define ORDER rgba\n" : "#define ORDER bgra\n", precision, fragmentShader});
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
    std::vector<std::uint16_t> corners;
    for (int quad = 0; quad < quadsPerCall; ++quad) {
      for (int corner : {0, 1, 2, 0, 2, 3}) corners.push_back(quad * 4 + corner);
    }
    glGenBuffers(1, &indices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, corners.size() * 2, corners.data(), GL_STATIC_DRAW);
    glGenBuffers(1, &vertices);
    glGenFramebuffers(1, &target);
    if (TextureCache::shared().format() != GL_BGRA_EXT) canvas.emplace(tintShader, true);
  }
  static std::unique_ptr<TexturePage> newCanvas(int width, int height) {
    auto canvas = std::make_unique<TexturePage>(width, height);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    return canvas;
  }
  // Returns a canvas for a group. The canvas is in use until the frame has been drawn.
  const TexturePage& nextCanvas(int width, int height) {
    if (canvasesUsed == canvases.size()) canvases.emplace_back();
    std::unique_ptr<TexturePage>& page = canvases[canvasesUsed++];
    if (!page || page->width != width || page->height != height) page = newCanvas(width, height);
    return *page;
  }
  void drawOn(const TexturePage& canvas) const {
    glBindFramebuffer(GL_FRAMEBUFFER, target);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, canvas.texture, 0);
  }
  const Program& programFor(const Batch& batch) const {
    const bool drawn = canvas && std::ranges::find(canvases, batch.page, [](const auto& page) {
                                   return page.get();
                                 }) != canvases.end();
    return drawn ? *canvas : batch.tinted ? tint : copy;
  }
  Program copy{copyShader}, tint{tintShader};
  std::optional<Program> canvas;  // set if canvases and pictures have different colour orders
  GLuint vertices, indices, target;
  std::vector<std::unique_ptr<TexturePage>> canvases;
  std::size_t canvasesUsed = 0;
};

int pixel(double value, int limit) {
  return value > 0 ? static_cast<int>(std::min(value, double(limit)) + 0.5) : 0;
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

  void begin(int width, int height, bool picture);
  void end();
  void drawGroups();
  void draw(const Frame& frame) const;
  static void limitTo(const Frame& frame, const Area& area);
  void apply(const Frame& frame, const Batch& batch) const;

  Area area(const Rect& box) const {
    return {pixel(box.x, frame->width), pixel(box.y, frame->height),
            pixel(box.right(), frame->width), pixel(box.bottom(), frame->height)};
  }
  bool isLarge(const Quad& quad) const {
    return (quad.right - quad.left) * (quad.bottom - quad.top) > large;
  }
  bool seen(const Quad& quad) const { return clip().meets(quad) && state().alpha > 0; }
  void cover(const Quad& quad, const Rect& part, const Pixels* pixels, int level);
  Batch& batchFor(const Quad& quad, const TexturePage* page, bool tinted);
  void addTiles(const Quad& quad, const Pixels& pixels);
  void add(const Quad& quad, const TexturePage* page, const Rect& texels, bool softEdges);
  // True if edges aren't parallel to the pixels and should be smoothed.
  bool needsSmoothEdges() const {
    const Matrix& m = state().matrix;
    return smoothEdges && !m.upright() && (m.a != 0 || m.d != 0);
  }
};

Painter::Painter() : impl_(std::make_unique<Impl>()) { impl_->frame->begin(1, 1, true); }
Painter::~Painter() = default;

Painter& Painter::shared() {
  // Never destroyed, because its context may no longer exist at exit.
  static auto* painter = new Painter;
  return *painter;
}

void Painter::Impl::begin(int width, int height, bool picture) {
  const unsigned current = Context::enter();
  if (frames.size() == 1) {
    TextureCache::shared().begin(current);
    uploadsBefore = TextureCache::shared().uploads();
  }
  if (current != context) {
    device.emplace();
    context = current;
  }
  if (frames.size() == 1) device->canvasesUsed = 0;
  if (spare.empty()) spare.emplace_back();
  frames.push_back(std::move(spare.back()));
  spare.pop_back();
  frame = &frames.back();
  frame->begin(width, height, picture);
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
  impl_->begin(width, height, false);
  impl_->screenWidth = width;
  impl_->screenHeight = height;
}
void Painter::endScreen() {
  impl_->drawGroups();
  impl_->end();
}
void Painter::beginPicture(int width, int height) { impl_->begin(width, height, true); }

static Ref<Pixels> readPixels(int width, int height) {
  const auto pixels = make<Pixels>(width, height);
  glPixelStorei(GL_PACK_ALIGNMENT, 4);
  glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels->data());
  std::uint32_t* data = pixels->data();
  for (std::size_t i = 0, count = static_cast<std::size_t>(width) * height; i < count; ++i)
    data[i] = (data[i] & 0xFF00FF00) | (data[i] & 0xFF) << 16 | (data[i] >> 16 & 0xFF);
  return pixels;
}

Ref<Pixels> Painter::screen() const {
  const auto pixels = readPixels(impl_->screenWidth, impl_->screenHeight);
  // Reverse the rows, because a window has its first row at the bottom.
  const int width = pixels->width();
  std::uint32_t* first = pixels->data();
  std::uint32_t* last = first + static_cast<std::size_t>(width) * (pixels->height() - 1);
  for (; first < last; first += width, last -= width) std::swap_ranges(first, first + width, last);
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
  impl_->begin(outer.width, outer.height, outer.picture);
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
  group.canvas = &impl_->device->nextCanvas(group.width, group.height);
  const Rect box{double(area.left), double(area.top), double(area.right - area.left),
                 double(area.bottom - area.top)};
  push({}, {}, group.alpha);
  impl_->add({{}, box}, group.canvas, box, false);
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
  std::vector<State>& states = impl_->frame->states;
  if (impl_->frame->group && states.size() == 1 && alpha >= faintest)
    impl_->frame->alpha = std::exchange(alpha, 1);
  states.push_back(states.back());
  State& state = states.back();
  Matrix& m = state.matrix;
  m = matrix.then(m);
  // Align objects at the stage's own scale with whole pixels, so that they stay sharp.
  const auto atRest = [&](double scale) {
    return std::fabs(std::fabs(scale) - impl_->stageScale) < 1e-6;
  };
  if (m.upright() && atRest(m.a) && atRest(m.d)) {
    m.tx = roundHalfUp(m.tx);
    m.ty = roundHalfUp(m.ty);
  }
  if (alpha == 1 && color == ColorTransform{}) return;
  state.alpha *= std::clamp(alpha, 0.0, 1.0);
  state.color = color.then(state.color);
  const ColorTransform& c = state.color;
  state.tint = {toTint(c.redMultiplier),    toTint(c.greenMultiplier),
                toTint(c.blueMultiplier),   toTint(state.alpha),
                toTint(c.redOffset / 255),  toTint(c.greenOffset / 255),
                toTint(c.blueOffset / 255), toTint(c.light)};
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
  const double larger = std::clamp(scale / impl_->stageScale, 1.0 / 64, 64.0);
  // A picture is drawn only once, so use the exact scale.
  if (impl_->frame->picture) return larger * impl_->stageScale;
  // Change the scale in large steps, so that a growing drawing isn't rendered again in every frame.
  return impl_->stageScale * std::exp2(std::ceil(2 * std::log2(larger) - 0.25) / 2);
}

void Painter::setFrameBudget(double milliseconds) { impl_->frameBudget = milliseconds; }

double Painter::frameBudget() const {
  if (impl_->frame->picture || std::isinf(impl_->frameBudget)) return INFINITY;
  const std::chrono::duration<double, std::milli> spent =
      std::chrono::steady_clock::now() - impl_->screenBegan;
  return impl_->frameBudget - spent.count();
}

bool Painter::visible(const Rect& area) const { return impl_->seen({matrix(), area}); }

void Painter::pushClip(const Rect& area) {
  impl_->frame->clips.push_back(impl_->clip().intersection(impl_->area(matrix().apply(area))));
}

void Painter::popClip() { impl_->frame->clips.pop_back(); }

void Painter::picture(const Pixels& pixels, const Rect& to) {
  picture(pixels, {0, 0, double(pixels.width()), double(pixels.height())}, to);
}

void Painter::picture(const Pixels& pixels, const Rect& part, const Rect& to) {
  if (part.empty() || to.empty()) return;
  const Matrix& m = matrix();
  Quad quad(m, to);
  if (!impl_->seen(quad)) return;
  if (impl_->state().alpha < faintest) return;

  // Device pixels per pixel of the picture.
  const double wide = to.width / part.width, high = to.height / part.height;
  const double across = std::sqrt(m.a * m.a + m.b * m.b) * wide;
  const double down = std::sqrt(m.c * m.c + m.d * m.d) * high;
  const auto exact = [](double scale, double length) {
    return std::fabs(scale - 1) * length < 0.01;
  };
  if (m.upright() && exact(across, part.width) && exact(down, part.height))
    quad.move(roundHalfUp(quad.left) - quad.left, roundHalfUp(quad.top) - quad.top);

  // Smooth only the edges of whole pictures, because parts of a picture may have to fit together
  // without a seam.
  const bool whole = part.width == pixels.width() && part.height == pixels.height();

  TextureCache& cache = TextureCache::shared();
  int level = 0;
  double scale = std::max(across, down);
  int longest = std::max(pixels.width(), pixels.height()) + 2;
  const bool tiled = cache.isHuge(pixels) && whole && scale >= 0.5 && m.upright();
  for (; !tiled && (longest > cache.largest() || (scale < 0.5 && longest > 3)); scale *= 2) {
    longest = (longest + 1) / 2 + 1;
    ++level;
  }
  impl_->cover(quad, part, &pixels, level);
  if (tiled) return impl_->addTiles(quad, pixels);
  const Copy& copy = cache.find(pixels, level);
  const double smaller = 1.0 / (1 << level);
  impl_->add(quad, copy.page.get(),
             {copy.place.x + 1 + part.x * smaller, copy.place.y + 1 + part.y * smaller,
              part.width * smaller, part.height * smaller},
             whole && impl_->needsSmoothEdges());
}

// Aligns a rectangle with whole pixels, but keeps thin lines visible.
static Rect wholePixels(const Rect& area) {
  const double left = roundHalfUp(area.x), top = roundHalfUp(area.y);
  return {left, top, std::max(roundHalfUp(area.right()) - left, area.width < 0.5 ? 0.0 : 1.0),
          std::max(roundHalfUp(area.bottom()) - top, area.height < 0.5 ? 0.0 : 1.0)};
}

void Painter::rectangle(const Rect& area, Color color, double alpha) {
  if (area.empty()) return;
  const auto part = [&](int shift) { return (color >> shift & 0xFF) / 255.0; };
  push({}, {part(16), part(8), part(0)}, alpha);
  const Matrix& m = matrix();
  const Quad quad = m.upright() ? Quad({}, wholePixels(m.apply(area))) : Quad(m, area);
  constexpr double middle = TextureCache::whiteSize / 2;
  if (impl_->seen(quad)) {
    impl_->cover(quad, {0, 0, 1, 1}, nullptr, 0);
    impl_->add(quad, nullptr, {middle, middle, 0, 0}, impl_->needsSmoothEdges());
  }
  pop();
}

// Records the area that a quad is about to hide. `pixels` is null for a plain rectangle.
void Painter::Impl::cover(const Quad& quad, const Rect& part, const Pixels* pixels, int level) {
  const Point &from = quad.corners[0], &to = quad.corners[2];
  const bool below = frame->quads() > 0, upright = state().matrix.upright();
  if (!below || !upright || !isLarge(quad) || state().alpha < 1 || state().color.light > 0) return;
  const double across = (to.x - from.x) / part.width, down = (to.y - from.y) / part.height;
  // Exclude the outermost pixels, because filtering blends them with their surroundings.
  const Rect opaque = pixels ? pixels->opaque().grown(-(1 << level)).intersection(part) : part;
  const Rect box =
      Matrix{across, 0, 0, down, from.x - part.x * across, from.y - part.y * down}.apply(opaque);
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

// Returns the last batch if the quad can join it, or else a new one.
Batch& Painter::Impl::batchFor(const Quad& quad, const TexturePage* page, bool tinted) {
  const Area& area = clip();
  if (!frame->batches.empty()) {
    Batch& last = frame->batches.back();
    const bool samePage =
        page == last.page || (!page && last.page->hasWhite) || (!last.page && page->hasWhite);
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

void Painter::Impl::add(const Quad& quad, const TexturePage* page, const Rect& texels,
                        bool softEdges) {
  // Pictures in memory always use the general shader, because preparing another one takes time.
  const bool tinted = frame->picture || softEdges || state().tint != noTint;
  Batch& batch = batchFor(quad, page, tinted);
  const std::size_t first = frame->quads();
  const double width = page ? page->width : TextureCache::shared().sharedSize();
  const double height = page ? page->height : width;
  const Tint& tint = state().tint;
  const Point &origin = quad.corners[0], &right = quad.corners[1], &bottom = quad.corners[3];
  const Point across{right.x - origin.x, right.y - origin.y};
  const Point down{bottom.x - origin.x, bottom.y - origin.y};
  // Adds a corner. `at` ranges from 0 to 1 across the quad.
  const auto corner = [&](Point at, const Tint& tint) {
    frame->vertices.push_back({static_cast<float>(origin.x + at.x * across.x + at.y * down.x),
                               static_cast<float>(origin.y + at.x * across.y + at.y * down.y),
                               static_cast<float>((texels.x + at.x * texels.width) / width),
                               static_cast<float>((texels.y + at.y * texels.height) / height),
                               tint});
  };
  if (!softEdges) {
    for (const Point& at : {Point{0, 0}, {1, 0}, {1, 1}, {0, 1}}) corner(at, tint);
  } else {
    // Make the quad half a pixel smaller, and add a border of one pixel that fades out.
    const double x = std::min(0.5, 0.5 / std::hypot(across.x, across.y));
    const double y = std::min(0.5, 0.5 / std::hypot(down.x, down.y));
    const Point inner[] = {{x, y}, {1 - x, y}, {1 - x, 1 - y}, {x, 1 - y}};
    const Point outer[] = {{-x, -y}, {1 + x, -y}, {1 + x, 1 + y}, {-x, 1 + y}};
    Tint gone = tint;
    gone[3] = 0;
    for (const Point& at : inner) corner(at, tint);
    for (int i = 0; i < 4; ++i) {
      const int next = (i + 1) % 4;
      corner(outer[i], gone);
      corner(outer[next], gone);
      corner(inner[next], tint);
      corner(inner[i], tint);
    }
  }
  batch.count += frame->quads() - first;
}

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
      add(tile, copy.page.get(), {1, 1, width, height}, false);
    }
  }
}

void Painter::Impl::draw(const Frame& frame) const {
  if (frame.onWindow()) glBindFramebuffer(GL_FRAMEBUFFER, 0);
  glViewport(0, 0, frame.width, frame.height);
  glDisable(GL_SCISSOR_TEST);
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_CULL_FACE);
  glClearColor(0, 0, 0, frame.onWindow() ? 1 : 0);
  if (frame.group) limitTo(frame, frame.extent);
  glClear(GL_COLOR_BUFFER_BIT);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  glActiveTexture(GL_TEXTURE0);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, device->indices);
  glBindBuffer(GL_ARRAY_BUFFER, device->vertices);
  glBufferData(GL_ARRAY_BUFFER, frame.vertices.size() * sizeof(Vertex), frame.vertices.data(),
               GL_STREAM_DRAW);
  for (Attribute attribute : {place, texel, multiplier, offset})
    glEnableVertexAttribArray(attribute);

  for (const Batch& batch : frame.batches) {
    if (!batch.count) continue;
    apply(frame, batch);
    for (std::size_t done = 0; done < batch.count; done += quadsPerCall) {
      const std::size_t start = (batch.first + done) * 4 * sizeof(Vertex);
      const auto field = [&](Attribute attribute, int size, GLenum type, std::size_t offset) {
        glVertexAttribPointer(attribute, size, type, GL_FALSE, sizeof(Vertex),
                              reinterpret_cast<const void*>(start + offset));
      };
      field(place, 2, GL_FLOAT, offsetof(Vertex, x));
      field(texel, 2, GL_FLOAT, offsetof(Vertex, u));
      field(multiplier, 4, GL_SHORT, offsetof(Vertex, tint));
      field(offset, 4, GL_SHORT, offsetof(Vertex, tint) + 8);
      const std::size_t count = std::min<std::size_t>(batch.count - done, quadsPerCall);
      glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(count * 6), GL_UNSIGNED_SHORT, nullptr);
    }
  }
  glDisable(GL_SCISSOR_TEST);
}

void Painter::Impl::limitTo(const Frame& frame, const Area& area) {
  glEnable(GL_SCISSOR_TEST);
  glScissor(area.left, frame.onWindow() ? frame.height - area.bottom : area.top,
            area.right - area.left, area.bottom - area.top);
}

// Selects the clip area, shader and texture of a batch.
void Painter::Impl::apply(const Frame& frame, const Batch& batch) const {
  limitTo(frame, batch.clip);
  device->programFor(batch).use(2.0f / frame.width,
                                (frame.onWindow() ? -2.0f : 2.0f) / frame.height);
  glBindTexture(GL_TEXTURE_2D,
                (batch.page ? *batch.page : TextureCache::shared().sharedPage()).texture);
}
