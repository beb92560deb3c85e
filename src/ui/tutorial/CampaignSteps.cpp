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

// Opens the quest window, where the player can only click the highlighted button. `job` is the
// quest to show, or 0. Calls `then` when the window has closed.
void showQuest(int job, bool pointAtClose, std::function<void()> then) {
  HomePageQuestButton::openQuests(job);
  auto* window = DialogManager::getDialogByClass<RevampedQuestWindow>();
  if (!window) return;
  window->once(event::close, &menu(), [then] { Loop::nextFrame(&menu(), then); });
  // Wait a frame for the window to select a quest.
  Loop::nextFrame(window, [=] {
    DisplayObject *goNow = &window->jobWindow().gotoButton(), *close = &window->closeBtn();
    Lesson lesson{.cover = Lesson::CLEAR, .targets = {goNow}, .onTarget = [window] {
                    AudioManager::playClick();
                    window->remove();
                  }};
    if (pointAtClose || !goNow->visible() || !goNow->parent()->visible()) lesson.targets = {close};
    if (pointAtClose) Util::disableButton(goNow);  // the button doesn't lead anywhere yet
    Oracle::showOracle(lesson);
  });
}

void onTutorialClick() {
  AudioManager::playClick();
  showQuest(FIRST_JOB, false, [] { report(MAIN, Rail::QUEST_PROFILE_CLICK_STEP_ID, true); });
}

void doQuestProfileClick(ZonePage*) {
  Oracle::showOracle({.text = QUEST_PROFILE_CLICK_TEXT,
                      .stance = OracleLarge::ORACLE_POINT_LEFT,
                      .cover = Lesson::DARK,
                      .targets = {menu().questButton()},
                      .onTarget = onTutorialClick});
}

void doAfterZuvudaGoto(ZonePage*) {
  showQuest(0, false, [] { report(MAIN, Rail::ZUVUDA_GET_NEXT_QUEST_STEP_ID, true); });
}

// Battles

// Scrolls to the last unlocked node and returns it, or null if no zone window is open.
ZoneNodeTile* nextNode() {
  const RevampedZoneWindow* window = RevampedZoneWindow::current();
  ZoneNodeTile* tile = window ? window->currentPanel().getLastNode() : nullptr;
  if (tile) RevampedZoneWindow::scrollToNode(tile->nodeRef()->id());
  return tile;
}

void askForBattle(const char* text, void (*enter)(ZoneNodeTile&)) {
  openStarterZone();
  ZoneNodeTile* tile = nextNode();
  if (!tile) return;
  Oracle::showOracle({.text = text,
                      .stance = OracleLarge::ORACLE_POINT_RIGHT,
                      .targets = {&tile->battleBtn()},
                      .onTarget = [=] {
                        AudioManager::playClick();
                        enter(*tile);
                      }});
}

void onClickTutorial(ZoneNodeTile& tile) {
  report(MAIN, Rail::FIRST_PRE_BATTLE_SELECT_STEP_ID);
  tile.enterBattle();
}

void doNodeSelection(ZonePage*) { askForBattle(FIRST_PRE_BATTLE_SELECT_TEXT, onClickTutorial); }

void onBattle3DialogClose(ZoneNodeTile& tile) {
  tile.enterBattle();
  report(MAIN, Rail::CLICK_NODE_3_STEP_ID);
}

void onClickBattle3Node(ZoneNodeTile& tile) {
  const Record<ZoneNodeBattleRef> battle = tile.nodeRef()->getCurrentBattleRef(0);
  DialogPopup::play(battle ? battle->dialogEnter() : nullptr)->once(event::clear, &tile, [&tile] {
    onBattle3DialogClose(tile);
  });
}

void doClickNode3Battle(ZonePage*) {
  std::vector<int> everybody;
  for (const Ref<PetData>& pet : player().pets()) everybody.push_back(pet->uid());
  ask(CharacterDALC::doSetTeamPets(PetTeam::TYPE_ATTACK, everybody, 0, 0), &menu(), [] {},
      {.loading = false,
       .apply = [](DALCEvent& reply) { player().checkAutoAssignPet(reply.esob); }});
  askForBattle(CLICK_NODE_3_TEXT1, onClickBattle3Node);
}

