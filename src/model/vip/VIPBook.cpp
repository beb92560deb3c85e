/*
 * Builds the catalogue of VIP levels from XML and finds neighbouring levels even if some numbers
 * are unused. Each level reads its own bonuses and messages, and a bonus gets its numeric type
 * from its name on request.
 */
#include "model/vip/VIPBook.h"

#include <algorithm>

using namespace XMLReader;

// The name only has to contain the keyword, so "MoreGold" is a bonus for gold. The first keyword in
// the table wins.
int VIPBonusTypes::getType(std::string_view name) {
  // Keywords must be in lower case, because they are compared with the lower-case name. "GoldExp"
  // matches two of them and counts as GOLD.
  static constexpr struct {
    std::string_view word;
    int type;
  } keywords[] = {{"gold", GOLD},
                  {"exp", CURRENCY_EXP},
                  {"energy", ENERGY},
                  {"honor", HONOR},
                  {"tickets", TICKETS},
                  {"vip_daily_jobs", VIP_DAILY_JOBS},
                  {"vip_max_jobs", VIP_MAX_JOBS}};

  const std::string lower = lowerCase(name);
  for (const auto& keyword : keywords)
    if (lower.find(keyword.word) != std::string::npos) return keyword.type;
  return UNKNOWN;
}

// Types other than these three, such as "none", get no label.
std::string VIPMessageData::getMessageHTML() const {
  std::string label;
  if (type == "bonus")
    label = "<font color='#00FF00'>BONUS: </font>";
  else if (type == "unlock")
    label = "<font color='#FFFF00'>UNLOCK: </font>";
  else if (type == "new")
    label = "<font color='#89CFF0'>NEW: </font>";
  return label + desc + "<br>";
}

VIPLevelData::VIPLevelData(const pugi::xml_node& level)
    : level_(integer(level, "level")), rubiesNeeded_(integer(level, "rubiesNeeded")) {
  for (const pugi::xml_node& bonus : elements(level, "bonuses", "bonus"))
    bonuses_.push_back({text(bonus, "type"), real(bonus, "multiplier")});
  for (const pugi::xml_node& message : elements(level, "messages", "message"))
    messages_.push_back({text(message, "type"), text(message, "desc")});
}

void VIPBook::init() { build(elements(XMLBook::needXML("VIPBook.xml"), "levels", "level")); }

// Gaps are null records, so levels 1, 2 and 4 count as 3.
int VIPBook::size() {
  int levels = 0;
  for (const Record<VIPLevelData>& level : records_)
    if (level) ++levels;
  return levels;
}

Record<VIPLevelData> VIPBook::above(int level) {
  // The limit must come from Catalogue. With levels 1, 2 and 4, this class's size() is 3, so
  // above(2) would stop before reaching 4.
  for (int next = level + 1; next < Catalogue::size(); ++next)
    if (const Record<VIPLevelData> found = lookup(next)) return found;
  return nullptr;
}

// A level beyond the end is limited first: if Catalogue::size() is 5, below(9) starts at 4.
// below(1) has nothing to try and returns null.
Record<VIPLevelData> VIPBook::below(int level) {
  // Levels start at 1.
  for (int next = std::min(level, Catalogue::size()) - 1; next > 0; --next)
    if (const Record<VIPLevelData> found = lookup(next)) return found;
  return nullptr;
}
