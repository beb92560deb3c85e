// The tutorial's steps on the world map, from the first quest to the team for the fourth battle.

#include "dalcs/CharacterDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/gameanalytics/GameAnalyticsEventIDs.h"
#include "model/job/Jobs.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "runtime/display/StateButton.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/drosks/DroskTile.h"
#include "ui/drosks/DroskansPopup.h"
#include "ui/home/HomePageIcon.h"
#include "ui/job/HomePageQuestButton.h"
#include "ui/job/JobWindow.h"
#include "ui/job/RevampedQuestWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/pet/PetPortrait.h"
#include "ui/pet/profile/PetProfileContents.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/tutorial/GuideTexts.h"
#include "ui/tutorial/Steps.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/zone/RevampedZoneWindow.h"
#include "ui/zone/ZoneDifficultyPanel.h"
#include "ui/zone/ZoneNodeTile.h"
#include "ui/zone/ZonePage.h"

using namespace GameAnalyticsEventIDs;
using namespace GuideTexts;
using namespace Steps;

namespace {

using Rail = TutorialRail;

constexpr int FIRST_JOB = 1;

// Quests

// The button of the quest window that the player should click.
enum class QuestButton { GO_NOW, CLOSE };

// Lets the player click only one button of the quest window. Either button only closes the window,
// because the next step shows the player where to go.
void pointAtQuestButton(RevampedQuestWindow& window, QuestButton button) {
  DisplayObject& goNow = window.jobWindow().gotoButton();
  DisplayObject* target = &window.closeBtn();
  if (button == QuestButton::CLOSE)
    Util::disableButton(&goNow);  // it doesn't lead anywhere yet
  else if (goNow.visible() && goNow.parent()->visible())
    target = &goNow;

  const auto closeWindow = [&window] {
    AudioManager::playClick();
    window.remove();
  };
  Oracle::showOracle({.cover = Lesson::CLEAR, .targets = {target}, .onClickTarget = closeWindow});
}

// Opens the quest window and calls `then` when it has closed. Does nothing if it can't open. `job`
// is the quest to show, or 0 to let the window choose one.
void showQuest(int job, QuestButton button, std::function<void()> then) {
  HomePageQuestButton::openQuests(job);
  auto* window = DialogManager::getDialogByClass<RevampedQuestWindow>();
  if (!window) return;

  window->once(event::close, &menu(), [then] { Loop::nextFrame(&menu(), then); });
  // Wait a frame for the window to select a quest.
  Loop::nextFrame(window, [window, button] { pointAtQuestButton(*window, button); });
}

void onTutorialClick() {
  AudioManager::playClick();
  showQuest(FIRST_JOB, QuestButton::GO_NOW,
            [] { reportAndWait(MAIN_RAIL, Rail::QUEST_PROFILE_CLICK_STEP_ID); });
}

void doQuestProfileClick(ZonePage*) {
  Oracle::showOracle({.text = QUEST_PROFILE_CLICK_TEXT,
                      .stance = OracleLarge::ORACLE_POINT_LEFT,
                      .cover = Lesson::DARK,
                      .targets = {menu().questButton()},
                      .onClickTarget = onTutorialClick});
}

void doAfterZuvudaGoto(ZonePage*) {
  constexpr int anyJob = 0;
  showQuest(anyJob, QuestButton::GO_NOW,
            [] { reportAndWait(MAIN_RAIL, Rail::ZUVUDA_GET_NEXT_QUEST_STEP_ID); });
}

// Battles

// Scrolls to the last unlocked node and returns it, or null if no zone window is open.
ZoneNodeTile* revealLastOpenNode() {
  const RevampedZoneWindow* window = RevampedZoneWindow::current();
  if (!window) return nullptr;

  ZoneNodeTile* tile = window->currentPanel().getLastNode();
  if (tile) RevampedZoneWindow::scrollToNode(tile->nodeRef()->id());
  return tile;
}

// Asks the player to click the next battle, and calls `enter` after the click.
void askForBattle(const char* text, void (*enter)(ZoneNodeTile&)) {
  openStarterZone();
  ZoneNodeTile* tile = revealLastOpenNode();
  if (!tile) return;

  const auto onClick = [tile, enter] {
    AudioManager::playClick();
    enter(*tile);
  };
  Oracle::showOracle({.text = text,
                      .stance = OracleLarge::ORACLE_POINT_RIGHT,
                      .targets = {&tile->battleBtn()},
                      .onClickTarget = onClick});
}

void onClickTutorial(ZoneNodeTile& tile) {
  report(MAIN_RAIL, Rail::FIRST_PRE_BATTLE_SELECT_STEP_ID);
  tile.enterBattle();
}

void doNodeSelection(ZonePage*) { askForBattle(FIRST_PRE_BATTLE_SELECT_TEXT, onClickTutorial); }

void onBattle3DialogClose(ZoneNodeTile& tile) {
  tile.enterBattle();
  report(MAIN_RAIL, Rail::CLICK_NODE_3_STEP_ID);
}

// Plays the battle's dialogue before the battle starts.
void onClickBattle3Node(ZoneNodeTile& tile) {
  const Record<ZoneNodeBattleRef> battle = tile.nodeRef()->getCurrentBattleRef(0);
  const auto dialog = DialogPopup::play(battle ? battle->dialogEnter() : nullptr);
  dialog->once(event::clear, &tile, [&tile] { onBattle3DialogClose(tile); });
}

// Puts all of the player's pets into the team that attacks.
void addAllPetsToTeam() {
  std::vector<int> everybody;
  for (const Ref<PetData>& pet : player().pets()) everybody.push_back(pet->uid());

  // The team isn't on the screen, so the answer only changes the player's record.
  const auto updateRecord = [](DALCEvent& reply) { player().checkAutoAssignPet(reply.esob); };
  const auto updateScreen = [] {};
  ask(CharacterDALC::doSetTeamPets(PetTeam::TYPE_ATTACK, everybody), &menu(), updateScreen,
      {.loading = false, .apply = updateRecord});
}

void doClickNode3Battle(ZonePage*) {
  addAllPetsToTeam();
  askForBattle(CLICK_NODE_3_TEXT1, onClickBattle3Node);
}

void doPBSNodeSelection(ZonePage*) {
  openStarterZone();
  pointAtNextBattle();
}

// Lessons about the new pet

// Shows a lesson whose text contains the pet's name.
void showPetLesson(const PetData& pet, Lesson lesson) {
  lesson.mappings = {{"drosk_name", pet.petRef()->name()}};
  lesson.cover = Lesson::CLEAR;
  Oracle::showSmallOracle(std::move(lesson));
}

void askToClose(PetWindow& profile) {
  DisplayObject& close = profile.child("closeBtn");
  const auto onClose = [&close] {
    Util::click(&close);
    reportAndWait(MAIN_RAIL, Rail::DROSKAN_XP_STEP_ID);
    GameAnalytics::trackOnce(TUTORIAL_ADD_XP);
  };
  showPetLesson(*profile.petData(),
                {.text = DROSKAN_XP_TEXT4, .targets = {&close}, .onClickTarget = onClose});
}

// Asks the player to give experience to the pet in this window, and then to close the window.
void askForExperience(PetWindow& profile) {
  auto& info = dynamic_cast<PetProfileInfoContent&>(*profile.getContent(PetWindow::TAB_INFO));
  StateButton& give = info.expBtn();
  if (!give.visible()) return askToClose(profile);  // the pet can't gain any more experience

  const auto onGive = [&profile, &give] {
    Util::click(&give);
    askToClose(profile);
  };
  showPetLesson(
      *profile.petData(),
      {.text = DROSKAN_XP_TEXT3, .targets = {&give}, .onClickTarget = onGive, .fromLeft = true});
}

void showProfile(const Ref<PetData>& pet) {
  AudioManager::playClick();
  DialogManager::clearDialogs();
  const auto profile = make<PetWindow>(pet);
  DialogManager::showDialog(profile);
  GameAnalytics::trackOnce(TUTORIAL_OPEN_ZUVUDA);
  askForExperience(*profile);
}

void onDrosksBtnClickTutorial(const Ref<PetData>& pet) {
  AudioManager::playClick();
  const auto roster = make<DroskansPopup>();
  DialogManager::showDialog(roster);
  DroskTile* tile = roster->droskPanel().revealTile(pet->petID());
  if (!tile) return showProfile(pet);

  const auto onClick = [pet] { showProfile(pet); };
  showPetLesson(*pet, {.text = DROSKAN_XP_TEXT2, .targets = {tile}, .onClickTarget = onClick});
}

// Puts the new pet into the team, and asks the player to open the list of pets.
void doDroskanXP(ZonePage*) {
  const Ref<PetData> pet = player().getPetByID(DroskansPopupPanel::TUTORIAL_PET_ID_IN_PETBOOK);
  if (!pet) {
    report(MAIN_RAIL, Rail::DROSKAN_XP_STEP_ID);  // skips the lesson
    return;
  }

  constexpr int thirdSlot = 2;
  player().getTeam(PetTeam::TYPE_ATTACK)->addPetToSlot(pet->uid(), thirdSlot);
  Oracle::showOracle({.text = DROSKAN_XP_TEXT1,
                      .stance = OracleLarge::ORACLE_POINT_LEFT,
                      .cover = Lesson::DARK,
                      .targets = {&menu().drosksButton()},
                      .onClickTarget = [pet] { onDrosksBtnClickTutorial(pet); }});
}

// Returning to the home page

void askToGoHome() {
  menu().backBtn().setVisible(true);
  Oracle::showOracle({.text = BACK_HOME_TEXT1,
                      .stance = OracleLarge::ORACLE_STAND_MIRRORED,
                      .cover = Lesson::DARK,
                      .targets = {&menu().backBtn()},
                      .onClickTarget = [] {
                        menu().onBack();  // this also reports the step
                        menu().backBtn().setVisible(false);
                      }});
}

// Waits until the quest window has closed, because the previous step may be confirmed before that.
void doBackHomeTutorial(ZonePage* page) {
  player().off(TutorialEvent::TUTORIAL_GO_TO_HOME, page);
  player().once(TutorialEvent::TUTORIAL_GO_TO_HOME, page, askToGoHome);
  if (!DialogManager::getDialogByClass<RevampedQuestWindow>())
    player().dispatch(TutorialEvent::TUTORIAL_GO_TO_HOME);
}

void onClickCloseBattle3Quest() { player().dispatch(TutorialEvent::TUTORIAL_GO_TO_HOME); }

void setUpGoToShop() {
  if (const auto job = player().jobs()->getActiveJob(SUMMON_JOB)) job->beenSeen = false;
  showQuest(SUMMON_JOB, QuestButton::CLOSE, onClickCloseBattle3Quest);
  reportAndWait(SECOND_RAIL, Rail::COLLECT_BATTLE_3_QUEST_STEP_ID);
}

void onCollectBattle3Quest() {
  AudioManager::playClick();
  setUpGoToShop();
}

void doCollectBattle3Quest(ZonePage*) {
  menu().clearZoneWindow();
  Oracle::showOracle({.cover = Lesson::DARK,
                      .targets = {menu().questButton()},
                      .onClickTarget = onCollectBattle3Quest});
}

// Loading and registering the steps

void continueOnMap() { rails().continueTutorialRail(menu().getPage(Page::PAGE_QUEST)); }

void loadMap() {
  loadPage(Page::PAGE_QUEST);
  continueOnMap();
}

void loadStarterZone() {
  loadPage(Page::PAGE_QUEST);
  openStarterZone();
  continueOnMap();
}

void endTeamLesson() {
  Oracle::removeOracle();
  GameAnalytics::trackOnce(TUTORIAL_REMOVE_DROSK);
}

void remindOfBattle() {
  if (!rails().tutorialComplete() && !menu().battleScreen()) pointAtNextBattle();
}

// Asks the player to drag their new pet into the team. The lesson ends when they click a slot, even
// without a pet.
void askForNewPet(RevampedPreBattleSelectWindow& window, PetPortrait& newPet) {
  Lesson lesson{.text = BATTLE_FOUR_PRE_BATTLE_SELECT_TEXT1,
                .mappings = {{"drosk_name", newPet.petData()->petRef()->name()}},
                .cover = Lesson::OPEN,
                .targets = {&newPet},
                .subject = &window};
  for (const auto& slot : window.pbsContent().mainPetTiles()) {
    lesson.alsoHighlighted.push_back(slot);
    slot->once(event::click, &window, endTeamLesson);
  }
  // The large guide would hide the buttons that the player needs.
  Oracle::showSmallOracle(lesson);
}

// Shows the last lesson when the player has opened the pre-battle selection (PBS) of the fourth
// battle. The window completes the tutorial's last step when the player changes the team.
void onClickPBSTutorial(RevampedPreBattleSelectWindow& window) {
  window.once(event::close, &window, endTeamLesson);
  window.once(event::close, &menu(), [] { Loop::nextFrame(&menu(), remindOfBattle); });

  RevampedPreBattleSelectContent& editor = window.pbsContent();
  if (auto* newPet = dynamic_cast<PetPortrait*>(editor.roster().row(0)))
    askForNewPet(window, *newPet);
  else
    Oracle::pointAt(editor.fightIcon());
}

void trackOpenedNode(int node) {
  if (node == Rail::BATTLE_THREE) GameAnalytics::trackOnce(TUTORIAL_START_BATTLE_THREE);
  if (node == Rail::BATTLE_FOUR) GameAnalytics::trackOnce(TUTORIAL_SELECT_NODE_FOUR);
}

// Shows the team editor of a battle, or starts the battle at once and returns false.
bool openTeamEditor(const ZoneNodeRef& node, GameSprite& window) {
  trackOpenedNode(node.id());
  auto& editor = dynamic_cast<RevampedPreBattleSelectWindow&>(window);
  const bool isFourthBattle = node.id() == Rail::BATTLE_FOUR;

  // The first battles use the current team, so request them without showing the editor.
  const bool startsAtOnce = !isFourthBattle && !rails().isRailCompleted(MAIN_RAIL);
  if (startsAtOnce) {
    editor.pbsContent().onFightClick();
    return false;
  }

  DialogManager::showDialog(&window);
  if (isFourthBattle) onClickPBSTutorial(editor);
  return true;
}

// Registers a step that `run` starts on the map. `load` takes the player there after a log-in.
void addStep(int rail, int step, void (*run)(ZonePage*), void (*load)() = loadMap) {
  Rail::setAction(rail, step, TutorialAction::on<ZonePage>(load, run));
}

const AtStartup registration([] {
  ZoneNodeTile::openInTutorial = openTeamEditor;

  addStep(MAIN_RAIL, Rail::QUEST_PROFILE_CLICK_STEP_ID, doQuestProfileClick, loadStarterZone);
  addStep(MAIN_RAIL, Rail::FIRST_PRE_BATTLE_SELECT_STEP_ID, doNodeSelection);
  addStep(MAIN_RAIL, Rail::DROSKAN_XP_STEP_ID, doDroskanXP);
  addStep(MAIN_RAIL, Rail::ZUVUDA_GET_NEXT_QUEST_STEP_ID, doAfterZuvudaGoto);
  addStep(MAIN_RAIL, Rail::CLICK_NODE_3_STEP_ID, doClickNode3Battle);
  addStep(SECOND_RAIL, Rail::COLLECT_BATTLE_3_QUEST_STEP_ID, doCollectBattle3Quest);
  addStep(SECOND_RAIL, Rail::BACK_HOME_STEP_ID, doBackHomeTutorial);
  addStep(SECOND_RAIL, Rail::BATTLE_FOUR_PRE_BATTLE_SELECT_STEP_ID, doPBSNodeSelection);
});

}  // namespace

void Steps::pointAtNextBattle() {
  if (ZoneNodeTile* node = revealLastOpenNode()) return Oracle::pointAt(node->battleBtn());

  // If no zone window is open, wait until the player opens one by clicking the map.
  Page* map = menu().getPage(Page::PAGE_QUEST);
  if (!map) return;
  map->once(event::click, &menu(), [] {
    if (!rails().tutorialComplete()) pointAtNextBattle();
  });
}
