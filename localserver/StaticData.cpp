#include "localserver/StaticData.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <glib.h>
#include <set>
#include <sstream>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "model/utility/Conversions.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "runtime/storage/Files.h"
#include "utility/Dates.h"

namespace localserver {

namespace {

int presentDay() { return toInt(Util::utcDay(Loop::wallClock())); }

void moveDate(pugi::xml_attribute date, int days) {
  const double moved = Util::parseDate(date.value()) + days * DAY;
  if (!std::isnan(moved)) date = (dateText(moved) + "Z").c_str();
}

// Uses the day on which an element starts as its id. If another element starts on the same day,
// uses a higher number.
void addId(pugi::xml_node element, int startDay) {
  constexpr int STEP = 25'000;  // higher than the number of any day until 2038
  int id = startDay;
  while (withId(element.parent(), id)) id += STEP;
  element.prepend_attribute("id") = id;
}

// Replaces an element with the previous, the current and the next occurrences.
void repeat(pugi::xml_node element) {
  // Clients load the catalogues only once, and may run for weeks.
  constexpr int DAYS_AHEAD = 35;
  const int period = std::max(1, element.attribute("repeat").as_int());
  element.remove_attribute("repeat");
  // Each occurrence of an event needs an id of its own.
  const bool isEvent = element.name() == std::string_view("event");
  if (isEvent) element.remove_attribute("id");

  // All days are counted from 1970.
  const int startInFile =
      toInt(Util::utcDay(Util::parseDate(element.attribute("startDate").value())));
  const int periodsPassed = (presentDay() - startInFile) / period;
  const int currentStart = startInFile + periodsPassed * period;
  const int end = currentStart + period + DAYS_AHEAD;

  pugi::xml_node list = element.parent();
  for (int start = currentStart - period; start < end; start += period) {
    pugi::xml_node occurrence = list.insert_copy_before(element, element);
    if (!occurrence.attribute("id")) addId(occurrence, start);
    const int daysLater = start - startInFile;
    moveDate(occurrence.attribute("startDate"), daysLater);
    moveDate(occurrence.attribute("endDate"), daysLater);
  }
  list.remove_child(element);
}

// Returns the elements that repeat() has to replace. Leaves out repeated elements within others,
// because repeat() copies them together with the outer one.
pugi::xpath_node_set repeatedElements(const pugi::xml_document& document) {
  return document.select_nodes("//*[@repeat and @startDate and not(ancestor::*/@repeat)]");
}

std::string textOf(const pugi::xml_document& document) {
  std::ostringstream text;
  document.save(text);
  return std::move(text).str();
}

// Removes empty attributes, and converts words that have a fixed meaning to lower case.
void normaliseAttributes(const pugi::xml_document& document) {
  static const std::set<std::string_view> withFixedWords{
      "type",     "itemType",          "link",  "rarity", "objective", "target", "value", "subtype",
      "subtypes", "equipmentSubtypes", "slots", "loot"};
  for (const pugi::xpath_node& found : document.select_nodes("//@*")) {
    pugi::xml_attribute attribute = found.attribute();
    const std::string_view value = attribute.value();
    if (value.empty())
      found.parent().remove_attribute(attribute);
    else if (withFixedWords.contains(attribute.name()))
      attribute = lowerCase(value).c_str();
  }
}

// Moves the elements of all lists with the same name to the first one, unless it has attributes.
void mergeLists(pugi::xml_node root) {
  for (pugi::xml_node list : root.children()) {
    pugi::xml_node first = root.child(list.name());
    if (first == list || first.first_attribute()) continue;
    while (const pugi::xml_node element = list.first_child()) first.append_move(element);
  }
}

// If several of these elements have the same id, clients use the first one, so removes the others.
// Of all other elements, clients use the last one with an id, as withId() does.
void removeRepeatedIds(const pugi::xml_document& document) {
  for (const pugi::xpath_node& later : document.select_nodes(
           "//*[self::event[../self::events] or self::questline or self::challenge]"
           "[@id = preceding-sibling::*/@id]"))
    later.parent().remove_child(later.node());
}

// Reports that the text of a file is damaged at this offset.
void reportDamage(const std::string& name, const std::string& text, std::ptrdiff_t offset,
                  const char* reason) {
  const auto line = 1 + std::count(text.begin(), text.begin() + offset, '\n');
  std::fprintf(stderr, "%s is damaged in line %td: %s\n", name.c_str(), line, reason);
}

// Reports the first line that isn't valid, if any.
void checkText(const std::string& name, const std::string& text,
               const pugi::xml_parse_result& result) {
  if (!result) {
    reportDamage(name, text, result.offset, result.description());
    return;
  }

  const char* firstWrongByte = nullptr;
  const bool isUtf8 = g_utf8_validate(text.c_str(), -1, &firstWrongByte);
  if (!isUtf8) reportDamage(name, text, firstWrongByte - text.c_str(), "the text is not UTF-8");
}

}  // namespace

StaticData::StaticData(const std::string& folder) {
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    // Skip dangling symlinks, which some editors create as lock files.
    if (entry.exists() && entry.path().extension() == ".xml")
      put(entry.path().filename(), Files::read(entry.path()));
  }
}

void StaticData::put(const std::string& name, const std::string& text) {
  File& file = files_[name];
  const pugi::xml_parse_result result = file.document.load_string(text.c_str());
  checkText(name, text, result);

  const pugi::xpath_node_set repeated = repeatedElements(file.document);
  if (repeated.empty()) {
    file.text.clear();
    file.packed = Util::compressString(text);
  } else {
    for (const pugi::xpath_node& element : repeated) repeat(element.node());
    file.text = text;  // for renew(), which calculates the dates again each day
    file.packed = Util::compressString(textOf(file.document));
  }

  // The server reads the document as clients do.
  normaliseAttributes(file.document);
  mergeLists(file.document.document_element());
  removeRepeatedIds(file.document);
}

void StaticData::spoil(const std::string& name, const std::string& text) {
  renew();  // update now, because a later update would restore the file
  files_.at(name).packed = text.empty() ? Json::binary_t() : Util::compressString(text);
}

void StaticData::renew() {
  if (day_ == presentDay()) return;
  day_ = presentDay();
  for (const auto& [name, file] : files_)
    if (!file.text.empty()) put(name, std::string(file.text));
}

Json StaticData::batch() {
  renew();
  Json list = Json::array();
  for (const auto& [name, file] : files_) {
    if (!file.packed.empty())
      list.push_back({{EsConstants::XML_NAME, name}, {EsConstants::XML_DATA, file.packed}});
  }
  return list;
}

pugi::xml_node StaticData::root(const std::string& name) const {
  const auto file = files_.find(name);
  return file == files_.end() ? pugi::xml_node() : file->second.document.document_element();
}

}  // namespace localserver
