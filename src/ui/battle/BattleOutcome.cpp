#include "ui/battle/BattleOutcome.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/EventDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/adjust/AdjustController.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Errors.h"
#include "ui/battle/BattleNotices.h"
#include "ui/battle/BattlePlugin.h"
#include "ui/battle/BattleScreen.h"
#include "ui/battle/defeat/RevampedDefeatWindow.h"
#include "ui/battle/victory/RevampedVictoryWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Effects.h"

using namespace EsConstants;
using namespace GameAnalyticsEventIDs;

namespace {

constexpr int MAX_STARS = 3;
constexpr double BOSS_DELAY = 2.5;  // seconds to show the boss falling

GameAnalytics::Data placeOf(const ZoneNodeBattleRef& battle) {
  return {{"nodeID", battle.nodeID()},
          {"battleIndex", battle.index()},
          {"zoneID", battle.zoneID()},
          {"difficulty", battle.difficulty()}};
}

GameAnalytics::Data fightOf(const ZoneNodeBattleRef& battle) {
  GameAnalytics::Data data = placeOf(battle);
  data.emplace_back("isTutorial", !player().railManager()->tutorialComplete());
  return data;
}

void trackDefeat(const ZoneNodeBattleRef& battle, bool conceded) {
  if (conceded) return GameAnalytics::track(ZONE_FIGHT_QUIT, placeOf(battle));
  GameAnalytics::instance().trackEventOnce(GameAnalyticsCategory::DESIGN, FIRST_NODE_LOSS,
                                           fightOf(battle));
  GameAnalytics::track(ZONE_FIGHT_LOSS, fightOf(battle));
}

void trackVictory(const ZoneNodeRef& node, const ZoneData& progress) {
  // Despite its name, this event is sent after each victory until the zone has been completed.
  const bool zoneIsIncomplete = progress.completes() == 0;
  if (zoneIsIncomplete) {
    GameAnalytics::track(
        ZONE_COMPLETE,
        {{"zoneID", node.zoneID()}, {"zoneName", node.name()}, {"difficulty", node.difficulty()}});
  }
  if (node.difficulty() != ZoneDifficultyRef::TYPE_STORY) return;

  const std::string token = AdjustActions::getZoneNodeAdjustActions(node.zoneID(), node.id());
  if (!token.empty()) AdjustController::trackEvent(token);
}

// Returns the player's progress in the battle's zone, creating it if necessary.
Ref<ZoneData> progressOf(const ZoneNodeBattleRef& battle) {
  player().zones()->addZoneData(make<ZoneData>(*battle.zoneDifficultyRef()));
  return player().zones()->getZoneData(battle.zoneID(), battle.difficulty());
}

// Creates new items on each call, because the victory window modifies them.
BattleRewards rewardsOf(const ServerObject& results) {
  return {.items = itemsOf(results),
          .gold = std::max(results.getInteger(BATTLE_GOLD), 0),
          .exp = std::max(results.getInteger(BATTLE_EXP), 0),
          .points = results.getInteger(BATTLE_POINTS, 0)};
}

int starsOf(const ServerObject& results) {
  return std::min(results.getInteger(ZONE_STARS, ZoneData::noDataExists), MAX_STARS);
}

// Throws if the stars or the reset stamp are invalid.
void checkProgress(const ServerObject& results) {
  starsOf(results);
  results.getNumber(ZONE_RESET_STAMP, 0);
}

// Adds the rewards to the player's record. Throws before changing anything if the results are
// invalid.
void credit(const ServerObject& results) {
  const BattleRewards rewards = rewardsOf(results);
  const int bps = results.getInteger(BATTLE_BPS);
  checkProgress(results);

  // Add as floating-point numbers, so that huge sums don't overflow.
  player().addItems(rewards.items);
  player().setGold(toInt(double(player().gold()) + rewards.gold));
  player().setBps(toInt(double(player().bps()) + bps));
  player().setExp(toInt(double(player().exp()) + rewards.exp));
}

// Updates the arena standing from the results. Discards the standing if the results are invalid.
void readStanding(const ServerObject& results) {
  const auto& standing = EventDALC::arenaVictoryData();
  if (!standing) return;
  try {
    standing->updateNextValuesFromEsObject(results);
  } catch (const std::exception&) {
    EventDALC::cleanArenaVictoryData();
    throw;
  }
}

}  // namespace

