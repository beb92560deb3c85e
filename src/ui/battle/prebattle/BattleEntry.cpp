/*
 * Takes the player from a click to a battle, in steps that depend on place_, the table row for the
 * window's location. onFightClick() checks the team, doBattle() saves it, and doTeamReady() hands
 * the server's reply to the row's `next`. Campaign fights then check energy and may tell a story,
 * other events request their battle directly, and arenas open the choice of an opponent first.
 * doSaveAndClose() is a separate path that saves a team without fighting. Most checks use
 * members(), which omits empty slots and the boss, whereas team_ has an entry for each slot.
 */
#include <map>

#include "dalcs/CharacterDALC.h"
#include "dalcs/EventDALC.h"
#include "model/adjust/AdjustController.h"
#include "model/arena/ArenaBattleRef.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/dialog/DialogBook.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventInfoBook.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetTeam.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/DialogPopup.h"
#include "ui/zone/NodeBattle.h"
#include "utility/Format.h"

// Implements the main button of the team editor, which saves the team and then requests the battle.
// The server answers with a push that opens the battle screen.

namespace {

// Skips empty slots but keeps the order, so a team of pet 7, an empty slot and pet 9 gives {7, 9}.
// doSaveAndClose() relies on the shorter result to detect gaps.
std::vector<int> uidsOf(const PetList& pets) {
  std::vector<int> uids;
  for (const Ref<PetData>& pet : pets)
    if (pet) uids.push_back(pet->uid());
  return uids;
}

void trackSelection(const ZoneNodeRef& node) {
  GameAnalytics::trackOnce(node.deltadnaSelectEvent());
  const bool isLowOnEnergy = player().energy() <= VariableBook::lowEnergy();
  if (isLowOnEnergy) GameAnalytics::trackOnce(GameAnalyticsEventIDs::LOW_ENERGY);
}

}  // namespace

// A location needs a row here, because at() throws if there is none. A row without `next`, such as
// that of GUILD_ZONE_TILE, only saves the team.
const RevampedPreBattleSelectContent::Place& RevampedPreBattleSelectContent::placeAt(
    Window::Location location) {
  using Editor = RevampedPreBattleSelectContent;
  static const std::map<Window::Location, Place> places = {
      {Window::ZONE_NODE_TILE, {.teamKind = PetTeam::TYPE_ATTACK, .next = &Editor::doZoneFight}},
      {Window::GUILD_ZONE_TILE, {.teamKind = PetTeam::TYPE_ATTACK}},
      {Window::PVP_FIGHT,
       {.teamKind = PetTeam::TYPE_PVP,
        .eventType = EventRef::EVENT_TYPE_PVP,
        .eventTeam = true,
        .next = &Editor::doPvPFight}},
      {Window::ARENA_FIGHT,
       {.teamKind = PetTeam::TYPE_ARENA,
        .eventType = EventRef::EVENT_TYPE_ARENA,
        .eventTeam = true,
        .flees = true,
        .rests = true,
        .next = &Editor::doArenaOpponentSelect}},
      {Window::GUILD_ARENA_FIGHT,
       {.teamKind = PetTeam::TYPE_ARENA_GUILD,
        .eventType = EventRef::EVENT_TYPE_ARENA_GUILD,
        .eventTeam = true,
        .flees = true,
        .rests = true,
        .next = &Editor::doArenaOpponentSelect}},
      {Window::DAILY_DUNGEON_FIGHT,
       {.teamKind = PetTeam::TYPE_DAILY_DUNGEON,
        .eventType = EventRef::EVENT_TYPE_DAILY_DUNGEON,
        .flees = true,
        .next = &Editor::doEventFight}},
      {Window::BOSS_PVP_FIGHT,
       {.teamKind = PetTeam::TYPE_BOSS_PVP_ATTACK,
        .eventType = EventRef::EVENT_TYPE_BOSS_PVP,
        .eventTeam = true,
        .hasBoss = true,
        .next = &Editor::doPvPFight}}};
  return places.at(location);
}

