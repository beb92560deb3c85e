#pragma once

#include <string>

#include "ui/game/GameSprite.h"

class Queue;

// A ticker that shows short notices, one after another, at the upper edge of the screen.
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

  // Markup in `data` is only interpreted in global messages, which the server writes itself.
  void addToQueue(int charID, const std::string& name, int type, const std::string& data = {});

 private:
  void showNotification(const std::string& text, double seconds);
  void hide();

  const Ref<Queue> queue_;
};
