#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/TextFormat.h"

// Text whose parts can have different formats.
struct StyledText {
  struct Run {
    int end;  // index of the first byte after the run
    TextFormat format;
    std::string link;  // address for a LinkEvent, or empty
    bool operator==(const Run&) const = default;
  };
  std::string text;       // as returned by cleanText()
  std::vector<Run> runs;  // in order, covering the whole text
  bool operator==(const StyledText&) const = default;

  void append(std::string_view clean, const TextFormat& format, const std::string& link = {});
  // Replaces a range of bytes. The new text takes the format of the text before it, or `format` if
  // the text was empty.
  void replace(int from, int to, std::string_view clean, const TextFormat& format);
  // Returns the run that contains this byte, or the last run if the index is too large. Returns
  // null if there is no text.
  const Run* runAt(int byte) const;
};

// Returns valid UTF-8 with "\n" as the only line break, and with tabs as the only other control
// characters. Invalid bytes become replacement characters. The text is cut off after 100,000 bytes.
std::string cleanText(std::string_view text);

// Returns markup for coloured text. `color` consists of hexadecimal digits.
std::string colored(std::string_view text, std::string_view color);

// Parses markup with the tags font (color, size, face), b, i, u, br, p (align) and a
// (href='event:…'), and with entities. Other tags are ignored, and unclosed tags apply until the
// end of the text. A "<" that doesn't start a tag is kept.
StyledText parseMarkup(std::string_view markup, const TextFormat& format);
