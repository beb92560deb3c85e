/*
 * Decodes the bytes of content files in the background into pixels, clips or figure models. Each
 * decode() stores its result before it calls end(), so a file that is still loading or has failed
 * has nothing to show.
 */
#pragma once

#include "model/assets/ContentFile.h"
#include "runtime/art/Figure.h"
#include "runtime/render/Pixels.h"

struct Symbol;

class PictureFile : public ContentFile {
 public:
  using ContentFile::ContentFile;
  ~PictureFile() override;
  const Ref<Pixels>& pixels() const { return pixels_; }
  // Zero until decoding succeeds, so releaseOldFiles() passes over files that are still loading.
  std::size_t decodedBytes() const;

 protected:
  void decode(const Bytes& bytes) override;

 private:
  void onDecoded(RawPicture decoded);

  Ref<Pixels> pixels_;
};

class ClipFile : public ContentFile {
 public:
  using ContentFile::ContentFile;
  Ref<Sprite> create() const;  // returns a new clip with its own playhead
  std::size_t decodedBytes() const;

 protected:
  void decode(const Bytes& bytes) override;

 private:
  std::shared_ptr<const Symbol> symbol_;
};

class FigureFile : public ContentFile {
 public:
  using ContentFile::ContentFile;
  const Ref<Figure::Model>& model() const { return model_; }
  std::size_t decodedBytes() const;

 protected:
  void decode(const Bytes& bytes) override;

 private:
  Ref<Figure::Model> model_;
};
