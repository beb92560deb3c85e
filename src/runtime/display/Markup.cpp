#include "runtime/display/Markup.h"

#include <algorithm>
#include <charconv>
#include <glib.h>
#include <optional>
#include <utility>

#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"

namespace {

constexpr std::size_t maxBytes = 100000, maxTagBytes = 2000, maxEntityBytes = 11, maxDepth = 32;
constexpr double maxFontSize = 200;
constexpr gunichar replacement = 0xFFFD;

// Appends a valid character, unless it is a control character that texts may not contain.
void appendCharacter(std::string& text, gunichar character) {
  if (g_unichar_iscntrl(character) && character != '\n' && character != '\t') return;
  char bytes[6];
  text.append(bytes, g_unichar_to_utf8(character, bytes));
}

std::optional<gunichar> namedCharacter(std::string_view name) {
  if (name == "lt") return '<';
  if (name == "gt") return '>';
  if (name == "amp") return '&';
  if (name == "quot") return '"';
  if (name == "apos") return '\'';
  if (name == "nbsp") return 0xA0;
  return {};
}

// Returns the character for a number such as "65" or "x41". Impossible characters are replaced.
std::optional<gunichar> numberedCharacter(std::string_view digits) {
  const bool hexadecimal = digits.starts_with('x') || digits.starts_with('X');
  if (hexadecimal) digits.remove_prefix(1);
  if (digits.empty()) return {};

  const char* const end = digits.data() + digits.size();
  std::uint32_t number = 0;  // stays 0 if the number is too large
  const auto result = std::from_chars(digits.data(), end, number, hexadecimal ? 16 : 10);
  if (result.ptr != end) return {};
  const bool possible = number != 0 && g_unichar_validate(number);
  return possible ? number : replacement;
}

// Removes an entity such as "&lt;" from the start of the text and returns its character. Returns
// nothing if the text doesn't start with an entity.
std::optional<gunichar> takeEntity(std::string_view& text) {
  if (!text.starts_with('&')) return {};
  const std::size_t end = text.substr(0, maxEntityBytes).find(';');
  if (end == std::string_view::npos) return {};

  const std::string_view name = text.substr(1, end - 1);
  const auto character =
      name.starts_with('#') ? numberedCharacter(name.substr(1)) : namedCharacter(name);
  if (character) text.remove_prefix(end + 1);
  return character;
}

std::string withoutEntities(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    if (const auto character = takeEntity(text)) {
      appendCharacter(result, *character);
    } else {
      result += text.front();
      text.remove_prefix(1);
    }
  }
  return result;
}

// True for characters between the name and the attributes of a tag. They include "/", so that the
// name of "<br/>" is "br".
bool isSeparator(char c) { return c == ' ' || c == '\n' || c == '\t' || c == '/'; }

bool isQuote(char c) { return c == '\'' || c == '"'; }

// Removes characters from the start of the text while `test` is true, and returns them.
template <class Test>
std::string_view takeWhile(std::string_view& text, Test test) {
  const std::string_view taken(text.begin(), std::find_if_not(text.begin(), text.end(), test));
  text.remove_prefix(taken.size());
  return taken;
}

// Removes the value of an attribute from the start of the text and returns it without its quotes.
std::string_view takeValue(std::string_view& text) {
  const bool quoted = !text.empty() && isQuote(text.front());
  if (!quoted) return takeWhile(text, [](char c) { return !isSeparator(c); });

  const char quote = text.front();
  text.remove_prefix(1);
  const std::string_view value = takeWhile(text, [quote](char c) { return c != quote; });
  if (!text.empty()) text.remove_prefix(1);
  return value;
}

struct Attribute {
  std::string_view name;
  std::optional<std::string_view> value;
};

// Removes an attribute such as "size='12'" from the start of the text and returns it.
Attribute takeAttribute(std::string_view& text) {
  Attribute attribute;
  takeWhile(text, isSeparator);
  attribute.name = takeWhile(text, [](char c) { return c != '=' && !isSeparator(c); });
  takeWhile(text, isSeparator);
  if (text.starts_with('=')) {
    text.remove_prefix(1);
    takeWhile(text, isSeparator);
    attribute.value = takeValue(text);
  }
  return attribute;
}

struct Tag {
  std::string name;
  std::string_view attributes;
  bool closing = false;

  std::optional<std::string> attribute(std::string_view wanted) const;
};

