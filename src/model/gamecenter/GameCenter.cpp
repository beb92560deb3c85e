/*
 * Signs the player in to the games service through the native bridge and brings the achievements
 * there up to date. signIn() starts a timer and a request, and both the answer and the timeout end
 * in finishSignIn(), which dispatches LOGGED_IN through CharacterDALC::access. loadAchievements()
 * asks for the service's records, and onAchievements() compares them with the player's own.
 * Android counts steps that are added up, while other systems get a percentage of the whole. The
 * sign-in state and its timer live in one shared GamesService.
 */
#include "model/gamecenter/GameCenter.h"

#include <algorithm>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "extensions/DroskansNative.h"
#include "model/achievements/AchievementBook.h"
#include "model/achievements/Achievements.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/utility/SaveState.h"
#include "runtime/device/Device.h"
#include "utility/UntrustedJson.h"

namespace {

// Time limits for signing in, in seconds. They must be shorter than the timeout of the loading
// window.
constexpr double AUTOMATIC_TIMEOUT = 8, FORCED_TIMEOUT = 50;

DroskansNative& bridge() { return DroskansNative::instance(); }
bool onAndroid() { return AppInfo::platform() == AppInfo::PLATFORM_ANDROID; }

// Adds steps to an achievement. For an achievement without steps, the service expects 0.
void submitSteps(const AchievementRef& achievement, int steps) {
  // Steps can be 0 or negative when the service has already counted as many as the player has.
  if (achievement.googAchieveID().empty() || steps <= 0) return;
  bridge().submitAchievement(achievement.googAchieveID(), achievement.getMaxRank() > 1 ? steps : 0);
}

void submitPercentage(const AchievementRef& achievement, int rank) {
  if (achievement.iosAchieveID().empty() || rank <= 0) return;
  // Rank 3 of 10 gives 30. A rank above the maximum, such as 12 of 10, is divided by itself and
  // gives 100. The divisor is at least 1 because the rank is positive here.
  bridge().submitAchievement(achievement.iosAchieveID(),
                             100.0 * rank / std::max(achievement.getMaxRank(), rank));
}

// Returns how many steps of an achievement the service has counted.
int countedSteps(const std::vector<Achievement>& achievements, const std::string& id) {
  const auto found = std::ranges::find(achievements, id, &Achievement::achievementID);
  // An achievement that the service doesn't list counts as 0 steps, so its whole rank gets
  // submitted.
  return found == achievements.end() ? 0 : std::max(found->currentSteps, 0);
}

struct GamesService : Object {
  bool connected = false;
  Ref<Timer> timeout;

  void onSignIn(DroskansNativeEvent& reply) {
    const bool success = UntrustedJson::parse(reply.params)["Success"].text() == "true";
    // Remembered for the next start: signIn(false) only contacts the service if this is true.
    Droskans::SAVE_STATE().setGcLoggedIn(success);
    finishSignIn(success);
  }

  void finishSignIn(bool success) {
    // Without this, the timer could still report a failure after the answer has arrived.
    if (timeout) timeout->stop();
    // This means that the attempt is over, not that it worked. The result is in the event.
    connected = true;
    GamecenterEvent event(GamecenterEvent::LOGGED_IN);
    event.success = success;
    CharacterDALC::access.dispatch(event);
  }

  // Submits the progress that the service doesn't know yet.
  void onAchievements(DroskansNativeEvent& reply) {
    const Character* player = Character::current();
    if (!player) return;
    // Submitted steps can't be taken back, so ignore an invalid reply.
    if (onAndroid() && !UntrustedJson::parse(reply.params).exists()) return;

    GamecenterEvent event(GamecenterEvent::ACHIEVEMENT_INFO);
    event.achievements = Achievement::fromJson(reply.params);
    for (const Ref<AchievementData>& record : player->achievements()->allCurrentAchieves()) {
      const Record<AchievementRef> achievement = record->achievementRef();
      if (!achievement) continue;

      if (onAndroid()) {
        const int counted = countedSteps(event.achievements, achievement->googAchieveID());
        // With rank 7 and 4 counted steps, this adds the missing 3.
        submitSteps(*achievement, record->rank() - counted);
      } else {
        // A percentage states the total, so the count from the service isn't needed.
        submitPercentage(*achievement, record->rank());
      }
    }
    // The event holds the steps as they were before the submissions above.
    if (onAndroid()) CharacterDALC::access.dispatch(event);
  }
};

GamesService& service() { return Device::service<GamesService>(); }

}  // namespace

std::vector<Achievement> Achievement::fromJson(const std::string& text) {
  std::vector<Achievement> list;
  for (const UntrustedJson& entry : UntrustedJson::parse(text)["Achievements"].list()) {
    list.push_back({.type = entry["type"].integer(),
                    .achievementID = entry["achievementID"].text(),
                    .name = entry["name"].text(),
                    .description = entry["description"].text(),
                    .state = entry["state"].integer(),
                    .currentSteps = entry["currentSteps"].integer(),
                    .totalSteps = entry["totalSteps"].integer()});
  }
  return list;
}

void GameCenter::create() { bridge().gameCenterCreate(); }
bool GameCenter::isSupported() { return bridge().isGameCenterSupported(); }
bool GameCenter::isLoggedIn() { return bridge().isPlayerAuthenticated(); }
std::string GameCenter::playerID() { return bridge().getGameCenterPlayerID(); }
std::string GameCenter::playerName() { return bridge().getGameCenterPlayerName(); }
bool GameCenter::connected() { return service().connected; }

void GameCenter::signIn(bool force) {
  GamesService& games = service();
  const bool wanted = force || Droskans::SAVE_STATE().gcLoggedIn();
  if (!wanted || !isSupported()) {
    games.finishSignIn(false);  // callers may be waiting for LOGGED_IN
    return;
  }

  // The timer of an earlier attempt would otherwise end this one too soon.
  if (games.timeout) games.timeout->stop();
  const double seconds = force ? FORCED_TIMEOUT : AUTOMATIC_TIMEOUT;
  games.timeout = Timer::once(1000 * seconds, &games, [&games] { games.finishSignIn(false); });

  // An answer that arrives after the time limit still counts.
  bridge().once(DroskansNativeEvent::GCLOGIN, &games, &GamesService::onSignIn);
  // The listener must be in place before the request, in case the answer comes at once.
  bridge().gameCenterSignin();
}

void GameCenter::signOut() {
  bridge().gameCenterSignout();
  service().connected = false;
  // Keeps the next signIn(false) from signing the player in again.
  Droskans::SAVE_STATE().setGcLoggedIn(false);
}

void GameCenter::loadAchievements() {
  bridge().once(DroskansNativeEvent::ACHIEVEMENT_INFO, &service(), &GamesService::onAchievements);
  bridge().achievementInfo();
}

void GameCenter::showAchievements() {
  if (AppInfo::isMobile()) bridge().showAchievements();
}

void GameCenter::submitAchievement(const AchievementData& record) {
  if (!AppInfo::isMobile() || !isLoggedIn()) return;
  // On Android each call adds one step, so it must come once per new rank. Elsewhere, repeating a
  // call submits the same percentage again.
  if (onAndroid())
    submitSteps(*record.achievementRef(), 1);
  else
    submitPercentage(*record.achievementRef(), record.rank());
}
