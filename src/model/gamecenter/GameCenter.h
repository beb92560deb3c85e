#pragma once

#include <string>
#include <vector>

#include "runtime/core/Dispatcher.h"

class AchievementData;

// An achievement as the device's store keeps it.
struct Achievement {
  enum { TYPE_STANDARD, TYPE_INCREMENTAL };
  enum { STATE_UNLOCKED, STATE_REVEALED, STATE_HIDDEN };

  static std::vector<Achievement> fromJson(const std::string& text);

  int type;
  std::string achievementID, name, description;
  int state, currentSteps, totalSteps;
};

// Raised on CharacterDALC.
class GamecenterEvent : public Event {
 public:
  static constexpr Name LOGGED_IN{"LOGGED_IN"}, ACHIEVEMENT_INFO{"ACHIEVEMENT_INFO"};

  using Event::Event;

  bool success = false;                   // of LOGGED_IN
  std::vector<Achievement> achievements;  // of ACHIEVEMENT_INFO
};

// The games service of a device: who is signed in to it, and the player's achievements there.
class GameCenter {
 public:
  static void create();

  static bool isSupported();
  static bool isLoggedIn();
  static std::string playerID();
  static std::string playerName();
  // Whether the last signIn() has come to its end, good or bad.
  static bool connected();

  // Unless forced only for a player who was signed in last time. Always ends with LOGGED_IN: within
  // the call when no attempt is made, and well before a loading window would end the session when
  // the device stays silent.
  static void signIn(bool force);
  static void signOut();

  // Brings the store up to date with the player's achievements.
  static void loadAchievements();
  static void showAchievements();
  // Tells the store of a rank that was just reached.
  static void submitAchievement(const AchievementData& record);
};