std::optional<std::string> Tag::attribute(std::string_view wanted) const {
  std::string_view rest = attributes;
  while (!rest.empty()) {
    const auto [name, value] = takeAttribute(rest);
    if (value && sameIgnoringCase(name, wanted)) return withoutEntities(*value);
  }
  return {};
}

// Returns the index of the first ">" that isn't inside quotes. If there is none, a closing quote is
// probably missing, so the first ">" ends the tag. The text must contain a ">".
std::size_t endOfTag(std::string_view text) {
  std::size_t at = 0;
  while (at < text.size()) {
    if (text[at] == '>') return at;
    if (isQuote(text[at])) {
      const std::size_t closingQuote = text.find(text[at], at + 1);
      if (closingQuote == std::string_view::npos) break;
      at = closingQuote;
    }
    ++at;
  }
  return text.find('>');
}

// Reads what is between "<" and ">".
Tag readTag(std::string_view content) {
  Tag tag;
  tag.closing = content.starts_with('/');
  if (tag.closing) content.remove_prefix(1);
  tag.name = lowerCase(takeWhile(content, [](char c) { return !isSeparator(c); }));
  tag.attributes = content;
  return tag;
}

// Removes a tag from the start of the text and returns it. Returns nothing if the text doesn't
// start with a tag.
std::optional<Tag> takeTag(std::string_view& text) {
  if (!text.starts_with('<')) return {};
  const std::string_view behindBracket = text.substr(1, maxTagBytes);
  const bool isClosed = behindBracket.find('>') != std::string_view::npos;
  if (!isClosed) return {};

  // Other texts may contain "<" too, for example in "<3".
  const char first = behindBracket.front();
  const bool isTag = g_ascii_isalpha(first) || first == '/' || first == '!';
  if (!isTag) return {};

  const std::string_view content = behindBracket.substr(0, endOfTag(behindBracket));
  constexpr std::size_t brackets = 2;
  text.remove_prefix(content.size() + brackets);
  return readTag(content);
}

// Reads a colour such as "#FF8000".
std::optional<Color> readColor(std::string_view text) {
  if (text.size() != 7 || text[0] != '#') return {};
  const char* const end = text.data() + text.size();
  Color color = 0;
  const auto [stop, error] = std::from_chars(text.data() + 1, end, color, 16);
  if (error != std::errc{} || stop != end) return {};
  return color;
}

std::optional<TextAlign> readAlignment(std::string_view text) {
  if (sameIgnoringCase(text, "left")) return TextAlign::left;
  if (sameIgnoringCase(text, "center")) return TextAlign::center;
  if (sameIgnoringCase(text, "right")) return TextAlign::right;
  if (sameIgnoringCase(text, "justify")) return TextAlign::justify;
  return {};
}

void applyFont(const Tag& tag, TextFormat& format) {
  if (const auto face = tag.attribute("face")) format.font = *face;
  const auto color = readColor(tag.attribute("color").value_or(""));
  if (color) format.color = *color;
  const double size = toNumber(tag.attribute("size").value_or(""));
  if (size >= 1) format.size = std::min(size, maxFontSize);
}

// Returns the address of a link, or nothing if there is no valid one.
std::optional<std::string> readLink(const Tag& tag) {
  // Accept only this scheme, so that markup can't open web pages or files.
  constexpr std::string_view scheme = "event:";
  const std::string target = tag.attribute("href").value_or("");
  if (!target.starts_with(scheme)) return {};
  return target.substr(scheme.size());
}

// True if a tag applies to the text until its closing tag.
bool isNested(std::string_view name) {
  return name == "font" || name == "b" || name == "i" || name == "u" || name == "p" || name == "a";
}

class Parser {
 public:
  explicit Parser(const TextFormat& format) : base_(format), format_(format) {}

  StyledText read(std::string_view markup) {
    while (!markup.empty()) {
      if (const auto tag = takeTag(markup)) {
        handle(*tag);
      } else if (const auto entity = takeEntity(markup)) {
        std::string character;
        appendCharacter(character, *entity);
        add(character);
      } else {
        const std::size_t end = std::min(markup.find_first_of("<&", 1), markup.size());
        add(markup.substr(0, end));
        markup.remove_prefix(end);
      }
    }
    return std::move(result_);
  }

 private:
  void add(std::string_view text) {
    if (text.empty()) return;
    if (paragraphEnded_) startLine();
    result_.append(text, format_, link_);
  }

