#include "localserver/Switches.h"

#include "localserver/game/Holdings.h"

namespace localserver {

namespace {

std::map<std::string, Switches::Switch>& switchTable() {
  static auto* table = new std::map<std::string, Switches::Switch>;
  return *table;
}

Json::json_pointer readPlace(std::istream& words) {
  return Json::json_pointer("/" + readWord<std::string>(words));
}

// set PLAYER PLACE JSON, such as: set veteran cha12/0/pet1 30
void setValue(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  const auto place = readPlace(words);
  player.state[place] = Json::parse(words);
}

// has PLAYER PLACE JSON: fails when the server knows better.
void expectValue(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  const Json& value = player.state.at(readPlace(words));
  if (value != Json::parse(words)) throw std::runtime_error("it is " + value.dump());
}

// copy PLAYER PLAYER PLACE, such as: copy veteran newcomer rail1
void copyValue(Server& server, std::istream& words) {
  const Player& from = readPlayer(server, words);
  Player& to = readPlayer(server, words);
  const auto place = readPlace(words);
  to.state[place] = from.state.at(place);
}

// give PLAYER KIND ID COUNT, with the kinds of the data files, such as: give newcomer material 3 20
void giveItem(Server& server, std::istream& words) {
  Player& player = readPlayer(server, words);
  pugi::xml_document items;
  pugi::xml_node item = items.append_child("item");
  for (const char* name : {"type", "id", "qty"})
    item.append_attribute(name) = readWord<std::string>(words).c_str();
  give(server, player, Item(item));
}

const Switches switches{
    {"set", setValue}, {"has", expectValue}, {"copy", copyValue}, {"give", giveItem}};

}  // namespace

Switches::Switches(std::initializer_list<std::pair<std::string, Switch>> rows) {
  for (const auto& row : rows)
    if (!switchTable().insert(row).second) throw std::logic_error("two switches of one name");
}

Switches::Switch Switches::find(const std::string& name) {
  const auto row = switchTable().find(name);
  return row == switchTable().end() ? nullptr : row->second;
}

Player& readPlayer(Server& server, std::istream& words) {
  const auto name = readWord<std::string>(words);
  Player* player = server.accounts.named(name.find('@') == name.npos ? name + "@local.test" : name);
  if (!player) throw std::runtime_error("there is no account " + name);
  return *player;
}

}  // namespace localserver
