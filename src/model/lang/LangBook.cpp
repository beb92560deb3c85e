#include "model/lang/LangBook.h"

#include <algorithm>
#include <map>
#include <pugixml.hpp>
#include <stdexcept>

#include "runtime/core/Flaws.h"
#include "runtime/storage/Files.h"
#include "utility/Format.h"

namespace {

using Texts = std::map<std::string, std::string, std::less<>>;

std::map<std::string, Texts, std::less<>> categories;

// Returns the position of the next placeholder, such as "{0}", or npos.
std::size_t findPlaceholder(const std::string& text, std::size_t from) {
  for (std::size_t at = text.find('{', from); at != text.npos; at = text.find('{', at + 1)) {
    if (at + 2 < text.size() && text[at + 1] >= '0' && text[at + 1] <= '9' && text[at + 2] == '}')
      return at;
  }
  return text.npos;
}

}  // namespace

void LangBook::init() { read(Files::read(Files::resource("art/texts/lang.xml"))); }

void LangBook::read(std::string_view xml) {
  pugi::xml_document document;
  const pugi::xml_parse_result result = document.load_buffer(xml.data(), xml.size());
  if (!result) {
    const auto line = 1 + std::ranges::count(xml.substr(0, result.offset), '\n');
    throw std::runtime_error("art/texts/lang.xml has an error in line " + std::to_string(line) +
                             ": " + result.description());
  }

  categories.clear();
  for (const pugi::xml_node& category : document.document_element().child("langs")) {
    Texts texts;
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

  const std::string& text = texts->second.find(key)->second;
  std::string filled = text;
  std::size_t next = 0;
  for (std::size_t at = findPlaceholder(text, 0); at != text.npos;
       at = findPlaceholder(text, at + 3)) {
    filled = Util::fillIn(filled, text.substr(at, 3), next < values.size() ? values[next] : "");
    ++next;
  }
  return filled;
}
