#pragma once

#include "ui/basicwindow/BasicWindow.h"

class FriendData;
class ServerObject;

// Shows when a friend last logged in and when they last sent a gift, with buttons to chat with
// them, invite them to the guild or remove them.
class FriendOptionsWindow : public BasicWindow {
 public:
  explicit FriendOptionsWindow(const Ref<FriendData>& data);
  ~FriendOptionsWindow() override;

 private:
  void update() override;
  void showDates(const ServerObject& reply);
  void chat();
  void invite();

  const Ref<FriendData> friend_;
  bool invited_ = false;
};
