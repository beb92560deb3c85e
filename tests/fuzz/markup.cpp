#include <glib.h>

#include "runtime/display/TextLayout.h"

// Lays out markup. The first byte is the width of the text, or 0 for no line breaks.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  const StyledText text = parseMarkup({reinterpret_cast<const char*>(data + 1), size - 1}, {});
  if (!g_utf8_validate(text.text.data(), text.text.size(), nullptr)) __builtin_trap();
  const TextLayout layout(text, {}, data[0] ? std::optional<double>(data[0]) : std::nullopt);
  for (int line = 0; line < static_cast<int>(layout.lines().size()); ++line) {
    const int place = layout.byteNear(line, data[0]);
    if (place < layout.lines()[line].start || place > layout.lines()[line].end) __builtin_trap();
    layout.byteAt(line, data[0]);
    layout.position(line, place);
  }
  return 0;
}
