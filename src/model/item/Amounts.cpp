#include "model/item/Amounts.h"

#include <algorithm>

#include "model/item/ItemRef.h"
#include "utility/Format.h"

namespace {

bool endsInAny(std::string_view word, std::initializer_list<std::string_view> endings) {
  return std::ranges::any_of(endings, [&](auto ending) { return word.ends_with(ending); });
}

// Returns the plural of an English word.
std::string pluralOfWord(const std::string& word) {
  const bool isPlural = word.ends_with("s");
  if (isPlural) return word;

  const bool endsInConsonantAndY =
      word.ends_with("y") && !endsInAny(word, {"ay", "ey", "oy", "uy"});
  if (endsInConsonantAndY) return word.substr(0, word.size() - 1) + "ies";
  if (endsInAny(word, {"ch", "sh", "x", "z"})) return word + "es";
  return word + "s";
}

// Returns the plural of a name, such as "Scrolls of Dawn" or "Lord of Dawn Badges". Returns the
// name unchanged in languages that don't form the plural with "s".
std::string plural(const std::string& name) {
  const bool pluralsEndInS = ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_PET).ends_with("s");
  if (!pluralsEndInS) return name;

  // The words before "of" are in the plural, except in the names of badges.
  const bool isBadge = name.ends_with(" Badge");
  const std::size_t end = isBadge ? name.size() : std::min(name.find(" of "), name.size());
  const std::string counted = name.substr(0, end);
  const std::string rest = name.substr(end);

  // The bytes of accented letters are above 'z', and count as lower case.
  const bool endsInLowerCase =
      !counted.empty() && static_cast<unsigned char>(counted.back()) >= 'a';
  if (!endsInLowerCase) return name;  // such as "Seed II"
  return pluralOfWord(counted) + rest;
}

}  // namespace

std::string sayAmount(const std::string& name, int qty) {
  if (qty <= 1) return name;
  return Util::numberFormat(qty) + " " + plural(name);
}

std::string sayAmount(const ItemRef& item, int qty) {
  std::string name = item.name();
  if (qty == 0) return name;
  if (item.itemType() != ItemRef::ITEM_TYPE_CURRENCY) return sayAmount(name, qty);

  // The names of currencies are plurals.
  const bool endsInPluralS = name.ends_with("s") && !name.ends_with("ss");
  if (qty == 1 && endsInPluralS) name.pop_back();
  return Util::numberFormat(qty) + " " + name;
}
