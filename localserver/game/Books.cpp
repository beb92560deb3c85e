/*
 * Turns the wall clock into UTC dates and finds records in the XML data files. The lookups build
 * on each other: findPet() and findEquipment() pass through findRecord() to withNumber(), so an id
 * that isn't in the list gives an empty node, not an error.
 */
#include "localserver/game/Books.h"

#include <climits>
#include <cmath>

#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"

namespace localserver {

std::string today() {
  constexpr std::size_t DATE_LENGTH = 10;  // the time of day follows
  return dateText(Loop::wallClock()).substr(0, DATE_LENGTH);
}

double nextMidnight() {
  // Whole multiples of DAY are UTC midnights. At exactly midnight the result is the next one, a
  // full day ahead.
  const double daysSince1970 = std::floor(Loop::wallClock() / DAY);
  return (daysSince1970 + 1) * DAY;
}

bool isFarAhead(double time) {
  constexpr double MONTH = 32 * DAY;  // longer than any month
  return time > Loop::wallClock() + MONTH;
}

pugi::xml_node withNumber(const pugi::xml_node& list, const char* attribute, int number) {
  // Search from the end, because clients use the last record if a number is repeated.
  for (pugi::xml_node child = list.last_child(); child; child = child.previous_sibling()) {
    const pugi::xml_attribute found = child.attribute(attribute);
    // A child that lacks the attribute is skipped, even if the number is 0.
    if (found && toInt(found.value()) == number) return child;
  }
  return {};
}

pugi::xml_node tierFor(const XMLReader::Elements& tiers, int number) {
  for (const pugi::xml_node& tier : tiers) {
    // A missing bound leaves that side open: a tier with only min="5" takes 5 and everything
    // above.
    const int least = tier.attribute("min").as_int(INT_MIN);
    const int most = tier.attribute("max").as_int(INT_MAX);
    if (least <= number && number <= most) return tier;
  }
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
  // Steps follow the order of the file, so its grades must be sorted upwards. Stepping past the
  // last one gives an empty node.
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
