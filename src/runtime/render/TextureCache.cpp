#include "runtime/render/TextureCache.h"

#include <GLES2/gl2ext.h>
#include <algorithm>
#include <cstring>
#include <utility>

#include "runtime/core/Loop.h"
#include "runtime/render/Painter.h"

// The border that surrounds each copy has one pixel on each side.
static constexpr int border = 1, borders = 2 * border;

// The copies of a picture in graphics memory.
struct Texture {
  Texture(const Pixels& pixels, TextureCache& cache)
      : pixels(pixels),
        cache(cache),
        version(pixels.version()),
        context(cache.context_),
        entry(cache.textures_.insert(cache.textures_.begin(), this)) {}
  ~Texture() {
    cache.textures_.erase(entry);
    for (auto* copies : {&levels, &tiles}) {
      for (Copy& copy : *copies) {
        cache.bytes_ -= copy.bytes();
        if (copy.page) cache.forgotten_.push_back(std::move(copy));
      }
    }
  }
  const Pixels& pixels;  // the owner of this object
  TextureCache& cache;
  const unsigned version, context;
  const std::list<Texture*>::iterator entry;  // in the cache's list of all textures
  double used = 0;
  std::vector<Copy> levels, tiles;
};

TexturePage::TexturePage(int width, int height, bool hasWhite)
    : width(width), height(height), hasWhite(hasWhite), context_(TextureCache::shared().context_) {
  ++count_;
  const Gap wholeWidth{.x = 0, .width = width};
  shelves_.push_back({.y = 0, .height = height, .gaps = {wholeWidth}});

  glGenTextures(1, &texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  const GLenum format = TextureCache::shared().format();
  glTexImage2D(GL_TEXTURE_2D, 0, format, width, height, 0, format, GL_UNSIGNED_BYTE, nullptr);
}

TexturePage::~TexturePage() {
  --count_;
  if (context_ == TextureCache::shared().context_) glDeleteTextures(1, &texture);
}

// Returns the first gap on a shelf that is wide enough, or the end of its gaps.
std::vector<TexturePage::Gap>::iterator TexturePage::gapFor(int width, Shelf& shelf) {
  return std::ranges::find_if(shelf.gaps, [&](const Gap& gap) { return gap.width >= width; });
}

// Returns the lowest shelf with room for a picture, or the end of the shelves.
TexturePage::ShelfPosition TexturePage::shelfFor(int width, int height, Shelves allowed) {
  const int acceptedWaste = height / 4 + 8;  // rows of a similar shelf that may stay empty
  auto best = shelves_.end();
  for (auto shelf = shelves_.begin(); shelf != shelves_.end(); ++shelf) {
    const bool hasRoom = shelf->height >= height && gapFor(width, *shelf) != shelf->gaps.end();
    if (!hasRoom) continue;

    // An unused shelf wastes nothing, because allocate() divides it.
    const bool isSimilar = unused(*shelf) || shelf->height - height <= acceptedWaste;
    if (allowed == Shelves::similar && !isSimilar) continue;

    if (best == shelves_.end() || shelf->height < best->height) best = shelf;
  }
  return best;
}

// Reduces an unused shelf to this height, and makes another shelf from the rest. Returns the new
// position of the reduced shelf.
TexturePage::ShelfPosition TexturePage::divide(ShelfPosition shelf, int height) {
  const Shelf rest{shelf->y + height, shelf->height - height, shelf->gaps};
  shelf->height = height;
  const auto restPosition = shelves_.insert(shelf + 1, rest);
  return restPosition - 1;
}

std::optional<TexturePage::Place> TexturePage::allocate(int width, int height, Shelves allowed) {
  auto shelf = shelfFor(width, height, allowed);
  if (shelf == shelves_.end()) return {};

  // Round the height of a new shelf up, so that similar pictures fit on it too.
  constexpr int step = 8;
  const int roundedHeight = (height + step - 1) / step * step;
  if (unused(*shelf) && roundedHeight < shelf->height) shelf = divide(shelf, roundedHeight);

  const auto gap = gapFor(width, *shelf);
  const Place place{gap->x, shelf->y, width, height};
  gap->x += width;
  gap->width -= width;
  if (gap->width == 0) shelf->gaps.erase(gap);
  return place;
}

void TexturePage::release(const Place& place) {
  // The shelf still exists, because only unused shelves are divided or merged.
  const auto shelf = std::ranges::find(shelves_, place.y, &Shelf::y);
  addGap(shelf->gaps, {place.x, place.width});
  if (!unused(*shelf)) return;

  // Merge the shelf with its neighbours if they are unused too.
  const auto next = shelf + 1;
  if (next != shelves_.end() && unused(*next)) mergeWithNext(shelf);

  if (shelf == shelves_.begin()) return;
  const auto previous = shelf - 1;
  if (unused(*previous)) mergeWithNext(previous);
}

void TexturePage::mergeWithNext(ShelfPosition shelf) {
  const auto next = shelf + 1;
  shelf->height += next->height;
  shelves_.erase(next);
}

// Adds a gap to those of a shelf, which are ordered from left to right. Merges it with its
// neighbours if they touch.
void TexturePage::addGap(std::vector<Gap>& gaps, const Gap& added) {
  const auto touch = [](const Gap& left, const Gap& right) {
    return left.x + left.width == right.x;
  };
  const auto firstBehind =
      std::ranges::find_if(gaps, [&](const Gap& gap) { return gap.x > added.x; });
  const auto gap = gaps.insert(firstBehind, added);

  const auto next = gap + 1;
  if (next != gaps.end() && touch(*gap, *next)) {
    gap->width += next->width;
    gaps.erase(next);
  }

  if (gap == gaps.begin()) return;
  const auto previous = gap - 1;
  if (touch(*previous, *gap)) {
    previous->width += gap->width;
    gaps.erase(gap);
  }
}

void TexturePage::write(const Place& place, const std::vector<std::uint32_t>& pixels) const {
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexSubImage2D(GL_TEXTURE_2D, 0, place.x, place.y, place.width, place.height,
                  TextureCache::shared().format(), GL_UNSIGNED_BYTE, pixels.data());
}

TextureCache& TextureCache::shared() {
  static auto* cache = new TextureCache;  // pictures may outlive every static object
  return *cache;
}

void TextureCache::begin(unsigned context) {
  if (context != context_) {
    context_ = context;
    pages_.clear();
    readLimits();
  }
  uploadedLarge_ = false;

  forgetUnused();
  freeForgotten();
  deleteEmptyPages();
}

// Frees the space of all copies whose pictures have changed, been destroyed or been forgotten.
void TextureCache::freeForgotten() {
  for (const Copy& copy : forgotten_) {
    // A texture that contains nothing else is deleted together with the copy.
    if (!copy.alone()) copy.page->release(copy.place);
  }
  forgotten_.clear();
}

// Deletes pages without copies, but keeps at least one page for the next pictures.
void TextureCache::deleteEmptyPages() {
  auto page = pages_.end();
  while (pages_.size() > 1 && page != pages_.begin()) {
    --page;
    const bool isEmpty = page->use_count() == 1;  // no copy refers to it
    if (isEmpty) page = pages_.erase(page);
  }
}

// Asks the graphics driver which textures it supports.
void TextureCache::readLimits() {
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest_);
  sharedSize_ = std::min(largest_, 2048);
  const auto* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
  const bool knowsBgra = extensions && std::strstr(extensions, "GL_EXT_texture_format_BGRA8888");
  format_ = knowsBgra ? GL_BGRA_EXT : GL_RGBA;
}

