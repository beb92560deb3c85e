#pragma once

#include "model/assets/ContentFile.h"
#include "ui/game/GameSprite.h"

// Shows a file of the content once that has loaded. `change` tells of progress; `complete` that the
// load has ended, also when there is nothing to show.
class Asset : public GameSprite {
 public:
  bool loaded() const { return loaded_; }
  double loadedPerc() const { return file_->loadedPerc(); }
  const std::string& url() const { return file_->address(); }
  // The picture, clip or figure on show, if any.
  DisplayObject* object() const { return object_; }

 protected:
  explicit Asset(Ref<ContentFile> file) : file_(std::move(file)) {}
  void created() override;

  virtual Ref<DisplayObject> createObject() = 0;  // none of an empty file
  void complete();

  const Ref<ContentFile> file_;

 private:
  Ref<DisplayObject> object_;
  bool loaded_ = false;
};
