#include "runtime/display/Markup.h"

#include <algorithm>
#include <charconv>
#include <glib.h>
#include <optional>
#include <utility>

#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"

namespace {

constexpr std::size_t maxBytes = 100000, maxTagBytes = 2000, maxDepth = 32;
constexpr double maxFontSize = 200;
constexpr gunichar replacement = 0xFFFD;

void appendCharacter(std::string& text, gunichar character) {
  if (!g_unichar_validate(character)) character = replacement;
  if (g_unichar_iscntrl(character) && character != '\n' && character != '\t') return;
  char bytes[6];
  text.append(bytes, g_unichar_to_utf8(character, bytes));
}

// Returns the character for an entity such as "&lt;" and advances `at` past it. Returns nothing if
// there is no entity at this point.
std::optional<gunichar> readEntity(std::string_view text, std::size_t& at) {
  constexpr std::pair<std::string_view, gunichar> names[] = {
      {"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"quot", '"'}, {"apos", '\''}, {"nbsp", 0xA0}};
  const std::string_view rest = text.substr(at + 1, 10);
  const std::size_t length = rest.find(';');
  if (length == std::string_view::npos) return {};
  std::string_view name = rest.substr(0, length);
  std::optional<gunichar> found;
  if (name.starts_with('#')) {
    const bool hex = name.starts_with("#x") || name.starts_with("#X");
    name.remove_prefix(hex ? 2 : 1);
    std::uint32_t number = 0;
    const auto [end, error] =
        std::from_chars(name.data(), name.data() + name.size(), number, hex ? 16 : 10);
    if (!name.empty() && end == name.data() + name.size())
      found = error == std::errc{} && number ? number : replacement;
  } else {
    for (const auto& [known, character] : names) {
      if (name == known) found = character;
    }
  }
  if (found) at += length + 2;
  return found;
}

std::string withoutEntities(std::string_view text) {
  std::string result;
  for (std::size_t at = 0; at < text.size();) {
    const auto entity = text[at] == '&' ? readEntity(text, at) : std::nullopt;
    if (entity)
      appendCharacter(result, *entity);
    else
      result += text[at++];
  }
  return result;
}

bool isSpace(char c) { return c == ' ' || c == '\n' || c == '\t' || c == '/'; }

struct Tag {
  std::string name;
  std::string_view attributes;
  bool closing = false;

  std::optional<std::string> attribute(std::string_view wanted) const {
    for (std::size_t at = 0; at < attributes.size();) {
      const auto skip = [&](auto&& test) {
        const std::size_t from = at;
        while (at < attributes.size() && test(attributes[at])) ++at;
        return attributes.substr(from, at - from);
      };
      skip(isSpace);
      const std::string_view name = skip([](char c) { return c != '=' && !isSpace(c); });
      skip(isSpace);
      if (at == attributes.size() || attributes[at] != '=') continue;
      ++at;
      skip(isSpace);
      std::string_view value;
      if (at < attributes.size() && (attributes[at] == '\'' || attributes[at] == '"')) {
        const char quote = attributes[at++];
        value = skip([&](char c) { return c != quote; });
        ++at;
      } else {
        value = skip([](char c) { return !isSpace(c); });
      }
      if (sameIgnoringCase(name, wanted)) return withoutEntities(value);
    }
    return {};
  }
};

// Returns the tag that starts with the "<" at this point and advances `at` past it. Returns nothing
// if the "<" doesn't start a tag.
std::optional<Tag> readTag(std::string_view text, std::size_t& at) {
  const std::string_view rest = text.substr(at + 1, maxTagBytes);
  if (rest.find('>') == std::string_view::npos) return {};
  if (!g_ascii_isalpha(rest[0]) && rest[0] != '/' && rest[0] != '!') return {};
  // A ">" inside quotes belongs to the value, unless the quotes are never closed.
  std::size_t end = 0;
  while (end < rest.size() && rest[end] != '>') {
    if (rest[end] == '\'' || rest[end] == '"') end = rest.find(rest[end], end + 1);
    if (end != std::string_view::npos) ++end;
  }
  if (end >= rest.size()) end = rest.find('>');
  at += end + 2;

  Tag tag;
  std::string_view content = rest.substr(0, end);
  tag.closing = content.starts_with('/');
  if (tag.closing) content.remove_prefix(1);
  const auto nameEnd = std::find_if(content.begin(), content.end(), isSpace);
  tag.name = lowerCase(std::string_view(content.begin(), nameEnd));
  tag.attributes = {nameEnd, content.end()};
  return tag;
}

std::optional<Color> readColor(std::string_view text) {
  Color color = 0;
  if (text.size() != 7 || text[0] != '#') return {};
  const auto [end, error] = std::from_chars(text.data() + 1, text.data() + 7, color, 16);
  return error == std::errc{} && end == text.data() + 7 ? std::optional(color) : std::nullopt;
}

class Parser {
 public:
  explicit Parser(const TextFormat& format) : base_(format), now_{0, format, {}} {}

