#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class JobRef;

// A job's icon as a button, around its origin. It raises `change` on a click.
class JobNPCTile : public GameSprite {
 public:
  static constexpr double SIZE = 55;

  explicit JobNPCTile(Record<JobRef> job);

  const Record<JobRef>& jobRef() const { return job_; }
  void setGlow(bool on);

 private:
  const Record<JobRef> job_;
};