// Forgets the pictures that haven't been drawn for the longest time, until the rest fits into the
// budget.
void TextureCache::forgetUnused() {
  if (Loop::now() != now_) {
    before_ = now_;
    now_ = Loop::now();
  }
  // Keep the pictures of the last two frames, because they may still be on the screen.
  const double stillNeeded = std::min(before_, now_ - gracePeriod);
  while (bytes_ > budget && textures_.back()->used < stillNeeded) {
    // The picture owns its texture. When the texture is destroyed, it removes itself from
    // `textures_` and subtracts its size from `bytes_`.
    const Pixels& leastRecent = textures_.back()->pixels;
    leastRecent.texture_ = nullptr;
  }
}

bool TextureCache::holds(const Pixels& pixels) const {
  const Texture* texture = pixels.texture_.get();
  return texture && texture->version == pixels.version() && texture->context == context_;
}

// Returns the texture of a picture, and creates it if necessary. Marks it as drawn in this frame.
Texture& TextureCache::use(const Pixels& pixels) {
  std::shared_ptr<Texture>& texture = pixels.texture_;
  if (!holds(pixels)) texture = std::make_shared<Texture>(pixels, *this);
  if (texture->used != now_) {
    texture->used = now_;
    // Move it to the front, because the list begins with the most recently drawn texture.
    textures_.splice(textures_.begin(), textures_, texture->entry);
  }
  return *texture;
}