  void startLine() {
    result_.append("\n", format_, link_);
    paragraphEnded_ = false;
  }

  void handle(const Tag& tag) {
    if (tag.name == "br") add("\n");
    if (tag.name == "p") breakParagraph(tag);
    if (!isNested(tag.name)) return;
    if (tag.closing)
      close(tag.name);
    else
      open(tag);
  }

  void breakParagraph(const Tag& tag) {
    if (tag.closing) {
      paragraphEnded_ = true;  // the line break is added before the next text
      return;
    }
    const bool insideLine = !result_.text.empty() && result_.text.back() != '\n';
    if (paragraphEnded_ || insideLine) startLine();
  }

  void open(const Tag& tag) {
    if (open_.size() == maxDepth) return;
    open_.push_back(tag);
    apply(tag);
  }

  // Closes the last open tag with this name. Tags that were opened after it stay open.
  void close(std::string_view name) {
    const auto opener = std::find_if(open_.rbegin(), open_.rend(),
                                     [&](const Tag& each) { return each.name == name; });
    if (opener == open_.rend()) return;
    open_.erase(std::next(opener).base());

    format_ = base_;
    link_.clear();
    for (const Tag& each : open_) apply(each);
  }

  void apply(const Tag& tag) {
    if (tag.name == "b") format_.bold = true;
    if (tag.name == "i") format_.italic = true;
    if (tag.name == "u") format_.underline = true;
    if (tag.name == "font") applyFont(tag, format_);
    if (tag.name == "p")
      format_.align = readAlignment(tag.attribute("align").value_or("")).value_or(format_.align);
    if (tag.name == "a") link_ = readLink(tag).value_or(link_);
  }

  const TextFormat base_;
  // The format and link of the text that is added next.
  TextFormat format_;
  std::string link_;
  std::vector<Tag> open_;
  bool paragraphEnded_ = false;
  StyledText result_;
};

// Removes the first character from the text and returns it, or `replacement` for an invalid byte.
gunichar takeCharacter(std::string_view& text) {
  const bool isAscii = static_cast<unsigned char>(text.front()) < 0x80;
  const gunichar character =
      isAscii ? text.front() : g_utf8_get_char_validated(text.data(), text.size());
  const bool valid = character <= 0x10FFFF;  // larger numbers are error codes
  const int size = valid ? g_unichar_to_utf8(character, nullptr) : 1;
  text.remove_prefix(size);
  return valid ? character : replacement;
}

}  // namespace

std::string cleanText(std::string_view text) {
  text = text.substr(0, maxBytes);
  std::string clean;
  clean.reserve(text.size());
  while (!text.empty()) {
    const gunichar character = takeCharacter(text);
    const bool isPartOfLineBreak = character == '\r' && text.starts_with('\n');
    if (isPartOfLineBreak) continue;
    appendCharacter(clean, character == '\r' ? '\n' : character);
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
  const bool sameStyle = !runs.empty() && runs.back().format == format && runs.back().link == link;
  if (sameStyle)
    runs.back().end = end;
  else
    runs.push_back({end, format, link});
}

static std::vector<StyledText::Run> withoutEmptyRuns(const std::vector<StyledText::Run>& runs) {
  std::vector<StyledText::Run> kept;
  int start = 0;
  for (const StyledText::Run& run : runs) {
    const bool isEmpty = run.end <= start;
    if (isEmpty) continue;
    kept.push_back(run);
    start = run.end;
  }
  return kept;
}

void StyledText::replace(int from, int to, std::string_view clean, const TextFormat& format) {
  text.replace(from, to - from, clean);
  const int size = static_cast<int>(clean.size());
  const int growth = size - (to - from);

  for (Run& run : runs) {
    if (run.end >= to)
      run.end += growth;  // the first of these runs now also covers the new text
    else if (run.end > from)
      run.end = from;  // the rest of the run has been replaced
  }
  const bool wasEmpty = runs.empty();
  if (wasEmpty) runs.push_back({size, format, {}});
  runs = withoutEmptyRuns(runs);
}

const StyledText::Run* StyledText::runAt(int byte) const {
  if (runs.empty()) return nullptr;
  const auto run = std::upper_bound(runs.begin(), runs.end(), byte,
                                    [](int at, const Run& each) { return at < each.end; });
  return run != runs.end() ? &*run : &runs.back();
}
