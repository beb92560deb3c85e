#include "utility/Markup.h"

#include <algorithm>
#include <glib.h>
#include <regex>

#include "runtime/core/Numbers.h"

namespace Util {
namespace {

bool isDigit(char c) { return c >= '0' && c <= '9'; }

// Returns the length of the tag at the start of the text, or 0 if there is none. `<` only starts a
// tag before a letter or a slash, so that a heart (<3) isn't mistaken for one.
std::size_t tagLength(std::string_view text) {
  if (!text.starts_with('<')) return 0;
  const std::size_t end = text.find('>');
  if (end == text.npos) return 0;

  const bool isTag = g_ascii_isalpha(text[1]) || text[1] == '/';
  return isTag ? end + 1 : 0;
}

// Appends a character that isn't part of a tag. Escapes < and >, which could form a new tag, but
// not &, because the text may already contain entities.
void appendEscaped(std::string& markup, char c) {
  if (c == '<')
    markup += "&lt;";
  else if (c == '>')
    markup += "&gt;";
  else if (c == '\'')
    markup += "&#8217;";  // a typographic apostrophe
  else
    markup += c;
}

// Returns the number of digits at the start of the text.
std::size_t countDigits(std::string_view text) {
  return std::ranges::find_if_not(text, isDigit) - text.begin();
}

}  // namespace

// The result is still markup, so the remaining < and > are written as entities.
std::string stripHTML(std::string_view text) {
  std::string clean;
  while (!text.empty()) {
    if (const std::size_t length = tagLength(text)) {
      text.remove_prefix(length);
    } else {
      appendEscaped(clean, text.front());
      text.remove_prefix(1);
    }
  }
  return clean;
}

std::string removeExtraWhiteSpace(std::string_view text) {
  std::string clean(text);
  const auto areSpaces = [](char a, char b) { return a == ' ' && b == ' '; };
  clean.erase(std::unique(clean.begin(), clean.end(), areSpaces), clean.end());
  clean.erase(0, std::min(clean.find_first_not_of(" \t"), clean.size()));
  clean.erase(clean.find_last_not_of(" \t") + 1);
  return clean;
}

std::string trimSpacing(std::string_view text) {
  std::string clean(text);
  std::erase(clean, ' ');
  return clean;
}

bool emailIsValid(std::string_view text) {
  constexpr std::size_t maxLength = 254;
  static const std::regex address(R"([a-z0-9._%+-]+@([a-z0-9-]+\.)+[a-z]{2,})", std::regex::icase);
  return text.size() <= maxLength && std::regex_match(text.begin(), text.end(), address);
}

// The number ends at a comma, so "1,299.00" is read as 1.
double getPrice(std::string_view text) {
  std::size_t begin = text.find_first_of("0123456789");
  if (begin == text.npos) return 0;
  const bool startsWithPoint = begin > 0 && text[begin - 1] == '.';
  if (startsWithPoint) --begin;
  text.remove_prefix(begin);

  std::size_t length = countDigits(text);
  const std::string_view rest = text.substr(length);
  const std::size_t decimals = rest.starts_with('.') ? countDigits(rest.substr(1)) : 0;
  if (decimals > 0) length += 1 + decimals;
  return toNumber(text.substr(0, length));
}

}  // namespace Util
