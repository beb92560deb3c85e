#include "localserver/game/Books.h"

#include <climits>
#include <cmath>

#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"

namespace localserver {

std::string today() { return dateText(Loop::wallClock()).substr(0, 10); }
double nextMidnight() { return (std::floor(Loop::wallClock() / DAY) + 1) * DAY; }
bool isFarAhead(double time) { return time > Loop::wallClock() + 32 * DAY; }

pugi::xml_node withNumber(const pugi::xml_node& list, const char* attribute, int number) {
  for (pugi::xml_node child = list.last_child(); child; child = child.previous_sibling())
    if (const auto found = child.attribute(attribute); found && toInt(found.value()) == number)
      return child;
  return {};
}

pugi::xml_node tierFor(const XMLReader::Elements& tiers, int number) {
  for (const pugi::xml_node& tier : tiers)
    if (tier.attribute("min").as_int(INT_MIN) <= number &&
        number <= tier.attribute("max").as_int(INT_MAX))
      return tier;
  return {};
}

pugi::xml_node findRecord(const Server& server, const char* file, const char* list, int id) {
  return withId(server.data.root(file).child(list), id);
}

pugi::xml_node findPet(const Server& server, int id) {
  return findRecord(server, "PetBook.xml", "pets", id);
}

pugi::xml_node findEquipment(const Server& server, int id) {
  return findRecord(server, "EquipmentBook.xml", "items", id);
}

pugi::xml_node gradeOf(const Server& server, const pugi::xml_node& record, int above) {
  pugi::xml_node grade = server.data.root("RarityBook.xml")
                             .child("raritys")
                             .find_child_by_attribute("link", record.attribute("rarity").value());
  for (; above > 0; --above) grade = grade.next_sibling("rarity");
  return grade;
}

int variable(const Server& server, const char* name, int absent) {
  return XMLReader::integer(server.data.root("VariableBook.xml").child("variables"), name, absent);
}

std::vector<int> variableList(const Server& server, const char* name) {
  return XMLReader::integers(server.data.root("VariableBook.xml").child("variables"), name);
}

}  // namespace localserver