  StyledText read(std::string_view markup) {
    for (std::size_t at = 0; at < markup.size();) {
      const std::size_t next = std::min(markup.find_first_of("<&", at), markup.size());
      add(markup.substr(at, next - at));
      at = next;
      if (at == markup.size()) break;
      if (markup[at] == '<') {
        if (const auto tag = readTag(markup, at)) {
          take(*tag);
          continue;
        }
      } else if (const auto entity = readEntity(markup, at)) {
        std::string character;
        appendCharacter(character, *entity);
        add(character);
        continue;
      }
      add(markup.substr(at++, 1));
    }
    return std::move(result_);
  }

 private:
  void add(std::string_view text) {
    if (text.empty()) return;
    if (paragraphEnded_) startLine();
    result_.append(text, now_.format, now_.link);
  }

  void startLine() {
    result_.append("\n", now_.format, now_.link);
    paragraphEnded_ = false;
  }

  void take(const Tag& tag) {
    if (tag.name == "br") add("\n");
    if (tag.name == "p" && tag.closing) {
      paragraphEnded_ = true;  // the line break is added before the next text
    } else if (tag.name == "p") {
      if (paragraphEnded_ || (!result_.text.empty() && result_.text.back() != '\n')) startLine();
    }
    constexpr std::string_view nesting[] = {"font", "b", "i", "u", "p", "a"};
    if (std::find(std::begin(nesting), std::end(nesting), tag.name) == std::end(nesting)) return;
    if (!tag.closing) {
      if (open_.size() == maxDepth) return;
      open_.push_back(tag);
      apply(tag);
      return;
    }
    const auto opener = std::find_if(open_.rbegin(), open_.rend(),
                                     [&](const Tag& each) { return each.name == tag.name; });
    if (opener == open_.rend()) return;
    open_.erase(std::next(opener).base());
    now_ = {0, base_, {}};
    for (const Tag& each : open_) apply(each);
  }

  void apply(const Tag& tag) {
    TextFormat& format = now_.format;
    if (tag.name == "b") {
      format.bold = true;
    } else if (tag.name == "i") {
      format.italic = true;
    } else if (tag.name == "u") {
      format.underline = true;
    } else if (tag.name == "font") {
      if (const auto face = tag.attribute("face")) format.font = *face;
      if (const auto color = tag.attribute("color"))
        format.color = readColor(*color).value_or(format.color);
      if (const double size = toNumber(tag.attribute("size").value_or("")); size >= 1)
        format.size = std::min(size, maxFontSize);
    } else if (tag.name == "p") {
      constexpr std::pair<std::string_view, TextAlign> names[] = {{"left", TextAlign::left},
                                                                  {"center", TextAlign::center},
                                                                  {"right", TextAlign::right},
                                                                  {"justify", TextAlign::justify}};
      const std::string align = tag.attribute("align").value_or("");
      for (const auto& [name, value] : names) {
        if (sameIgnoringCase(align, name)) format.align = value;
      }
    } else if (tag.name == "a") {
      // Accept only this scheme, so that markup can't open web pages or files.
      constexpr std::string_view scheme = "event:";
      const std::string target = tag.attribute("href").value_or("");
      if (target.starts_with(scheme)) now_.link = target.substr(scheme.size());
    }
  }

  const TextFormat base_;
  StyledText::Run now_;
  std::vector<Tag> open_;
  bool paragraphEnded_ = false;
  StyledText result_;
};

}  // namespace

std::string cleanText(std::string_view text) {
  text = text.substr(0, maxBytes);
  std::string clean;
  clean.reserve(text.size());
  const char* at = text.data();
  const char* const end = at + text.size();
  while (at < end) {
    const gunichar character = g_utf8_get_char_validated(at, end - at);
    const bool valid = character < 0x110000;
    if (character == '\r') {
      // "\r\n" is a single line break.
      if (at + 1 == end || at[1] != '\n') clean += '\n';
    } else if (valid || *at != 0) {
      appendCharacter(clean, character);
    }
    at += valid ? g_utf8_skip[static_cast<unsigned char>(*at)] : 1;
  }
  return clean;
}

std::string colored(std::string_view text, std::string_view color) {
  std::string markup = "<font color='#";
  return markup.append(color).append("'>").append(text).append("</font>");
}

StyledText parseMarkup(std::string_view markup, const TextFormat& format) {
  return Parser(format).read(cleanText(markup));
}

void StyledText::append(std::string_view clean, const TextFormat& format, const std::string& link) {
  if (clean.empty()) return;
  text += clean;
  const int end = static_cast<int>(text.size());
  if (!runs.empty() && runs.back().format == format && runs.back().link == link)
    runs.back().end = end;
  else
    runs.push_back({end, format, link});
}

void StyledText::replace(int from, int to, std::string_view clean, const TextFormat& format) {
  text.replace(from, to - from, clean);
  const int size = static_cast<int>(clean.size());
  for (Run& run : runs) {
    if (run.end >= to)
      run.end += size - (to - from);
    else
      run.end = std::min(run.end, from);
  }
  if (runs.empty()) runs.push_back({size, format, {}});
  int end = 0;
  std::erase_if(runs, [&](const Run& run) { return std::exchange(end, run.end) == run.end; });
}

const StyledText::Run* StyledText::runAt(int byte) const {
  const auto run = std::upper_bound(runs.begin(), runs.end(), byte,
                                    [](int at, const Run& each) { return at < each.end; });
  return run != runs.end() ? &*run : runs.empty() ? nullptr : &runs.back();
}