void RevampedPreBattleSelectContent::onFightClick() {
  AudioManager::playClick();
  const std::string title = LangBook::lookupString("battle", "hero_title");
  // A team that consists only of the boss counts as empty, too.
  if (members().empty())
    return DialogManager::showMessage(title, LangBook::lookupString("battle", "hero_select"));

  const bool isDungeon = place_.eventType == EventRef::EVENT_TYPE_DAILY_DUNGEON;
  const bool hasFreeSlot = members().size() < team_.size();
  // A dungeon team may have gaps if the player agrees. The return below leaves the start of the
  // battle to the answer.
  if (isDungeon && hasFreeSlot) {
    DialogManager::ask(title, LangBook::lookupString("battle", "hero_daily_dungeon_team"), this,
                       [this] { doBattle(); });
    return;
  }

  // checkEventTeam() tells the player what is wrong with the team.
  const bool mayFight = !place_.eventTeam || checkEventTeam();
  if (mayFight) doBattle();
}

// Returns true if the team may fight in the event. If not, shows a message with the reason.
bool RevampedPreBattleSelectContent::checkEventTeam() const {
  // Checked before the size, so a team that is both tired and too small gets only the message
  // about the cooldown.
  if (!BattleRestriction::meetsCooldownRestriction(members(), arena_.get())) {
    DialogManager::showMessage(LangBook::lookupString("battle", "hero_arena_cooldown_title"),
                               LangBook::lookupString("battle", "hero_arena_cooldown_msg"));
    return false;
  }

  // A boss fills one of the slots, but members() doesn't contain it.
  const int teamSize = VariableBook::petTeamSize();
  // With a team size of 5, for example, a place with a boss needs 4 of the player's own pets.
  const int ownPets = place_.hasBoss ? teamSize - 1 : teamSize;
  if (std::ssize(members()) >= ownPets) return true;

  // The message counts the boss, too.
  const std::string size = Util::intToNumberString(teamSize);
  DialogManager::showMessage(LangBook::lookupString("battle", "hero_title"),
                             LangBook::lookupString("battle", "hero_arena_team", size));
  return false;
}

// Saves the team. doTeamReady() then requests the battle.
void RevampedPreBattleSelectContent::doBattle() {
  ask(saveTeam(), this, &RevampedPreBattleSelectContent::doTeamReady,
      {.apply = [](DALCEvent& reply) { player().checkAutoAssignPet(reply.esob); }});
}

Request RevampedPreBattleSelectContent::saveTeam() const {
  const std::vector<int> uids = uidsOf(members());
  if (place_.eventTeam) return EventDALC::doEventSaveTeam(place_.eventType, teamKind(), uids);
  // The cast also gives null if there is no battle at all, and the event ID is then 0.
  const auto* dungeon = dynamic_cast<const DailyDungeonBattleRef*>(battle_.get());
  const int eventID = dungeon ? dungeon->eventID() : 0;
  return CharacterDALC::doSetTeamPets(teamKind(), uids, place_.eventType, eventID);
}

void RevampedPreBattleSelectContent::doTeamReady(DALCEvent& reply) {
  // The window may have started to leave while the request was under way. The team is saved by
  // then, but no battle follows and TEAM_SAVED isn't dispatched.
  if (window_.leaving) return;
  if (place_.next) (this->*place_.next)(reply.esob);
  // Reports only the save, so it is dispatched even if `next` has refused the fight, for example
  // for lack of energy.
  dispatch(TEAM_SAVED);
}

void RevampedPreBattleSelectContent::doZoneFight(const ServerObject&) {
  // findBattle() sets nodeBattle_ only if there is a node, so this test also protects the uses of
  // node_ below.
  const bool isUnlocked = nodeBattle_ && player().zones()->nodeIsUnlocked(node_);
  if (!isUnlocked)
    return DialogManager::showError(LangBook::lookupString("battle", "hero_eligible"));

  // Precedes the energy check, so the selection is tracked even if the player can't afford the
  // battle.
  trackSelection(*node_);
  if (player().energy() < node_->energy())
    DialogManager::showErrorCode(ErrorCode::NOT_ENOUGH_ENERGY);
  else
    tellStoryAndEnter();
}

