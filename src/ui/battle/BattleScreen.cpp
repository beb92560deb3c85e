#include "ui/battle/BattleScreen.h"

#include "Droskans.h"
#include "es/EsConstants.h"
#include "es/Lists.h"
#include "events/battle/BattleEvent.h"
#include "model/audio/AudioManager.h"
#include "model/bosspvp/BossPvPEventBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/pet/PetTypeBook.h"
#include "model/skill/SkillBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Stage.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/Rehearsal.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattlePetSelectWindow.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/game/GameContainer.h"
#include "ui/skill/SkillTiles.h"
#include "ui/utility/Layout.h"
#include "ui/utility/OneLine.h"
#include "utility/Format.h"

namespace {

TutorialRailManager& rails() { return *player().railManager(); }

bool teachesElements(const TutorialRail* rail) {
  return rail && !rail->isCompleted() &&
         rail->isNextStep(TutorialRail::WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_STEP_ID);
}

void trackStart(const ZoneNodeBattleRef& battle) {
  GameAnalytics::track(GameAnalyticsEventIDs::ZONE_FIGHT_START,
                       {{"isTutorial", !rails().tutorialComplete()},
                        {"zoneID", battle.zoneID()},
                        {"nodeID", battle.nodeID()},
                        {"name", battle.nodeRef()->name()}});
}

// Reports the second and third wave of the two battles in which the tutorial explains waves.
void trackTutorialWave(const ZoneNodeBattleRef& battle, int wave) {
  const int node = battle.nodeID();
  const bool isTutorialNode =
      node == TutorialRail::BATTLE_THREE || node == TutorialRail::BATTLE_FOUR;
  if (battle.zoneID() != TutorialRail::ZONE_ONE || !isTutorialNode) return;
  if (wave != 2 && wave != 3) return;

  GameAnalytics::track("tutorial_b" + Util::intToNumberString(node) + "_wave_" +
                       Util::intToNumberString(wave));
}

// Starts loading the background and the pets of a battle that the server has announced.
void preloadScene(const BattleDefinition& data, const ServerObject& message) {
  if (data.scenery) AssetLoader::preload({data.scenery->getBattleBGAsset()});
  for (const ServerObject& side : message.getObjects(EsConstants::BATTLE_PLAYERS)) {
    for (const ServerObject& pet : side.getObjects(EsConstants::BATTLE_PETS)) {
      if (const auto fighter = PetData::fromEsObject(pet))
        AssetLoader::preload({fighter->getAsset()});
    }
  }
}

void rehearseSkill(Rehearsal& rehearsal, const SkillRef& skill) {
  for (const SkillActionRef& action : skill.actions()) {
    if (const auto& fx = action.fx)
      rehearsal.rehearse(fx->getAsset(), Droskans::SCREEN_SCALE() * fx->scale());
  }
}

// Draws a pet, its fainted figure and the effects of its skills in advance. `artScale` is the scale
// of all art on a pet, and `fit` the scale of this pet's figure compared with its usual size.
void rehearsePet(Rehearsal& rehearsal, const PetData& pet, double artScale, double fit = 1) {
  if (const auto look = pet.getDisplay())
    rehearsal.rehearse(pet.getAsset(), artScale * fit * look->scale());
  if (const auto& type = pet.petRef()->petTypeRef())
    rehearsal.rehearse(type->getDeathAsset(), artScale * BattlePet::DEAD_SCALE);
  for (const auto& skill : pet.getSkills()) {
    if (skill->skillRef()) rehearseSkill(rehearsal, *skill->skillRef());
  }
}

// Returns a caption such as "WAVE 2 OF 3". Without a last wave, `last` is 0 or less.
std::string countedCaption(const std::string& what, int number, int last) {
  const std::string caption = what + " " + std::to_string(number);
  return last > 0 ? caption + " OF " + std::to_string(last) : caption;
}

}  // namespace

Ref<BattleScreen> BattleScreen::fromEsObject(const ServerObject& message) {
  using namespace EsConstants;
  if (!message.has(ROOM_ID)) return nullptr;

  const RoomID room{message.getInteger(ROOM_ZONE_ID), message.getInteger(ROOM_ID)};
  const int type = message.getInteger(BATTLE_TYPE);
  BattleDefinition data = BattleKind::of(type).find(message);

  // Creating the sides also requests the art of the skills. The background and the pets are needed
  // first, so request them before.
  preloadScene(data, message);
  Sides sides = readList(message, BATTLE_PLAYERS, BattlePlayer::fromEsObject);
  const int currentSide = message.getInteger(BATTLE_CURRENT_PLAYER_INDEX);
  return make<BattleScreen>(room, type, std::move(sides), currentSide, std::move(data));
}