void BattleOutcome::onComplete(const BattlePlayer* winner) {
  if (complete_) return;
  complete_ = true;
  GameAnalytics::trackOnce(FIRST_NODE_COMPLETE);
  stopBattle();

  // The server may not say who has won. If no results follow either, the pause button ends the
  // battle.
  if (winner) onWinnerKnown(*winner);
}

void BattleOutcome::stopBattle() {
  MenuOpeners::get().closeChat();
  AudioManager::stopMusic();
  screen_.endTurns();
}

void BattleOutcome::onWinnerKnown(const BattlePlayer& winner) {
  screen_.battleLog().addText(winner.coloredName() + " is victorious!");
  defeated_ = !winner.isMe();
  if (defeated_) showDefeat();
  screen_.clearBackListener();
  ServerPlugin::leaveRoom(screen_.room().zoneId, screen_.room().id);
}

void BattleOutcome::showDefeat() {
  if (const auto* battle = screen_.data().nodeBattle()) trackDefeat(*battle, conceded_);
  EventDALC::cleanArenaVictoryData();

  const auto window = make<RevampedDefeatWindow>();
  completeAfter(*window, event::clear);
  Util::tweenIn(window, {.dy = -Util::TWEEN_POSITION_OFFSET});
  DialogManager::showDialog(window);
  window->letClicksThrough();

  // A player who concedes can still have pets that haven't fainted.
  const bool allHaveFainted = screen_.battlePlayer().isDead();
  if (allHaveFainted) screen_.plugin().sendResults();
}

void BattleOutcome::takeResults(const ServerObject& results) {
  if (credited_ || results.has(ACTION_ERROR)) return;
  guarded([&] {
    credit(results);
    credited_ = true;
  });
}

void BattleOutcome::onResults(const ServerObject& results) {
  if (results_) return;
  const bool refused = results.has(ACTION_ERROR);
  if (refused || !credited_) return onInvalidResults(refused);
  results_ = results;
  if (!defeated_) showVictory();  // the defeat window is already open
}

// Tells the player that the battle doesn't count, because the server has refused the results
// (`refused`) or because they can't be read.
void BattleOutcome::onInvalidResults(bool refused) {
  const std::string error = LangBook::lookupString("error", "battle_error");
  const bool won = complete_ && !defeated_;
  if (won) {
    // Without results there is no victory window, so this message has to end the battle.
    DialogManager::tell(LangBook::lookupString("general", "error"), error, this,
                        [this] { screen_.complete(); });
    return;
  }

  // A defeat brings no rewards, so it doesn't matter if its results can't be read.
  if (refused) DialogManager::showError(error);
}

void BattleOutcome::showVictory() {
  switch (screen_.kind().victory) {
    using enum BattleKind::Victory;
    case noWindow:
      break;
    case node:
      recordNodeVictory();
      createVictoryScreen();
      break;
    case window:
      completeAfter(generateVictoryWindow(starsOf(*results_)), event::clear);
      break;
    case raid:
      completeAfter(generateVictoryWindow(0), event::clear);
      GuildRaidDALC::raise(GuildRaidDALCEvent::GUILD_RAID_BATTLE_COMPLETE);
      break;
    case arena:
      showArenaVictory();
      break;
  }
}

// Shows the victory window, and then the arena's own window.
void BattleOutcome::showArenaVictory() {
  RevampedVictoryWindow& window = generateVictoryWindow(0);
  window.hideHome();
  window.once(event::clear, this, &BattleOutcome::onArenaVictoryClose);
  readStanding(*results_);
}

