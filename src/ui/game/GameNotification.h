#pragma once

#include <deque>
#include <string>

#include "ui/game/Visitor.h"

// The ticker: short notices, one after another, at the top of the screen if there is room. What
// can't wait comes first, and without room it stands on an edge of the screen.
class GameNotification : public Visitor {
 public:
  enum {
    TYPE_FRIEND_LOGIN = 1,
    TYPE_FRIEND_REQUEST,
    TYPE_FRIEND_ACCEPT,
    TYPE_ITEM_OBTAIN,
    TYPE_PVP_AI_EVENT_WIN,
    TYPE_PVP_AI_EVENT_LOSE,
    TYPE_GUILD_ADDED,
    TYPE_GUILD_REMOVED,
    TYPE_GUILD_INVITED,
    TYPE_GLOBAL_MESSAGE,
    TYPE_PVE_EVENT_HIGHEST,
    TYPE_GUILD_RANK_CHANGED,
    TYPE_UPDATE_BOOSTS
  };

  GameNotification();

  // Only the data of a global message, which is the server's own text, may hold markup.
  void addToQueue(int charID, const std::string& name, int type, const std::string& data = {});
  // What the player has done, as markup: that is told however few broadcasts they want.
  void tell(const std::string& text);

 private:
  struct Notice {
    std::string text;
    bool urgent;
    double until;  // by then it has to be on the screen
  };

  std::optional<Rect> settle(const FreeRoom& room) override;
  void enter() override;
  void stay(double milliseconds) override;
  bool isUrgent() const override { return !notices_.empty() && notices_.front().urgent; }
  void add(Notice notice);
  // Writes the first one that is still news; false without one.
  bool writeNext();

  std::deque<Notice> notices_;  // the first one shows, or waits for room
  double timeLeft_ = 0;         // milliseconds; 0 before it is written
  double timeToRead_ = 0;       // of that, when another one can't wait
  double shownWidth_ = 0;       // of its text
};
