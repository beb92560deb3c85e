#pragma once

#include <vector>

#include "es/ServerObject.h"
#include "runtime/display/Sprite.h"

class BattlePet;
class BattleScreen;

using BattlePets = std::vector<Ref<BattlePet>>;

// One side of a battle. It owns its pets and places them in its half of the field. Dispatches
// BattleEvent::PET_CHANGE whenever the acting pet is set.
class BattlePlayer : public Dispatcher {
 public:
  BattlePlayer(int index, std::string playerID, std::string userName, const std::string& name,
               BattlePets pets);
  ~BattlePlayer() override;
  static Ref<BattlePlayer> fromEsObject(const ServerObject& object);
  void clear();

  int index() const { return index_; }
  const std::string& playerID() const { return playerID_; }  // empty for a computer opponent
  const std::string& userName() const { return userName_; }
  const std::string& name() const { return name_; }
  std::string coloredName() const;
  bool isMe() const { return isMe_; }
  int points = 0;  // score in an event battle

  BattleScreen* battleScreen() const { return screen_; }
  void setBattleScreen(BattleScreen& screen);
  double durationFactor() const;  // for all animations, so 0.5 is twice as fast

  // Pets on the field
  const BattlePets& pets() const { return pets_; }
  BattlePets getAlivePets() const;
  BattlePet* getBattlePet(int index) const;  // may return null
  bool isDead() const;                       // true if all pets have fainted
  BattlePet* currentPet() const;             // may return null
  void setCurrentPet(BattlePet* pet);

  // In a battle with waves, added pets appear in the next wave, and removed pets stay in the list.
  void addPet(const Ref<BattlePet>& pet);
  void removePet(int index);
  // Adds the pets that are waiting for the next wave, and removes fainted ones. The player's own
  // fainted pets are removed only if `ownTeam` is true.
  void addQueuedPets(bool ownTeam = false);

  // Outline of this side's half of the field.
  const Ref<Sprite>& bounds() const { return bounds_; }
  // Places the field and the pets for the current screen size.
  void layOut();
  Point evalPetTargetPositionZembo(int place, int count) const;
  Point evalPetTargetPositionHeroes(int place, int count) const;  // for teams of up to three pets

 private:
  void addToField(const BattlePets& pets);
  void repositionPets();
  void slidePetsIn();
  void dropPets(const std::function<bool(const BattlePet&)>& matches);
  double across(double share) const;
  double down(double share) const;

  const int index_;
  const std::string playerID_, userName_;
  const bool isMe_;
  std::string name_;
  BattleScreen* screen_ = nullptr;  // owner of this side
  BattlePets pets_, queue_;
  Weak<BattlePet> currentPet_;
  const Ref<Sprite> bounds_ = make<Sprite>();
  Rect field_;
};
