#pragma once

#include <span>

#include "model/battle/BattleKind.h"
#include "ui/battle/BattlePlayer.h"
#include "ui/game/GameSprite.h"

class Asset;
class BattleAbilityTile;
class BattleLog;
class BattleNotification;
class BattlePetSelectWindow;
class BattlePlugin;
class GameContainer;
class PetSkillRef;
class PlayerWaves;
class Rehearsal;
class RevampedOptionsWindow;
class SkillRef;
class TutorialRail;

// Layers of the battlefield, from back to front.
struct BattleContainer {
  enum { LAYER_BG, LAYER_BOUNDS, LAYER_PETS, LAYER_TEXTS };
};

// Options for BattleScreen::updateButtons().
struct ButtonUpdate {
  bool cooldowns = true;  // also updates the numbers that show the cooldowns
};

// Shows a battle that runs on the server, and lets the player choose the moves. Dispatches a
// BattleScreenEvent when the turn changes, and dispatches `complete` when the battle is over. The
// implementation is split into BattleScreen.cpp, BattleTurns.cpp and BattleControls.cpp.
class BattleScreen : public GameSprite, public BattleType {
 public:
  // Identifies the battle's room on the server.
  struct RoomID {
    int zoneId, id;
  };
  using Sides = std::vector<Ref<BattlePlayer>>;
  using Tiles = std::vector<Ref<BattleAbilityTile>>;

  // Throws if none of the sides is the player's.
  BattleScreen(RoomID room, int type, Sides sides, int currentSide, BattleDefinition data);
  ~BattleScreen() override;
  // Creates a battle from the server's push. Returns null if the push doesn't name a room, and
  // throws if anything else is missing.
  static Ref<BattleScreen> fromEsObject(const ServerObject& message);

  void start();     // call when the screen is visible
  void complete();  // further calls have no effect
  void remove() override;

  RoomID room() const { return room_; }
  int type() const { return type_; }
  const BattleKind& kind() const { return BattleKind::of(type_); }
  const BattleDefinition& data() const { return data_; }
  BattlePlugin& plugin() const { return *plugin_; }
  BattleLog& battleLog() const { return *log_; }
  BattleNotification& battleNotification() const { return *banner_; }
  Asset* asset() const { return background_; }  // may be null
  GameContainer& container() const { return *container_; }

  // Sides. The getters may return null.
  const Sides& players() const { return sides_; }
  BattlePlayer& battlePlayer() const { return *me_; }
  BattlePlayer* getHumanPlayer() const { return me_; }
  BattlePlayer* getCPUPlayer() const { return getOpponent(me_); }
  BattlePlayer* getBattlePlayer(int index) const;
  BattlePlayer* getOpponent(const BattlePlayer* side) const;
  BattlePlayer* currentPlayer() const { return current_; }
  void setCurrentPlayer(BattlePlayer* side) { current_ = side; }
  void setPoints(int points);

  // Updates the drawing order of the pets, so that the nearest ones are in front.
  void orderPets();
  int getPetIndexInLayer(const BattlePet& pet) const;
  void setPetIndexInLayer(BattlePet& pet, int index);
  void advanceWave(int sideIndex);  // resumes the replay when the wave's banner is gone

  // Turns
  void checkTurn();
  void endTurns();            // call when the battle is over
  bool canSelectPet() const;  // true if the player can act now
  bool canAttack() const;
  // Updates which skills can be used, and closes the window that asks for a target.
  void updateButtons(ButtonUpdate update = {});
  void updateModifiers();
  Sprite& abilityContainer() const { return *abilities_; }
  const Tiles& abilityTiles() const { return tiles_; }
  void onAbilityTileClick(Event& click);  // listener for clicks on a tile

  // Targets. The getters may return null.
  BattlePet* getCurrentTarget() const;
  void setCurrentTarget(BattlePet* target);
  void clearCurrentTarget() { setCurrentTarget(nullptr); }
  BattlePet* getNextAvailableTarget() const;
  BattlePet* getTutorialStrengthsAndWeaknessesTarget() const;
  BattlePetSelectWindow* selectWindow() const;
  void setSelectWindow(BattlePetSelectWindow* window);

