#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/TextFormat.h"

// A text whose parts can look different.
struct StyledText {
  struct Run {
    int end;  // the first byte behind it
    TextFormat format;
    std::string link;  // what a click on it raises; empty for none
    bool operator==(const Run&) const = default;
  };
  std::string text;       // clean
  std::vector<Run> runs;  // in order, over the whole text
  bool operator==(const StyledText&) const = default;

  void append(std::string_view clean, const TextFormat& format, const std::string& link = {});
  // New text takes the look of what it stands behind.
  void replace(int from, int to, std::string_view clean, const TextFormat& format);
  // The run with this byte, or the last one; none when there is no text.
  const Run* runAt(int byte) const;
};

// The text as valid UTF-8 with "\n" as the only line end and without other control characters. What
// is not valid becomes a replacement character. Ends after 100,000 bytes.
std::string cleanText(std::string_view text);

// Markup that shows a text in a color, given by its hexadecimal digits.
std::string colored(std::string_view text, std::string_view color);

// Reads font (color, size, face), b, i, u, br, p (align), a (href='event:…') and entities. Any
// other tag is dropped, what is not closed ends with the text, and a "<" that starts no tag stays.
StyledText parseMarkup(std::string_view markup, const TextFormat& format);
