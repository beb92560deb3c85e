/*
 * Derives a member's reputation level from total donations. The table starts with level 1 at 0, so
 * maxLevel works even before init.
 */
#include "model/guild/GuildReputationBook.h"

#include <limits>

using namespace XMLReader;

// Ignores level 1, because it requires no donations.
GuildReputationRef::GuildReputationRef(const Elements& reputations) {
  for (const pugi::xml_node& reputation : reputations)
    if (const int level = integer(reputation, "level"); level > 1)
      thresholds_[level] = real(reputation, "resourcesDonated");
}

int GuildReputationRef::getRepLevelForResources(double resources) const {
  // Thresholds must rise with the level. With 100 for level 2 and 500 for level 3, donations of
  // 250 stop at level 3 and give 2, while 500 gives 3.
  for (const auto& [level, threshold] : thresholds_)
    if (resources < threshold) return level - 1;
  return maxLevel();
}

double GuildReputationRef::getResourcesNeededForLevel(int level) const {
  if (level < 1 || level > maxLevel()) return std::numeric_limits<double>::quiet_NaN();
  const auto found = thresholds_.find(level);
  return found == thresholds_.end() ? 0 : found->second;
}

void GuildReputationBook::init() {
  reputation_ = std::make_shared<const GuildReputationRef>(
      elements(XMLBook::needXML("GuildReputation.xml"), "reputations", "reputation"));
}
