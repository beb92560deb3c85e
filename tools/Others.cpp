#include "tools/Others.h"

#include <regex>

#include "localserver/Switches.h"
#include "plugins/ServerPlugin.h"

using localserver::Json;

namespace {

// The kind of a request or message
struct Kind {
  int dalc, action;
};

// Reads "battle", or the number of a data-access class.
int readDalc(Words& words) {
  if (words.atNumber()) return words.integer();
  const std::string word = words.word();
  if (word != "battle")
    throw std::runtime_error(word + " is neither the number of a class nor \"battle\"");
  return ServerPlugin::BATTLE_PLUGIN;
}

// Reads a kind such as "8 14" or "battle 6".
Kind readKind(Words& words) {
  const int dalc = readDalc(words);
  const int action = words.integer();
  return {dalc, action};
}

// Returns the value of a placeholder in a script:
//   $NAME           the player's id
//   $NAME/PATH      a value in the player's account
//   $/PATH          a value in the last message
//   $adminPassword  the hash that a staff login sends
Json valueOf(Driver& game, const std::string& name, const std::string& place) {
  if (name == "adminPassword")
    return ServerPlugin::generateHash(game.server().settings.adminPassword);
  const Json::json_pointer pointer(place);
  if (name.empty()) return game.lastHeard.at(pointer);
  const localserver::Player& player = game.account(name);
  return place.empty() ? Json(player.id) : player.state().at(pointer);
}

// Reads the JSON at the end of a command, and replaces its placeholders with their values.
Json readValues(Driver& game, Words& words) {
  // Also match quoted texts, because a "$" in them isn't a placeholder.
  static const std::string quotedText = R"("(?:[^"\\]|\\.)*")";
  static const std::string name = R"(([\w@.]*))", path = R"(((?:/\w+)*))";
  static const std::regex textOrPlaceholder(quotedText + R"(|\$)" + name + path);

  std::string json, rest = words.rest();
  std::smatch found;
  while (std::regex_search(rest, found, textOrPlaceholder)) {
    const auto& foundName = found[1];
    const auto& foundPath = found[2];
    json += found.prefix();
    if (foundName.matched)
      json += valueOf(game, foundName, foundPath).dump();
    else
      json += found.str();
    rest = found.suffix().str();
  }
  json += rest;
  return json.empty() ? Json::object() : Json::parse(json);
}

// Returns the last `most` messages, newest at the end. Cuts each off after `width` characters.
std::string listOf(const std::vector<ServerObject>& messages, std::size_t most, std::size_t width) {
  const std::size_t count = std::min(most, messages.size());
  std::ostringstream text;
  for (const ServerObject& message : std::span(messages).last(count)) {
    const int dalc = message.getInteger(EsConstants::DALC_ID, 0);
    const int action = message.getInteger(EsConstants::ACTION_TYPE, 0);
    text << "  " << dalc << " " << action << " " << message.dump().substr(0, width) << "\n";
  }
  return text.str();
}

// Returns the error code. In a battle, the error can also be a string, which counts as code 1.
int refusalIn(const ServerObject& answer) {
  return answer.isString(EsConstants::ACTION_ERROR) ? 1 : errorOf(answer);
}

constexpr int ACCEPTED = 0;

// Sends the request in `words`. Fails unless the server rejects it with this code, or accepts it if
// the code is ACCEPTED.
void expectAnswer(Driver& game, Client& other, Words& words, int expectedCode) {
  const Kind kind = readKind(words);
  const ServerObject request = localserver::toServerObject(readValues(game, words));
  const bool isBattleMove = kind.dalc == ServerPlugin::BATTLE_PLUGIN;
  const ServerObject answer =
      isBattleMove ? other.move(kind.action, request) : other.ask(kind.dalc, kind.action, request);
  game.lastHeard = answer.json();
  game.wait(50);  // lets the game show the consequences
  if (refusalIn(answer) != expectedCode)
    throw std::runtime_error("the answer is " + answer.dump().substr(0, 600));
}

void expectSuccess(Driver& game, Client& other, Words& words) {
  expectAnswer(game, other, words, ACCEPTED);
}

void expectRefusal(Driver& game, Client& other, Words& words) {
  const int code = words.integer();
  expectAnswer(game, other, words, code);
}

void expectHeard(Driver& game, Client& other, Words& words) {
  constexpr double timeout = 3000;  // milliseconds
  constexpr std::size_t shownMessages = 5, shownWidth = 400;
  const Kind kind = readKind(words);
  const Json values = readValues(game, words);

  std::optional<Json> message;
  const auto hasArrived = [&] {
    message = other.heard(kind.dalc, kind.action, values);
    return message.has_value();
  };
  if (!game.waitFor(timeout, hasArrived))
    throw std::runtime_error("no such message has arrived. The last ones were\n" +
                             listOf(other.unread, shownMessages, shownWidth));
  game.lastHeard = *message;
}

void expectUnheard(Driver& game, Client& other, Words& words) {
  const Kind kind = readKind(words);
  const Json values = readValues(game, words);
  game.wait(0);  // lets the server finish the game's requests
  if (const auto message = other.heard(kind.dalc, kind.action, values))
    throw std::runtime_error("such a message has arrived: " + message->dump().substr(0, 600));
}

void expectDropped(Driver& game, const std::string& name) {
  if (game.account(name).session) throw std::runtime_error("the player is still logged in");
}

void enter(Driver&, Client&, Words&) {}  // the player has already been logged in
void forget(Driver&, Client& other, Words&) { other.unread.clear(); }
void leave(Driver&, Client& other, Words&) { other.leave(); }

// Commands for a player who is logged in.
using Command = void (*)(Driver& game, Client& other, Words& words);
const std::map<std::string, Command> commands{{"ask", expectSuccess}, {"refused", expectRefusal},
                                              {"heard", expectHeard}, {"unheard", expectUnheard},
                                              {"forget", forget},     {"enter", enter},
                                              {"leave", leave}};

}  // namespace

// Runs the rest of a command such as `as Petra leave`, and returns its output.
std::string playAsAnother(Driver& game, Words& words) {
  const std::string name = words.word();
  const std::string verb = words.word();
  if (verb == "dropped") {
    expectDropped(game, name);
    return "";
  }

  Client& other = game.as(name);  // logs the player in if necessary
  constexpr std::size_t maxWidth = 4000;
  if (verb == "tell") return listOf(other.unread, other.unread.size(), maxWidth);

  const auto command = commands.find(verb);
  if (command == commands.end()) throw std::runtime_error("another player can't " + verb);
  command->second(game, other, words);
  return "";
}
