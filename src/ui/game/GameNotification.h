#pragma once

#include <string>

#include "ui/game/GameSprite.h"

class Queue;

// The ticker: short notices, one after another, on the upper edge of the screen. It is slim enough
// to hide nothing there, whatever is open.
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

 private:
  void showNotification(const std::string& text, double seconds);
  void hide();

  const Ref<Queue> queue_;
};
