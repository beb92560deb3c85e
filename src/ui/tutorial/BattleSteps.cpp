// Guides the player through the first three battles, which the server treats like any other battle.
// Skips lessons about abilities that the pets don't have.

#include "events/battle/BattleEvent.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "model/pet/PetData.h"
#include "model/skill/SkillBook.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Lists.h"
#include "runtime/core/Loop.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattlePetSelectWindow.h"
#include "ui/battle/BattlePetStatusBar.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleScreen.h"
#include "ui/battle/PetModifiersWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/skill/SkillTiles.h"
#include "ui/tutorial/GuideTexts.h"
#include "ui/tutorial/Steps.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/zone/RevampedZoneWindow.h"
#include "ui/zone/ZoneDifficultyPanel.h"
#include "ui/zone/ZoneNodeTile.h"

namespace {

using namespace GuideTexts;
using namespace Steps;
using Rail = TutorialRail;

// The element icons are explained on this pet's turn.
constexpr int ELEMENT_LESSON_PET = 1;

// Runs the lessons on a battle screen, which owns this object.
class TutorialStepBattleScreenFunctions : public GameSprite {
 public:
  using Self = TutorialStepBattleScreenFunctions;
  static constexpr const char* NAME = "tutorial";

  explicit TutorialStepBattleScreenFunctions(BattleScreen& screen);
  static Self& of(BattleScreen& screen);

  void readyWelcomeWarrior() { onPlayerTurn(&Self::welcome); }
  void readyLongPressTutorial() { onPlayerTurn(&Self::teachLongPress); }
  void readyStrengthsAndWeaknesses() { onPlayerTurn(&Self::onStrengthsAndWeaknesses); }
  void readyElementalWheel() { onPlayerTurn(&Self::pointAtChart); }
  void readyBattle3WaveTutorial() { onPlayerTurn(&Self::doShowOracleBattle3WaveTutorial); }
  // Hides the guide without cancelling the previous step.
  void doFinishBattleTutorial() { Oracle::removeOracle(); }

 private:
  using Part = void (Self::*)();

  void onPlayerTurn(Part part);
  void onTurn();
  BattleAbilityTile* tile(int place) const { return valueAt(screen_.abilityTiles(), place); }
  void resetMappings();
  Lesson about(Lesson lesson);
  void askForAbility(const char* text, BattleAbilityTile& tile, Part used);
  void endWithNextAbility(Part next = nullptr);

  void welcome();
  void doForcedEnemyClick();
  void doTutorialOnAbilityPetSelected();
  void onFirstAttack() {
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_TARGET_ATTACKED);
  }

  void teachLongPress();
  void teachCooldown();
  void onCooldownWelcomeWarrior2();
  void doCooldownWelcomeWarriorComplete() { endWithNextAbility(); }

  void onStrengthsAndWeaknesses();
  void awaitEndOfAttack();
  void onAttackOver();
  void pointAtChart();
  void onChartClosed();
  void explainElementIcons();

  void doShowOracleBattle3WaveTutorial();

  BattleScreen& screen_;
  Part atPlayerTurn_ = nullptr, atOpponentTurn_ = nullptr;
  OracleBase::Mappings tutorialTextMappings_;
};

using Scripts = TutorialStepBattleScreenFunctions;

Scripts::TutorialStepBattleScreenFunctions(BattleScreen& screen) : screen_(screen) {
  name = NAME;
  screen.on(BattleScreenEvent::CURRENT_PLAYER_TURN, this, &Self::onTurn);
  screen.on(BattleScreenEvent::OPPONENT_PLAYER_TURN, this, [this] {
    if (const Part part = std::exchange(atOpponentTurn_, nullptr)) (this->*part)();
  });
}

Scripts& Scripts::of(BattleScreen& screen) {
  auto* scripts = dynamic_cast<Scripts*>(screen.find(NAME));
  return scripts ? *scripts : screen.add(make<Scripts>(screen));
}

// Calls `part` on the player's next turn, or immediately if it is already their turn.
void Scripts::onPlayerTurn(Part part) {
  atPlayerTurn_ = part;
  onTurn();
}

// Waits for the end of the replay, because the ability bar is rebuilt several times before that.
void Scripts::onTurn() {
  if (atPlayerTurn_ && screen_.plugin().isIdle() && screen_.canAttack())
    (this->*std::exchange(atPlayerTurn_, nullptr))();
}

void Scripts::resetMappings() {
  const auto setName = [this](const std::string& key, const BattlePet* pet) {
    tutorialTextMappings_[key] = pet ? pet->petData().petRef()->name() : "%" + key + "%";
  };
  const std::string before = tutorialTextMappings_["drosk_name"];
  setName("drosk_name", screen_.battlePlayer().currentPet());
  setName("enemy_name", screen_.getCurrentTarget());
  tutorialTextMappings_["last_drosk_name"] =
      before.empty() ? tutorialTextMappings_["drosk_name"] : before;
}

// Adds the names that the lesson's text may refer to.
Lesson Scripts::about(Lesson lesson) {
  resetMappings();
  lesson.mappings = tutorialTextMappings_;
  if (lesson.targets.empty()) lesson.over = this;
  return lesson;
}

