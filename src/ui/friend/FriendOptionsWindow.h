#pragma once

#include "ui/basicwindow/BasicWindow.h"

class FriendData;
class ServerObject;

// Shows when a friend last logged in and when the player last sent them a gift. Has buttons to chat
// with the friend, invite them to the guild or remove them.
class FriendOptionsWindow : public BasicWindow {
 public:
  explicit FriendOptionsWindow(const Ref<FriendData>& data);
  ~FriendOptionsWindow() override;

 private:
  void update() override;
  void showDates(const ServerObject& reply);
  void chat();
  void openChat();
  void invite();

  const Ref<FriendData> friend_;
  bool invited_ = false;
};
