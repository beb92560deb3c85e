#include "localserver/StaticData.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <glib.h>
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

static int presentDay() { return toInt(Util::utcDay(Loop::wallClock())); }

static void repeat(pugi::xml_node element) {
  // Clients load the catalogues only once, and may run for weeks.
  constexpr int DAYS_AHEAD = 35;
  const int period = std::max(1, element.attribute("repeat").as_int());
  element.remove_attribute("repeat");
  if (element.name() == std::string_view("event")) element.remove_attribute("id");
  const int first = toInt(Util::utcDay(Util::parseDate(element.attribute("startDate").value())));
  const int present = (presentDay() - first) / period * period;
  for (int days = present - period; days < present + period + DAYS_AHEAD; days += period) {
    pugi::xml_node time = element.parent().insert_copy_before(element, element);
    int id = first + days;
    while (withId(element.parent(), id)) id += 25'000;  // several events may start on the same day
    if (!time.attribute("id")) time.prepend_attribute("id") = id;
    for (const char* name : {"startDate", "endDate"}) {
      pugi::xml_attribute date = time.attribute(name);
      const double moved = Util::parseDate(date.value()) + days * DAY;
      if (!std::isnan(moved)) date = (dateText(moved) + "Z").c_str();
    }
  }
  element.parent().remove_child(element);
}

// Normalises a document as clients do. Types and links are converted to lower case, empty
// attributes are removed, and lists with the same name are merged.
static void readAsClients(const pugi::xml_document& document) {
  static const pugi::xpath_query words(
      "//@*[. = '' or contains(' type itemType link rarity objective target value subtype subtypes "
      "equipmentSubtypes slots loot ', concat(' ', name(), ' '))]");
  for (const pugi::xpath_node& word : document.select_nodes(words)) {
    pugi::xml_attribute attribute = word.attribute();
    if (*attribute.value())
      attribute = lowerCase(attribute.value()).c_str();
    else
      word.parent().remove_attribute(attribute);
  }
  for (pugi::xml_node list : document.document_element().children())
    if (pugi::xml_node first = list.parent().child(list.name());
        first != list && !list.first_attribute())
      while (first.append_move(list.first_child())) continue;
  // If several of these elements have the same id, clients use the first one, so remove the others.
  for (const auto& later : document.select_nodes(
           "//*[self::event[../self::events] or self::questline or self::challenge]"
           "[@id = preceding-sibling::*/@id]"))
    later.parent().remove_child(later.node());
}

StaticData::StaticData(const std::string& folder) {
  for (const auto& entry : std::filesystem::directory_iterator(folder))
    // Skip dangling symlinks, which some editors create as lock files.
    if (entry.exists() && entry.path().extension() == ".xml")
      put(entry.path().filename(), Files::read(entry.path()));
}

void StaticData::put(const std::string& name, const std::string& text) {
  File& file = files_[name];
  const auto result = file.document.load_string(text.c_str());
  const char* at = text.c_str() + result.offset;
  if (!result || !g_utf8_validate(text.c_str(), -1, &at))
    std::fprintf(stderr, "%s is damaged in line %td: %s\n", name.c_str(),
                 1 + std::count(text.c_str(), at, '\n'),
                 result ? "the text is not UTF-8" : result.description());

  std::string sent = text;
  const auto repeated =
      file.document.select_nodes("//*[@repeat and @startDate and not(ancestor::*/@repeat)]");
  file.text = repeated.empty() ? "" : text;
  if (!repeated.empty()) {
    for (const pugi::xpath_node& element : repeated) repeat(element.node());
    std::ostringstream changed;
    file.document.save(changed);
    sent = changed.str();
  }

  file.packed = Util::compressString(sent);
  readAsClients(file.document);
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
  for (const auto& [name, file] : files_)
    if (!file.packed.empty())
      list.push_back({{EsConstants::XML_NAME, name}, {EsConstants::XML_DATA, file.packed}});
  return list;
}

pugi::xml_node StaticData::root(const std::string& name) const {
  const auto file = files_.find(name);
  return file == files_.end() ? pugi::xml_node() : file->second.document.document_element();
}

}  // namespace localserver
