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

// Returns the lowest shelf with room for a picture, or the end of the shelves. Unless `anyShelf` is
// set, the shelf must not be much higher than the picture.
std::vector<TexturePage::Shelf>::iterator TexturePage::shelfFor(int width, int height,
                                                                bool anyShelf) {
  const int highest = height + height / 4 + 8;
  auto best = shelves_.end();
  for (auto shelf = shelves_.begin(); shelf != shelves_.end(); ++shelf) {
    const bool hasRoom = shelf->height >= height && gapFor(width, *shelf) != shelf->gaps.end();
    // An unused shelf is never too high, because allocate() divides it.
    const bool isTooHigh = shelf->height > highest && !unused(*shelf);
    if (!hasRoom || (isTooHigh && !anyShelf)) continue;
    if (best == shelves_.end() || shelf->height < best->height) best = shelf;
  }
  return best;
}

std::optional<TexturePage::Place> TexturePage::allocate(int width, int height, bool anyShelf) {
  auto shelf = shelfFor(width, height, anyShelf);
  if (shelf == shelves_.end()) return {};

  // Divide an empty shelf if it is higher than necessary. Round the height up, so that similar
  // pictures fit on the same shelf.
  const int rows = std::min((height + 7) / 8 * 8, shelf->height);
  if (unused(*shelf) && rows < shelf->height) {
    const Shelf rest{shelf->y + rows, shelf->height - rows, shelf->gaps};
    shelf->height = rows;
    shelf = shelves_.insert(shelf + 1, rest) - 1;
  }

  const auto gap = gapFor(width, *shelf);
  const Place place{gap->x, shelf->y, width, height};
  gap->x += width;
  gap->width -= width;
  if (gap->width == 0) shelf->gaps.erase(gap);
  return place;
}

void TexturePage::release(const Place& place) {
  const auto shelf = std::ranges::find(shelves_, place.y, &Shelf::y);
  addGap(shelf->gaps, {place.x, place.width});
  if (!unused(*shelf)) return;

  // Merge adjacent empty shelves.
  if (shelf + 1 != shelves_.end() && unused(shelf[1])) {
    shelf->height += shelf[1].height;
    shelves_.erase(shelf + 1);
  }
  if (shelf != shelves_.begin() && unused(shelf[-1])) {
    shelf[-1].height += shelf->height;
    shelves_.erase(shelf);
  }
}