// Returns an element, and enlarges the list if it is too short.
static Copy& at(std::vector<Copy>& copies, std::size_t index) {
  if (copies.size() <= index) copies.resize(index + 1);
  return copies[index];
}

// Returns a picture after halving its size at least once.
static RawPicture reduced(const RawPicture& picture, int level) {
  RawPicture smaller = picture.half();
  for (int i = 1; i < level; ++i) smaller = smaller.half();
  return smaller;
}

const Copy& TextureCache::find(const Pixels& pixels, int level) {
  Copy& copy = at(use(pixels).levels, level);
  if (copy.page) return copy;

  if (level == 0)
    copy = upload(pixels.raw());
  else
    copy = upload(reduced(pixels.raw(), level));
  return copy;
}

// Returns the pixels of an area, surrounded by a border. Where the border is outside the picture,
// it repeats the picture's outermost pixels.
static std::vector<std::uint32_t> withBorder(const RawPicture& picture,
                                             const TexturePage::Place& area) {
  const int right = area.x + area.width, bottom = area.y + area.height;
  const int columnBefore = std::max(area.x - border, 0);
  const int columnBehind = std::min(right, picture.width - 1);

  std::vector<std::uint32_t> pixels;
  pixels.reserve(static_cast<std::size_t>(area.width + borders) * (area.height + borders));
  for (int y = area.y - border; y < bottom + border; ++y) {
    const std::size_t nearestRow = std::clamp(y, 0, picture.height - 1);
    const std::uint32_t* row = &picture.data[nearestRow * picture.width];
    pixels.push_back(row[columnBefore]);
    pixels.insert(pixels.end(), row + area.x, row + right);
    pixels.push_back(row[columnBehind]);
  }
  return pixels;
}

const Copy& TextureCache::findTile(const Pixels& pixels, int left, int top) {
  const int columns = pixels.width() / tileSize + 1;
  const int column = left / tileSize, row = top / tileSize;
  Copy& copy = at(use(pixels).tiles, row * columns + column);
  if (copy.page) return copy;

  // Tiles at the right and bottom edges can be smaller.
  const int width = std::min(tileSize, pixels.width() - left);
  const int height = std::min(tileSize, pixels.height() - top);

  // Each tile fills a page of its own.
  copy.page = std::make_shared<TexturePage>(width + borders, height + borders);
  copy.place = copy.page->allocate(width + borders, height + borders).value();
  fill(copy, copy.place, withBorder(pixels.raw(), {left, top, width, height}));
  return copy;
}

bool TextureCache::prepare(const Pixels& pixels, const Rect& to, const Painter& painter) {
  const bool isReady =
      isHuge(pixels) ? prepareTiles(pixels, to, painter) : reserveUpload(pixels, painter);
  if (!isReady) ++Pixels::changes_;  // makes the stage redraw
  return isReady;
}

// Reserves time in this frame, so that find() can upload the picture. Returns false if there is no
// time left.
bool TextureCache::reserveUpload(const Pixels& pixels, const Painter& painter) {
  constexpr int large = 100'000;  // pixels that take about a millisecond to upload
  if (pixels.width() * pixels.height() < large) return true;

  // Allow one large picture in each frame, even if there is no time left.
  if (!uploadedLarge_) {
    uploadedLarge_ = true;
    return true;
  }

  // A frame may exceed its budget a little, so that the screen is complete sooner.
  constexpr double allowedOvertime = 5;  // milliseconds
  const double overtime = -painter.frameBudget();
  return overtime < allowedOvertime;
}

