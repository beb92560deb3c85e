#include "runtime/render/TextureCache.h"

#include <GLES2/gl2ext.h>
#include <algorithm>
#include <cstring>
#include <span>
#include <utility>

#include "runtime/core/Loop.h"
#include "runtime/render/Painter.h"

// The copies of a picture in graphics memory.
struct Texture {
  Texture(const Pixels& pixels, TextureCache& cache)
      : pixels(pixels),
        cache(cache),
        version(pixels.version()),
        context(cache.context_),
        turn(cache.textures_.insert(cache.textures_.begin(), this)) {}
  ~Texture() {
    cache.textures_.erase(turn);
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
  const std::list<Texture*>::iterator turn;
  double used = 0;
  std::vector<Copy> levels, tiles;
};

TexturePage::TexturePage(int width, int height, bool hasWhite)
    : width(width), height(height), hasWhite(hasWhite), context_(TextureCache::shared().context_) {
  ++count_;
  shelves_.push_back({0, height, {{0, width}}});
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

std::optional<TexturePage::Place> TexturePage::allocate(int width, int height, bool anyShelf) {
  const auto gapFor = [&](Shelf& shelf) {
    return std::find_if(shelf.gaps.begin(), shelf.gaps.end(),
                        [&](const Gap& gap) { return gap.width >= width; });
  };
  auto best = shelves_.end();
  for (auto shelf = shelves_.begin(); shelf != shelves_.end(); ++shelf) {
    const bool wasteful = !anyShelf && !unused(*shelf) && shelf->height > height + height / 4 + 8;
    if (shelf->height < height || wasteful || gapFor(*shelf) == shelf->gaps.end()) continue;
    if (best == shelves_.end() || shelf->height < best->height) best = shelf;
  }
  if (best == shelves_.end()) return {};
  const int rows = std::min((height + 7) / 8 * 8, best->height);
  if (unused(*best) && rows < best->height) {
    const Shelf rest{best->y + rows, best->height - rows, best->gaps};
    best->height = rows;
    best = shelves_.insert(best + 1, rest) - 1;
  }
  const auto gap = gapFor(*best);
  const Place place{gap->x, best->y, width, height};
  gap->x += width;
  gap->width -= width;
  if (gap->width == 0) best->gaps.erase(gap);
  return place;
}

void TexturePage::release(const Place& place) {
  auto shelf = std::find_if(shelves_.begin(), shelves_.end(),
                            [&](const Shelf& each) { return each.y == place.y; });
  auto& gaps = shelf->gaps;
  auto gap = std::find_if(gaps.begin(), gaps.end(), [&](const Gap& g) { return g.x > place.x; });
  gap = gaps.insert(gap, {place.x, place.width});
  if (gap + 1 != gaps.end() && gap->x + gap->width == gap[1].x) {
    gap->width += gap[1].width;
    gaps.erase(gap + 1);
  }
  if (gap != gaps.begin() && gap[-1].x + gap[-1].width == gap->x) {
    gap[-1].width += gap->width;
    gaps.erase(gap);
  }
  // Merge adjacent empty shelves.
  if (!unused(*shelf)) return;
  if (shelf + 1 != shelves_.end() && unused(shelf[1])) {
    shelf->height += shelf[1].height;
    shelves_.erase(shelf + 1);
  }
  if (shelf != shelves_.begin() && unused(shelf[-1])) {
    shelf[-1].height += shelf->height;
    shelves_.erase(shelf);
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
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest_);
    sharedSize_ = std::min(largest_, 2048);
    const auto* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
    const bool bgra = extensions && std::strstr(extensions, "GL_EXT_texture_format_BGRA8888");
    format_ = bgra ? GL_BGRA_EXT : GL_RGBA;
  }
  uploadedLarge_ = false;
  forgetUnused();
  for (Copy& copy : forgotten_)
    if (!copy.alone()) copy.page->release(copy.place);
  forgotten_.clear();
  // Keep one page for the next pictures.
  for (std::size_t i = pages_.size(); i-- > 0 && pages_.size() > 1;) {
    if (pages_[i].use_count() == 1) pages_.erase(pages_.begin() + i);
  }
}

void TextureCache::forgetUnused() {
  if (Loop::now() != now_) before_ = std::exchange(now_, Loop::now());
  // Keep the pictures of the last two frames, because they may still be on the screen.
  while (bytes_ > budget && textures_.back()->used < std::min(before_, now_ - gracePeriod))
    textures_.back()->pixels.texture_ = nullptr;
}

bool TextureCache::holds(const Pixels& pixels) const {
  const Texture* texture = pixels.texture_.get();
  return texture && texture->version == pixels.version() && texture->context == context_;
}

Texture& TextureCache::use(const Pixels& pixels) {
  std::shared_ptr<Texture>& texture = pixels.texture_;
  if (!holds(pixels)) texture = std::make_shared<Texture>(pixels, *this);
  if (std::exchange(texture->used, now_) != now_)
    textures_.splice(textures_.begin(), textures_, texture->turn);
  return *texture;
}

static Copy& at(std::vector<Copy>& copies, std::size_t index) {
  if (copies.size() <= index) copies.resize(index + 1);
  return copies[index];
}

const Copy& TextureCache::find(const Pixels& pixels, int level) {
  Copy& copy = at(use(pixels).levels, level);
  if (!copy.page) upload(copy, pixels, level);
  return copy;
}

const Copy& TextureCache::findTile(const Pixels& pixels, int left, int top) {
  const int columns = pixels.width() / tileSize + 1;
  Copy& copy = at(use(pixels).tiles, top / tileSize * columns + left / tileSize);
  if (copy.page) return copy;
  const int width = std::min(tileSize, pixels.width() - left) + 2;
  const int height = std::min(tileSize, pixels.height() - top) + 2;
  copy.page = std::make_shared<TexturePage>(width, height);
  copy.place = *copy.page->allocate(width, height);
  fill(copy, pixels.raw().data, pixels.width(), left, top);
  return copy;
}

bool TextureCache::prepare(const Pixels& pixels, const Rect& to, const Painter& painter) {
  if (!isHuge(pixels)) {
    constexpr int large = 100'000;  // pixels that take about a millisecond to upload
    // Milliseconds by which a frame may exceed its budget, so that the screen is complete sooner.
    constexpr double overtime = 5;
    if (pixels.width() * pixels.height() < large) return true;
    if (!std::exchange(uploadedLarge_, true) || painter.frameBudget() > -overtime) return true;
    ++Pixels::changes_;  // makes the stage redraw
    return false;
  }
  const double across = to.width / pixels.width(), down = to.height / pixels.height();
  const int before = uploads_;
  for (int top = 0; top < pixels.height(); top += tileSize) {
    for (int left = 0; left < pixels.width(); left += tileSize) {
      if (!painter.visible(
              {to.x + left * across, to.y + top * down, tileSize * across, tileSize * down}))
        continue;
      if (uploads_ > before && painter.frameBudget() <= 0) {
        ++Pixels::changes_;  // makes the stage redraw
        return false;
      }
      findTile(pixels, left, top);
    }
  }
  return true;
}

std::shared_ptr<TexturePage> TextureCache::newSharedPage() {
  // Make additional pages smaller, because creating a full-size one would take several frames.
  const int height = pages_.empty() ? sharedSize_ : std::min(sharedSize_, lowPage);
  auto page = std::make_shared<TexturePage>(sharedSize_, height, true);
  page->allocate(whiteSize, whiteSize);
  const std::vector<std::uint32_t> white(whiteSize * whiteSize, 0xFFFFFFFF);
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, whiteSize, whiteSize, format_, GL_UNSIGNED_BYTE,
                  white.data());
  return pages_.emplace_back(page);
}

