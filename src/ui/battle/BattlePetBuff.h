#pragma once

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class SkillBuffRef;

// A buff that a pet carries: its icon and the turns that are left. A click explains it.
class BattlePetBuff : public GameSprite {
 public:
  BattlePetBuff(int index, Record<SkillBuffRef> buff, int duration, int sourcePetIndex = -1);
  // None for a buff that the catalogue lacks.
  static Ref<BattlePetBuff> fromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;

  int index() const { return index_; }  // among those of its pet
  const SkillBuffRef& buffRef() const { return *buff_; }
  int sourcePetIndex() const { return sourcePetIndex_; }  // on the same side; -1 for none
  int duration() const { return duration_; }
  void setDuration(int turns);

 private:
  const int index_, sourcePetIndex_;
  const Record<SkillBuffRef> buff_;
  int duration_ = 0;
};
