#include "ui/assets/Asset.h"

#include "runtime/display/Events.h"

void Asset::created() {
  if (file_->loaded()) return complete();
  file_->on(event::change, this, [this] { dispatch(event::change); });
  file_->once(event::complete, this, &Asset::complete);
}

void Asset::complete() {
  show(createObject());
  loaded_ = true;
  dispatch(event::complete);
}

void Asset::show(const Ref<DisplayObject>& object) {
  if (object_) object_->detach();
  object_ = object;
  if (object_) add(object_);
}
