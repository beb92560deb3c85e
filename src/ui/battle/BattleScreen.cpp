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

void trackTutorialWave(const ZoneNodeBattleRef& battle, int wave) {
  const int node = battle.nodeID();
  if (battle.zoneID() != TutorialRail::ZONE_ONE || (wave != 2 && wave != 3)) return;
  if (node != TutorialRail::BATTLE_THREE && node != TutorialRail::BATTLE_FOUR) return;
  GameAnalytics::track("tutorial_b" + Util::intToNumberString(node) + "_wave_" +
                       Util::intToNumberString(wave));
}

}  // namespace

Ref<BattleScreen> BattleScreen::fromEsObject(const ServerObject& message) {
  using namespace EsConstants;
  if (!message.has(ROOM_ID)) return nullptr;
  const RoomID room{message.getInteger(ROOM_ZONE_ID), message.getInteger(ROOM_ID)};
  const int type = message.getInteger(BATTLE_TYPE);
  BattleDefinition data = BattleKind::of(type).find(message);
  // Load the background and the pets before the skills, because they are needed first.
  if (data.scenery) AssetLoader::preload({data.scenery->getBattleBGAsset()});
  for (const ServerObject& side : message.getObjects(BATTLE_PLAYERS))
    for (const ServerObject& pet : side.getObjects(BATTLE_PETS))
      if (const auto fighter = PetData::fromEsObject(pet))
        AssetLoader::preload({fighter->getAsset()});
  return make<BattleScreen>(room, type,
                            readList(message, BATTLE_PLAYERS, BattlePlayer::fromEsObject),
                            message.getInteger(BATTLE_CURRENT_PLAYER_INDEX), std::move(data));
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

  Art::fill(*this, "BattleScreen");
  insert(container_ = make<GameContainer>(), 0);
  tileSpacing_ = child("placeholderAbilities").width();
  Util::usePlaceHolderPosition(&child("placeholderAbilities"), abilities_ = make<Sprite>());
  abilities_->name = "abilityContainer";
  banner_ = &add(make<BattleNotification>());
  log_ = make<BattleLog>();
  plugin_ = make<BattlePlugin>(*this);
  plugin_->queue().on(event::complete, this, &BattleScreen::onQueueComplete);

  showBackground();
  showSides();
  showWaves();
  anchorPieces();
  initControls();
  removeAbilityTiles();
  if (current_) log_->addText(current_->coloredName() + "'s turn begins.");
  rehearse();
  if (const auto* battle = data_.nodeBattle()) trackStart(*battle);

  Droskans::STAGE()->on(event::resize, this, &BattleScreen::layOut);
  once(event::toStage, this, &BattleScreen::onStage);
  on(event::fromStage, this, [] { Droskans::STAGE()->calm = true; });
}

BattleScreen::~BattleScreen() {
  if (plugin_) plugin_->clear();
}

void BattleScreen::anchorPieces() {
  using enum Util::Position;
  const std::pair<Util::Position, std::vector<const char*>> edges[] = {
      {POSITION_TOP_LEFT, {"containerUpperLeft", "autoPlayBtn", "battleSpeedBtn", "playerNameTxt"}},
      {POSITION_TOP_CENTER, {"pointBG", "pointTxt"}},
      {POSITION_TOP_RIGHT, {"containerUpperRight", "quitBtn", "opponentNameTxt"}},
      {POSITION_BOTTOM_LEFT,
       {"containerBottomLeft", "logBtn", "modifiersBtn", "chatBtn", "placeholderChatLine",
        "playerWavePlaceholder"}},
      {POSITION_BOTTOM_CENTER, {"containerBottomCenter", "abilityContainer"}},
      {POSITION_BOTTOM_RIGHT, {"containerBottomRight", "waveNumberTxt", "infiniteWavesTxt"}}};
  for (const auto& [edge, pieces] : edges)
    for (const char* piece : pieces) Util::anchor(&child(piece), edge);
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
  const double scale = pets.front()->artScale();
  const auto prepare = [&](const PetData& pet, double fit = 1) {
    if (const auto look = pet.getDisplay())
      rehearsal->rehearse(pet.getAsset(), scale * fit * look->scale());
    if (const auto& type = pet.petRef()->petTypeRef())
      rehearsal->rehearse(type->getDeathAsset(), scale * BattlePet::DEAD_SCALE);
    for (const auto& skill : pet.getSkills()) {
      if (!skill->skillRef()) continue;
      for (const SkillActionRef& action : skill->skillRef()->actions())
        if (const auto& fx = action.fx)
          rehearsal->rehearse(fx->getAsset(), Droskans::SCREEN_SCALE() * fx->scale());
    }
  };
  for (const auto& pet : pets) prepare(pet->petData(), pet->fit());
  for (const auto& indicator : SkillBook::indicators())
    rehearsal->rehearse(indicator.getAsset(), scale);

  if (!kind().has(BattleKind::PRELOAD) || !data_.battle) return;
  AssetPaths art;
  data_.battle->loadAssets(art);
  AssetLoader::preload(art);
  for (const ZoneNodePetRef& enemy : data_.battle->pets())
    prepare(*make<PetData>(enemy.petRef, PetState{.skillSlots = enemy.skills}));
}

