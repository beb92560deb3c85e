#pragma once

#include <deque>
#include <vector>

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class PetData;
class PetSkillRef;
class VictoryPetTile;

// The pets that have won, some at a time. It shares the battle's experience out among them, has the
// server confirm that, and shows what they have gained and learnt.
class VictoryPetsTile : public GameSprite {
 public:
  VictoryPetsTile(const std::vector<Ref<PetData>>& team, int exp, DisplayObject& arrow);
  ~VictoryPetsTile() override;

  int expRemaining() const { return expRemaining_; }  // that no pet can take
  void tweenComplete();                               // the banner stands

 private:
  void autoAssignExp(const std::vector<Ref<PetData>>& team);
  void onResults();
  void showNextGroup();
  void checkQueue();

  const Ref<DisplayObject> arrow_;
  int expRemaining_;
  bool hasTween_ = false, hasResults_ = false;
  std::deque<Ref<VictoryPetTile>> waiting_;
  std::deque<std::pair<Record<PetSkillRef>, Ref<PetData>>> learnt_;
};
