#pragma once

#include <string>
#include <vector>

#include "ui/game/GameSprite.h"

class Advertising;
class Character;
class ConnectionResponseEvent;
class GameNotification;
class LoginResponseEvent;
class MenuScreen;
class ServerObject;
enum class VersionCheck;

// Controls a session: shows the title screen, checks the version, connects, loads the game data,
// logs the player in and opens the main screen. Owns the player's record until the connection
// closes. BattleEvent.h lists the events that it dispatches.
class Project : public GameSprite {
 public:
  // If `showTitle` is false, skips the title screen and starts with the version check.
  explicit Project(bool showTitle = true);

  // Problems found in the game data. Staff members see them after login.
  static std::vector<std::string>& WARNINGS;
  static void warn(const std::string& text) { WARNINGS.push_back(text); }

  // True while the player is being logged out and in again. No error is shown if the connection
  // closes during this time.
  bool relog = false;

  Character* character() const { return character_.get(); }
  MenuScreen* menuScreen() const { return menuScreen_.get(); }
  // The ticker for short messages.
  GameNotification* notification() const { return notification_.get(); }
  Sprite& container() const { return *container_; }
  // True if the background of the title and login screens is visible.
  bool hasLoginBackground() const { return loginBackground_; }

  // Links the social network account from the title screen to the player's account.
  void doLinkPlatform();

  // Creates the player's record from the answer to a login and opens the main screen. If the answer
  // is incomplete, shows an error and returns false.
  bool loginPlayerFromEsObject(const ServerObject& answer);
  void setCharacter(const Ref<Character>& character);

  // hide() removes the main screen's container from the display before a battle, and show() adds it
  // again afterwards.
  void hide();
  void show();
  void hideMenu();
  void showMenu();

  void remove() override;

 private:
  void created() override;

  void showTitle();
  void doCheckVersion();
  // Downloads a file and passes it to `check`. Shows `error` if this version is rejected.
  void checkVersionFile(const std::string& address, VersionCheck (*check)(const std::string& file),
                        int error);
  void onVersionChecked(VersionCheck result, int error);
  void doConnect();
  void onConnected(ConnectionResponseEvent& response);
  void doLibraryLogin();
  void onLibraryLogin(LoginResponseEvent& event);
  void parseData(const ServerObject& answer);
  void build(const ServerObject& data);
  void onPlatformLinked(const ServerObject& answer, const std::string& linkID);
  void onLinkFailed(int error);
  void failLogin(int code);
  void doLogin();
  void showEmailLogin();
  void doLoginPlatform();
  void sendLoginPlatform(const std::string& advertisingID = "", bool optout = false);
  void openMenu();
  void clear();
  void showLoginBackground(double alpha = 1);
  void onMenuClosed();
  void logInAgain();

  const bool startsWithTitle_;
  std::string socialID_, socialToken_;
  Ref<Advertising> advertising_;
  Ref<GameSprite> loginBackground_;  // null after the transition to the main screen
  Ref<Sprite> container_;
  Ref<Character> character_;
  Ref<MenuScreen> menuScreen_;
  Ref<GameNotification> notification_;
};
