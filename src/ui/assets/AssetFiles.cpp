#include "ui/assets/AssetFiles.h"

#include <algorithm>

#include "runtime/art/Symbol.h"
#include "runtime/core/Background.h"

static std::size_t bytesOf(const Pixels& pixels) {
  return std::size_t{4} * pixels.width() * pixels.height();
}

// Size of all decoded pictures. onDecoded() adds the bytes of a picture, and the destructor
// subtracts them.
static std::size_t pictureBytes = 0;

PictureFile::~PictureFile() { pictureBytes -= decodedBytes(); }

std::size_t PictureFile::decodedBytes() const { return pixels_ ? bytesOf(*pixels_) : 0; }

std::size_t FigureFile::decodedBytes() const {
  if (!model_) return 0;
  std::size_t bytes = 0;
  for (const Ref<Pixels>& page : model_->pages) bytes += bytesOf(*page);
  return bytes;
}

// Halves a picture until it needs at most a quarter of the memory that is left.
static RawPicture shrunkToFit(RawPicture picture) {
  const std::size_t free = Budget::pictures - std::min(pictureBytes, Budget::pictures);
  const std::size_t pixelsLeft = free / 4;  // with four bytes each
  const std::size_t limit = std::max<std::size_t>(pixelsLeft / 4, 1);
  while (picture.data.size() > limit) picture = picture.half();
  return picture;
}

void PictureFile::decode(const Bytes& bytes) {
  const auto read = [bytes] {
    const auto* data = reinterpret_cast<const std::uint8_t*>(bytes->data());
    return RawPicture::decode({data, bytes->size()});
  };
  Background::run(this, read, [this](RawPicture picture) { onDecoded(std::move(picture)); });
}

// Called with an empty picture if the file couldn't be decoded.
void PictureFile::onDecoded(RawPicture decoded) {
  RawPicture picture = shrunkToFit(std::move(decoded));
  const bool isReadable = picture.width > 0;
  if (isReadable) {
    pixels_ = make<Pixels>(std::move(picture));
    pictureBytes += decodedBytes();
  }
  end(isReadable);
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
      this, [bytes] { return Symbol::read(*bytes, Svg::Source::untrusted); },
      [this](std::shared_ptr<const Symbol> symbol) {
        symbol_ = std::move(symbol);
        end(bool(symbol_));
      });
}

std::size_t ClipFile::decodedBytes() const { return symbol_ ? symbol_->bytes : 0; }

Ref<Sprite> ClipFile::create() const { return symbol_ ? symbol_->group.create() : nullptr; }
