#pragma once

#include <string_view>

class TextField;

// Helpers that show text from other players on one line, shortened with an ellipsis if necessary.
namespace Util {

bool fitsOneLine(const TextField& field);
void writeLine(TextField& field, std::string_view text);
// Like writeLine(), but first tries a smaller font.
void writeName(TextField& field, std::string_view name);

}  // namespace Util
