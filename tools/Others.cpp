#include "tools/Others.h"

#include <regex>

#include "localserver/Switches.h"
#include "plugins/ServerPlugin.h"

using localserver::Json;

namespace {

struct Kind {
  int dalc, action;
};

Kind readKind(Words& words) {
  if (words.atNumber()) {
    const int dalc = words.count();
    return {dalc, words.count()};
  }
  if (const std::string word = words.word(); word != "battle")
    throw std::runtime_error(word + " is neither the number of a class nor \"battle\"");
  return {ServerPlugin::BATTLE_PLUGIN, words.count()};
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

Json readValues(Driver& game, Words& words) {
  static const std::regex textOrMark(R"("(?:[^"\\]|\\.)*"|\$([\w@.]*)((?:/\w+)*))");
  std::string json, rest = words.rest();
  for (std::smatch found; std::regex_search(rest, found, textOrMark); rest = found.suffix().str()) {
    json += found.prefix();
    json += found[1].matched ? valueOf(game, found[1], found[2]).dump() : found.str();
  }
  json += rest;
  return json.empty() ? Json::object() : Json::parse(json);
}

// Returns the last messages, newest at the end.
std::string listOf(const std::vector<ServerObject>& messages, std::size_t most, std::size_t width) {
  std::string text;
  for (const ServerObject& message : std::span(messages).last(std::min(most, messages.size())))
    text += "  " + std::to_string(message.getInteger(EsConstants::DALC_ID, 0)) + " " +
            std::to_string(message.getInteger(EsConstants::ACTION_TYPE, 0)) + " " +
            message.dump().substr(0, width) + "\n";
  return text;
}

// Returns the error code. In a battle, the error can also be a string, which counts as code 1.
int refusalIn(const ServerObject& answer) {
  return answer.isString(EsConstants::ACTION_ERROR) ? 1 : errorOf(answer);
}

void ask(Driver& game, Client& other, Words& words, int refusal) {
  const auto [dalc, action] = readKind(words);
  const ServerObject request = localserver::toServerObject(readValues(game, words));
  const ServerObject answer = dalc == ServerPlugin::BATTLE_PLUGIN
                                  ? other.move(action, request)
                                  : other.ask(dalc, action, request);
  game.lastHeard = answer.json();
  game.wait(50);
  if (refusalIn(answer) != refusal)
    throw std::runtime_error("the answer is " + answer.dump().substr(0, 600));
}

void expectHeard(Driver& game, Client& other, Words& words, bool wanted) {
  constexpr double timeout = 3000;
  const auto [dalc, action] = readKind(words);
  const Json values = readValues(game, words);
  std::optional<Json> message;
  game.waitFor(wanted ? timeout : 0, [&, dalc = dalc, action = action] {
    return (message = other.heard(dalc, action, values)).has_value();
  });
  if (message && !wanted)
    throw std::runtime_error("such a message has arrived: " + message->dump().substr(0, 600));
  if (!message && wanted)
    throw std::runtime_error("no such message has arrived. The last ones were\n" +
                             listOf(other.unread, 5, 400));
  if (message) game.lastHeard = *message;
}

}  // namespace

std::string playAsAnother(Driver& game, Words& words) {
  const std::string name = words.word(), verb = words.word();
  if (verb == "dropped") {
    if (game.account(name).session) throw std::runtime_error("the player is still logged in");
    return "";
  }
  Client& other = game.as(name);
  if (verb == "tell") return listOf(other.unread, other.unread.size(), 4000);
  if (verb == "ask" || verb == "refused")
    ask(game, other, words, verb == "ask" ? 0 : words.count());
  else if (verb == "heard" || verb == "unheard")
    expectHeard(game, other, words, verb == "heard");
  else if (verb == "forget")
    other.unread.clear();
  else if (verb == "leave")
    other.leave();
  else if (verb != "enter")
    throw std::runtime_error("another player can't " + verb);
  return "";
}
