
#include <ranges>

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/dialog/DialogBook.h"
#include "model/event/EventRef.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Errors.h"
#include "runtime/display/Stage.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleScreen.h"
#include "ui/battle/BattleTypeFX.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/game/GameContainer.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuPushes.h"
#include "ui/menu/MenuScreen.h"
#include "ui/menu/TopBarTiles.h"
#include "ui/starLevel/StarLevelWindow.h"
#include "ui/utility/Memory.h"
#include "ui/utility/TransitionScreen.h"
#include "ui/zone/RevampedZoneWindow.h"

namespace {

// Reports that the player takes part in an event, with the name of the event or its battle.
void trackParticipation(const BattleScreen& screen) {
  const char* report = screen.kind().participation;
  if (!report) return;

  // The report about the gauntlet has no fields.
  const BattleDefinition& data = screen.data();
  const bool isGauntlet = screen.type() == BattleType::TYPE_PVP_EVENT;
  if (isGauntlet || !data.event) return GameAnalytics::track(report);

  const std::string name = data.battle ? data.battle->name() : data.event->name();
  GameAnalytics::track(report, {{"id", data.event->id()}, {"name", name}});
}

// Leaves a battle that can't be shown, and closes the windows that were waiting for it.
void refuse(const ServerObject& push) {
  DialogManager::clearDialogs();
  DialogManager::showError(LangBook::lookupString("error", "battle_error"));
  ServerPlugin::leaveRoom(push.getInteger(EsConstants::ROOM_ZONE_ID, 0),
                          push.getInteger(EsConstants::ROOM_ID));
}

// Shows the project again if the player logged out during a battle.
void onMenuClosed() {
  Project* project = Droskans::PROJECT();
  if (project && !project->container().parent()) project->show();
}

// Opens the battle screen when the server starts a battle, and returns to the main screen when the
// battle ends.
class BattleHandover : public MenuPushes {
 public:
  explicit BattleHandover(MenuScreen& menu)
      : MenuPushes(menu), starsAtLastPopup_(player().zones()->getStarCount()) {
    menu.once(event::close, &menu, onMenuClosed);
    GameDALC::on(GameDALCEvent::ENTER_BATTLE, this, &BattleHandover::onEnterGame);
    Project& project = *Droskans::PROJECT();
    project.on(BattleEvent::BATTLE_GO_HOME, this, [this] { menu_.setPage(Page::PAGE_HOME); });
    project.on(BattleEvent::BATTLE_ZONE_COMPLETE, this, &BattleHandover::onBattleZoneComplete);
    player().on(CharacterEvent::STAR_LEVEL_CHANGE, this, &BattleHandover::onStarLevelChange);
    Droskans::CONTAINER()->on(event::transitionEnd, this, &BattleHandover::onShouldDisplayPopups);
    menu.on(MenuScreen::SHOW_POPUPS, this, [this] {
      if (!menu_.battleScreen()) onShouldDisplayPopups();
    });
  }

 private:
  BattleScreen& screen() const { return static_cast<BattleScreen&>(*menu_.battleScreen()); }

  void raise(Name type, BattleEvent::Params params = {}) {
    menu_.dispatch(BattleEvent(type, std::move(params)));
  }

  // Shows a transition. Calls `atToggle` while it covers the screen, and `atEnd` when it is over.
  void wipe(const Ref<TransitionScreen>& transition, void (BattleHandover::*atToggle)(),
            void (BattleHandover::*atEnd)()) {
    transition->once(event::toggle, &screen(), [=, this] { (this->*atToggle)(); });
    transition->once(event::complete, &screen(), [=, this] { (this->*atEnd)(); });
    transition->addBGCantCloseByClickingOutside();  // so that no click can open a window
    Droskans::CONTAINER()->addToLayer(transition, GameContainer::LAYER_TRANSITION);
  }

  void onEnterGame(DALCEvent& push) {
    Ref<BattleScreen> battle;
    try {
      battle = BattleScreen::fromEsObject(push.esob);
    } catch (const std::exception& error) {
      reportError(error);
      return refuse(push.esob);
    }
    if (battle) enterBattle(battle);
  }

  void enterBattle(const Ref<BattleScreen>& battle) {
    clearBattleScreen();
    menu_.setBattleScreen(battle);
    trackParticipation(*battle);
    closeWindows();

    // Keep the battle hidden and paused until the transition has ended.
    battle->once(event::complete, this, &BattleHandover::onBattleScreenCompleted);
    battle->setVisible(false);
    battle->plugin().queue().setPaused(true);
    battle->updateButtons();
    Droskans::PROJECT()->add(battle);
    player().setInQueue(false);
    wipe(make<TransitionScreen>(&menu_, battle, battle->asset()),
         &BattleHandover::onBattleEnterTransitionToggle,
         &BattleHandover::onBattleEnterTransitionComplete);
  }

  // Closes all windows except conversations.
  static void closeWindows() {
    DialogManager::clearDialogs({.includeLoading = false, .keep = DialogManager::isConversation});
    DialogManager::fadeOutLoading();
  }

  void onBattleEnterTransitionToggle() {
    raise(BattleEvent::BATTLE_TOGGLE_ON);
    Droskans::PROJECT()->hide();
    Util::runGarbageCollection();
    AudioManager::playMusic(MusicRef::LINK_BOSS);
  }

  void onBattleEnterTransitionComplete() { screen().start(); }

