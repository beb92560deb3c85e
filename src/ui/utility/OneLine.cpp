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
  for (int count = countCharacters(text); !fitsOneLine(field) && count > 0;) {
    count = std::min(count - 1, toInt(count * field.width() / field.textWidth()));
    field.setText(firstCharacters(text, count) + "…");
  }
}

void writeName(TextField& field, std::string_view name) {
  field.setText(name);
  resizeText(field, 0, 12);
  if (!fitsOneLine(field)) writeLine(field, name);
}

}  // namespace Util