// Enters the campaign battle, after its conversation if the player hasn't seen it yet.
void RevampedPreBattleSelectContent::tellStoryAndEnter() {
  const Record<DialogRef>& story = nodeBattle_->dialogEnter();
  const bool tellsStory = story && !story->shown() && !story->frames().empty();
  if (tellsStory) {
    const auto popup = DialogPopup::play(story);
    // The battle has to wait until the conversation has ended, so the popup's event starts it.
    popup->once(event::clear, this, &RevampedPreBattleSelectContent::enterBattle);
  } else {
    GameAnalytics::trackOnce(nodeBattle_->deltadnaEnterEvent());
    enterBattle();
  }
}

void RevampedPreBattleSelectContent::enterBattle() {
  const TutorialRail* rail = player().railManager()->getActiveRail();
  // Without an active rail or a next step, the battle is entered with no message to the tutorial.
  const TutorialStep* step = rail ? rail->getNextStep() : nullptr;
  if (step && step->stepIdentifier == "Pre Battle Select")
    rail->sendTutorialStepCompleteMessage(step->stepID);
  enterNodeBattle(*node_);
}

// Serves fights against a boss as well as ordinary PvP, so both are tracked as the same event.
void RevampedPreBattleSelectContent::doPvPFight(const ServerObject& savedTeam) {
  doEventFight(savedTeam);
  AdjustController::trackEvent(AdjustActions::FIRST_PVP());
}

void RevampedPreBattleSelectContent::doEventFight(const ServerObject&) {
  // Uses remove() because close() would forfeit the entry in places where the player has one.
  ask(EventDALC::doEventBattle(place_.eventType), this, [this] { window_.remove(); },
      {.keepLoading = true});
}

void RevampedPreBattleSelectContent::doArenaOpponentSelect(const ServerObject& savedTeam) {
  const Record<EventInfoRef> event = arenaEvent();
  // The reply to the saved team carries the player's arena state, which is why `next` receives
  // that reply.
  const Arena arena = ArenaPlayerInfo::fromEsob(savedTeam);
  if (!event || !arena) {
    window_.close();  // forfeits the player's entry
    return DialogManager::showError(LangBook::lookupString("general", "event_error"));
  }

  window_.remove();  // keeps the entry
  // `event` and `arena` are local, so this doesn't depend on the window that was just removed.
  DialogManager::showDialog(openers().opponentSelect(event, arena));
}

// Returns the event that the player has entered, even if it has just ended. If it is unknown,
// returns the current event, or null if there is none.
Record<EventInfoRef> RevampedPreBattleSelectContent::arenaEvent() const {
  // Null for any other kind of battle, which leads to the current event below.
  const auto* entered = dynamic_cast<const ArenaBattleRef*>(battle_.get());
  const Record<EventInfoRef> event = entered ? entered->eventInfoRef() : nullptr;
  return event ? event : EventInfoBook::getCurrentEventInfoRef(place_.eventType);
}

// Saves a defence team, and closes the window.
void RevampedPreBattleSelectContent::doSaveAndClose() {
  AudioManager::playClick();
  // Use team_ instead of members(), because a defence team includes the boss.
  const std::vector<int> uids = uidsOf(team_);
  if (uids.empty()) return DialogManager::showError("You cannot save an empty team.");
  // With 5 slots and 3 pets, uidsOf() returns 3 numbers, and the team is refused. The boss counts
  // as a pet here.
  if (uids.size() < team_.size())
    return DialogManager::showError("You cannot save a partial team.");

  // The window closes only in the reply's handler, so it stays open while the team is being saved.
  ask(EventDALC::doEventSaveTeam(place_.eventType, teamKind(), uids), this,
      [this] { window_.close(); },
      {.apply = [](DALCEvent& reply) { player().checkAutoAssignPet(reply.esob); }});
}
