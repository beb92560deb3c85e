#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class JobRef;

// A button with a job's icon, centred on its origin. Dispatches `event::change` when clicked.
class JobNPCTile : public GameSprite {
 public:
  static constexpr double SIZE = 55;

  explicit JobNPCTile(Record<JobRef> job);

  const Record<JobRef>& jobRef() const { return job_; }
  void setGlow(bool on);

 private:
  const Record<JobRef> job_;
};