void doPBSNodeSelection(ZonePage*) {
  openStarterZone();
  pointAtNextBattle();
}

// Lessons about the new pet

void askAbout(const PetData& pet, const char* text, DisplayObject& target,
              std::function<void()> onTarget, bool fromLeft = false) {
  Oracle::showSmallOracle({.text = text,
                           .mappings = {{"drosk_name", pet.petRef()->name()}},
                           .cover = Lesson::CLEAR,
                           .targets = {&target},
                           .onTarget = std::move(onTarget),
                           .fromLeft = fromLeft});
}

void askToClose(PetWindow& profile) {
  DisplayObject& close = profile.child("closeBtn");
  askAbout(*profile.petData(), DROSKAN_XP_TEXT4, close, [&close] {
    Util::click(&close);
    report(MAIN, Rail::DROSKAN_XP_STEP_ID, true);
    GameAnalytics::trackOnce(TUTORIAL_ADD_XP);
  });
}

void showProfile(const Ref<PetData>& pet) {
  AudioManager::playClick();
  DialogManager::clearDialogs();
  const auto window = make<PetWindow>(pet);
  DialogManager::showDialog(window);
  GameAnalytics::trackOnce(TUTORIAL_OPEN_ZUVUDA);
  PetWindow& profile = *window;
  StateButton& give =
      dynamic_cast<PetProfileInfoContent&>(*profile.getContent(PetWindow::TAB_INFO)).expBtn();
  if (!give.visible()) return askToClose(profile);  // the pet can't gain any more experience
  askAbout(
      *pet, DROSKAN_XP_TEXT3, give,
      [&profile, &give] {
        Util::click(&give);
        askToClose(profile);
      },
      true);
}

void onDrosksBtnClickTutorial(const Ref<PetData>& pet) {
  AudioManager::playClick();
  const auto roster = make<DroskansPopup>();
  DialogManager::showDialog(roster);
  DroskTile* tile = roster->droskPanel().revealTile(pet->petID());
  if (!tile) return showProfile(pet);
  askAbout(*pet, DROSKAN_XP_TEXT2, *tile, [pet] { showProfile(pet); });
}

void doDroskanXP(ZonePage*) {
  constexpr int slot = 2;
  const Ref<PetData> pet = player().getPetByID(DroskansPopupPanel::TUTORIAL_PET_ID_IN_PETBOOK);
  if (!pet) return report(MAIN, Rail::DROSKAN_XP_STEP_ID);
  player().getTeam(PetTeam::TYPE_ATTACK)->addPetToSlot(pet->uid(), slot);
  Oracle::showOracle({.text = DROSKAN_XP_TEXT1,
                      .stance = OracleLarge::ORACLE_POINT_LEFT,
                      .cover = Lesson::DARK,
                      .targets = {&menu().drosksButton()},
                      .onTarget = [pet] { onDrosksBtnClickTutorial(pet); }});
}

// Returning to the home page

