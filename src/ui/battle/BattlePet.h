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
class SkillBuffIndicatorRef;
class SpeechBubble;

// The state of a pet when it appears in a battle.
struct BattlePetState {
  int index;  // index within its side
  int totalHealth, health;
  int totalMana, mana;
  bool defending;
};

// Options for BattlePet::addBuff() and removeBuff().
struct BuffChange {
  bool animated = true;
};

// A pet in a battle, with its status bars and buffs. Its origin is between its feet. Dispatches a
// BattleEvent when its state changes, and `select` on every click.
class BattlePet : public GameSprite {
 public:
  static constexpr double DEAD_SCALE = 0.5;
  static constexpr int NO_ELEMENT = -1;

  BattlePet(PetData& pet, const BattlePetState& state);
  ~BattlePet() override;
  void remove() override;
  // Returns null if the pet is not in the catalogue.
  static Ref<BattlePet> fromEsObject(const ServerObject& object);

  // Assigns the pet to a side, which makes it visible. Further calls have no effect.
  void setBattlePlayer(BattlePlayer& side);
  BattlePlayer* battlePlayer() const { return side_; }
  bool isMine() const;
  double durationFactor() const;  // for all animations, so 0.5 is twice as fast

  int index() const { return index_; }  // index within its side
  PetData& petData() const { return *pet_; }
  int element() const;  // element id, or NO_ELEMENT
  std::string coloredName() const;
  bool isBoss = false;

  int totalHealth() const { return totalHealth_; }
  int currentHealth() const { return health_; }
  double percHealth() const { return totalHealth_ > 0 ? double(health_) / totalHealth_ : 0; }
  bool isDead() const { return health_ <= 0; }
  bool isAlive() const { return !isDead(); }
  void setHealth(int health);
  // Set when the pet faints. Cleared on its side's next turn if the pet has been revived.
  bool deadTriggered = false;

  int totalMana() const { return totalMana_; }
  int currentMana() const { return mana_; }
  void setMana(int mana);
  int shieldHealth() const { return shield_; }
  void setShieldHealth(int shield);
  bool defending() const { return defending_; }
  void setDefending(bool defending);

  // Remaining cooldown of each skill in turns, indexed by PetSkillRef::id().
  const std::vector<int>& cooldowns() const { return cooldowns_; }
  void setCooldowns(std::vector<int> cooldowns);
  int getSkillCooldown(int skill) const;
  void setSkillCooldown(int skill, int turns);

  // Buffs. The getters return the first match, or null.
  const std::vector<Ref<BattlePetBuff>>& buffs() const { return buffs_; }
  void addBuff(const Ref<BattlePetBuff>& buff, BuffChange change = {});
  // Removes a buff and returns it, or returns null if there is no such buff. Passive buffs stay as
  // long as the pet that caused them is alive.
  Ref<BattlePetBuff> removeBuff(int index, BuffChange change = {});
  BattlePetBuff* getBuff(int index) const;
  BattlePetBuff* getBuffWithEffectType(int type) const;
  BattlePetBuff* getBuffWithLink(std::string_view link) const;
  bool isTargetable() const;

  // Turn and target markers
  bool getTurn() const { return turn_; }
  void setTurn(bool on);
  bool getTarget() const { return target_; }
  void setTarget(bool on);
  // Shows whether an attacker of this element is strong or weak against the pet.
  void updateModifier(int attackerType = NO_ELEMENT);

  // Figure
  Asset* asset() const { return asset_; }
  double artScale() const { return artScale_; }  // scale of all art on the pet
  // Shrinks the figure if necessary to fit the given size. fit() returns the resulting scale.
  void fitInto(double width, double height);
  double fit() const { return figure_->scaleY() / artScale_; }
  void updateAsset();  // call after the pet faints or revives
  // Plays the animation once, followed by the idle animation.
  void playAnimation(std::string_view name, std::function<void()> done = {});
  double getAnimationLength(std::string_view name) const;  // in seconds, or 0 for a still picture
  void hit();
  // Flashes the figure white, at most three times a second because faster flashes can trigger
  // seizures.
  void flash();
  void shout(const std::string& words);  // adds an exclamation mark
  // Moves the text above the pet up to make room for new text.
  void makeRoomForTexts(double height);
  void keepText(BattleDisplayText& text);
  // Fades the pet out permanently, but keeps it in the side's list of pets.
  void leave();
  bool hasLeft() const { return disabled(); }

  // The pet's usual position on the field. During an attack, the pet may be elsewhere.
  Point start() const { return start_; }
  void setStart(Point place);
  bool jumping() const { return jumping_; }
  double getAttackTimeIn(const BattlePet& target) const;
  double getAttackTimeOut(const BattlePet& target) const;
  double getAttackLeadIn(const BattlePet& target) const;
  void attackTarget(const BattlePet& target);

  // The status bars and the speech bubble are null until the pet has a side.
  Sprite& hitbox() const { return *hitbox_; }
  BattlePetStatusBar* statusBarSmall() const { return barSmall_; }
  BattlePetStatusBar* statusBarLarge() const { return barLarge_; }
  SpeechBubble* speechBubble() const { return bubble_; }

 private:
  struct Leap {
    Point to;
    double delay, seconds;
    int depth;  // index in the drawing order from the middle of the leap on
  };

  Sprite& holderFor(const char* placeholder);
  void createHitbox();
  void loadElementArt();
  void preloadSkills() const;
  void createPartsOfSide();
  void createStatusBars();
  void placeParts();
  void drawHitbox(const Rect& box);
  void onClick();

  Ref<Asset> createFigure() const;
  void onFigureLoaded();
  void showFallenBoss();
  void scaleAsset();
  IAnimationControl* animation() const;

  void updateStatusBar();
  bool isHeldByLivingPet(const BattlePetBuff& buff) const;
  void placeBuffs();
  void slideBuffs();
  void placeBuffRow();
  double buffX(int index) const;

  bool needsIndicator(const SkillBuffIndicatorRef& indicator) const;
  void updateBuffIndicators();
  void showIndicator(int index);
  void placeIndicators();

  double leapTime(const BattlePet& target, int ownSpeed) const;
  void leap(const Leap& path, std::function<void()> done);
  void strikeAndReturn(double seconds, int depth);

  const int index_;
  const Ref<PetData> pet_;
  const int totalHealth_, totalMana_;
  int health_ = 0, mana_ = 0, shield_ = 0;
  bool defending_, turn_ = false, target_ = false, jumping_ = false;
  std::vector<int> cooldowns_;
  std::vector<Ref<BattlePetBuff>> buffs_;
  BattlePlayer* side_ = nullptr;  // owner of the pet
  Point start_{-1, -1};
  double artScale_ = 1;
  double busyUntil_ = 0, nextFlash_ = 0;  // times, as returned by Loop::now()

  Ref<Sprite> turnMarker_, figure_, hitbox_, buffRow_;
  Ref<Asset> asset_;
  // Pictures for certain buffs, by index in SkillBook::indicators(). Null if there is no art.
  std::map<int, Ref<Asset>> indicators_;
  Ref<BattlePetStatusBar> barSmall_, barLarge_;
  Ref<SpeechBubble> bubble_;
  std::vector<Weak<BattleDisplayText>> texts_;
};