void BattleScreen::layOut() {
  for (const auto& side : sides_) side->layOut();
  if (!background_) return;
  background_->setPosition(Droskans::CENTER());
  background_->setScale(Droskans::SCREEN_SCALE());
}

void BattleScreen::showSides() {
  for (const auto& side : sides_) {
    side->setBattleScreen(*this);
    if (VariableBook::battleBoundsVisible())
      container_->addToLayer(side->bounds(), BattleContainer::LAYER_BOUNDS);
  }
  me_->on(BattleEvent::PET_CHANGE, this, [this] {
    if (started_) createAbilityTiles();
    updateButtons();
  });
  markBosses();
  orderPets();
  if (const auto* event = dynamic_cast<const BossPvPEventRef*>(data_.event.get()))
    for (const auto& pet : allPets()) pet->setScale(event->bossScaleAmount());

  const BattlePlayer* opponent = getCPUPlayer();
  const bool human = opponent && !opponent->playerID().empty();
  Util::writeName(child<TextField>("playerNameTxt"), human ? me_->name() : "");
  Util::writeName(child<TextField>("opponentNameTxt"), human ? opponent->name() : "");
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
  const double pets = player().getTeamList(kind().team).size();
  playerWaves_ = make<PlayerWaves>(toInt(std::ceil(pets / VariableBook::petTeamSize())));
  Util::usePlaceHolderPosition(&child("playerWavePlaceholder"), playerWaves_);
  playerWaves_->name = "playerWavePlaceholder";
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
  if (kind().has(BattleKind::BANNER)) {
    checkTurn(true);
  } else {
    isMyTurn() ? createAbilityTiles() : removeAbilityTiles();
    plugin_->queue().setPaused(false);
    checkTurn();
  }
  updateButtons();
  const TutorialRail* rail = rails().getActiveRail();
  if (!rail || (rail->getNextStep() && !teachesElements(rail)))
    setCurrentTarget(getNextAvailableTarget());
  if (type_ != TYPE_NODE) Droskans::SAVE_STATE().setAutoPlay(false);
  checkAutoPlay();
}

void BattleScreen::complete() {
  if (!std::exchange(completed_, true)) dispatch(event::complete);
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

// Marks the bosses among the enemies of a campaign battle. Returns true if there are any.
bool BattleScreen::markBosses() {
  const ZoneNodeBattleRef* battle = data_.nodeBattle();
  if (!battle || !getCPUPlayer()) return false;
  const BattlePets& pets = getCPUPlayer()->pets();
  for (const auto& pet : pets)
    if (const auto* entry = battle->getPetByID(pet->petData().petID())) pet->isBoss = entry->isBoss;
  return std::ranges::any_of(pets, &BattlePet::isBoss);
}

void BattleScreen::advanceWave(int sideIndex) {
  const bool ownTeam = getBattlePlayer(sideIndex) == me_;
  if (kind().comesInWaves()) {
    for (const auto& side : sides_) side->addQueuedPets(ownTeam);
    if (markBosses()) AudioManager::playMusic(MusicRef::LINK_BOSS);
    if (!ownTeam)
      ++wave_;
    else if (playerWaves_)
      playerWaves_->setCurrWave(playerWaves_->currWave() + 1);
    if (maxWave_ > 0) updateWaveText();
  }
  startWave(ownTeam);
}

void BattleScreen::startWave(bool ownTeam) {
  // The first tutorial battles have only one wave, so don't announce it.
  const TutorialRail* rail = rails().getRail(TutorialRailManager::TUTORIAL_RAIL);
  const bool announced =
      rail && (wave_ > 1 ||
               rail->lastStepCompletedID() > TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID);
  removeAbilityTiles(announced);
  if (const auto* battle = data_.nodeBattle()) trackTutorialWave(*battle, wave_);
  if (!announced) return onWaveStarted();

  const auto counted = [](const std::string& what, int number, int last) {
    return what + std::to_string(number) + (last > 0 ? " OF " + std::to_string(last) : "");
  };
  const double seconds = VariableBook::waveDelay() * speed_;
  banner_->show(ownTeam && playerWaves_
                    ? counted("TEAM ", playerWaves_->currWave(), playerWaves_->maxWave())
                    : counted("WAVE ", wave_, maxWave_),
                seconds);
  Loop::later(seconds, this, [this] { onWaveStarted(); });
}

void BattleScreen::onWaveStarted() {
  setCurrentTarget(getNextAvailableTarget());
  if (teachesElements(rails().getRail(TutorialRailManager::TUTORIAL_RAIL)))
    setCurrentTarget(getTutorialStrengthsAndWeaknessesTarget());
  plugin_->queue().setPaused(false);
  startPlayerTurn();
  if (isMyTurn() && tiles_.empty()) createAbilityTiles();
  updateButtons();
  checkAutoPlay();
}
