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

// The layers of the field.
struct BattleContainer {
  enum { LAYER_BG, LAYER_BOUNDS, LAYER_PETS, LAYER_TEXTS };
};

// Shows a battle that the server plays out, and lets the player choose the moves. The field and the
// waves are in BattleScreen.cpp, turns and targets in BattleTurns.cpp, auto-play, speed and
// quitting in BattleControls.cpp. It raises a BattleScreenEvent as turns change, and `complete` at
// its end.
class BattleScreen : public GameSprite, public BattleType {
 public:
  // Where the server has put the player.
  struct RoomID {
    int zoneId, id;
  };
  using Sides = std::vector<Ref<BattlePlayer>>;
  using Tiles = std::vector<Ref<BattleAbilityTile>>;

  // Throws when none of the sides is the player's.
  BattleScreen(RoomID room, int type, Sides sides, int currentSide, BattleDefinition data);
  ~BattleScreen() override;
  // From the server's push. None when that names no room; throws when it lacks anything else.
  static Ref<BattleScreen> fromEsObject(const ServerObject& message);

  void start();     // once it can be seen
  void complete();  // acts once
  void remove() override;

  RoomID room() const { return room_; }
  int type() const { return type_; }
  const BattleKind& kind() const { return BattleKind::of(type_); }
  const BattleDefinition& data() const { return data_; }
  BattlePlugin& plugin() const { return *plugin_; }
  BattleLog& battleLog() const { return *log_; }
  BattleNotification& battleNotification() const { return *banner_; }
  Asset* asset() const { return background_; }  // or none
  GameContainer& container() const { return *container_; }

  // Sides. A search may give none.
  const Sides& players() const { return sides_; }
  BattlePlayer& battlePlayer() const { return *me_; }
  BattlePlayer* getHumanPlayer() const { return me_; }
  BattlePlayer* getCPUPlayer() const { return getOpponent(me_); }
  BattlePlayer* getBattlePlayer(int index) const;
  BattlePlayer* getOpponent(const BattlePlayer* side) const;
  BattlePlayer* currentPlayer() const { return current_; }
  void setCurrentPlayer(BattlePlayer* side) { current_ = side; }
  void setPoints(int points);

  // The field. Lower pets stand in front.
  void orderPets();
  int getPetIndexInLayer(const BattlePet& pet) const;
  void setPetIndexInLayer(BattlePet& pet, int index);
  void advanceWave(int sideIndex);  // lets the replay go on after the banner

  // Turns
  void checkTurn(bool waveBanner = false);
  void endTurns();            // the battle is over
  bool canSelectPet() const;  // it is the player's turn, and nothing is under way
  bool canAttack() const;
  void updateButtons(bool updateCooldowns = true);
  void updateModifiers();
  Sprite& abilityContainer() const { return *abilities_; }
  const Tiles& abilityTiles() const { return tiles_; }
  void onAbilityTileClick(Event& click);  // of a listener on the tile

  // Targets. Each may be none.
  BattlePet* getCurrentTarget() const;
  void setCurrentTarget(BattlePet* target);
  void clearCurrentTarget() { setCurrentTarget(nullptr); }
  BattlePet* getNextAvailableTarget() const;
  BattlePet* getTutorialStrengthsAndWeaknessesTarget() const;
  BattlePetSelectWindow* selectWindow() const;
  void setSelectWindow(BattlePetSelectWindow* window);

  // Speeds are factors on every time: 0.5 is twice as fast.
  double currentBattleSpeed() const { return speed_; }
  void setCurrentBattleSpeed(double speed);                      // until the player changes it
  double previousBattleSpeed() const { return previousSpeed_; }  // the player's, at the start
  // The buttons stay, but only tell which zone opens them.
  void lockAutoplay();
  void lockBattleSpeed();

  void checkRevive();
  void reviveStatus(int errorCode);

 private:
  BattlePets allPets() const;
  bool isMyTurn() const { return current_ == me_; }
  void anchorPieces();
  void showSides();
  void showBackground();
  void showWaves();
  void rehearse();
  void layOut();
  void onStage();
  bool markBosses();
  void updateWaveText();
  void startWave(bool ownTeam);
  void onWaveStarted();

  void startPlayerTurn();
  void onQueueComplete();
  void createAbilityTiles();
  void removeAbilityTiles(bool fade = false);
  void chooseTarget(const Record<PetSkillRef>& skill);
  void onSelectWindowClosed();

  void initControls();
  void initAutoplay();
  void toggleAutoPlay();
  void checkAutoPlay();
  void toggleBattleSpeed();
  void updateBattleSpeed();
  void openChat();
  void updateChat();
  void toggleLog();
  void onBack();
  void doQuit();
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
  double speed_ = 1;
  const double previousSpeed_;
  bool autoPlayLocked_ = false, speedLocked_ = false;
  Ref<Sprite> autoPlayLooks_[2];  // off and on
};