BattleScreen::BattleScreen(RoomID room, int type, Sides sides, int currentSide,
                           BattleDefinition data)
    : room_(room),
      type_(type),
      data_(std::move(data)),
      sides_(std::move(sides)),
      current_(getBattlePlayer(currentSide)),
      maxWave_(kind().maxWave(data_)),
      previousSpeed_(player().battleSpeed()) {
  const auto mine = std::ranges::find_if(sides_, &BattlePlayer::isMe);
  if (mine == sides_.end()) throw std::runtime_error("The battle has no side for the player");
  me_ = *mine;

  createParts();
  showField();
  showPanels();
  rehearse();

  if (current_) log_->addText(current_->coloredName() + "'s turn begins.");
  if (const auto* battle = data_.nodeBattle()) trackStart(*battle);
  followStage();
}

void BattleScreen::followStage() {
  Droskans::STAGE()->on(event::resize, this, &BattleScreen::layOut);
  once(event::toStage, this, &BattleScreen::onStage);
  // Other screens are calm, so they can be drawn less often than a battle.
  on(event::fromStage, this, [] { Droskans::STAGE()->calm = true; });
}

BattleScreen::~BattleScreen() { plugin_->clear(); }

void BattleScreen::createParts() {
  Art::fill(*this, "BattleScreen");
  container_ = make<GameContainer>();
  insert(container_, 0);

  // The width of the placeholder is the distance between two skills.
  DisplayObject& placeholder = child("placeholderAbilities");
  tileSpacing_ = placeholder.width();
  abilities_ = make<Sprite>();
  Util::usePlaceHolderPosition(&placeholder, abilities_);
  abilities_->name = "abilityContainer";

  banner_ = &add(make<BattleNotification>());
  log_ = make<BattleLog>();
  plugin_ = make<BattlePlugin>(*this);
  plugin_->queue().on(event::complete, this, &BattleScreen::onQueueComplete);
}

void BattleScreen::anchorPieces() {
  using enum Util::Position;
  const auto anchor = [this](Util::Position edge, std::initializer_list<const char*> pieces) {
    for (const char* piece : pieces) Util::anchor(&child(piece), edge);
  };
  anchor(POSITION_TOP_LEFT,
         {"containerUpperLeft", "autoPlayBtn", "battleSpeedBtn", "playerNameTxt"});
  anchor(POSITION_TOP_CENTER, {"pointBG", "pointTxt"});
  anchor(POSITION_TOP_RIGHT, {"containerUpperRight", "quitBtn", "opponentNameTxt"});
  anchor(POSITION_BOTTOM_LEFT, {"containerBottomLeft", "logBtn", "modifiersBtn", "chatBtn",
                                "placeholderChatLine", "playerWavePlaceholder"});
  anchor(POSITION_BOTTOM_CENTER, {"containerBottomCenter", "abilityContainer"});
  anchor(POSITION_BOTTOM_RIGHT, {"containerBottomRight", "waveNumberTxt", "infiniteWavesTxt"});
}

// Shows the background and the pets.
void BattleScreen::showField() {
  showBackground();
  attachSides();
  enlargeBosses();
}

void BattleScreen::showBackground() {
  if (data_.scenery) background_ = AssetLoader::getCenteredAsset(data_.scenery->getBattleBGAsset());
  if (background_) container_->addToLayer(background_, BattleContainer::LAYER_BG);
  layOut();
}

// Loads and draws all art of the battle in advance to avoid delays.
void BattleScreen::rehearse() {
  const BattlePets pets = allPets();
  if (pets.empty()) return;

  const auto rehearsal = make<Rehearsal>();
  insert(rehearsal, 0);
  const double artScale = pets.front()->artScale();
  for (const auto& pet : pets) rehearsePet(*rehearsal, pet->petData(), artScale, pet->fit());
  for (const auto& indicator : SkillBook::indicators())
    rehearsal->rehearse(indicator.getAsset(), artScale);

  const bool loadsLaterWaves = kind().has(BattleKind::PRELOAD) && data_.battle;
  if (loadsLaterWaves) rehearseLaterWaves(*rehearsal, artScale);
}

// Does the same for the enemies of all waves.
void BattleScreen::rehearseLaterWaves(Rehearsal& rehearsal, double artScale) {
  AssetPaths art;
  data_.battle->loadAssets(art);
  AssetLoader::preload(art);
  for (const ZoneNodePetRef& enemy : data_.battle->pets()) {
    const auto pet = make<PetData>(enemy.petRef, PetState{.skillSlots = enemy.skills});
    rehearsePet(rehearsal, *pet, artScale);
  }
}

