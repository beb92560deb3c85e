// Guides the player through the first three battles, which the server treats like any other battle.
// Skips lessons about abilities that the pets don't have.

#include <functional>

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

// The places of the abilities that the lessons are about.
enum { FIRST_ABILITY, SECOND_ABILITY };

// Runs the lessons on a battle screen, which owns this object.
class TutorialStepBattleScreenFunctions : public GameSprite {
 public:
  using Self = TutorialStepBattleScreenFunctions;
  static constexpr const char* NAME = "tutorial";

  explicit TutorialStepBattleScreenFunctions(BattleScreen& screen);
  static Self& of(BattleScreen& screen);

  void readyWelcomeWarrior() { callOnPlayerTurn(&Self::welcome); }
  void readyLongPressTutorial() { callOnPlayerTurn(&Self::teachLongPress); }
  void readyStrengthsAndWeaknesses() { callOnPlayerTurn(&Self::onStrengthsAndWeaknesses); }
  void readyElementalWheel() { callOnPlayerTurn(&Self::pointAtChart); }
  void readyBattle3WaveTutorial() { callOnPlayerTurn(&Self::doShowOracleBattle3WaveTutorial); }
  // Hides the guide without cancelling the previous step.
  void doFinishBattleTutorial() { Oracle::removeOracle(); }

 private:
  using Part = void (Self::*)();

  void callOnPlayerTurn(Part part);
  void onPlayerTurn();
  void onOpponentTurn();
  BattleAbilityTile* tile(int place) const { return valueAt(screen_.abilityTiles(), place); }
  void resetMappings();
  Lesson withNames(Lesson lesson);
  void askForAbility(const char* text, BattleAbilityTile& tile, Part used);
  void endWithNextAbility(Part next = nullptr);

  void welcome();
  void doForcedEnemyClick();
  void openTargetChoice(const Record<PetSkillRef>& ability, const BattlePets& enemies);
  void pointAtEnemies(const BattlePets& enemies);
  void doTutorialOnAbilityPetSelected();
  void onFirstAttack() {
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_TARGET_ATTACKED);
  }

  void teachLongPress();
  void askToHold(BattleAbilityTile& ability);
  void teachCooldown();
  void onCooldownWelcomeWarrior2();
  void doCooldownWelcomeWarriorComplete() { endWithNextAbility(); }

  void onStrengthsAndWeaknesses();
  void awaitEndOfAttack();
  void onAttackOver();
  void pointAtChart();
  void openChart();
  void onChartClosed();
  void explainElementIcons();
  Lesson::Objects enemyElementIcons() const;

  void doShowOracleBattle3WaveTutorial();

  BattleScreen& screen_;
  // The parts to call on the next turn of each side, or null.
  Part atPlayerTurn_ = nullptr, atOpponentTurn_ = nullptr;
  OracleBase::Mappings tutorialTextMappings_;
};

using Scripts = TutorialStepBattleScreenFunctions;

// Returns the name of the pet's kind, or the placeholder if there is no pet.
std::string nameOf(const BattlePet* pet, const std::string& placeholder) {
  return pet ? pet->petData().petRef()->name() : placeholder;
}

Scripts::TutorialStepBattleScreenFunctions(BattleScreen& screen) : screen_(screen) {
  name = NAME;
  screen.on(BattleScreenEvent::CURRENT_PLAYER_TURN, this, &Self::onPlayerTurn);
  screen.on(BattleScreenEvent::OPPONENT_PLAYER_TURN, this, &Self::onOpponentTurn);
}

// Returns the lessons of this battle, and creates them if necessary.
Scripts& Scripts::of(BattleScreen& screen) {
  auto* scripts = dynamic_cast<Scripts*>(screen.find(NAME));
  return scripts ? *scripts : screen.add(make<Scripts>(screen));
}

// Calls `part` on the player's next turn, or immediately if it is already their turn.
void Scripts::callOnPlayerTurn(Part part) {
  atPlayerTurn_ = part;
  onPlayerTurn();
}

void Scripts::onPlayerTurn() {
  if (!atPlayerTurn_) return;
  // Wait for the end of the replay, because the ability bar is rebuilt several times before that.
  const bool canPlay = screen_.plugin().isIdle() && screen_.canAttack();
  if (!canPlay) return;

  // Reset the member first, because the part may set the next one.
  const Part part = atPlayerTurn_;
  atPlayerTurn_ = nullptr;
  std::invoke(part, this);
}

void Scripts::onOpponentTurn() {
  if (!atOpponentTurn_) return;

  const Part part = atOpponentTurn_;
  atOpponentTurn_ = nullptr;
  std::invoke(part, this);
}

