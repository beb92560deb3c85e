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

// Plays the whole game without a screen, against a server of its own and on a clock that only moves
// when told. The clock stands still while the server works, so the same script gives the same
// result on every machine, also over a slow Line. Nothing is drawn but for a screenshot.
//
// Objects are named by paths such as `BasicWindow/closeBtn` or `"Sell"` (see Sight.h); of several
// the topmost is meant. What fails throws.
class Driver {
 public:
  using Parameters = std::map<std::string, std::string, std::less<>>;

  // Starts the game as `run` does, with these launch parameters. It may keep the settings of an
  // earlier Driver.
  explicit Driver(int width = 800, int height = 480, bool keepSettings = false,
                  const Parameters& launch = {});
  ~Driver();

  // Ends the game and starts it anew. The server, its accounts and the settings stay. With
  // "data", the folder of another game's data, it is that game, on a new server.
  void restart(const Parameters& launch = {});
  // From the start to the main screen, as "veteran", "newcomer" or under an e-mail address. Unless
  // told to keep them, it closes the windows that greet the player.
  void login(const std::string& account, bool keepWindows = false);

  // Another player, who is logged in over the wire from now until leave(): an account or a
  // resident, by the names that the server's switches know.
  Client& as(const std::string& name);
  localserver::Player& account(const std::string& name);

  void wait(double milliseconds);
  // Until what has opened or closed stands still.
  void comeToRest();
  // At most so long; false when it is not done by then.
  bool waitFor(double milliseconds, const std::function<bool()>& done);
  // Time passes at once, as after the machine slept.
  void skip(double milliseconds);
  // Waits until it is there and says these words, or is there no more. That may take a battle.
  void until(const std::string& path, const std::string& text = "");
  void untilGone(const std::string& path);
  // The same for what is due at once: it has the time of an animation.
  void expect(const std::string& path, const std::string& text = "");
  void gone(const std::string& path);
  // It is in sight, and only its own state keeps clicks off.
  void expectGreyed(const std::string& path);

  DisplayObject& find(const std::string& path) const;
  bool has(const std::string& path) const;
  // Where a player would press it. Waits a while for it to be there, at rest and within reach; so
  // does all that takes a path below.
  Point aim(const std::string& path);
  // The last place in a text field where these words stand.
  Point aimAtWords(const std::string& path, const std::string& words);

  void click(const std::string& path) { click(aim(path)); }
  void click(Point at);
  // Clicks it whenever it is within reach, until the other is there. That may take a battle.
  void clickUntil(const std::string& path, const std::string& goal);
  // A long press, which lasts until release() or the next press.
  void hold(const std::string& path) { hold(aim(path)); }
  void hold(Point at);
  // The pointer goes there, pressed or not.
  void move(const std::string& path);
  void move(Point to);
  void release();
  void drag(const std::string& from, const std::string& to);
  void drag(Point from, Point to);
  void wheel(Point at, double delta);
  // Turns the wheel over a list until something in it is within reach.
  void scroll(const std::string& list, const std::string& path);
  void type(const std::string& text);
  // Types it into the field there, in place of what that holds.
  void fill(Point at, const std::string& text);
  void key(const std::string& name);
  void setSize(int width, int height);

  // What went wrong since the last call without showing: error reports, staff warnings, missing
  // texts and files, requests that the server could not answer. A line each.
  std::vector<std::string> unseenFlaws() { return unlessAllowed(std::exchange(noted_, {})); }
  // Those, and what a player would take for unfinished on the screen now.
  std::vector<std::string> flaws();
  // Lets the screen come to rest, and fails when there are any.
  void check();
  // Flaws with this in their line are meant, from now on.
  void allow(const std::string& text) { allowed_.push_back(text); }

  // Starts the game anew, and fails unless a new log-in gives the player the currencies, items and
  // pets that the game had.
  void audit();
  std::string holdings() const;  // as the game has them, in JSON

  // Plays at random and writes each step, before it is taken, as a command of `drive`. Fails on a
  // screen with no way on and when it has seen next to nothing. Unless the line garbles, it also
  // fails on what goes wrong unseen, and ends with an audit.
  void monkey(unsigned seed, int steps, std::ostream& log);

  // What is on the stage at or below an object: class, name, box and text, a line each.
  std::string tree(const std::string& path = "") const;
  Ref<Pixels> screenshot();
  void shot(const std::string& file);

  localserver::Server& server() { return *server_; }
  Line& line() { return *line_; }

  // Downloads and what is done beside the loop take their time, as for a player, and no frame waits
  // for them.
  bool live = false;
  // Whether shot() leaves a second picture, NAME-touch.png, with what takes a press.
  bool mapsTouch = false;

  localserver::Json lastHeard;  // by another player of a script

 private:
  void start(Parameters launch);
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
  std::string account_ = "veteran";  // who logged in last
  std::vector<std::string> noted_, allowed_;
};
