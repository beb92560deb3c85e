#pragma once

#include <string_view>

class TextField;

// Helpers that keep text from other players on one line. Longer text ends with an ellipsis.
namespace Util {

bool fitsOneLine(const TextField& field);
void writeLine(TextField& field, std::string_view text);  // keeps the font size
void writeName(TextField& field, std::string_view name);  // tries a smaller font first

}  // namespace Util
