#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ui/game/GameSprite.h"

class Advertising;
class Character;
class GameNotification;
class LoginResponseEvent;
class MenuScreen;
class ServerObject;

// The session controller, one for each attempt to connect. It leads from the title screen through
// the version check, the connection, the static data and the log-in to the main screen, and holds
// the player's record for as long as the connection lasts. BattleEvent.h has what is raised on it.
class Project : public GameSprite {
 public:
  // Without the title screen it starts with the version check.
  explicit Project(bool showTitle = true);

  // What was found wrong in the static data; staff players see it after the log-in.
  static std::vector<std::string>& WARNINGS;
  static void warn(const std::string& text) { WARNINGS.push_back(text); }

  // A log-out that is followed at once by a new log-in: a connection that closes then is no news.
  bool relog = false;

  Character* character() const { return character_.get(); }
  MenuScreen* menuScreen() const { return menuScreen_.get(); }
  GameNotification* notification() const { return notification_.get(); }  // the ticker
  Sprite& container() const { return *container_; }
  // Whether the background of title and log-in stands: what lies below the game is covered.
  bool hasLoginBackground() const { return loginBackground_; }

  // Ties an account of another network, chosen on the title screen, to the player's.
  void doLinkPlatform();

  // Makes the player of an account log-in's answer the one who plays. An answer that lacks what a
  // record needs is a failed log-in, and false.
  bool loginPlayerFromEsObject(const ServerObject& answer);
  void setCharacter(const Ref<Character>& character);

  // Takes the main screen's container off the display and back, around battles.
  void hide();
  void show();
  void hideMenu();
  void showMenu();

  void remove() override;

 private:
  void created() override;

  void showTitle();
  void doCheckVersion();
  // A file that can't be read, for which `accepts` gives none, is no new version.
  void checkVersionFile(const std::string& address,
                        std::optional<bool> (*accepts)(const std::string& file), int error);
  void doConnect();
  void doLibraryLogin();
  void onLibraryLogin(LoginResponseEvent& event);
  void parseData(const ServerObject& answer);
  void build(const ServerObject& data);
  void failLogin(int code);
  void doLogin();
  void showEmailLogin();
  void doLoginPlatform();
  void sendLoginPlatform(const std::string& advertisingID, bool optout);
  void clear();
  void showLoginBackground(double alpha = 1);
  void onMenuClosed();

  const bool startsWithTitle_;
  std::string socialID_, socialToken_;
  Ref<Advertising> advertising_;
  Ref<GameSprite> loginBackground_;  // until a wipe has brought the main screen in
  Ref<Sprite> container_;
  Ref<Character> character_;
  Ref<MenuScreen> menuScreen_;
  Ref<GameNotification> notification_;
};
