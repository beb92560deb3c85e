/*
 * Fits text into a field by measuring it after each change: writeName() tries a smaller font
 * first, and writeLine() cuts characters until the line fits.
 */
#include "ui/utility/OneLine.h"

#include "runtime/core/Numbers.h"
#include "ui/utility/Captions.h"
#include "utility/UntrustedText.h"

namespace Util {

bool fitsOneLine(const TextField& field) {
  return field.lineCount() <= 1 && field.textWidth() <= field.width();
}

void writeLine(TextField& field, std::string_view text) {
  field.setText(text);
  int count = countCharacters(text);
  while (!fitsOneLine(field) && count > 0) {
    // Estimate how many characters fit, but remove at least one each time.
    const int estimate = toInt(count * field.width() / field.textWidth());
    // With 20 characters measuring 125 in a field 100 wide, the estimate is 16. Wrapped text can
    // measure less than the field, and then only count - 1 shortens it.
    count = std::min(count - 1, estimate);
    field.setText(firstCharacters(text, count) + "…");
  }
}

void writeName(TextField& field, std::string_view name) {
  constexpr double margin = 0, smallestText = 12;
  field.setText(name);
  resizeText(field, margin, smallestText);
  if (!fitsOneLine(field)) writeLine(field, name);
}

}  // namespace Util