// Updates the names that the guide's texts may contain. Without a pet, its placeholder remains.
void Scripts::resetMappings() {
  const std::string lastPetName = tutorialTextMappings_["drosk_name"];  // of the previous lesson
  const std::string petName = nameOf(screen_.battlePlayer().currentPet(), "%drosk_name%");
  const std::string enemyName = nameOf(screen_.getCurrentTarget(), "%enemy_name%");
  const bool isFirstLesson = lastPetName.empty();

  tutorialTextMappings_["drosk_name"] = petName;
  tutorialTextMappings_["enemy_name"] = enemyName;
  tutorialTextMappings_["last_drosk_name"] = isFirstLesson ? petName : lastPetName;
}

// Adds the names that the lesson's text may refer to. A lesson without targets is about the battle.
Lesson Scripts::withNames(Lesson lesson) {
  resetMappings();
  lesson.mappings = tutorialTextMappings_;
  if (lesson.targets.empty()) lesson.subject = this;
  return lesson;
}

// Asks the player to use an ability, and calls `used` after the click.
void Scripts::askForAbility(const char* text, BattleAbilityTile& tile, Part used) {
  tutorialTextMappings_["ability"] = tile.petSkillRef()->name();
  Lesson::Objects pets{screen_.battlePlayer().currentPet(), screen_.getCurrentTarget()};
  std::erase(pets, nullptr);
  Oracle::showOracle(withNames({.text = text,
                                .stance = OracleLarge::ORACLE_POINT_RIGHT,
                                .targets = {&tile},
                                .keepVisible = pets,
                                .targetsTakeClicks = true}));

  tile.once(event::click, this, [this, used] {
    Oracle::removeOracle();
    std::invoke(used, this);
  });
}

// Hides the guide when the player uses any ability, and calls `next` on the opponent's turn.
void Scripts::endWithNextAbility(Part next) {
  for (const auto& tile : screen_.abilityTiles())
    tile->once(event::click, this, [] { Oracle::removeOracle(); });
  atOpponentTurn_ = next;
}

// The first battle

void Scripts::welcome() {
  const BattlePets team = screen_.battlePlayer().getAlivePets();
  Oracle::showOracle(withNames({.text = WELCOME_WARRIOR_STEP_TEXT1,
                                .stance = OracleLarge::ORACLE_POINT_LEFT,
                                .cover = Lesson::DARK,
                                .keepVisible = {team.begin(), team.end()},
                                .onClickAnywhere = [this] { doForcedEnemyClick(); },
                                .saysClickAnywhere = true}));
}

// Lets the player choose an enemy before they choose an ability.
void Scripts::doForcedEnemyClick() {
  const BattleAbilityTile *first = tile(FIRST_ABILITY), *second = tile(SECOND_ABILITY);
  if (!first || !second) return;
  const BattlePets enemies = screen_.plugin().getTargets(first->skillRef(), screen_.battlePlayer());
  if (enemies.empty()) return;

  screen_.clearCurrentTarget();
  // The window names the second ability, because the next lesson asks the player to use it.
  openTargetChoice(second->petSkillRef(), enemies);
  pointAtEnemies(enemies);
}

void Scripts::openTargetChoice(const Record<PetSkillRef>& ability, const BattlePets& enemies) {
  constexpr bool canCancel = false;
  const auto window = make<BattlePetSelectWindow>(screen_, ability, enemies, canCancel);
  screen_.setSelectWindow(window);
  window->once(event::select, this, &Self::doTutorialOnAbilityPetSelected);
  DialogManager::showDialog(window);
}

void Scripts::pointAtEnemies(const BattlePets& enemies) {
  Lesson lesson{.text = WELCOME_WARRIOR_STEP_TEXT2, .cover = Lesson::OPEN};
  for (const auto& enemy : enemies) {
    Util::highlight(enemy);
    lesson.targets.push_back(&enemy->hitbox());
  }
  Oracle::showOracle(withNames(lesson));
}

// Called when the player has chosen an enemy. Asks for the attack.
void Scripts::doTutorialOnAbilityPetSelected() {
  const Ref<BattlePetSelectWindow> window = screen_.selectWindow();
  for (const auto& pet : window->pets()) Util::disableHighlight(pet);
  screen_.setCurrentTarget(window->selectedPet());
  screen_.setSelectWindow(nullptr);
  window->remove();
  Oracle::removeOracle();

  if (BattleAbilityTile* ability = tile(SECOND_ABILITY))
    askForAbility(WELCOME_WARRIOR_STEP_TEXT3, *ability, &Self::onFirstAttack);
}