// Uploads the visible tiles of a huge picture, which is shown in the rectangle `to`. Returns false
// if the frame has no time left. At least one tile is uploaded in each frame.
bool TextureCache::prepareTiles(const Pixels& pixels, const Rect& to, const Painter& painter) {
  const double across = to.width / pixels.width(), down = to.height / pixels.height();
  const int uploadsBefore = uploads_;
  for (int top = 0; top < pixels.height(); top += tileSize) {
    for (int left = 0; left < pixels.width(); left += tileSize) {
      const Rect tile{to.x + left * across, to.y + top * down, tileSize * across, tileSize * down};
      if (!painter.visible(tile)) continue;

      const bool hasUploaded = uploads_ > uploadsBefore;
      if (hasUploaded && painter.frameBudget() <= 0) return false;
      findTile(pixels, left, top);  // uploads the tile and counts it, unless this was done before
    }
  }
  return true;
}

// Adds a white corner to an empty page. Plain rectangles show this corner, so that they can be
// drawn together with pictures.
static void addWhiteCorner(TexturePage& page) {
  constexpr int size = TextureCache::whiteSize;
  const TexturePage::Place corner = page.allocate(size, size).value();
  page.write(corner, std::vector<std::uint32_t>(size * size, 0xFFFFFFFF));
}

std::shared_ptr<TexturePage> TextureCache::newSharedPage() {
  // Make additional pages smaller, because creating a full-size one would take several frames.
  const int height = pages_.empty() ? sharedSize_ : std::min(sharedSize_, lowPage);
  constexpr bool hasWhite = true;
  const auto page = std::make_shared<TexturePage>(sharedSize_, height, hasWhite);
  addWhiteCorner(*page);
  return pages_.emplace_back(page);
}

// Returns a texture of its own for a picture. It doesn't need a border, because OpenGL repeats the
// edge of a texture.
static Copy ownTexture(int width, int height) {
  const TexturePage::Place place{.x = -border, .y = -border, .width = width, .height = height};
  return {std::make_shared<TexturePage>(width - borders, height - borders), place};
}

// Returns space in one of the shared pages, or nothing if they are full. The size includes the
// picture's border.
std::optional<Copy> TextureCache::findRoomInPages(int width, int height) const {
  using enum TexturePage::Shelves;
  for (const auto allowed : {similar, all}) {
    for (const auto& page : pages_) {
      if (const auto place = page->allocate(width, height, allowed)) return Copy{page, *place};
    }
  }
  return {};
}

// Returns space for a picture. The size includes its border.
Copy TextureCache::findRoom(int width, int height) {
  const bool isLarge = std::max(width, height) > 1024 || width * height > 512 * 512;
  if (isLarge) return ownTexture(width, height);

  if (const auto room = findRoomInPages(width, height)) return *room;

  // Every page after the first is low, so a few tall pictures would fill it. Give each of them its
  // own texture instead.
  const bool isTall = height > lowPage / 2;
  if (!pages_.empty() && isTall) return ownTexture(width, height);

  const auto page = newSharedPage();
  return {page, page->allocate(width, height).value()};
}

Copy TextureCache::upload(const RawPicture& picture) {
  const Copy copy = findRoom(picture.width + borders, picture.height + borders);
  const TexturePage::Place whole{0, 0, picture.width, picture.height};
  if (copy.alone())
    fill(copy, whole, picture.data);  // without a border, see ownTexture()
  else
    fill(copy, copy.place, withBorder(picture, whole));
  return copy;
}

// Writes the pixels of a copy into this part of its page.
void TextureCache::fill(const Copy& copy, const TexturePage::Place& place,
                        const std::vector<std::uint32_t>& pixels) {
  ++uploads_;
  bytes_ += copy.bytes();
  copy.page->write(place, pixels);
}
