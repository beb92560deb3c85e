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
  // `arrow` is the button that shows the next group.
  VictoryPetsTile(const std::vector<Ref<PetData>>& team, int exp, DisplayObject& arrow);
  ~VictoryPetsTile() override;

  // Returns the experience that no pet can use. The player keeps it.
  int expRemaining() const { return expRemaining_; }
  void tweenComplete();  // call when the banner has appeared

 private:
  void autoAssignExp(const std::vector<Ref<PetData>>& team);
  void onResults();
  void findLearnedSkills();
  void showPets();
  void showNextGroup();
  void showNextSkill();

  struct LearnedSkill {
    Record<PetSkillRef> skill;
    Ref<PetData> pet;
  };

  const Ref<DisplayObject> arrow_;
  int expRemaining_;
  bool bannerHasAppeared_ = false, petsHaveExp_ = false;
  std::deque<Ref<VictoryPetTile>> waiting_;
  std::deque<LearnedSkill> learned_;
};