void Scripts::askForAbility(const char* text, BattleAbilityTile& tile, Part used) {
  tutorialTextMappings_["ability"] = tile.petSkillRef()->name();
  Lesson::Objects pets{screen_.battlePlayer().currentPet(), screen_.getCurrentTarget()};
  std::erase(pets, nullptr);
  Oracle::showOracle(about({.text = text,
                            .stance = OracleLarge::ORACLE_POINT_RIGHT,
                            .targets = {&tile},
                            .spokenOf = pets,
                            .targetsWork = true}));
  tile.once(event::click, this, [this, used] {
    Oracle::removeOracle();
    (this->*used)();
  });
}

// Hides the guide when the player uses any ability, and calls `next` on the opponent's turn.
void Scripts::endWithNextAbility(Part next) {
  for (const auto& each : screen_.abilityTiles())
    each->once(event::click, this, [] { Oracle::removeOracle(); });
  atOpponentTurn_ = next;
}

// The first battle

void Scripts::welcome() {
  const BattlePets team = screen_.battlePlayer().getAlivePets();
  Oracle::showOracle(about({.text = WELCOME_WARRIOR_STEP_TEXT1,
                            .stance = OracleLarge::ORACLE_POINT_LEFT,
                            .cover = Lesson::DARK,
                            .spokenOf = {team.begin(), team.end()},
                            .onAnywhere = [this] { doForcedEnemyClick(); },
                            .saysAnywhere = true}));
}

void Scripts::doForcedEnemyClick() {
  if (!tile(1)) return;
  const BattlePets pets = screen_.plugin().getTargets(tile(0)->skillRef(), screen_.battlePlayer());
  if (pets.empty()) return;
  screen_.clearCurrentTarget();
  const auto window = make<BattlePetSelectWindow>(screen_, tile(1)->petSkillRef(), pets, false);
  screen_.setSelectWindow(window);
  window->once(event::select, this, &Self::doTutorialOnAbilityPetSelected);
  DialogManager::showDialog(window);

  Lesson lesson{.text = WELCOME_WARRIOR_STEP_TEXT2, .cover = Lesson::OPEN};
  for (const auto& pet : pets) {
    Util::highlight(pet);
    lesson.targets.push_back(&pet->hitbox());
  }
  Oracle::showOracle(about(lesson));
}

void Scripts::doTutorialOnAbilityPetSelected() {
  BattlePetSelectWindow& window = *screen_.selectWindow();
  for (const auto& pet : window.pets()) Util::disableHighlight(pet);
  screen_.setCurrentTarget(window.selectedPet());
  screen_.setSelectWindow(nullptr);
  window.remove();
  Oracle::removeOracle();
  if (tile(1)) askForAbility(WELCOME_WARRIOR_STEP_TEXT3, *tile(1), &Self::onFirstAttack);
}

void Scripts::teachLongPress() {
  BattlePet* second = valueAt(screen_.battlePlayer().getAlivePets(), 1);
  if (!second) return;
  screen_.battlePlayer().setCurrentPet(second);
  screen_.plugin().doSendCurrentPet(*second);
  if (!tile(1)) return;
  Oracle::showOracle(about({.text = WELCOME_WARRIOR_LONG_PRESS_FUNCTION_TEXT,
                            .cover = Lesson::DARK,
                            .alsoOffered = {tile(1)},
                            .onAnywhere = [] {},
                            .saysAnywhere = true,
                            .targetsWork = true}));
  tile(1)->once(event::select, this, [this] {
    Oracle::removeOracle();
    atPlayerTurn_ = &Self::teachCooldown;
  });
}

void Scripts::teachCooldown() {
  if (!tile(1)) return;
  Oracle::showSmallOracle(about({.text = WELCOME_WARRIOR_LONG_PRESS_FUNCTION_COOLDOWN_TEXT,
                                 .cover = Lesson::OPEN,
                                 .targets = {tile(1)}}));
  endWithNextAbility(&Self::onCooldownWelcomeWarrior2);
}

void Scripts::onCooldownWelcomeWarrior2() {
  Oracle::showSmallOracle(about(
      {.text = WELCOME_WARRIOR_LONG_PRESS_FUNCTION_AFTER_COOLDOWN_TEXT, .cover = Lesson::OPEN}));
  onPlayerTurn(&Self::doCooldownWelcomeWarriorComplete);
}

// The second battle

void Scripts::onStrengthsAndWeaknesses() {
  if (!tile(0)) return onAttackOver();
  askForAbility(WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT1, *tile(0), &Self::awaitEndOfAttack);
}

// Continues on the next turn of either side. If the player has attacked, blocks input until then.
void Scripts::awaitEndOfAttack() {
  if (screen_.plugin().waitingForMessage())
    Oracle::showOracle({.cover = Lesson::CLEAR, .over = this});
  atPlayerTurn_ = atOpponentTurn_ = &Self::onAttackOver;
}

