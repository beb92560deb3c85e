#pragma once

#include <string>

#include "Droskans.h"
#include "runtime/display/StateButton.h"
#include "ui/game/GameMovieClip.h"

class RevampedDropdown;
struct WebReply;

// The title screen, where the player selects a server and starts the game. The session starts when
// this screen closes.
class LandingScreen : public GameMovieClip {
 public:
  LandingScreen();
  // Draws the artwork of the title screen in advance, because this takes a long time. Anything that
  // isn't finished after `frameBudget` milliseconds is drawn by worker threads.
  static void drawAhead(double frameBudget);

  // The id and the access token of the player's account in the social network. Empty if the player
  // hasn't logged in there.
  const std::string& facebookID() const { return facebookID_; }
  const std::string& facebookToken() const { return facebookToken_; }

  bool doBack() override;
  void remove() override;

 private:
  void offerPlatformButtons();
  void arrange();
  void enter();
  void loadServers();
  void onServerList(const WebReply& reply);
  void offerRetry();
  void addServerDropdown(int selected);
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
  // True if this screen was on top when the mouse button was pressed. A click that closes the list
  // of servers mustn't start the game.
  bool onTop_ = false;
};
