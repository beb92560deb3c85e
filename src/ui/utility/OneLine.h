#pragma once

#include <string_view>

class TextField;

// Keeps what others have written to one line of a field. What is longer ends in dots.
namespace Util {

bool fitsOneLine(const TextField& field);
void writeLine(TextField& field, std::string_view text);  // in the field's size
void writeName(TextField& field, std::string_view name);  // tries smaller letters first

}  // namespace Util
