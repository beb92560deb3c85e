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

  // Moves the quad so that it begins at a whole pixel.
  void align() {
    const double x = roundHalfUp(left) - left, y = roundHalfUp(top) - top;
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

  // Keeps the alpha of a whole group until the group is finished. Returns the alpha for the parts
  // of the group.
  double keepGroupAlpha(double newAlpha) {
    // An invisible group passes its alpha on, so that none of its parts are drawn.
    const bool isVisible = newAlpha >= faintest;
    if (!isVisible) return newAlpha;
    alpha = newAlpha;
    return 1;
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

// The attributes of a vertex, as they are called in the vertex shader.
enum Attribute { place, texel, multiplier, offset };

class Program {
 public:
  Program(const char* fragmentShader, const char* colorOrder) : id_(glCreateProgram()) {
    attach(GL_VERTEX_SHADER, {vertexShader});
    attach(GL_FRAGMENT_SHADER, {colorOrder, precision, fragmentShader});
    glBindAttribLocation(id_, Attribute::place, "place");
    glBindAttribLocation(id_, Attribute::texel, "texel");
    glBindAttribLocation(id_, Attribute::multiplier, "multiplier");
    glBindAttribLocation(id_, Attribute::offset, "offset");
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
  Surface(const Quad& quad, const Rect& texels, double textureWidth, double textureHeight)
      : texels(texels), textureWidth(textureWidth), textureHeight(textureHeight) {
    const auto& [topLeft, topRight, bottomRight, bottomLeft] = quad.corners;
    origin = topLeft;
    across = {topRight.x - topLeft.x, topRight.y - topLeft.y};
    down = {bottomLeft.x - topLeft.x, bottomLeft.y - topLeft.y};
  }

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

// Returns the relative positions of a quad's corners after moving its edges inwards.
std::array<Point, 4> cornersInside(double x, double y) {
  return {Point{x, y}, {1 - x, y}, {1 - x, 1 - y}, {x, 1 - y}};
}

// Adds a quad that is half a pixel smaller on each side, and a border of one pixel that fades out.
void addSmoothQuad(std::vector<Vertex>& vertices, const Surface& surface, const Tint& tint) {
  // Half a pixel, relative to the size of the quad. In a quad of less than a pixel, the inner
  // corners meet in its middle.
  const double x = std::min(0.5, 0.5 / std::hypot(surface.across.x, surface.across.y));
  const double y = std::min(0.5, 0.5 / std::hypot(surface.down.x, surface.down.y));
  const std::array<Point, 4> inner = cornersInside(x, y), outer = cornersInside(-x, -y);

  for (const Point& corner : inner) vertices.push_back(surface.at(corner, tint));

  // The border consists of one quad for each edge.
  constexpr int alpha = 3;
  Tint transparent = tint;
  transparent[alpha] = 0;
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
  void beginOutermost(unsigned currentContext);
  void useContext(unsigned currentContext);
  void end();
  Frame leaveFrame();
  void addCanvasOf(Frame& group);
  void drawGroups();
  void draw(const Frame& frame) const;
  void upload(const std::vector<Vertex>& vertices) const;
  void drawBatch(const Frame& frame, const Batch& batch) const;
  static void limitTo(const Frame& frame, const Area& area);
  void apply(const Frame& frame, const Batch& batch) const;

  void alignUnscaled(Matrix& matrix) const;
  Area area(const Rect& box) const {
    return {pixel(box.x, frame->width), pixel(box.y, frame->height),
            pixel(box.right(), frame->width), pixel(box.bottom(), frame->height)};
  }
  bool isLarge(const Quad& quad) const {
    return (quad.right - quad.left) * (quad.bottom - quad.top) > large;
  }
  bool seen(const Quad& quad) const { return clip().meets(quad) && state().alpha > 0; }
  bool hidesOthers(const Quad& quad) const;
  void cover(const Rect& box);
  bool canJoin(const Batch& batch, const Quad& quad, const TexturePage* page, bool tinted) const;
  Batch& batchFor(const Quad& quad, const TexturePage* page, bool tinted);
  void coverBehind(const Quad& quad, const Pixels& pixels, const Rect& part, int level);
  void addWhite(const Quad& quad);
  void addPicture(const Quad& quad, const Pixels& pixels, const Rect& part, double scale);
  void addTiles(const Quad& quad, const Pixels& pixels);
  void addPart(const Quad& quad, const Pixels& pixels, const Rect& part, int level);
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

void Painter::Impl::useContext(unsigned currentContext) {
  if (currentContext == context) return;
  device.emplace();
  context = currentContext;
}

// Prepares everything that is shared by a frame and the pictures and groups within it.
void Painter::Impl::beginOutermost(unsigned currentContext) {
  TextureCache& cache = TextureCache::shared();
  cache.begin(currentContext);
  uploadsBefore = cache.uploads();

  // A new device asks the cache for its format, so the cache must be ready by now.
  useContext(currentContext);
  device->canvasesUsed = 0;
}

void Painter::Impl::begin(int width, int height, Target target) {
  const unsigned currentContext = Context::enter();
  const bool isOutermost = frames.size() == 1;  // there is only the placeholder
  if (isOutermost)
    beginOutermost(currentContext);
  else
    useContext(currentContext);

  // Use an old frame again, because its vectors already have their memory.
  if (spare.empty()) spare.emplace_back();
  frames.push_back(std::move(spare.back()));
  spare.pop_back();
  frame = &frames.back();
  frame->begin(width, height, target);
}

// Returns to the outer frame, or to the placeholder, which is never removed. The result is the
// frame that was left.
Frame Painter::Impl::leaveFrame() {
  Frame finished = std::move(frames.back());
  frames.pop_back();
  frame = &frames.back();
  return finished;
}

void Painter::Impl::end() {
  frame->removeHidden();
  draw(*frame);
  counters = {.quads = static_cast<int>(frame->quads()),
              .batches = static_cast<int>(frame->batches.size()),
              .uploads = TextureCache::shared().uploads() - uploadsBefore,
              .textures = TexturePage::count()};
  spare.push_back(leaveFrame());  // begin() uses its memory again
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

  // Draw the frame on a canvas, and copy the result from there.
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
  // Store even an empty group, because drawGroups() recycles its memory.
  Frame& group = impl_->groups.emplace_back(impl_->leaveFrame());
  group.findExtent();
  group.removeHidden();
  if (group.extent.size() == 0) return;

  constexpr Matrix unmoved;
  constexpr ColorTransform unchanged;
  push(unmoved, unchanged, group.alpha);
  impl_->addCanvasOf(group);
  pop();
}

// Adds the picture of a group to the outer frame. The canvas is still empty, because drawGroups()
// fills it just before OpenGL draws the outer frame.
void Painter::Impl::addCanvasOf(Frame& group) {
  group.canvas = &device->nextCanvas(group.width, group.height);

  // The canvas is as large as the outer frame, so the group has the same place in both.
  const Area& area = group.extent;
  const Rect box{double(area.left), double(area.top), double(area.right - area.left),
                 double(area.bottom - area.top)};
  const Quad quad({}, box);
  add(quad, group.canvas, box, Edges::sharp);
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
  // The first object in a group is the group itself. endGroup() applies its alpha to the finished
  // picture.
  const bool isGroupItself = frame.group && frame.states.size() == 1;
  if (isGroupItself) alpha = frame.keepGroupAlpha(alpha);

  frame.states.push_back(frame.states.back());
  State& state = frame.states.back();
  state.matrix = matrix.then(state.matrix);
  impl_->alignUnscaled(state.matrix);
  if (alpha == 1 && color == ColorTransform{}) return;

  state.alpha *= std::clamp(alpha, 0.0, 1.0);
  state.color = color.then(state.color);
  state.tint = tintOf(state.color, state.alpha);
}

// Aligns an object with whole pixels if it has the stage's own scale, so that it stays sharp.
void Painter::Impl::alignUnscaled(Matrix& matrix) const {
  const auto isUnscaled = [&](double scale) {
    return std::fabs(std::fabs(scale) - stageScale) < 1e-6;
  };
  if (!matrix.upright() || !isUnscaled(matrix.a) || !isUnscaled(matrix.d)) return;
  matrix.tx = roundHalfUp(matrix.tx);
  matrix.ty = roundHalfUp(matrix.ty);
}

void Painter::pop() { impl_->frame->states.pop_back(); }

const Matrix& Painter::matrix() const { return impl_->state().matrix; }

void Painter::setSmoothEdges(bool smooth) { impl_->smoothEdges = smooth; }

void Painter::setStageScale(double pixelsPerUnit) { impl_->stageScale = pixelsPerUnit; }

double Painter::stageScale() const { return impl_->stageScale; }

const Painter::Counters& Painter::counters() const { return impl_->counters; }

// Rounds a scale up to 1, 1.4, 2, 2.8, 4 and so on, or to 0.7, 0.5 and so on. A scale that is only
// slightly above one of these steps is rounded down to it.
static double roundToStep(double scale) {
  constexpr double stepsPerDoubling = 2;
  constexpr double tolerance = 0.25;  // a quarter of a step, which makes a scale 9 % larger
  const double exactStep = stepsPerDoubling * std::log2(scale);
  const double step = std::ceil(exactStep - tolerance);
  return std::exp2(step / stepsPerDoubling);
}

double Painter::drawingScale() const {
  // The length of a unit in device pixels, in the direction in which the object is stretched more.
  const Matrix& m = matrix();
  const double scale = std::sqrt(std::max(m.a * m.a + m.b * m.b, m.c * m.c + m.d * m.d));
  // The scale relative to the stage is 1 for most objects.
  const double relative = std::clamp(scale / impl_->stageScale, 1.0 / 64, 64.0);

  // A picture in memory is drawn only once, so its scale needn't be rounded.
  const bool isDrawnOnce = impl_->frame->target == Target::picture;
  return impl_->stageScale * (isDrawnOnce ? relative : roundToStep(relative));
}

void Painter::setFrameBudget(double milliseconds) { impl_->frameBudget = milliseconds; }

// Returns how much of its budget the current frame has left.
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
  constexpr int borders = 2;  // one pixel on each side
  int level = 0;
  int longest = std::max(pixels.width(), pixels.height());
  const auto halve = [&] {
    longest = (longest + 1) / 2;
    scale *= 2;
    ++level;
  };

  while (longest + borders > largestTexture) halve();
  while (scale < 0.5 && longest > 1) halve();
  return level;
}

void Painter::picture(const Pixels& pixels, const Rect& to) {
  picture(pixels, {0, 0, double(pixels.width()), double(pixels.height())}, to);
}

// True if a side of this length is drawn at its own size, except for rounding errors.
static bool keepsLength(double scale, double length) {
  return std::fabs(scale - 1) * length < 0.01;
}

static bool isWhole(const Rect& part, const Pixels& pixels) {
  return part.width == pixels.width() && part.height == pixels.height();
}

void Painter::picture(const Pixels& pixels, const Rect& part, const Rect& to) {
  if (part.empty() || to.empty()) return;
  const Matrix& m = matrix();
  Quad quad(m, to);
  if (!impl_->seen(quad) || impl_->state().alpha < faintest) return;

  // The size of a pixel of the picture, in device pixels.
  const double across = std::sqrt(m.a * m.a + m.b * m.b) * (to.width / part.width);
  const double down = std::sqrt(m.c * m.c + m.d * m.d) * (to.height / part.height);

  // Align a picture that isn't scaled with whole pixels, so that it stays sharp.
  const bool isUnscaled = keepsLength(across, part.width) && keepsLength(down, part.height);
  if (m.upright() && isUnscaled) quad.align();

  impl_->addPicture(quad, pixels, part, std::max(across, down));
}

// Adds a part of a picture. The scale is in device pixels per pixel of the picture.
void Painter::Impl::addPicture(const Quad& quad, const Pixels& pixels, const Rect& part,
                               double scale) {
  // Divide a huge picture into tiles, because only a few of them can be seen.
  const bool canBeTiled = isWhole(part, pixels) && scale >= 0.5 && state().matrix.upright();
  if (canBeTiled && TextureCache::isHuge(pixels)) {
    constexpr int fullSize = 0;
    coverBehind(quad, pixels, part, fullSize);
    addTiles(quad, pixels);
    return;
  }

  const int level = levelFor(pixels, scale, TextureCache::shared().largest());
  coverBehind(quad, pixels, part, level);
  addPart(quad, pixels, part, level);
}

// Returns the transformation from a picture to device pixels, if an upright quad shows this part of
// the picture.
static Matrix toDevice(const Quad& quad, const Rect& part) {
  // Two opposite corners are enough to place an upright quad.
  const Point &from = quad.corners[0], &to = quad.corners[2];
  const double across = (to.x - from.x) / part.width, down = (to.y - from.y) / part.height;
  return {across, 0, 0, down, from.x - part.x * across, from.y - part.y * down};
}

// Records what is hidden behind the opaque area of a picture, whose size is halved `level` times.
void Painter::Impl::coverBehind(const Quad& quad, const Pixels& pixels, const Rect& part,
                                int level) {
  if (!hidesOthers(quad)) return;
  // Exclude the outermost pixels, because filtering blends them with their surroundings.
  const double blended = 1 << level;
  const Rect opaque = pixels.opaque().grown(-blended).intersection(part);
  cover(toDevice(quad, part).apply(opaque));
}

// Adds a part of a picture, whose size is halved `level` times.
void Painter::Impl::addPart(const Quad& quad, const Pixels& pixels, const Rect& part, int level) {
  const Copy& copy = TextureCache::shared().find(pixels, level);

  // Find the same part in the smaller copy, which begins behind a border.
  constexpr int border = 1;
  const double left = copy.place.x + border, top = copy.place.y + border;
  const double smaller = 1.0 / (1 << level);
  const Rect texels{left + part.x * smaller, top + part.y * smaller, part.width * smaller,
                    part.height * smaller};

  // Smooth only the edges of whole pictures, because parts of a picture may have to fit together
  // without a seam.
  add(quad, copy.page.get(), texels, isWhole(part, pixels) ? edges() : Edges::sharp);
}

// Aligns a rectangle with whole pixels, but keeps thin lines visible.
static Rect wholePixels(const Rect& area) {
  const double left = roundHalfUp(area.x), top = roundHalfUp(area.y);
  const double minWidth = area.width < 0.5 ? 0 : 1;
  const double minHeight = area.height < 0.5 ? 0 : 1;
  return {left, top, std::max(roundHalfUp(area.right()) - left, minWidth),
          std::max(roundHalfUp(area.bottom()) - top, minHeight)};
}

// Returns the transformation that turns white into this colour.
static ColorTransform whiteTo(Color color) {
  const Color red = (color >> 16) & 0xFF, green = (color >> 8) & 0xFF, blue = color & 0xFF;
  return {.redMultiplier = red / 255.0,
          .greenMultiplier = green / 255.0,
          .blueMultiplier = blue / 255.0};
}

void Painter::rectangle(const Rect& area, Color color, double alpha) {
  if (area.empty()) return;

  constexpr Matrix unmoved;
  push(unmoved, whiteTo(color), alpha);
  const Matrix& m = matrix();
  const Quad quad = m.upright() ? Quad({}, wholePixels(m.apply(area))) : Quad(m, area);
  if (impl_->seen(quad)) impl_->addWhite(quad);
  pop();
}

// Adds a plain white rectangle.
void Painter::Impl::addWhite(const Quad& quad) {
  if (hidesOthers(quad))
    cover({quad.left, quad.top, quad.right - quad.left, quad.bottom - quad.top});

  // Every shared page has a white corner. Each corner of the quad shows the same point of it, so
  // the whole quad becomes white.
  constexpr double middle = TextureCache::whiteSize / 2;
  constexpr Rect whitePoint{middle, middle, 0, 0};
  constexpr TexturePage* anySharedPage = nullptr;
  add(quad, anySharedPage, whitePoint, edges());
}

// True if an opaque picture in this place would hide something that was drawn before it, and if it
// is large enough to be worth recording.
bool Painter::Impl::hidesOthers(const Quad& quad) const {
  const bool isFirst = frame->quads() == 0;
  const bool isTransparent = state().alpha < 1 || state().color.light > 0;
  return !isFirst && !isTransparent && state().matrix.upright() && isLarge(quad);
}

// Records that the next quad hides everything in this box, which is in device pixels.
void Painter::Impl::cover(const Rect& box) {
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

// True if quads with these pages can be drawn together. Plain rectangles have no page, because they
// can use any page with a white corner.
static bool canBeCombined(const TexturePage* a, const TexturePage* b) {
  if (!a && !b) return true;
  if (!a) return b->hasWhite;
  if (!b) return a->hasWhite;
  return a == b;
}

// True if a quad with this page and shader can be drawn together with an earlier batch.
bool Painter::Impl::canJoin(const Batch& batch, const Quad& quad, const TexturePage* page,
                            bool tinted) const {
  if (!canBeCombined(page, batch.page)) return false;

  // Different clip areas don't matter if neither of them cuts off a part of the quad.
  const bool isUncut = clip().contains(quad) && batch.clip.contains(quad);
  if (clip() != batch.clip && !isUncut) return false;

  // The shader of a tinted batch can also draw quads without a tint. If they are small, this is
  // faster than a batch of their own.
  return tinted == batch.tinted || (batch.tinted && !isLarge(quad));
}

// Returns the last batch if the quad can join it, or else a new one. `page` is null for a plain
// rectangle.
Batch& Painter::Impl::batchFor(const Quad& quad, const TexturePage* page, bool tinted) {
  std::vector<Batch>& batches = frame->batches;
  if (batches.empty() || !canJoin(batches.back(), quad, page, tinted))
    return batches.emplace_back(Batch{page, tinted, clip(), frame->quads(), 0});

  Batch& last = batches.back();
  if (!last.page) last.page = page;
  return last;
}

// Adds a quad that shows this part of a page. `page` is null for a plain rectangle.
void Painter::Impl::add(const Quad& quad, const TexturePage* page, const Rect& texels,
                        Edges edges) {
  // Smooth edges fade out, which only the shader for tinted quads supports. Pictures in memory
  // always use this shader, because preparing another one takes time.
  const bool tinted =
      frame->target == Target::picture || edges == Edges::smooth || state().tint != noTint;
  Batch& batch = batchFor(quad, page, tinted);

  const int sharedSize = TextureCache::shared().sharedSize();
  const int width = page ? page->width : sharedSize, height = page ? page->height : sharedSize;
  const Surface surface(quad, texels, width, height);

  // A quad with smooth edges consists of several quads.
  const std::size_t before = frame->quads();
  if (edges == Edges::smooth)
    addSmoothQuad(frame->vertices, surface, state().tint);
  else
    addSharpQuad(frame->vertices, surface, state().tint);
  batch.count += frame->quads() - before;
}

// Adds the visible tiles of a huge picture. The quad must be upright.
void Painter::Impl::addTiles(const Quad& quad, const Pixels& pixels) {
  const Matrix placement = toDevice(quad, {0, 0, double(pixels.width()), double(pixels.height())});
  constexpr int size = TextureCache::tileSize;
  for (int top = 0; top < pixels.height(); top += size) {
    for (int left = 0; left < pixels.width(); left += size) {
      const double width = std::min(size, pixels.width() - left);
      const double height = std::min(size, pixels.height() - top);
      const Quad tile(placement, {double(left), double(top), width, height});
      if (!seen(tile)) continue;

      // Each tile has a texture of its own, with a border around the pixels.
      const Copy& copy = TextureCache::shared().findTile(pixels, left, top);
      constexpr double border = 1;
      add(tile, copy.page.get(), {border, border, width, height}, Edges::sharp);
    }
  }
}

// Draws a frame on the window. If the frame belongs elsewhere, the caller must have selected its
// canvas with Device::drawOn().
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

// Tells OpenGL where the attributes of a vertex are in the uploaded data. The next drawing begins
// with this quad.
static void readVerticesFrom(std::size_t firstQuad) {
  const std::size_t start = firstQuad * 4 * sizeof(Vertex);
  const auto read = [start](Attribute attribute, int count, GLenum type, std::size_t position) {
    glVertexAttribPointer(attribute, count, type, GL_FALSE, sizeof(Vertex),
                          reinterpret_cast<const void*>(start + position));
  };
  constexpr std::size_t tint = offsetof(Vertex, tint);  // four multipliers, then four offsets
  read(Attribute::place, 2, GL_FLOAT, offsetof(Vertex, x));
  read(Attribute::texel, 2, GL_FLOAT, offsetof(Vertex, u));
  read(Attribute::multiplier, 4, GL_SHORT, tint);
  read(Attribute::offset, 4, GL_SHORT, tint + 4 * sizeof(std::int16_t));
}

void Painter::Impl::drawBatch(const Frame& frame, const Batch& batch) const {
  apply(frame, batch);
  for (std::size_t done = 0; done < batch.count; done += quadsPerCall) {
    readVerticesFrom(batch.first + done);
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