void BattleScreen::layOut() {
  for (const auto& side : sides_) side->layOut();
  if (!background_) return;
  background_->setPosition(Droskans::CENTER());
  background_->setScale(Droskans::SCREEN_SCALE());
}

void BattleScreen::attachSides() {
  for (const auto& side : sides_) {
    side->setBattleScreen(*this);
    if (VariableBook::battleBoundsVisible())
      container_->addToLayer(side->bounds(), BattleContainer::LAYER_BOUNDS);
  }
  me_->on(BattleEvent::PET_CHANGE, this, &BattleScreen::onMyPetChange);
  markBosses();
  orderPets();
}

// Enlarges all pets in an event in which each team has a boss.
void BattleScreen::enlargeBosses() {
  const auto* event = dynamic_cast<const BossPvPEventRef*>(data_.event.get());
  if (!event) return;
  for (const auto& pet : allPets()) pet->setScale(event->bossScaleAmount());
}

// Shows everything at the edges of the screen.
void BattleScreen::showPanels() {
  showNames();
  showPoints();
  showWaves();
  anchorPieces();  // also places the counter that showWaves() may have created
  initControls();
  removeAbilityTiles();
}

// Shows the names of both players. Hides them in a battle against the computer.
void BattleScreen::showNames() {
  const BattlePlayer* opponent = getCPUPlayer();
  const bool hasHumanOpponent = opponent && !opponent->playerID().empty();
  Util::writeName(child<TextField>("playerNameTxt"), hasHumanOpponent ? me_->name() : "");
  Util::writeName(child<TextField>("opponentNameTxt"), hasHumanOpponent ? opponent->name() : "");
}

void BattleScreen::showPoints() {
  for (const char* piece : {"pointBG", "pointTxt"})
    child(piece).setVisible(kind().has(BattleKind::POINTS));
  setPoints(me_->points);
}

void BattleScreen::showWaves() {
  const bool endless = maxWave_ == BattleKind::NO_WAVE_NUMBER;
  child("infiniteWavesTxt").setVisible(endless);
  child("waveNumberTxt").setVisible(!endless);
  updateWaveText();
  if (!kind().has(BattleKind::TEAMS)) return;

  // Divide as floating-point numbers, because the last team may be incomplete.
  const double pets = player().getTeamList(kind().team).size();
  const int teams = toInt(std::ceil(pets / VariableBook::petTeamSize()));
  playerWaves_ = make<PlayerWaves>(teams);
  Util::usePlaceHolderPosition(&child("playerWavePlaceholder"), playerWaves_);
  playerWaves_->name = "playerWavePlaceholder";  // anchorPieces() looks for this name
}

void BattleScreen::updateWaveText() {
  child<TextField>("waveNumberTxt")
      .setText(std::to_string(wave_) + " / " + std::to_string(maxWave_));
}

void BattleScreen::onStage() {
  Droskans::STAGE()->calm = false;
  rails().continueTutorialRail(this);
}

void BattleScreen::start() {
  started_ = true;
  // Request the pets again to give them priority over the skills.
  for (const auto& pet : allPets()) AssetLoader::preload({pet->petData().getAsset()});

  if (kind().has(BattleKind::BANNER))
    startFirstWave();
  else
    startWithoutBanner();
  updateButtons();
  markFirstTarget();

  if (type_ != TYPE_NODE) Droskans::SAVE_STATE().setAutoPlay(false);
  checkAutoPlay();
}

void BattleScreen::startWithoutBanner() {
  if (isMyTurn())
    createAbilityTiles();
  else
    removeAbilityTiles();
  plugin_->queue().setPaused(false);
  checkTurn();
}

// Marks an opponent, unless the tutorial marks one itself for its lesson about elements.
void BattleScreen::markFirstTarget() {
  const TutorialRail* rail = rails().getActiveRail();
  const bool hasOtherLesson = rail && rail->getNextStep() && !teachesElements(rail);
  if (!rail || hasOtherLesson) setCurrentTarget(getNextAvailableTarget());
}

void BattleScreen::complete() {
  if (completed_) return;
  completed_ = true;
  dispatch(event::complete);
}

void BattleScreen::remove() {
  if (selectWindow_) selectWindow_->remove();
  plugin_->clear();
  for (const auto& side : sides_) side->clear();
  removeAbilityTiles();
  GameSprite::remove();
}

BattlePlayer* BattleScreen::getBattlePlayer(int index) const { return valueAt(sides_, index); }

BattlePlayer* BattleScreen::getOpponent(const BattlePlayer* side) const {
  const auto found = std::ranges::find_if(sides_, [&](const auto& each) { return each != side; });
  return found == sides_.end() ? nullptr : found->get();
}

