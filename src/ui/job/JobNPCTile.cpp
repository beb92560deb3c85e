/*
 * Fills the tile with its art and the job's icon; a click only notifies listeners, and the owner
 * decides when the glow is on or off.
 */
#include "ui/job/JobNPCTile.h"

#include "model/job/JobRef.h"
#include "runtime/art/Art.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

JobNPCTile::JobNPCTile(Record<JobRef> job) : job_(std::move(job)) {
  Art::fill(*this, "JobNPCTile");
  Util::showPicture(child("placeholderIcon"), job_->icon());
  Util::makeClickable(*this, {.over = 20, .down = -20, .scale = 0.9});
  Util::onClick(*this, this, [this] { dispatch(event::change); });
}

void JobNPCTile::setGlow(bool on) { Util::setGlow(this, on, {.blur = 10, .strength = 3}); }
