#pragma once

#include "model/book/BaseBook.h"
#include "ui/battle/BattlePlayer.h"
#include "ui/game/GameSprite.h"

class PetSkillRef;

// Lets the player choose the target of a skill. The possible targets are shown in front of a dark
// background. Dispatches `select` when the player has chosen a target.
class BattlePetSelectWindow : public GameSprite {
 public:
  BattlePetSelectWindow(BattleScreen& screen, Record<PetSkillRef> skill, BattlePets pets,
                        bool allowCloseByClickOutside = true);
  ~BattlePetSelectWindow() override;

  const BattlePets& pets() const { return pets_; }
  const Record<PetSkillRef>& skillRef() const { return skill_; }
  BattlePet* selectedPet() const { return selected_.get(); }
  bool allowCloseByClickOutside() const { return closable_; }

  void remove() override;

 private:
  void borrowPets();
  void onPetSelected(BattlePet& pet);

  Weak<BattleScreen> screen_;
  const Record<PetSkillRef> skill_;
  BattlePets pets_;
  Weak<BattlePet> selected_;
  const bool closable_;
};
