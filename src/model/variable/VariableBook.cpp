/*
 * Fills all registered variables from one XML file and derives values that need a default or a
 * range check. Each Variable registers a reader when it is constructed, and init() then runs them
 * all.
 */
#include "model/variable/VariableBook.h"

#include <algorithm>

#include "model/seasonal/Seasonal.h"
#include "model/xml/XMLBook.h"
#include "runtime/core/Lists.h"
#include "runtime/core/Numbers.h"

// A local static exists as soon as the first Variable registers itself, whatever the order in
// which globals are constructed.
std::vector<VariableReader>& variableReaders() {
  static std::vector<VariableReader> readers;
  return readers;
}

void VariableBook::init() {
  const pugi::xml_node variables = XMLBook::needXML("VariableBook.xml").child("variables");
  for (const VariableReader& read : variableReaders()) read(variables);
}

namespace {
// For [5, 10, 20], index 7 gives 20 and -1 gives 5.
int nearest(const std::vector<int>& list, int index) {
  return list.empty() ? 0 : list[std::clamp(index, 0, static_cast<int>(list.size()) - 1)];
}
}  // namespace

int VariableBook::bossTicketMax() {
  return bossTickets().empty() ? ticketMax() : toInt(bossTickets());
}

std::string VariableBook::season() {
  return seasonName().empty() ? Seasonal::SEASON_NORMAL : seasonName();
}

int VariableBook::getGuildRecruitmentStars(int index) {
  return nearest(guildRecruitmentStars(), index);
}

int VariableBook::guildRecruitmentStarsCount() {
  return static_cast<int>(guildRecruitmentStars().size());
}

std::string VariableBook::getChatMuteReason(int index) { return valueAt(chatMuteReasons(), index); }

int VariableBook::getArenaRepickCost(int repicks) { return nearest(arenaRepickCost(), repicks); }

// Avoids dividing by 0 before the data is loaded.
double VariableBook::battleSpeed() { return speed() > 0 ? 1 / speed() : 1; }
