#include "model/vip/VIPBook.h"

#include <algorithm>

using namespace XMLReader;

int VIPBonusTypes::getType(std::string_view name) {
  // Keywords in the order of the constants. The first keyword that the name contains determines the
  // type.
  constexpr std::string_view words[] = {
      "gold", "exp", "energy", "honor", "tickets", "vip_daily_jobs", "vip_max_jobs"};
  const std::string lower = lowerCase(name);
  const auto found = std::ranges::find_if(
      words, [&](std::string_view word) { return lower.find(word) != lower.npos; });
  return found == std::end(words) ? 0 : static_cast<int>(found - words) + 1;
}

std::string VIPMessageData::getMessageHTML() const {
  constexpr struct {
    const char *type, *label;
  } labels[] = {{"bonus", "<font color='#00FF00'>BONUS: </font>"},
                {"unlock", "<font color='#FFFF00'>UNLOCK: </font>"},
                {"new", "<font color='#89CFF0'>NEW: </font>"}};
  for (const auto& [kind, label] : labels)
    if (type == kind) return label + desc + "<br>";
  return desc + "<br>";
}

VIPLevelData::VIPLevelData(const pugi::xml_node& level)
    : level_(integer(level, "level")), rubiesNeeded_(integer(level, "rubiesNeeded")) {
  for (const pugi::xml_node& bonus : elements(level, "bonuses", "bonus"))
    bonuses_.push_back({text(bonus, "type"), real(bonus, "multiplier")});
  for (const pugi::xml_node& message : elements(level, "messages", "message"))
    messages_.push_back({text(message, "type"), text(message, "desc")});
}

void VIPBook::init() { build(elements(XMLBook::needXML("VIPBook.xml"), "levels", "level")); }

int VIPBook::size() {
  return static_cast<int>(
      std::ranges::count_if(records_, [](const auto& level) { return level != nullptr; }));
}

Record<VIPLevelData> VIPBook::above(int level) {
  while (++level < Catalogue::size())
    if (lookup(level)) break;
  return lookup(level);
}

Record<VIPLevelData> VIPBook::below(int level) {
  for (level = std::min(level, Catalogue::size()); --level > 0;)
    if (lookup(level)) return lookup(level);
  return nullptr;
}
