#pragma once

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class SkillBuffRef;

// The icon of a buff, with the number of turns left. Clicking the icon shows a description.
class BattlePetBuff : public GameSprite {
 public:
  BattlePetBuff(int index, Record<SkillBuffRef> buff, int duration, int sourcePetIndex = -1);
  // Returns null if the buff is not in the catalogue.
  static Ref<BattlePetBuff> fromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;

  int index() const { return index_; }  // index among the pet's buffs
  const SkillBuffRef& buffRef() const { return *buff_; }
  int sourcePetIndex() const { return sourcePetIndex_; }  // index of the pet that caused it, or -1
  int duration() const { return duration_; }
  void setDuration(int turns);

 private:
  const int index_, sourcePetIndex_;
  const Record<SkillBuffRef> buff_;
  int duration_ = 0;
};
