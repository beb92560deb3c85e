#pragma once

#include <deque>
#include <vector>

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class PetData;
class PetSkillRef;
class VictoryPetTile;

// Shows the pets of the winning team in groups. Divides the battle's experience among them, sends
// the result to the server, and shows new levels and skills.
class VictoryPetsTile : public GameSprite {
 public:
  VictoryPetsTile(const std::vector<Ref<PetData>>& team, int exp, DisplayObject& arrow);
  ~VictoryPetsTile() override;

  int expRemaining() const { return expRemaining_; }  // experience that no pet can use
  void tweenComplete();                               // call when the banner has appeared

 private:
  void autoAssignExp(const std::vector<Ref<PetData>>& team);
  void onResults();
  void showNextGroup();
  void checkQueue();

  const Ref<DisplayObject> arrow_;
  int expRemaining_;
  bool hasTween_ = false, hasResults_ = false;
  std::deque<Ref<VictoryPetTile>> waiting_;
  std::deque<std::pair<Record<PetSkillRef>, Ref<PetData>>> learned_;
};
