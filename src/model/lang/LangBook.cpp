/*
 * Loads the texts of the game from XML into a map of categories and looks them up by category and
 * key. Reading replaces all texts at once, and must happen before the first lookup. A lookup
 * copies the text and puts the caller's values in place of its placeholders.
 */
#include "model/lang/LangBook.h"

#include <algorithm>
#include <map>
#include <pugixml.hpp>
#include <stdexcept>

#include "runtime/core/Flaws.h"
#include "runtime/core/Lists.h"
#include "runtime/storage/Files.h"
#include "utility/Format.h"

namespace {

using Texts = std::map<std::string, std::string, std::less<>>;

constexpr const char* FILE_NAME = "art/texts/lang.xml";

// The outer key is the category and the inner one the name of the text. std::less<> allows
// searches with a string_view.
std::map<std::string, Texts, std::less<>> categories;

// Returns the placeholders in a text, such as "{0}", in the order in which they appear.
std::vector<std::string> placeholdersIn(const std::string& text) {
  // Only a single digit between braces counts: "{7}" is found, "{10}" and "{a}" aren't.
  std::vector<std::string> found;
  for (std::size_t at = text.find('{'); at != text.npos; at = text.find('{', at + 1)) {
    const std::string part = text.substr(at, 3);
    const bool isPlaceholder =
        part.size() == 3 && '0' <= part[1] && part[1] <= '9' && part[2] == '}';
    if (isPlaceholder) found.push_back(part);
  }
  return found;
}

}  // namespace

void LangBook::init() { read(Files::read(Files::resource(FILE_NAME))); }

void LangBook::read(std::string_view xml) {
  pugi::xml_document document;
  const pugi::xml_parse_result result = document.load_buffer(xml.data(), xml.size());
  if (!result) {
    const auto line = 1 + std::ranges::count(xml.substr(0, result.offset), '\n');
    throw std::runtime_error(std::string(FILE_NAME) + " has an error in line " +
                             std::to_string(line) + ": " + result.description());
  }

  // Cleared only after successful parsing, so a faulty document leaves the previous texts in
  // place.
  categories.clear();
  for (const pugi::xml_node& category : document.document_element().child("langs")) {
    Texts texts;
    // If a name occurs twice in a category, the last text wins.
    for (const pugi::xml_node& lang : category.children("lang"))
      texts[lang.attribute("name").value()] = lang.attribute("text").value();
    categories[category.name()] = std::move(texts);
  }
}

std::string LangBook::fill(std::string_view category, std::string_view key,
                           const std::vector<std::string>& values) {
  const auto texts = categories.find(category);
  if (texts == categories.end() || !texts->second.contains(key)) {
    noteFlaw("missing text in lang.xml: " + std::string(category) + "/" + std::string(key));
    return "";
  }

  // The first value belongs to the first placeholder in the text, whatever its number is.
  std::string text = texts->second.find(key)->second;
  int index = 0;
  // Values go by position: "{1} of {0}" with the values 3 and 7 becomes "3 of 7". The list is
  // complete before the first replacement, so braces in a value add no entries.
  for (const std::string& placeholder : placeholdersIn(text)) {
    text = Util::fillIn(text, placeholder, valueAt(values, index));
    ++index;
  }
  return text;
}
