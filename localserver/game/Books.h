#pragma once

#include <string>
#include <vector>

#include "localserver/Server.h"

// Reading the data files.
namespace localserver {

constexpr double HOUR = 3'600'000, DAY = 24 * HOUR;  // in milliseconds

// The child of an element that has this number, or none.
pugi::xml_node withId(const pugi::xml_node& list, int id);
// The record of a data file with this number, such as ("GemBook.xml", "items", 3).
pugi::xml_node findRecord(const Server& server, const char* file, const char* list, int id);
pugi::xml_node findPet(const Server& server, int id);
pugi::xml_node findEquipment(const Server& server, int id);
// The grade that a record names, or the one so many above it.
pugi::xml_node gradeOf(const Server& server, const pugi::xml_node& record, int above = 0);
// A value of VariableBook.xml.
int variable(const Server& server, const char* name);
std::vector<std::string> variableList(const Server& server, const char* name);
// The words of a list with commas between.
std::vector<std::string> splitAtCommas(const std::string& list);

}  // namespace localserver
