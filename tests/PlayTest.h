#pragma once

#include <gmock/gmock.h>
#include <memory>
#include <source_location>

#include "model/character/CurrentPlayer.h"
#include "runtime/display/TextField.h"
#include "tools/Driver.h"
#include "tools/Script.h"

// Runs the whole game with its own server, starting at the title screen. Derived classes can pass a
// game that all of their tests share.
struct PlayTest : testing::Test {
  explicit PlayTest(std::shared_ptr<Driver> game = std::make_shared<Driver>())
      : driver_(std::move(game)) {}

  // Runs script commands. If one fails, the error names the command and the caller's line.
  void play(const std::vector<std::string>& lines,
            std::source_location from = std::source_location::current()) {
    for (const std::string& line : lines) try {
        Script(game).run(line);
      } catch (const std::exception& error) {
        throw std::runtime_error(std::string(from.file_name()) + ":" + std::to_string(from.line()) +
                                 ": " + line + ": " + error.what());
      }
  }
  // Runs a command that changes the server, such as "lag 300". They are listed in tests/README.md.
  void tellServer(const std::string& command) {
    ASSERT_EQ(game.server().control(command), "ok") << command;
  }
  // Sends a message to all players, and waits until the game has received it.
  void push(const DALCAction& message,
            const localserver::Json& data = localserver::Json::object()) {
    pushToAll(game.server(), message, data);
    game.wait(100);
  }
  // Closes the dialog that shows this message.
  void dismiss(const std::string& message) {
    game.expect("RevampedDialogWindow", message);
    game.click("RevampedDialogWindow/closeBtn");
    game.gone("RevampedDialogWindow");
  }
  TextField& field(const std::string& path) { return dynamic_cast<TextField&>(game.find(path)); }
  std::string text(const std::string& path) { return field(path).text(); }
  void fill(const std::string& path, const std::string& text) {
    game.aim(path);
    field(path).setText(text);
  }
  // Logs in again, and fails if the player's currencies, items or pets have changed.
  void expectServerAgrees() { game.audit(); }

 private:
  const std::shared_ptr<Driver> driver_;

 public:
  Driver& game = *driver_;
};
