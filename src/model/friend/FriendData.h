#pragma once

#include <string>

#include "es/ServerObject.h"
#include "runtime/core/Dispatcher.h"

// A friend of the player. Dispatches event::change when the friend goes online or offline.
class FriendData : public Dispatcher {
 public:
  explicit FriendData(const ServerObject& object);
  static Ref<FriendData> fromEsObject(const ServerObject& object) {
    return make<FriendData>(object);
  }

  int charID() const { return charID_; }
  const std::string& name() const { return name_; }
  const std::string& playerID() const { return playerID_; }
  int level() const { return level_; }
  int guildID() const { return guildID_; }  // 0 or negative if not in a guild
  const std::string& guildInitials() const { return guildInitials_; }

  bool online() const { return online_; }
  bool offline() const { return !online_; }
  void setOnline(bool online);

 private:
  int charID_;
  std::string name_, playerID_;
  int level_, guildID_;
  std::string guildInitials_;
  bool online_;
};

// A friend request from another player.
struct RequestData {
  int charID = 0;
  std::string name;

  static RequestData fromEsObject(const ServerObject& object);
};
