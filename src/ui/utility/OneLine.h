#pragma once

#include <string_view>

class TextField;

// Helpers that keep text from other players on one line and end longer text with an ellipsis.
namespace Util {

bool fitsOneLine(const TextField& field);
void writeLine(TextField& field, std::string_view text);
// Like writeLine(), but tries a smaller font before cutting the name.
void writeName(TextField& field, std::string_view name);

}  // namespace Util