void BattleOutcome::recordNodeVictory() {
  const ZoneNodeBattleRef* battle = screen_.data().nodeBattle();
  if (!battle) return;
  GameAnalytics::track(ZONE_FIGHT_WIN, fightOf(*battle));
  const auto progress = progressOf(*battle);
  if (!progress) return;

  const int node = battle->nodeID();
  progress->setNodeCompleteCount(node, progress->getNodeCompleteCount(node) + 1);
  progress->setResetStamp(results_->getNumber(ZONE_RESET_STAMP, 0));
}

bool BattleOutcome::windowShouldBeCreated() const {
  return ServerPlugin::getDate() - windowCreateTime_ > 3000;
}

bool BattleOutcome::createVictoryScreen(VictoryTiming timing) {
  if (!results_ || screen_.kind().victory != BattleKind::Victory::node) return false;
  windowCreateTime_ = ServerPlugin::getDate();

  const ZoneNodeBattleRef* battle = screen_.data().nodeBattle();
  const bool hasBoss = battle && battle->nodeRef()->isBossNode();
  if (timing.bossDelay && hasBoss)
    Loop::later(BOSS_DELAY, this, [this] { completeBattleWithVictoryScreen(); });
  else
    completeBattleWithVictoryScreen();
  return true;
}

void BattleOutcome::completeBattleWithVictoryScreen() {
  const int stars = starsOf(*results_);
  if (!starsRecorded_) recordStars(stars);
  completeAfter(generateVictoryWindow(stars), event::clear);
}

// Records the stars of a campaign battle, and the zone if this victory has completed it.
void BattleOutcome::recordStars(int stars) {
  const ZoneNodeBattleRef* battle = screen_.data().nodeBattle();
  const auto progress = battle ? progressOf(*battle) : nullptr;
  if (!progress) return;
  starsRecorded_ = true;

  const auto node = battle->nodeRef();
  if (stars > progress->getStarsForNode(node->id())) progress->setStarsForNode(node->id(), stars);

  // Each victory at the last node counts as another completion of the zone.
  const bool completesZone = node->completeZone() && player().zones()->nodeIsCompleted(node);
  if (completesZone) progress->setCompletes(progress->completes() + 1);
  trackVictory(*node, *progress);
}

// Shows a victory window, which divides the experience among the pets.
RevampedVictoryWindow& BattleOutcome::generateVictoryWindow(int stars) {
  BattleRewards rewards = rewardsOf(*results_);
  rewards.exp = takeExpForPets(rewards.exp);
  const auto window = make<RevampedVictoryWindow>(rewards, screen_.type(), stars);
  DialogManager::showDialog(window);
  window->letClicksThrough();  // the player may be clicking on the battlefield

  const bool isArena = screen_.kind().victory == BattleKind::Victory::arena;
  if (!isArena) Util::tweenIn(window, {.dy = -Util::TWEEN_POSITION_OFFSET});
  screen_.clearBackListener();
  return *window;
}

// Returns the experience that a victory window may give to the pets. This is 0 for all windows
// after the first one.
int BattleOutcome::takeExpForPets(int exp) {
  if (expSplit_) return 0;
  expSplit_ = true;
  return exp;
}

void BattleOutcome::onArenaVictoryClose() {
  const auto standing = EventDALC::arenaVictoryData();
  EventDALC::cleanArenaVictoryData();
  if (!standing) return screen_.complete();

  const auto window = arenaVictoryWindow(*standing);
  completeAfter(*window, event::close);
  DialogManager::showDialog(window);
}

// Completes the battle when the window dispatches `closed`. If the player wants to repeat the
// battle instead, stops it and tells the project.
void BattleOutcome::completeAfter(GameSprite& window, Name closed) {
  window.once(closed, this, [this] { screen_.complete(); });
  window.once(BattleEvent::BATTLE_RESET, this, [this] {
    screen_.plugin().clear();
    Droskans::PROJECT()->dispatch(BattleEvent::BATTLE_RESET);
  });
}