BattlePets BattleScreen::allPets() const {
  BattlePets pets;
  for (const auto& side : sides_) pets.insert(pets.end(), side->pets().begin(), side->pets().end());
  return pets;
}

void BattleScreen::onMyPetChange() {
  if (started_) createAbilityTiles();
  updateButtons();
}

void BattleScreen::setPoints(int points) {
  child<TextField>("pointTxt").setText(Util::numberFormat(points));
}

void BattleScreen::orderPets() {
  BattlePets pets = allPets();
  std::ranges::stable_sort(pets, {}, &BattlePet::y);
  for (const auto& pet : pets) container_->addToLayer(pet, BattleContainer::LAYER_PETS);
}

int BattleScreen::getPetIndexInLayer(const BattlePet& pet) const {
  return container_->getChildIndexInLayer(&pet, BattleContainer::LAYER_PETS);
}

void BattleScreen::setPetIndexInLayer(BattlePet& pet, int index) {
  container_->setChildIndexInLayer(&pet, index, BattleContainer::LAYER_PETS);
}

// Marks the bosses among the enemies of a campaign battle.
void BattleScreen::markBosses() {
  const ZoneNodeBattleRef* battle = data_.nodeBattle();
  const BattlePlayer* opponent = getCPUPlayer();
  if (!battle || !opponent) return;

  for (const auto& pet : opponent->pets()) {
    const ZoneNodePetRef* entry = battle->getPetByID(pet->petData().petID());
    if (entry) pet->isBoss = entry->isBoss;
  }
}

bool BattleScreen::hasBoss() const {
  const BattlePets pets = allPets();
  return std::ranges::any_of(pets, &BattlePet::isBoss);
}

void BattleScreen::advanceWave(int sideIndex) {
  const bool ownTeam = getBattlePlayer(sideIndex) == me_;
  if (kind().comesInWaves()) {
    bringNewPets(ownTeam);
    countWave(ownTeam);
  }

  const bool announcesTeam = ownTeam && playerWaves_;
  startWave(announcesTeam ? teamCaption() : waveCaption());
}

// Adds the pets that are waiting on either side. The player's fainted pets only leave when the
// next team arrives.
void BattleScreen::bringNewPets(bool ownTeam) {
  for (const auto& side : sides_) side->addQueuedPets(ownTeam);
  markBosses();
  if (hasBoss()) AudioManager::playMusic(MusicRef::LINK_BOSS);
}

// Counts the player's next team, or the opponent's next wave.
void BattleScreen::countWave(bool ownTeam) {
  if (!ownTeam)
    ++wave_;
  else if (playerWaves_)
    playerWaves_->setCurrWave(playerWaves_->currWave() + 1);
  if (maxWave_ > 0) updateWaveText();
}

std::string BattleScreen::waveCaption() const { return countedCaption("WAVE", wave_, maxWave_); }

std::string BattleScreen::teamCaption() const {
  return countedCaption("TEAM", playerWaves_->currWave(), playerWaves_->maxWave());
}

// Starts the battle with the banner of its first wave.
void BattleScreen::startFirstWave() {
  markActingPet();
  removeAbilityTiles();
  startWave(waveCaption());
  announceTurn();
}

// Shows the caption in a banner, and continues the battle afterwards. The first battles of the
// tutorial have only one wave, and start without a banner.
void BattleScreen::startWave(const std::string& caption) {
  if (const auto* battle = data_.nodeBattle()) trackTutorialWave(*battle, wave_);

  const TutorialRail* rail = rails().getRail(TutorialRailManager::TUTORIAL_RAIL);
  const bool hasBanner = rail && (wave_ > 1 || announcesTurns(rail));
  if (!hasBanner) {
    removeAbilityTiles();
    return onWaveStarted();
  }

  fadeOutAbilityTiles();
  const double seconds = VariableBook::waveDelay() * durationFactor_;
  banner_->show(caption, seconds);
  Loop::later(seconds, this, [this] { onWaveStarted(); });
}

void BattleScreen::onWaveStarted() {
  markTargetOfWave();
  plugin_->queue().setPaused(false);
  startPlayerTurn();
  if (isMyTurn() && tiles_.empty()) createAbilityTiles();
  updateButtons();
  checkAutoPlay();
}

void BattleScreen::markTargetOfWave() {
  setCurrentTarget(getNextAvailableTarget());
  if (!teachesElements(rails().getRail(TutorialRailManager::TUTORIAL_RAIL))) return;

  // The lesson about elements needs an opponent with a weakness. If there is none, the pet that has
  // just been marked stays the target.
  setCurrentTarget(getTutorialStrengthsAndWeaknessesTarget());
}