// Adds a gap to those of a shelf, which are ordered from left to right. Merges it with its
// neighbours if they touch.
void TexturePage::addGap(std::vector<Gap>& gaps, const Gap& added) {
  const auto touch = [](const Gap& left, const Gap& right) {
    return left.x + left.width == right.x;
  };
  const auto next = std::ranges::find_if(gaps, [&](const Gap& gap) { return gap.x > added.x; });
  const auto gap = gaps.insert(next, added);

  if (gap + 1 != gaps.end() && touch(gap[0], gap[1])) {
    gap->width += gap[1].width;
    gaps.erase(gap + 1);
  }
  if (gap != gaps.begin() && touch(gap[-1], gap[0])) {
    gap[-1].width += gap->width;
    gaps.erase(gap);
  }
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

  // Free the space of all copies whose pictures have changed, been destroyed or been forgotten.
  forgetUnused();
  for (Copy& copy : forgotten_) {
    if (!copy.alone()) copy.page->release(copy.place);
  }
  forgotten_.clear();

  // Delete empty pages, but keep one page for the next pictures.
  for (std::size_t i = pages_.size(); i-- > 0 && pages_.size() > 1;) {
    const bool isEmpty = pages_[i].use_count() == 1;  // no copy refers to it
    if (isEmpty) pages_.erase(pages_.begin() + i);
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

void TextureCache::forgetUnused() {
  if (Loop::now() != now_) {
    before_ = now_;
    now_ = Loop::now();
  }
  // Keep the pictures of the last two frames, because they may still be on the screen.
  const double stillNeeded = std::min(before_, now_ - gracePeriod);
  while (bytes_ > budget && textures_.back()->used < stillNeeded) {
    const Pixels& leastRecent = textures_.back()->pixels;
    leastRecent.texture_ = nullptr;  // the destructor removes the texture from the list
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

const Copy& TextureCache::findTile(const Pixels& pixels, int left, int top) {
  const int columns = pixels.width() / tileSize + 1;
  const int column = left / tileSize, row = top / tileSize;
  Copy& copy = at(use(pixels).tiles, row * columns + column);
  if (copy.page) return copy;

  const int width = std::min(tileSize, pixels.width() - left) + borders;
  const int height = std::min(tileSize, pixels.height() - top) + borders;
  copy.page = std::make_shared<TexturePage>(width, height);
  copy.place = *copy.page->allocate(width, height);
  fill(copy, pixels.raw(), left, top);
  return copy;
}

bool TextureCache::prepare(const Pixels& pixels, const Rect& to, const Painter& painter) {
  const bool isReady =
      isHuge(pixels) ? prepareTiles(pixels, to, painter) : mayUpload(pixels, painter);
  if (!isReady) ++Pixels::changes_;  // makes the stage redraw
  return isReady;
}

// True if find() may upload the picture in this frame.
bool TextureCache::mayUpload(const Pixels& pixels, const Painter& painter) {
  constexpr int large = 100'000;  // pixels that take about a millisecond to upload
  if (pixels.width() * pixels.height() < large) return true;

  // Allow one large picture in each frame, even if there is no time left.
  if (!uploadedLarge_) {
    uploadedLarge_ = true;
    return true;
  }

  // Milliseconds by which a frame may exceed its budget, so that the screen is complete sooner.
  constexpr double overtime = 5;
  return painter.frameBudget() > -overtime;
}

// Uploads the visible tiles of a huge picture, which is shown in the rectangle `to`. Returns false
// if the frame has no time left. At least one tile is uploaded in each frame.
bool TextureCache::prepareTiles(const Pixels& pixels, const Rect& to, const Painter& painter) {
  const double across = to.width / pixels.width(), down = to.height / pixels.height();
  const int before = uploads_;  // findTile() increases this number for each new tile
  for (int top = 0; top < pixels.height(); top += tileSize) {
    for (int left = 0; left < pixels.width(); left += tileSize) {
      const Rect tile{to.x + left * across, to.y + top * down, tileSize * across, tileSize * down};
      if (!painter.visible(tile)) continue;
      const bool hasUploaded = uploads_ > before;
      if (hasUploaded && painter.frameBudget() <= 0) return false;
      findTile(pixels, left, top);
    }
  }
  return true;
}

std::shared_ptr<TexturePage> TextureCache::newSharedPage() {
  // Make additional pages smaller, because creating a full-size one would take several frames.
  const int height = pages_.empty() ? sharedSize_ : std::min(sharedSize_, lowPage);
  constexpr bool hasWhite = true;
  auto page = std::make_shared<TexturePage>(sharedSize_, height, hasWhite);

  // Plain rectangles show this white corner, so that they can be drawn together with pictures.
  const TexturePage::Place corner = *page->allocate(whiteSize, whiteSize);
  const std::vector<std::uint32_t> white(whiteSize * whiteSize, 0xFFFFFFFF);
  glBindTexture(GL_TEXTURE_2D, page->texture);
  glTexSubImage2D(GL_TEXTURE_2D, 0, corner.x, corner.y, whiteSize, whiteSize, format_,
                  GL_UNSIGNED_BYTE, white.data());
  return pages_.emplace_back(page);
}

// Returns a texture of its own for a picture. It doesn't need a border, because OpenGL repeats the
// edge of a texture.
static Copy ownTexture(int width, int height) {
  const TexturePage::Place place{.x = -border, .y = -border, .width = width, .height = height};
  return {std::make_shared<TexturePage>(width - borders, height - borders), place};
}

// Returns space for a picture. The size includes its border.
Copy TextureCache::findRoom(int width, int height) {
  const bool isLarge = std::max(width, height) > 1024 || width * height > 512 * 512;
  if (isLarge) return ownTexture(width, height);

  // Prefer a shelf of about the same height.
  for (const bool anyShelf : {false, true}) {
    for (const auto& page : pages_) {
      if (const auto place = page->allocate(width, height, anyShelf)) return {page, *place};
    }
  }
  // Every page after the first is low, so a few tall pictures would fill it. Give each of them its
  // own texture instead.
  const bool isTall = height > lowPage / 2;
  if (!pages_.empty() && isTall) return ownTexture(width, height);
  const auto page = newSharedPage();
  return {page, *page->allocate(width, height)};
}

Copy TextureCache::upload(const RawPicture& picture) {
  const Copy copy = findRoom(picture.width + borders, picture.height + borders);
  fill(copy, picture, 0, 0);
  return copy;
}

// Returns the pixels of an area, which may extend beyond the picture by the border. The outermost
// pixels of the picture are repeated there.
static std::vector<std::uint32_t> withBorder(const RawPicture& picture,
                                             const TexturePage::Place& area) {
  const int left = std::max(area.x, 0);
  const int right = std::min(area.x + area.width, picture.width);
  const bool beginsBeforePicture = left > area.x;
  const bool endsAfterPicture = right < area.x + area.width;

  std::vector<std::uint32_t> pixels;
  pixels.reserve(static_cast<std::size_t>(area.width) * area.height);
  for (int y = area.y; y < area.y + area.height; ++y) {
    const std::size_t nearest = std::clamp(y, 0, picture.height - 1);
    const std::uint32_t* row = &picture.data[nearest * picture.width];
    if (beginsBeforePicture) pixels.push_back(row[left]);
    pixels.insert(pixels.end(), row + left, row + right);
    if (endsAfterPicture) pixels.push_back(row[right - 1]);
  }
  return pixels;
}

// Uploads the part of a picture that begins at this pixel, and is as large as its copy.
void TextureCache::fill(const Copy& copy, const RawPicture& picture, int left, int top) {
  ++uploads_;
  bytes_ += copy.bytes();

  const auto& [x, y, width, height] = copy.place;
  glBindTexture(GL_TEXTURE_2D, copy.page->texture);
  if (copy.alone()) {
    // The texture has exactly the size of the whole picture.
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, picture.width, picture.height, format_,
                    GL_UNSIGNED_BYTE, picture.data.data());
  } else {
    const auto pixels = withBorder(picture, {left - border, top - border, width, height});
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, format_, GL_UNSIGNED_BYTE,
                    pixels.data());
  }
}
