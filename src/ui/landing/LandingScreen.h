#pragma once

#include <string>

#include "Droskans.h"
#include "runtime/display/StateButton.h"
#include "ui/game/GameMovieClip.h"

class RevampedDropdown;
struct WebReply;

// The title screen: the player picks a server and presses anywhere to begin. Its closing starts the
// session.
class LandingScreen : public GameMovieClip {
 public:
  LandingScreen();
  // Its pictures take long to draw for the first time. This does it while nobody waits for them,
  // and leaves to the workers what takes more than so many milliseconds.
  static void drawAhead(double frameBudget);

  // The account of a social network that the player signed in to here; empty without one.
  const std::string& facebookID() const { return facebookID_; }
  const std::string& facebookToken() const { return facebookToken_; }

  bool doBack() override;
  void remove() override;

 private:
  void offerPlatformButtons();
  void enter();
  void loadServers();
  void onServerList(const WebReply& reply);
  void allowStart();
  void onClick(MouseEvent& event);
  void signInToFacebook();
  void fetchFacebookID();
  void toggleGamesService();
  void onGamesService();
  void showPlayerName();

  StateButton &playBtn_, &soundBtn_;
  Ref<RevampedDropdown> servers_;
  std::string facebookID_, facebookToken_;
  bool serversLoaded_ = false, canStart_ = false;
  // When it was pressed. A press beside the open list of servers only closes that.
  bool onTop_ = false;
};
