#pragma once

#include "model/assets/ContentFile.h"
#include "ui/game/GameSprite.h"

// Shows a content file once it has loaded. Dispatches `change` while the file is loading, and
// `complete` when it has loaded or failed.
class Asset : public GameSprite {
 public:
  bool loaded() const { return loaded_; }
  double loadedPerc() const { return file_->loadedPerc(); }
  const std::string& url() const { return file_->address(); }
  // Returns the picture, clip or figure, or null if there is nothing to show.
  DisplayObject* object() const { return object_; }

 protected:
  explicit Asset(Ref<ContentFile> file) : file_(std::move(file)) {}
  void created() override;

  virtual Ref<DisplayObject> createObject() = 0;  // null if there is nothing to show
  void complete();

  const Ref<ContentFile> file_;

 private:
  Ref<DisplayObject> object_;
  bool loaded_ = false;
};
