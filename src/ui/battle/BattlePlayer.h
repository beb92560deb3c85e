#pragma once

#include <vector>

#include "es/ServerObject.h"
#include "runtime/display/Sprite.h"

class BattlePet;
class BattleScreen;

using BattlePets = std::vector<Ref<BattlePet>>;

// One side of a battle. It owns its pets and gives them their places in its half of the field. It
// raises BattleEvent::PET_CHANGE whenever its acting pet is set.
class BattlePlayer : public Dispatcher {
 public:
  BattlePlayer(int index, std::string playerID, std::string userName, const std::string& name,
               BattlePets pets);
  ~BattlePlayer() override;
  static Ref<BattlePlayer> fromEsObject(const ServerObject& object);
  void clear();

  int index() const { return index_; }
  const std::string& playerID() const { return playerID_; }  // empty for the computer
  const std::string& userName() const { return userName_; }
  const std::string& name() const { return name_; }
  std::string coloredName() const;
  bool isMe() const { return isMe_; }
  int points = 0;  // in events

  BattleScreen* battleScreen() const { return screen_; }
  void setBattleScreen(BattleScreen& screen);
  double speed() const;  // the battle's factor on every time

  // Those on the field
  const BattlePets& pets() const { return pets_; }
  BattlePets getAlivePets() const;
  BattlePet* getBattlePet(int index) const;  // or none
  bool isDead() const;                       // all have fallen
  BattlePet* currentPet() const;             // or none
  void setCurrentPet(BattlePet* pet);

  // In a battle of waves a new pet waits for the next one, and one that goes stays in the list.
  void addPet(const Ref<BattlePet>& pet);
  void removePet(int index);
  // A wave comes. The player's fallen pets go only when it is the player's own next team.
  void addQueuedPets(bool ownTeam = false);

  // The outline of its field. All stand anew when the screen has another size.
  const Ref<Sprite>& bounds() const { return bounds_; }
  void layOut();
  Point evalPetTargetPositionZembo(int place, int count) const;
  Point evalPetTargetPositionHeroes(int place, int count) const;  // for teams of three

 private:
  void enter(const BattlePets& pets);
  void repositionPets(bool animated);
  void dropPets(const std::function<bool(const BattlePet&)>& goes);
  double across(double share) const;

  const int index_;
  const std::string playerID_, userName_;
  const bool isMe_;
  const std::string name_;
  BattleScreen* screen_ = nullptr;  // owns it
  BattlePets pets_, queue_;
  Weak<BattlePet> currentPet_;
  const Ref<Sprite> bounds_ = make<Sprite>();
  Rect field_;
};
