#pragma once

#include <string>
#include <vector>

#include "localserver/Server.h"
#include "model/xml/XMLReader.h"

// Functions for reading the data files, and for dates.
namespace localserver {

constexpr double HOUR = 3'600'000, DAY = 24 * HOUR;  // in milliseconds
// Days begin at midnight UTC.
std::string today();  // such as "2024-05-31"
double nextMidnight();
// True if the time is more than a month in the future. Such times were saved while the machine's
// clock was wrong.
bool isFarAhead(double time);

// Returns the child whose attribute has this value, or an empty node. If there are several, returns
// the last one.
pugi::xml_node withNumber(const pugi::xml_node& list, const char* attribute, int number);
inline pugi::xml_node withId(const pugi::xml_node& list, int id) {
  return withNumber(list, "id", id);
}
// Returns the first tier whose "min" and "max" include this number, or an empty node. Both
// attributes are optional.
pugi::xml_node tierFor(const XMLReader::Elements& tiers, int number);
// Returns the record with this id in a data file, such as ("GemBook.xml", "items", 3).
pugi::xml_node findRecord(const Server& server, const char* file, const char* list, int id);
pugi::xml_node findPet(const Server& server, int id);
pugi::xml_node findEquipment(const Server& server, int id);
// Returns the grade of a record, or the grade `above` steps higher.
pugi::xml_node gradeOf(const Server& server, const pugi::xml_node& record, int above = 0);
// Returns a value from VariableBook.xml.
int variable(const Server& server, const char* name, int absent = 0);
std::vector<int> variableList(const Server& server, const char* name);

}  // namespace localserver
