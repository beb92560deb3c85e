#include "utility/Markup.h"

#include <algorithm>
#include <glib.h>
#include <regex>

#include "runtime/core/Numbers.h"

namespace Util {

std::string stripHTML(std::string_view text) {
  std::string clean;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const std::size_t end = text[i] == '<' ? text.find('>', i) : text.npos;
    if (end != text.npos && (g_ascii_isalpha(text[i + 1]) || text[i + 1] == '/'))
      i = end;
    else if (text[i] == '<')
      clean += "&lt;";
    else if (text[i] == '>')
      clean += "&gt;";
    else if (text[i] == '\'')
      clean += "&#8217;";
    else
      clean += text[i];
  }
  return clean;
}

std::string removeExtraWhiteSpace(std::string_view text) {
  std::string clean(text);
  clean.erase(
      std::unique(clean.begin(), clean.end(), [](char a, char b) { return a == ' ' && b == ' '; }),
      clean.end());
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

double getPrice(std::string_view text) {
  constexpr std::string_view digits = "0123456789";
  const auto digitAt = [&](std::size_t i) {
    return i < text.size() && digits.find(text[i]) != digits.npos;
  };
  std::size_t begin = 0;
  while (begin < text.size() && !digitAt(begin) && !(text[begin] == '.' && digitAt(begin + 1)))
    ++begin;
  std::size_t end = begin;
  while (digitAt(end)) ++end;
  if (end < text.size() && text[end] == '.' && digitAt(end + 1))
    for (++end; digitAt(end);) ++end;
  return toNumber(text.substr(begin, end - begin));
}

}  // namespace Util