// Continues with the player's second pet, and asks the player to hold one of its abilities.
void Scripts::teachLongPress() {
  BattlePet* second = valueAt(screen_.battlePlayer().getAlivePets(), 1);
  if (!second) return;
  screen_.battlePlayer().setCurrentPet(second);
  screen_.plugin().doSendCurrentPet(*second);

  BattleAbilityTile* ability = tile(SECOND_ABILITY);
  if (ability) askToHold(*ability);
}

// Asks the player to hold an ability, which opens its description.
void Scripts::askToHold(BattleAbilityTile& ability) {
  const auto onlyCloseLesson = [] {};
  Oracle::showOracle(withNames({.text = WELCOME_WARRIOR_LONG_PRESS_FUNCTION_TEXT,
                                .cover = Lesson::DARK,
                                .alsoHighlighted = {&ability},
                                .onClickAnywhere = onlyCloseLesson,
                                .saysClickAnywhere = true,
                                .targetsTakeClicks = true}));

  const auto onDescriptionOpened = [this] {
    Oracle::removeOracle();
    atPlayerTurn_ = &Self::teachCooldown;
  };
  ability.once(event::select, this, onDescriptionOpened);
}

void Scripts::teachCooldown() {
  if (!tile(SECOND_ABILITY)) return;
  Oracle::showSmallOracle(withNames({.text = WELCOME_WARRIOR_LONG_PRESS_FUNCTION_COOLDOWN_TEXT,
                                     .cover = Lesson::OPEN,
                                     .targets = {tile(SECOND_ABILITY)}}));
  endWithNextAbility(&Self::onCooldownWelcomeWarrior2);
}

void Scripts::onCooldownWelcomeWarrior2() {
  Oracle::showSmallOracle(withNames(
      {.text = WELCOME_WARRIOR_LONG_PRESS_FUNCTION_AFTER_COOLDOWN_TEXT, .cover = Lesson::OPEN}));
  callOnPlayerTurn(&Self::doCooldownWelcomeWarriorComplete);
}

// The second battle

void Scripts::onStrengthsAndWeaknesses() {
  if (!tile(FIRST_ABILITY)) return onAttackOver();
  askForAbility(WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT1, *tile(FIRST_ABILITY),
                &Self::awaitEndOfAttack);
}

// Continues on the next turn of either side. If the player has attacked, blocks input until then.
void Scripts::awaitEndOfAttack() {
  if (screen_.plugin().waitingForMessage())
    Oracle::showOracle({.cover = Lesson::CLEAR, .subject = this});
  atPlayerTurn_ = atOpponentTurn_ = &Self::onAttackOver;
}

void Scripts::onAttackOver() {
  atPlayerTurn_ = atOpponentTurn_ = nullptr;
  Oracle::removeOracle();
  report(MAIN_RAIL, Rail::WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_STEP_ID);
}

void Scripts::pointAtChart() {
  Oracle::showOracle(withNames({.text = WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT2,
                                .stance = OracleLarge::ORACLE_STAND_MIRRORED,
                                .cover = Lesson::DARK,
                                .targets = {&screen_.child("modifiersBtn")},
                                .onClickTarget = [this] { openChart(); }}));
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_OPEN_WHEEL);
}

void Scripts::openChart() {
  Util::click(&screen_.child("modifiersBtn"));
  auto* chart = DialogManager::getDialogByClass<PetModifiersWindow>();
  if (!chart) return;

  chart->addBG({.alpha = 0.7});
  chart->once(event::close, this, &Self::onChartClosed);
}

void Scripts::onChartClosed() {
  Oracle::showSmallOracle(
      withNames({.text = WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT3, .cover = Lesson::OPEN}));
  callOnPlayerTurn(&Self::explainElementIcons);
}

void Scripts::explainElementIcons() {
  const int petID = screen_.battlePlayer().currentPet()->petData().petID();
  if (petID != ELEMENT_LESSON_PET) {
    atPlayerTurn_ = &Self::explainElementIcons;  // try again on the next turn
    return;
  }

  Oracle::showOracle(withNames(
      {.text = WELCOME_WARRIOR_ELEMENTAL_WHEEL_TEXT1,
       .targets = enemyElementIcons(),
       .onClickAnywhere = [] { report(MAIN_RAIL, Rail::WELCOME_WARRIOR_ELEMENTAL_WHEEL_STEP_ID); },
       .saysClickAnywhere = true}));
}

