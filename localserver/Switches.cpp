#include "localserver/Switches.h"

#include "localserver/game/Holdings.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"

namespace localserver {

namespace {

Json::json_pointer readPath(std::istream& words) {
  return Json::json_pointer("/" + readWord<std::string>(words));
}

// set PLAYER PATH JSON: changes a value. Example: set veteran cha12/0/pet1 30
void setValue(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  const auto path = readPath(words);
  player.state()[path] = Json::parse(words);
}

// has PLAYER PATH JSON: checks that the player's state contains this value
void expectValue(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  const Json& value = player.state().at(readPath(words));
  if (value != Json::parse(words)) throw std::runtime_error("the value is " + value.dump());
}

// copy PLAYER OTHER PATH: copies a value to another player. Example: copy veteran newcomer rail1
void copyValue(Server& server, std::istream& words) {
  const Player& from = readPlayer(server, words);
  Player& to = readPlayer(server, words);
  const auto path = readPath(words);
  to.state()[path] = from.state().at(path);
}

// give PLAYER TYPE ID COUNT: gives an item. Example: give newcomer material 3 20
void giveItem(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  // Describe the item as in a data file, because Item then reads the name of the type.
  pugi::xml_document items;
  pugi::xml_node item = items.append_child("item");
  for (const char* name : {"type", "id", "qty"})
    item.append_attribute(name) = readWord<std::string>(words).c_str();
  give(server, player, Item(item));
}

std::string readRest(std::istream& words) {
  std::string text;
  std::getline(words >> std::ws, text);
  return text;
}

void setSilent(Server& server, std::istream& words) {
  server.silent = readWord<std::string>(words) == "on";
}

// refuse CODE [DALC ACTION]: rejects the next request, or the next request of this kind, with this
// error code
void planRefusal(Server& server, std::istream& words) {
  server.refusal = {readWord<int>(words)};
  if (words >> server.refusal.dalc) server.refusal.action = readWord<int>(words);
}

// cut DALC ACTION: handles the next request of this kind, but closes the connection instead of
// replying
void planCut(Server& server, std::istream& words) {
  server.cutAfter = {readWord<int>(words), readWord<int>(words)};
}

// Reads "DATE TIME" or "+SECONDS". Returns a time that isn't finite if the text is invalid.
double readTime(const std::string& text) {
  // Check this first, because toNumber() returns 0 for an empty text.
  const bool hasDigits = text.find_first_of("0123456789") != text.npos;
  if (!hasDigits) return NAN;

  const bool isDuration = text.starts_with('+');
  if (isDuration) return Loop::wallClock() + toNumber(text.substr(1)) * 1000;
  return dateOf(text);
}

// clock DATE TIME: sets the time in UTC. Example: clock 2027-01-31 23:59:50
// clock +SECONDS: moves the clock forward
void setClock(Server&, std::istream& words) {
  const double time = readTime(readRest(words));
  if (!std::isfinite(time)) throw std::runtime_error("invalid time");
  Loop::setWallClock(time);
}

// web SERVICE STATUS [TEXT]: sets a fixed response for a web service
// web SERVICE ok: returns to the normal responses
void setWebService(Server& server, std::istream& words) {
  if (!server.web.control(readRest(words))) throw std::runtime_error("invalid service or status");
}

void dropConnections(Server& server, std::istream&) {
  while (!server.sessions.empty()) Ref(server.sessions.back())->close();
}

// spoil FILE [TEXT]: sends clients this text instead of a data file, or omits the file
void spoilFile(Server& server, std::istream& words) {
  const std::string file = readWord<std::string>(words);
  if (!server.data.root(file)) throw std::runtime_error("there is no such file");
  server.data.spoil(file, readRest(words));
}

// push DALC ACTION [JSON]: sends a message to every player. Example, with the key and the value of
// a notification's type: push 1 2 {"not0": 10}
void pushToAll(Server& server, std::istream& words) {
  const int dalc = readWord<int>(words), action = readWord<int>(words);
  const std::string text = readRest(words);
  const Json data = Json::parse(text.empty() ? "{}" : text, nullptr, false);
  if (!data.is_object()) throw std::runtime_error("that is not a JSON object");

  for (const Ref<Session>& session : server.sessions)
    if (session->player) session->push(dalc, action, data);
}

const Switches switches{{"set", setValue},         {"has", expectValue},   {"copy", copyValue},
                        {"give", giveItem},        {"silence", setSilent}, {"refuse", planRefusal},
                        {"cut", planCut},          {"clock", setClock},    {"web", setWebService},
                        {"drop", dropConnections}, {"spoil", spoilFile},   {"push", pushToAll}};

}  // namespace

Player& readPlayer(Server& server, std::istream& words) {
  const auto name = readWord<std::string>(words);
  const bool isAddress = name.find('@') != name.npos;
  Player* player = server.accounts.withLogin(isAddress ? name : name + "@local.test");
  if (!player) player = server.accounts.withName(name);
  if (!player) throw std::runtime_error("there is no account " + name);
  return *player;
}

}  // namespace localserver
