#pragma once

#include <string>

#include "runtime/display/StateButton.h"
#include "ui/game/GameMovieClip.h"

class RevampedDropdown;
struct WebReply;

// The title screen: the player picks a server and presses anywhere to begin. Its closing starts the
// session.
class LandingScreen : public GameMovieClip {
 public:
  LandingScreen();

  bool doBack() override;
  void remove() override;

 private:
  void place();
  void enter();
  void onServerList(const WebReply& reply);
  void allowStart();
  void onClick(MouseEvent& event);

  StateButton &playBtn_, &soundBtn_;
  Ref<RevampedDropdown> servers_;
  bool canStart_ = false;
};
