#include "ui/job/JobNPCTile.h"

#include "model/audio/AudioManager.h"
#include "model/job/JobRef.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

JobNPCTile::JobNPCTile(Record<JobRef> job) : job_(std::move(job)) {
  Art::fill(*this, "JobNPCTile");
  Util::showPicture(child("placeholderIcon"), job_->icon());
  mouseChildren = false;
  handCursor = true;
  Util::addPressFeedback(this, {.over = 20, .down = -20, .scale = 0.9});
  on(event::click, this, [this] {
    AudioManager::playClick();
    dispatch(event::change);
  });
}

void JobNPCTile::setGlow(bool on) { Util::setGlow(this, on, {.blur = 10, .strength = 3}); }
