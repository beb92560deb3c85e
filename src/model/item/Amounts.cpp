#include "model/item/Amounts.h"

#include <algorithm>

#include "model/item/ItemRef.h"
#include "utility/Format.h"

namespace {

// Returns the plural of a name, such as "Scrolls of Dawn" or "Lord of Dawn Badges". Returns the
// name unchanged in languages that don't form the plural with "s".
std::string plural(std::string name) {
  if (!ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_PET).ends_with("s")) return name;
  const std::size_t end =
      name.ends_with(" Badge") ? name.size() : std::min(name.find(" of "), name.size());
  const unsigned char last = end > 0 ? name[end - 1] : 0;
  if (last < 'a' || last == 's') return name;  // already a plural, or a name such as "Seed II"
  const auto endsIn = [word = name.substr(0, end)](std::initializer_list<const char*> endings) {
    return std::ranges::any_of(endings, [&](const char* ending) { return word.ends_with(ending); });
  };
  if (endsIn({"y"}) && !endsIn({"ay", "ey", "oy", "uy"})) return name.replace(end - 1, 1, "ies");
  return name.insert(end, endsIn({"ch", "sh", "x", "z"}) ? "es" : "s");
}

}  // namespace

std::string sayAmount(const std::string& name, int qty) {
  return qty > 1 ? Util::numberFormat(qty) + " " + plural(name) : name;
}

std::string sayAmount(const ItemRef& item, int qty) {
  const std::string name = item.name();
  if (item.itemType() != ItemRef::ITEM_TYPE_CURRENCY || qty == 0) return sayAmount(name, qty);
  // The names of currencies are plurals.
  const bool one = qty == 1 && name.ends_with("s") && !name.ends_with("ss");
  return Util::numberFormat(qty) + " " + (one ? name.substr(0, name.size() - 1) : name);
}
