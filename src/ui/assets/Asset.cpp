/*
 * Waits for the file if necessary, then shows the subclass's object; a null object still counts as
 * loaded.
 */
#include "ui/assets/Asset.h"

#include "runtime/display/Events.h"

void Asset::created() {
  if (file_->loaded()) return complete();
  file_->on(event::change, this, [this] { dispatch(event::change); });
  file_->once(event::complete, this, &Asset::complete);
}

void Asset::complete() {
  object_ = createObject();
  if (object_) add(object_);
  loaded_ = true;
  dispatch(event::complete);
}