void askToGoHome() {
  menu().backBtn().setVisible(true);
  Oracle::showOracle({.text = BACK_HOME_TEXT1,
                      .stance = OracleLarge::ORACLE_STAND_MIRRORED,
                      .cover = Lesson::DARK,
                      .targets = {&menu().backBtn()},
                      .onTarget = [] {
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
  showQuest(SUMMON_JOB, true, onClickCloseBattle3Quest);
  report(BATTLE_THREE, Rail::COLLECT_BATTLE_3_QUEST_STEP_ID, true);
}

void onCollectBattle3Quest() {
  AudioManager::playClick();
  setUpGoToShop();
}

void doCollectBattle3Quest(ZonePage*) {
  menu().clearZoneWindow();
  Oracle::showOracle({.cover = Lesson::DARK,
                      .targets = {menu().questButton()},
                      .onTarget = onCollectBattle3Quest});
}

// Loading and registering the steps

void loadNodeSelection(bool withZone) {
  loadPage(Page::PAGE_QUEST);
  if (withZone) openStarterZone();
  rails().continueTutorialRail(menu().getPage(Page::PAGE_QUEST));
}

// Shows the last lesson in the team editor of the fourth battle. The editor reports the step
// itself.
void onClickPBSTutorial(RevampedPreBattleSelectWindow& window) {
  RevampedPreBattleSelectContent& editor = window.pbsContent();
  const auto end = [] {
    Oracle::removeOracle();
    GameAnalytics::trackOnce(TUTORIAL_REMOVE_DROSK);
  };
  window.once(event::close, &window, end);
  window.once(event::close, &menu(), [] {
    Loop::nextFrame(&menu(), [] {
      if (!rails().tutorialComplete() && !menu().battleScreen()) pointAtNextBattle();
    });
  });
  auto* newPet = dynamic_cast<PetPortrait*>(editor.roster().row(0));
  if (!newPet) return Oracle::pointAt(editor.fightIcon());
  Lesson lesson{.text = BATTLE_FOUR_PRE_BATTLE_SELECT_TEXT1,
                .mappings = {{"drosk_name", newPet->petData()->petRef()->name()}},
                .cover = Lesson::OPEN,
                .targets = {newPet},
                .over = &window};
  for (const auto& slot : editor.mainPetTiles()) {
    lesson.alsoOffered.push_back(slot);
    slot->once(event::click, &window, end);
  }
  // The large guide would hide the buttons that the player needs.
  Oracle::showSmallOracle(lesson);
}

bool openTeamEditor(const ZoneNodeRef& node, GameSprite& window) {
  const bool fourth = node.id() == Rail::BATTLE_FOUR;
  if (node.id() == Rail::BATTLE_THREE)
    GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_START_BATTLE_THREE);
  if (fourth) GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_SELECT_NODE_FOUR);
  auto& editor = dynamic_cast<RevampedPreBattleSelectWindow&>(window);
  if (fourth || rails().isRailCompleted(MAIN)) {
    DialogManager::showDialog(&window);
    if (fourth) onClickPBSTutorial(editor);
    return true;
  }
  // The first battles use the current team, so start the fight without showing the editor.
  Util::click(&editor.pbsContent().fightIcon());
  return false;
}

const AtStartup registration([] {
  ZoneNodeTile::openInTutorial = openTeamEditor;
  const struct {
    int rail, step;
    void (*run)(ZonePage*);
    bool withZone = false;
  } rows[] = {{MAIN, Rail::QUEST_PROFILE_CLICK_STEP_ID, doQuestProfileClick, true},
              {MAIN, Rail::FIRST_PRE_BATTLE_SELECT_STEP_ID, doNodeSelection},
              {MAIN, Rail::DROSKAN_XP_STEP_ID, doDroskanXP},
              {MAIN, Rail::ZUVUDA_GET_NEXT_QUEST_STEP_ID, doAfterZuvudaGoto},
              {MAIN, Rail::CLICK_NODE_3_STEP_ID, doClickNode3Battle},
              {BATTLE_THREE, Rail::COLLECT_BATTLE_3_QUEST_STEP_ID, doCollectBattle3Quest},
              {BATTLE_THREE, Rail::BACK_HOME_STEP_ID, doBackHomeTutorial},
              {BATTLE_THREE, Rail::BATTLE_FOUR_PRE_BATTLE_SELECT_STEP_ID, doPBSNodeSelection}};
  for (const auto& row : rows)
    Rail::setAction(
        row.rail, row.step,
        TutorialAction::on<ZonePage>([row] { loadNodeSelection(row.withZone); }, row.run));
});

}  // namespace

void Steps::pointAtNextBattle() {
  if (ZoneNodeTile* node = nextNode()) return Oracle::pointAt(node->battleBtn());
  // If no zone window is open, wait until the player opens one by clicking the map.
  if (Page* map = menu().getPage(Page::PAGE_QUEST))
    map->once(event::click, &menu(), [] {
      if (!rails().tutorialComplete()) pointAtNextBattle();
    });
}