Copy TextureCache::findRoom(int width, int height) {
  // A picture with its own texture doesn't need a border, because OpenGL repeats the edge of a
  // texture.
  const auto alone = [&]() -> Copy {
    return {std::make_shared<TexturePage>(width - 2, height - 2), {-1, -1, width, height}};
  };
  if (std::max(width, height) > 1024 || width * height > 512 * 512) return alone();
  // Prefer a shelf of about the same height.
  for (const bool anyShelf : {false, true}) {
    for (const auto& page : pages_)
      if (const auto place = page->allocate(width, height, anyShelf)) return {page, *place};
  }
  // Give tall pictures their own texture, because a few of them would fill a new page.
  if (!pages_.empty() && height > lowPage / 2) return alone();
  const auto page = newSharedPage();
  return {page, *page->allocate(width, height)};
}

void TextureCache::upload(Copy& copy, const Pixels& pixels, int level) {
  const RawPicture* picture = &pixels.raw();
  RawPicture smaller;
  while (level--) {
    smaller = picture->half();
    picture = &smaller;
  }
  copy = findRoom(picture->width + 2, picture->height + 2);
  fill(copy, picture->data, picture->width, 0, 0);
}

// Uploads the part of a picture that begins at this pixel.
void TextureCache::fill(const Copy& copy, std::span<const std::uint32_t> data, int width, int left,
                        int top) {
  const int height = static_cast<int>(data.size() / width);
  const TexturePage::Place& place = copy.place;
  glBindTexture(GL_TEXTURE_2D, copy.page->texture);
  ++uploads_;
  bytes_ += copy.bytes();
  if (copy.alone()) {
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, format_, GL_UNSIGNED_BYTE, data.data());
    return;
  }
  const int right = left + place.width - 2;
  std::vector<std::uint32_t> bordered;
  bordered.reserve(static_cast<std::size_t>(place.width) * place.height);
  for (int y = top - 1; y < top - 1 + place.height; ++y) {
    const auto row = data.begin() + static_cast<std::size_t>(std::clamp(y, 0, height - 1)) * width;
    bordered.push_back(row[std::max(left - 1, 0)]);
    bordered.insert(bordered.end(), row + left, row + right);
    bordered.push_back(row[std::min(right, width - 1)]);
  }
  glTexSubImage2D(GL_TEXTURE_2D, 0, place.x, place.y, place.width, place.height, format_,
                  GL_UNSIGNED_BYTE, bordered.data());
}
