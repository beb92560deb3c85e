#pragma once

#include <optional>

#include "ui/game/GameSprite.h"

class Queue;
class Timer;

// The ticker at the top of the screen: short notices, one after another.
class GameNotification : public GameSprite {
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
  ~GameNotification() override;

  // Only the data of a global message, which is the server's own text, may hold markup.
  void addToQueue(int charID, const std::string& name, int type, const std::string& data = {});
  // What the player has done, as markup: that is told however few broadcasts they want.
  void tell(const std::string& text);

 private:
  void showNotification(const std::string& text);
  void keepClear();
  void hide();

  Ref<Queue> queue_;
  Ref<Timer> watch_;  // while it shows
  std::optional<double> restY_;
};
