/*
 * Loads potions with their reward modifiers, describes modifiers in text and tracks the potions
 * that are active. A modifier's type is an index into `types`, which supplies both the word in the
 * data and the texts for players. Active potions are built from a server reply by looking up their
 * records, so the catalogue must be loaded first.
 */
#include "model/item/TimedModifierBook.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/assets/AssetURL.h"
#include "model/lang/Descriptions.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "utility/Format.h"

using namespace XMLReader;

namespace {

// The types of modifiers. Their descriptions have a percentage between `before` and `after`.
constexpr struct {
  // The order must match the TYPE_ constants of GameModifier. Long descriptions put `before` ahead
  // of the percentage, and short ones put `after` behind it.
  const char *key, *before, *after;
} types[] = {
    {"", "", ""},
    {"expmult", "Increases the amount of experience gained from battles by", "Experience"},
    {"goldmult", "Increases the amount of gold gained from battles and treasures by", "Gold Find"}};

// Excludes type 0, whose texts are empty.
bool known(int type) { return type > 0 && type < std::ssize(types); }

// Formats a fraction as a percentage with up to two decimals, such as "12.5".
std::string percent(double fraction) {
  // Rounds in hundredths of a percent: 0.12346 becomes 1234.6, then 1235, then 12.35.
  const double number = roundHalfUp(fraction * 10000) / 100;
  const bool isWhole = number == roundHalfUp(number);
  return isWhole ? Util::numberFormat(number) : decimal(number);
}

}  // namespace

GameModifier GameModifier::fromXml(const pugi::xml_node& element) {
  return {getType(text(element, "type")), real(element, "value")};
}

std::vector<GameModifier> GameModifier::parseXML(const pugi::xml_node& element) {
  std::vector<GameModifier> modifiers;
  for (const pugi::xml_node& modifier : elements(element, "modifiers", "modifier"))
    modifiers.push_back(fromXml(modifier));
  return modifiers;
}

int GameModifier::getType(std::string_view key) {
  // An empty key matches entry 0, which gives the same TYPE_NONE as an unknown key.
  for (int type = 0; type < std::ssize(types); ++type)
    if (sameIgnoringCase(key, types[type].key)) return type;
  return TYPE_NONE;
}

std::string GameModifier::getTypeDescriptionShort(int type, double value) {
  if (!known(type)) return BaseRef::BLANK;
  // The carets enclose the number for parseString(). For experience and 0.5, its input is "+^50^%
  // Experience".
  return Util::parseString("+^" + percent(value) + "^% " + types[type].after);
}

std::string GameModifier::getTypeDescriptionLong(int type, double value) {
  if (!known(type)) return BaseRef::BLANK;
  return Util::parseString(std::string(types[type].before) + " ^" + percent(value) + "^%");
}

TimedModifierRef::TimedModifierRef(const pugi::xml_node& modifier)
    : ItemRef(ITEM_TYPE_TIMED_MODIFIER, modifier,
              {AssetURL::TIMED_MODIFIER_THUMBNAIL, AssetURL::TIMED_MODIFIER_ICON}),
      milliseconds_(real(modifier, "milliseconds", 1)),
      modifiers_(GameModifier::parseXML(modifier)) {}

void TimedModifierBook::init() {
  build(elements(XMLBook::needXML("TimedModifierBook.xml"), "timedmodifier"));
}

// Stores the end instead of the time left, so nothing has to count down. With 5000 left when the
// clock shows 20000, the end is 25000, and at 22000 the remaining time is 3000.
TimedModifierData::TimedModifierData(Record<TimedModifierRef> record, double millisecondsLeft)
    : record_(std::move(record)), end_(Loop::now() + millisecondsLeft) {}

double TimedModifierData::getMillisecondsRemaining() const { return end_ - Loop::now(); }

TimedModifierData::List TimedModifierData::listFromEsObject(const ServerObject& object) {
  List list;
  for (const ServerObject& entry : object.getObjects(EsConstants::CHARACTER_TIMED_MODIFIERS)) {
    const int id = entry.getInteger(EsConstants::ITEM_ID);
    const double left = entry.getNumber(EsConstants::ITEM_MILLISECONDS);
    if (Record<TimedModifierRef> record = TimedModifierBook::lookup(id))
      list.push_back(std::make_shared<const TimedModifierData>(std::move(record), left));
    else
      ItemRef::warnMissing(id, ItemRef::ITEM_TYPE_TIMED_MODIFIER);
  }
  return list;
}

bool TimedModifierData::listContainsData(const List& list, const Record<TimedModifierData>& data) {
  // This compares the records themselves, not their contents, so the same potion from another
  // reply doesn't match.
  return std::ranges::count(list, data) > 0;
}
