#pragma once

#include <string>
#include <string_view>

// What players type.
namespace Util {

// Takes the tags out of a text and makes sure that none can form again.
std::string stripHTML(std::string_view text);
// One blank for each run of them, none at the ends.
std::string removeExtraWhiteSpace(std::string_view text);
std::string trimSpacing(std::string_view text);  // without any blank, also between words
bool emailIsValid(std::string_view text);
// The first number in a text such as "$4.99"; 0 when there is none.
double getPrice(std::string_view text);

}  // namespace Util