// Returns the visible element icons on the status bars of all enemies.
Lesson::Objects Scripts::enemyElementIcons() const {
  Lesson::Objects icons;
  for (const auto& pet : screen_.getCPUPlayer()->getAlivePets()) {
    for (const BattlePetStatusBar* bar : {pet->statusBarSmall(), pet->statusBarLarge()}) {
      const bool showsIcon = bar && bar->visible() && bar->modifierIcon().visible();
      if (showsIcon) icons.push_back(&bar->modifierIcon());
    }
  }
  return icons;
}

// The third battle

void Scripts::doShowOracleBattle3WaveTutorial() {
  Oracle::showOracle(
      withNames({.text = BATTLE_3_WAVES_TEXT1,
                 .stance = OracleLarge::ORACLE_POINT_RIGHT,
                 .cover = Lesson::DARK,
                 .targets = {&screen_.child("containerBottomRight")},
                 .keepVisible = {&screen_.child("waveNumberTxt")},
                 .onClickAnywhere = [] { report(MAIN_RAIL, Rail::BATTLE_3_WAVES_STEP_ID); },
                 .saysClickAnywhere = true}));
}

// Loading and registering the steps

// Shows the main screen, unless a battle starts within a second.
void showMenuWithoutBattle() {
  constexpr double seconds = 1;
  Loop::later(seconds, &menu(), [] {
    if (!menu().battleScreen()) menu().setVisible(true);
  });
}

// Enters a battle right after login.
void loadBattleScreen(int node) {
  showMenuWithoutBattle();
  openStarterZone();
  const RevampedZoneWindow* window = RevampedZoneWindow::current();
  if (!window) return;

  const int index = node - 1;
  const Ref<ZoneNodeTile> tile = valueAt(window->currentPanel().tiles(), index);
  if (tile) tile->enterBattle();
}

// Removes the lessons from the battle that is still open, if any.
void cleanUpBattleScreenTutorial(BattleScreen*) {
  const GameSprite* screen = menu().battleScreen();
  if (!screen) return;
  Oracle::removeOracle();
  Util::removeObject(screen->find(Scripts::NAME));
}

struct BattleStep {
  int id;
  int node;  // the battle in which the step runs
  void (Scripts::*run)();
  bool cleansUp = false;  // whether the end of the step removes the lessons
};

void runStep(const BattleStep& step, BattleScreen& screen) {
  // The next step must start on this screen, too. Steps on the map therefore wait until the battle
  // has closed.
  rails().getRail(MAIN_RAIL)->setLastScreen(&screen);
  std::invoke(step.run, Scripts::of(screen));
}

void registerStep(const BattleStep& step) {
  const auto load = [step] { loadBattleScreen(step.node); };
  const auto run = [step](BattleScreen* screen) { runStep(step, *screen); };
  std::function<void(BattleScreen*)> cleanUp;
  if (step.cleansUp) cleanUp = cleanUpBattleScreenTutorial;

  TutorialAction action = TutorialAction::on<BattleScreen>(load, run, cleanUp);
  action.find = [] { return menu().battleScreen(); };
  Rail::setAction(MAIN_RAIL, step.id, action);
}

const AtStartup registration([] {
  const BattleStep steps[] = {
      {.id = Rail::WELCOME_WARRIOR_STEP_ID, .node = 1, .run = &Scripts::readyWelcomeWarrior},
      {.id = Rail::WELCOME_WARRIOR_LONG_PRESS_FUNCTION_STEP_ID,
       .node = 1,
       .run = &Scripts::readyLongPressTutorial},
      {.id = Rail::WELCOME_WARRIOR_FINISH_BATTLE_1_STEP_ID,
       .node = 1,
       .run = &Scripts::doFinishBattleTutorial,
       .cleansUp = true},
      {.id = Rail::WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_STEP_ID,
       .node = 2,
       .run = &Scripts::readyStrengthsAndWeaknesses},
      {.id = Rail::WELCOME_WARRIOR_ELEMENTAL_WHEEL_STEP_ID,
       .node = 2,
       .run = &Scripts::readyElementalWheel,
       .cleansUp = true},
      {.id = Rail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID,
       .node = 2,
       .run = &Scripts::doFinishBattleTutorial,
       .cleansUp = true},
      {.id = Rail::BATTLE_3_WAVES_STEP_ID,
       .node = 3,
       .run = &Scripts::readyBattle3WaveTutorial,
       .cleansUp = true},
      {.id = Rail::WELCOME_WARRIOR_FINISH_BATTLE_3_STEP_ID,
       .node = 3,
       .run = &Scripts::doFinishBattleTutorial,
       .cleansUp = true}};
  for (const BattleStep& step : steps) registerStep(step);
});

}  // namespace
