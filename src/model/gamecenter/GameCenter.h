#pragma once

#include <string>
#include <vector>

#include "runtime/core/Dispatcher.h"

class AchievementData;

// An achievement in the games service of the device.
struct Achievement {
  enum { TYPE_STANDARD, TYPE_INCREMENTAL };
  enum { STATE_UNLOCKED, STATE_REVEALED, STATE_HIDDEN };

  static std::vector<Achievement> fromJson(const std::string& text);

  int type;
  std::string achievementID, name, description;
  int state, currentSteps, totalSteps;
};

// Dispatched by CharacterDALC::access.
class GamecenterEvent : public Event {
 public:
  static constexpr Name LOGGED_IN{"LOGGED_IN"}, ACHIEVEMENT_INFO{"ACHIEVEMENT_INFO"};

  using Event::Event;

  bool success = false;                   // set for LOGGED_IN
  std::vector<Achievement> achievements;  // set for ACHIEVEMENT_INFO
};

// Signs the player in to the games service of the device and updates their achievements there.
class GameCenter {
 public:
  static void create();

  static bool isSupported();
  static bool isLoggedIn();
  static std::string playerID();
  static std::string playerName();
  // True if the last sign-in has finished, even if it failed.
  static bool connected();

  // Signs the player in. If `force` is false, only signs in players who were signed in last time.
  // Always dispatches LOGGED_IN at the end, even after a failure. This can happen before the
  // function returns, so add listeners first.
  static void signIn(bool force);
  static void signOut();

  // Updates the player's achievements in the games service.
  static void loadAchievements();
  static void showAchievements();
  // Called when the player has reached a new rank.
  static void submitAchievement(const AchievementData& record);
};
