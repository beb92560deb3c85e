#pragma once

#include "ui/basicwindow/BasicWindow.h"

class FriendData;
class ServerObject;

// One friend: when they were last here and last got a gift, and what can be done with them.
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
