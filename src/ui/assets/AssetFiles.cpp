#include "ui/assets/AssetFiles.h"

#include <algorithm>

#include "runtime/art/Symbol.h"
#include "runtime/core/Background.h"

static std::size_t bytesOf(const Pixels& pixels) {
  return std::size_t{4} * pixels.width() * pixels.height();
}

// A file of a few bytes can hold a picture of any size. One is at most this large,
static constexpr std::size_t mostPixels = 8 << 20;
// and the nearer all together come to this, the coarser is the next.
static constexpr std::size_t mostBytes = 512 << 20;
static std::size_t allBytes = 0;

PictureFile::~PictureFile() { allBytes -= decodedBytes(); }

std::size_t PictureFile::decodedBytes() const { return pixels_ ? bytesOf(*pixels_) : 0; }

std::size_t FigureFile::decodedBytes() const {
  std::size_t bytes = 0;
  if (model_)
    for (const Ref<Pixels>& page : model_->pages) bytes += bytesOf(*page);
  return bytes;
}

void PictureFile::decode(const Bytes& bytes) {
  Background::run(
      this,
      [bytes] {
        RawPicture picture = RawPicture::decode(
            {reinterpret_cast<const std::uint8_t*>(bytes->data()), bytes->size()});
        while (picture.data.size() > mostPixels) picture = picture.half();
        return picture;
      },
      [this](RawPicture picture) {
        const std::size_t room = (mostBytes - std::min(allBytes, mostBytes)) / 4;
        while (picture.data.size() > std::max<std::size_t>(room / 4, 1)) picture = picture.half();
        if (picture.width) pixels_ = make<Pixels>(std::move(picture));
        allBytes += decodedBytes();
        end(bool(pixels_));
      });
}

void FigureFile::decode(const Bytes& bytes) {
  Background::run(
      this, [bytes] { return FigurePackage::read(*bytes); },
      [this](FigurePackage package) {
        if (package.skeleton) model_ = make<Figure::Model>(std::move(package));
        end(bool(model_));
      });
}

void ClipFile::decode(const Bytes& bytes) {
  Background::run(
      this, [bytes] { return Symbol::read(*bytes, Svg::Source::foreign); },
      [this](std::shared_ptr<const Symbol> symbol) {
        symbol_ = std::move(symbol);
        end(bool(symbol_));
      });
}

Ref<Sprite> ClipFile::create() const { return symbol_ ? symbol_->group.create() : nullptr; }