  // Speeds are factors for all durations, so 0.5 is twice as fast.
  double currentBattleSpeed() const { return durationFactor_; }
  void setCurrentBattleSpeed(double durationFactor);  // lasts until the player changes it
  double previousBattleSpeed() const { return previousSpeed_; }  // speed at the start of the battle
  // Locks a button. Clicking a locked button shows where to unlock it.
  void lockAutoplay();
  void lockBattleSpeed();

  void checkRevive();
  void reviveStatus(int errorCode);

 private:
  BattlePets allPets() const;
  bool isMyTurn() const { return current_ == me_; }
  void createParts();
  void anchorPieces();
  void showField();
  void showBackground();
  void attachSides();
  void enlargeBosses();
  void showPanels();
  void showNames();
  void showPoints();
  void showWaves();
  void rehearse();
  void rehearseLaterWaves(Rehearsal& rehearsal, double artScale);
  void layOut();
  void followStage();
  void onStage();
  void startWithoutBanner();
  void markFirstTarget();
  void onMyPetChange();
  void markBosses();
  bool hasBoss() const;

  void updateWaveText();
  void bringNewPets(bool ownTeam);
  void countWave(bool ownTeam);
  std::string waveCaption() const;
  std::string teamCaption() const;
  void startFirstWave();
  void startWave(const std::string& caption);
  void onWaveStarted();
  void markTargetOfWave();

  static bool announcesTurns(const TutorialRail* rail);
  void markActingPet();
  void announceTurn();
  void startPlayerTurn();
  void restoreTarget();
  void onQueueComplete();
  void createAbilityTiles();
  void addAbilityTile(const Record<PetSkillRef>& skill, BattlePet& pet);
  void arrangeAbilities(BattlePet& pet);
  void showMana(BattlePet& pet, double x);
  void removeAbilityTiles();
  void fadeOutAbilityTiles();
  void chooseTarget(const Record<PetSkillRef>& skill);
  BattlePets possibleTargets(const SkillRef& skill) const;
  void askForTarget(const Record<PetSkillRef>& skill, BattlePets pets);
  void onTargetChosen();
  void onSelectWindowClosed();

  void initControls();
  void initAutoplay();
  void initBattleSpeeds(bool offered);
  void toggleAutoPlay();
  void checkAutoPlay();
  void toggleBattleSpeed();
  void updateBattleSpeed();
  void openChat();
  void updateChat();
  void toggleLog();
  void onBack();
  void doQuit();
  bool lacksVictoryWindow() const;
  void recoverFromMissingVictoryWindow();
  void showPauseWindow();
  void addQuitButton(RevampedOptionsWindow& window);
  void askToQuit();

  const RoomID room_;
  const int type_;
  const BattleDefinition data_;
  const Sides sides_;
  BattlePlayer *me_ = nullptr, *current_;
  Ref<BattlePlugin> plugin_;
  int wave_ = 1, maxWave_;
  bool started_ = false, completed_ = false, offersRevive_ = false;

  Ref<GameContainer> container_;
  Ref<Asset> background_;
  Ref<BattleLog> log_;
  Ref<BattleNotification> banner_;
  Ref<PlayerWaves> playerWaves_;

  Ref<Sprite> abilities_;
  Tiles tiles_;
  double tileSpacing_ = 0;
  Weak<BattlePet> lastSelected_;
  Weak<BattlePetSelectWindow> selectWindow_;

  std::span<const double> speeds_;
  int speedIndex_ = 0;
  double durationFactor_ = 1;
  const double previousSpeed_;
  bool autoPlayLocked_ = false, speedLocked_ = false;
  Ref<Sprite> autoPlayOffLook_, autoPlayOnLook_;  // pictures of the button
};
