#pragma once

#include <string>
#include <string_view>

// 32 lower-case hexadecimal digits.
std::string md5(std::string_view text);