  void saveBattleSpeed() {
    if (player().battleSpeed() != screen().previousBattleSpeed())
      CharacterDALC::doSaveConfig(player());
  }

  void onBattleScreenCompleted() {
    saveBattleSpeed();
    Loop::nextFrame(&screen(), [this] {
      wipe(make<TransitionScreen>(&screen(), &menu_),
           &BattleHandover::onBattleCompleteTransitionToggle,
           &BattleHandover::onBattleCompleteTransitionComplete);
    });
    AudioManager::playMusic(MusicRef::LINK_THEME);

    BattleEvent::Params ended;
    if (const auto& event = screen().data().event)
      ended = {.eventType = event->type(), .eventID = event->id()};
    raise(BattleEvent::BATTLE_CLOSED, ended);
  }

  void onBattleCompleteTransitionToggle() {
    // Also close windows that are hidden below the victory window.
    const auto isInOtherLayer = [](DisplayObject* window) {
      return Droskans::CONTAINER()->layerOf(window) != GameContainer::LAYER_DIALOG;
    };
    DialogManager::clearDialogs({.includeLoading = false, .keep = isInOtherLayer});
    raise(BattleEvent::BATTLE_TOGGLE_OFF);
    Droskans::PROJECT()->show();

    // Update the event cards, which show the win streak.
    Page* events = menu_.getPage(Page::PAGE_EVENTS);
    const auto& event = screen().data().event;
    if (events && event && !EventRef::shouldDisplayDescription(event->type())) events->update();
  }

  void onBattleCompleteTransitionComplete() {
    player().setStarLevelData(StarLevelBook::lookupByCharacter(player()));
    if (const ZoneNodeBattleRef* battle = screen().data().nodeBattle()) {
      tellStory(*battle);
      menu_.checkStarterPack();
      menu_.menuStarLevelTile().checkGlow();
    }
    raise(BattleEvent::BATTLE_CLOSED_TRANSITION_COMPLETE);
    clearBattleScreen();  // must come first, because the tutorial may restart a lost battle
    player().railManager()->continueTutorialRail(menu_.getPage(Page::PAGE_QUEST));
    Util::runGarbageCollection();
    askForRating();
  }

  // Plays the conversation that follows the victory or defeat, unless the player knows it.
  void tellStory(const ZoneNodeBattleRef& battle) {
    const bool defeated = screen().plugin().defeated();
    const auto& story = defeated ? battle.dialogDefeat() : battle.dialogVictory();
    if (!story || story->shown() || story->frames().empty()) return;

    const auto popup = DialogPopup::play(story);
    // Block clicks during the tutorial, because they could start the next battle too early.
    if (player().railManager()->tutorialComplete()) popup->letClicksThrough();
  }

  // Asks the player to rate the game after a certain zone.
  void askForRating() {
    const auto zone = ZoneBook::lookupDifficulty(VariableBook::rateGameZoneComplete(),
                                                 ZoneDifficultyRef::TYPE_STORY);
    if (player().zones()->zoneIsCompleted(zone)) menu_.checkIfRatedGame();
  }

  void clearBattleScreen() {
    BattleTypeFX::clear();
    if (const Ref<GameSprite> battle = menu_.battleScreen()) battle->remove();
    menu_.setBattleScreen(nullptr);
  }

  // Opens the zone that a victory has unlocked, except after the tutorial's first two battles.
  void onBattleZoneComplete(BattleEvent& event) {
    const TutorialRail* rail = player().railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL);
    if (rail &&
        rail->lastStepCompletedID() <= TutorialRail::WELCOME_WARRIOR_FINISH_BATTLE_2_STEP_ID)
      return;

    const Record<ZoneRef> zone = event.params.zone;
    const int requiredZone = valueAt(zone->requiredZones(), 0, -1);
    if (player().zones()->wasCompleted(requiredZone, ZoneDifficultyRef::TYPE_STORY))
      Loop::later(3.75, this, [this, zone] { openZone(zone); });
  }

  // Opens the zone unless the player has gone elsewhere.
  void openZone(const Record<ZoneRef>& zone) {
    const bool seesMap =
        menu_.pageID() == Page::PAGE_QUEST && !menu_.battleScreen() && !menu_.zoneWindow();
    const auto shown = zone->getDifficulty(menu_.zoneDifficultySelect().selected());
    if (seesMap && shown && player().zones()->zoneIsUnlocked(shown)) RevampedZoneWindow::open(zone);
  }

  // Remembers a new level cap of the player's pets until it can be announced.
  void onStarLevelChange() {
    const int stars = player().zones()->getStarCount();
    const int cap = StarLevelBook::lookupByStars(stars)->maxPetLevel();
    if (cap <= StarLevelBook::lookupByStars(starsAtLastPopup_)->maxPetLevel()) return;
    starsAtLastPopup_ = stars;
    newCaps_.push_back(cap);
  }

  void onShouldDisplayPopups() {
    const std::vector<int> caps = std::exchange(newCaps_, {});
    static constexpr bool autoClose = false;
    for (const int cap : caps | std::views::reverse)
      announce(menu_, [cap] { return make<StarLevelUpPopup>(cap, autoClose); });
  }

  int starsAtLastPopup_;
  std::vector<int> newCaps_;  // new level caps of pets, not yet announced
};

const bool registered = MenuPushes::add<BattleHandover>();

}  // namespace
