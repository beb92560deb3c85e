#pragma once

#include <map>
#include <vector>

#include "es/ServerObject.h"
#include "ui/game/GameSprite.h"

class Asset;
class BattleDisplayText;
class BattlePetBuff;
class BattlePetStatusBar;
class BattlePlayer;
class IAnimationControl;
class PetData;
class SpeechBubble;

// A pet on the field: what the server has told of it, and its figure with all that hangs on it. Its
// origin is between its feet. Changes raise a BattleEvent, every click `select`.
class BattlePet : public GameSprite {
 public:
  static constexpr double DEAD_SCALE = 0.5;

  BattlePet(int index, PetData& pet, int totalHealth, int health, int totalMana, int mana,
            bool defending);
  ~BattlePet() override;
  void remove() override;
  // None for a pet that the catalogue lacks.
  static Ref<BattlePet> fromEsObject(const ServerObject& object);

  // Makes it one of a side's, once: only then it shows.
  void setBattlePlayer(BattlePlayer& side);
  BattlePlayer* battlePlayer() const { return side_; }
  bool isMine() const;
  double speed() const;  // the battle's factor on every time

  int index() const { return index_; }  // among those of its side
  PetData& petData() const { return *pet_; }
  int element() const;  // -1 for none
  std::string coloredName() const;
  bool isBoss = false;

  int totalHealth() const { return totalHealth_; }
  int currentHealth() const { return health_; }
  double percHealth() const { return totalHealth_ > 0 ? double(health_) / totalHealth_ : 0; }
  bool isDead() const { return health_ <= 0; }
  bool isAlive() const { return !isDead(); }
  void setHealth(int health);
  // It has fainted, and has not been alive at the start of its side's turn since.
  bool deadTriggered = false;

  int totalMana() const { return totalMana_; }
  int currentMana() const { return mana_; }
  void setMana(int mana);
  int shieldHealth() const { return shield_; }
  void setShieldHealth(int shield);
  bool defending() const { return defending_; }
  void setDefending(bool defending);

  // Turns that are left, by the numbers of the pet's skills
  const std::vector<int>& cooldowns() const { return cooldowns_; }
  void setCooldowns(std::vector<int> cooldowns);
  int getSkillCooldown(int skill) const;
  void setSkillCooldown(int skill, int turns);

  // Buffs. A search gives the first one, or none.
  const std::vector<Ref<BattlePetBuff>>& buffs() const { return buffs_; }
  void addBuff(const Ref<BattlePetBuff>& buff, bool animated = true);
  // Gives what was removed. A passive buff stays while the pet that it comes from is alive.
  Ref<BattlePetBuff> removeBuff(int index, bool animated = true);
  BattlePetBuff* getBuff(int index) const;
  BattlePetBuff* getBuffWithEffectType(int type) const;
  BattlePetBuff* getBuffWithLink(std::string_view link) const;
  bool isTargetable() const;

  // Marks
  bool getTurn() const { return turn_; }
  void setTurn(bool on);
  bool getTarget() const { return target_; }
  void setTarget(bool on);
  void updateModifier(int attackerType = -1);

  // Its figure
  Asset* asset() const { return asset_; }
  double artScale() const { return artScale_; }  // at which all art on it shows
  // A figure that is larger than its room on the field shrinks further, by the factor fit().
  void fitInto(double width, double height);
  double fit() const { return figure_->scaleY() / artScale_; }
  void updateAsset();  // after it has fainted or come back
  // Once, and then it rests again.
  void playAnimation(std::string_view name, std::function<void()> done = {});
  double getAnimationLength(std::string_view name) const;  // seconds; 0 for a still picture
  void hit();
  // Turns it white for a moment, at most once in a third of a second, because faster flashes of a
  // large figure can trigger seizures.
  void flash();
  void say(const std::string& text);
  // The texts that float over it already rise by so much.
  void makeRoomForTexts(double height);
  void keepText(BattleDisplayText& text);
  // Fades out for good, but stays one of its side.
  void leave();
  bool hasLeft() const { return disabled(); }

  // Its place on the field, from which it can leap at another pet and back.
  Point start() const { return start_; }
  void setStart(Point place);
  bool jumping() const { return jumping_; }
  double getAttackTimeIn(const BattlePet& target) const;
  double getAttackTimeOut(const BattlePet& target) const;
  double getAttackLeadIn(const BattlePet& target) const;
  void attackTarget(const BattlePet& target);

  // None before it has a side, but for the hit box.
  Sprite& hitbox() const { return *hitbox_; }
  BattlePetStatusBar* statusBarSmall() const { return barSmall_; }
  BattlePetStatusBar* statusBarLarge() const { return barLarge_; }
  SpeechBubble* speechBubble() const { return bubble_; }

 private:
  Sprite& holderFor(const char* placeholder);
  void placeParts();
  void placeIndicators();
  void onClick();
  void scaleAsset();
  IAnimationControl* animation() const;
  void updateStatusBar();
  void repositionBuffs(bool animated);
  void updateBuffIndicators();
  double leapTime(const BattlePet& target, int ownSpeed) const;
  void leap(Point to, double seconds, double delay, int depth, std::function<void()> done);

  const int index_;
  const Ref<PetData> pet_;
  const int totalHealth_, totalMana_;
  int health_ = 0, mana_ = 0, shield_ = 0;
  bool defending_, turn_ = false, target_ = false, jumping_ = false;
  std::vector<int> cooldowns_;
  std::vector<Ref<BattlePetBuff>> buffs_;
  BattlePlayer* side_ = nullptr;  // owns it
  Point start_{-1, -1};
  double artScale_ = 1;
  double busyUntil_ = 0, nextFlash_ = 0;  // times of Loop::now()

  Ref<Sprite> turnMarker_, figure_, hitbox_, buffRow_;
  Ref<Asset> asset_;
  std::map<int, Ref<Asset>> indicators_;  // by their places in the catalogue
  Ref<BattlePetStatusBar> barSmall_, barLarge_;
  Ref<SpeechBubble> bubble_;
  std::vector<Weak<BattleDisplayText>> texts_;
};
