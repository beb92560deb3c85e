#pragma once

#include <functional>
#include <map>
#include <ostream>
#include <string>
#include <vector>

#include "localserver/Server.h"
#include "runtime/display/Stage.h"
#include "runtime/display/Window.h"
#include "tools/Client.h"
#include "tools/Line.h"

struct DriverOptions {
  // Keeps the settings and the clock of the previous Driver, as if the player had started the game
  // again on the same machine.
  bool keepSettings = false;
  std::map<std::string, std::string, std::less<>> launch{};  // launch parameters of the game
};

struct LoginOptions {
  bool keepWindows = false;  // leaves the windows open that greet the player
};

// Plays the whole game without a screen, against its own server. The game's clock only advances on
// request, and stops while the server is working. A script therefore produces the same result on
// every machine. The game is only drawn for screenshots.
//
// Objects are identified by paths such as `BasicWindow/closeBtn` or `"Sell"` (see Sight.h). If
// several objects match, the topmost one is used. All functions throw an exception if they fail.
class Driver {
 public:
  using Parameters = std::map<std::string, std::string, std::less<>>;

  // Starts the game. The size is in pixels.
  explicit Driver(int width = 800, int height = 480, const DriverOptions& options = {});
  ~Driver();

  // Quits the game and starts it again with the same server, accounts and settings. The parameter
  // "data" starts a new server instead, with the game data in that folder.
  void restart(const Parameters& launch = {});
  // Logs in from the title screen and waits for the main screen. The account is "veteran",
  // "newcomer" or an e-mail address. Closes the windows that greet the player.
  void login(const std::string& account, const LoginOptions& options = {});

  // Returns the client of another player, and logs the player in if necessary. `name` can be an
  // account or a resident.
  Client& as(const std::string& name);
  localserver::Player& account(const std::string& name);

  void wait(double milliseconds);
  // Waits until opening and closing windows have stopped moving.
  void comeToRest();
  // Waits until `done` returns true. Returns false if this takes too long.
  bool waitFor(double milliseconds, const std::function<bool()>& done);
  // Advances the clock in one step, as if the computer had been asleep.
  void skip(double milliseconds);
  // Waits until the object appears with this text, or until it is gone. The timeout is long enough
  // for a whole battle.
  void until(const std::string& path, const std::string& text = "");
  void untilGone(const std::string& path);
  // Like until() and untilGone(), but with a short timeout, which is enough for an animation.
  void expect(const std::string& path, const std::string& text = "");
  void gone(const std::string& path);
  // Expects the object to be visible, but disabled.
  void expectGreyed(const std::string& path);

  DisplayObject& find(const std::string& path) const;
  bool has(const std::string& path) const;
  // Returns a point where a player would click the object. Waits until the object can be clicked
  // and has stopped moving. The functions below do the same if they take a path.
  Point aim(const std::string& path);
  // Returns the position of the last occurrence of these words in a text field.
  Point aimAtWords(const std::string& path, const std::string& words);

  void click(const std::string& path) { click(aim(path)); }
  void click(Point at);
  // Clicks the object whenever possible, until `goal` appears. The timeout is long enough for a
  // whole battle.
  void clickUntil(const std::string& path, const std::string& goal);
  // Starts a long press, which lasts until release() or the next press.
  void hold(const std::string& path) { hold(aim(path)); }
  void hold(Point at);
  // Moves the pointer without pressing or releasing it.
  void move(const std::string& path);
  void move(Point to);
  void release();
  void drag(const std::string& from, const std::string& to);
  void drag(Point from, Point to);
  void wheel(Point at, double delta);
  // Scrolls a list with the wheel until an object in it can be clicked.
  void scroll(const std::string& list, const std::string& path);
  void type(const std::string& text);
  // Replaces the contents of the text field at this point.
  void fill(Point at, const std::string& text);
  void key(const std::string& name);
  void setSize(int width, int height);

  // Returns the errors that were reported since the last call, but aren't shown to players: error
  // reports, staff warnings, missing text and files, and requests that the server couldn't answer.
  std::vector<std::string> unseenFlaws() { return unlessAllowed(std::exchange(noted_, {})); }
  // Returns unseenFlaws() and everything on the current screen that looks unfinished.
  std::vector<std::string> flaws();
  // Waits until the screen is at rest, and fails if there are any flaws.
  void check();
  // Ignores flaws that contain this text from now on.
  void allow(const std::string& text) { allowed_.push_back(text); }

  // Restarts the game and logs in again. Fails if the player's currencies, items or pets have
  // changed.
  void audit();
  std::string holdings() const;  // the values that audit() compares, as JSON

  // Plays randomly, and writes each step to `log` as a command of `drive`. Fails if the game gets
  // stuck on a screen, or if hardly anything could be clicked. Unless messages are being garbled,
  // unseen flaws and a failed audit() also count as failures.
  void monkey(unsigned seed, int steps, std::ostream& log);

  // Returns the class, name, box and text of the object and its descendants, one per line.
  std::string tree(const std::string& path = "") const;
  Ref<Pixels> screenshot();
  void shot(const std::string& file);

  localserver::Server& server() { return *server_; }
  Line& line() { return *line_; }

  // Whether the game keeps running during downloads and background work, as it does for players.
  bool live = false;
  // If true, shot() saves a second picture, NAME-touch.png, which marks everything that can be
  // clicked.
  bool mapsTouch = false;

  localserver::Json lastHeard;  // the last message that another player received

 private:
  void start(Parameters launch);
  void fillLoginForm(const std::string& form, const std::string& account);
  void closeGreetings();
  void press(Point at);
  void settle();
  void await(double milliseconds, const std::string& path, const std::string& text);
  void awaitGone(double milliseconds, const std::string& path);
  DisplayObject* withinReach(const std::string& path) const;
  [[noreturn]] void fail(const std::string& what) const;
  void failOn(const std::vector<std::string>& flaws) const;
  std::vector<std::string> unlessAllowed(std::vector<std::string> flaws) const;

  Ref<localserver::Server> server_;
  Ref<Line> line_ = make<Line>();
  std::map<int, Ref<Client>> others_;  // by the player's id
  Ref<Stage> stage_;
  Ref<Window> window_;
  Parameters launch_;
  bool pressed_ = false;
  std::string account_ = "veteran";  // the account that logged in last
  std::vector<std::string> noted_, allowed_;
};
