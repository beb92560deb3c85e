#pragma once

#include <string>
#include <vector>

#include "localserver/Server.h"
#include "model/xml/XMLReader.h"

// Reading the data files, and the days that their rules count by.
namespace localserver {

constexpr double HOUR = 3'600'000, DAY = 24 * HOUR;  // in milliseconds
// Days begin at midnight UTC.
std::string today();  // such as "2024-05-31"
double nextMidnight();
// Further ahead than anything here is set to, a month: the machine's clock was wrong then.
bool isFarAhead(double time);

// The child of an element that has this number in an attribute, or none. Of several the last
// counts.
pugi::xml_node withNumber(const pugi::xml_node& list, const char* attribute, int number);
inline pugi::xml_node withId(const pugi::xml_node& list, int id) {
  return withNumber(list, "id", id);
}
// The first whose "min" and "max", as far as it has them, hold this number, or none.
pugi::xml_node tierFor(const XMLReader::Elements& tiers, int number);
// The record of a data file with this number, such as ("GemBook.xml", "items", 3).
pugi::xml_node findRecord(const Server& server, const char* file, const char* list, int id);
pugi::xml_node findPet(const Server& server, int id);
pugi::xml_node findEquipment(const Server& server, int id);
// The grade that a record names, or the one so many above it.
pugi::xml_node gradeOf(const Server& server, const pugi::xml_node& record, int above = 0);
// A value of VariableBook.xml.
int variable(const Server& server, const char* name, int absent = 0);
std::vector<int> variableList(const Server& server, const char* name);

}  // namespace localserver