void Scripts::onAttackOver() {
  atPlayerTurn_ = atOpponentTurn_ = nullptr;
  Oracle::removeOracle();
  report(MAIN, Rail::WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_STEP_ID);
}

void Scripts::pointAtChart() {
  DisplayObject& button = screen_.child("modifiersBtn");
  const auto open = [this, &button] {
    Util::click(&button);
    if (auto* chart = DialogManager::getDialogByClass<PetModifiersWindow>()) {
      chart->addBG({.alpha = 0.7});
      chart->once(event::close, this, &Self::onChartClosed);
    }
  };
  Oracle::showOracle(about({.text = WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT2,
                            .stance = OracleLarge::ORACLE_STAND_MIRRORED,
                            .cover = Lesson::DARK,
                            .targets = {&button},
                            .onTarget = open}));
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_OPEN_WHEEL);
}

void Scripts::onChartClosed() {
  Oracle::showSmallOracle(
      about({.text = WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT3, .cover = Lesson::OPEN}));
  onPlayerTurn(&Self::explainElementIcons);
}

void Scripts::explainElementIcons() {
  if (screen_.battlePlayer().currentPet()->petData().petID() != ELEMENT_LESSON_PET) {
    atPlayerTurn_ = &Self::explainElementIcons;
    return;
  }
  Lesson lesson{.text = WELCOME_WARRIOR_ELEMENTAL_WHEEL_TEXT1,
                .onAnywhere = [] { report(MAIN, Rail::WELCOME_WARRIOR_ELEMENTAL_WHEEL_STEP_ID); },
                .saysAnywhere = true};
  for (const auto& pet : screen_.getCPUPlayer()->getAlivePets())
    for (const BattlePetStatusBar* bar : {pet->statusBarSmall(), pet->statusBarLarge()})
      if (bar && bar->visible() && bar->modifierIcon().visible())
        lesson.targets.push_back(&bar->modifierIcon());
  Oracle::showOracle(about(lesson));
}

// The third battle

void Scripts::doShowOracleBattle3WaveTutorial() {
  Oracle::showOracle(about({.text = BATTLE_3_WAVES_TEXT1,
                            .stance = OracleLarge::ORACLE_POINT_RIGHT,
                            .cover = Lesson::DARK,
                            .targets = {&screen_.child("containerBottomRight")},
                            .spokenOf = {&screen_.child("waveNumberTxt")},
                            .onAnywhere = [] { report(MAIN, Rail::BATTLE_3_WAVES_STEP_ID); },
                            .saysAnywhere = true}));
}

// Loading and registering the steps

// Enters a battle right after login. Shows the main screen only if the battle hasn't started within
// a second.
void loadBattleScreen(int node) {
  constexpr double delay = 1;  // second
  Loop::later(delay, &menu(), [] {
    if (!menu().battleScreen()) menu().setVisible(true);
  });
  openStarterZone();
  const RevampedZoneWindow* window = RevampedZoneWindow::current();
  if (ZoneNodeTile* tile = window ? window->currentPanel().getZoneNodeTileByID(node - 1) : nullptr)
    tile->enterBattle();
}

void cleanUpBattleScreenTutorial(BattleScreen*) {
  if (const GameSprite* screen = menu().battleScreen()) {
    Oracle::removeOracle();
    Util::removeObject(screen->find(Scripts::NAME));
  }
}

const AtStartup registration([] {
  const struct {
    int step, node;
    void (Scripts::*run)();
    bool cleansUp = false;
  } rows[] = {
      {Rail::WELCOME_WARRIOR_STEP_ID, 1, &Scripts::readyWelcomeWarrior},
      {Rail::WELCOME_WARRIOR_LONG_PRESS_FUNCTION_STEP_ID, 1, &Scripts::readyLongPressTutorial},
      {Rail::WELCOME_WARRIOR_FINISH_BATTLE_1_STEP_ID, 1, &Scripts::doFinishBattleTutorial, true},
      {Rail::WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_STEP_ID, 2,
       &Scripts::readyStrengthsAndWeaknesses},
      {Rail::WELCOME_WARRIOR_ELEMENTAL_WHEEL_STEP_ID, 2, &Scripts::readyElementalWheel, true},
      {Rail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID, 2, &Scripts::doFinishBattleTutorial, true},
      {Rail::BATTLE_3_WAVES_STEP_ID, 3, &Scripts::readyBattle3WaveTutorial, true},
      {Rail::WELCOME_WARRIOR_FINISH_BATTLE_3_STEP_ID, 3, &Scripts::doFinishBattleTutorial, true}};
  for (const auto& row : rows) {
    TutorialAction action =
        TutorialAction::on<BattleScreen>([row] { loadBattleScreen(row.node); },
                                         [row](BattleScreen* screen) {
                                           // Don't start any steps on the map until the battle has
                                           // closed.
                                           rails().getRail(MAIN)->setLastScreen(screen);
                                           (Scripts::of(*screen).*row.run)();
                                         },
                                         row.cleansUp ? cleanUpBattleScreenTutorial : nullptr);
    action.find = [] { return menu().battleScreen(); };
    Rail::setAction(MAIN, row.step, action);
  }
});

}  // namespace
