#pragma once

#include "ui/basicwindow/BasicWindow.h"

class FriendData;
class ServerObject;

// Shows a friend's last log-in and last gift, with buttons to chat with them, invite them to the
// guild or remove them.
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
