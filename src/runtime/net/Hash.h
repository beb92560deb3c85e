#pragma once

#include <string>
#include <string_view>

// 32 lower-case hexadecimal digits.
std::string md5(std::string_view text);

// The HMAC-SHA256 of a text, in Base64.
std::string sign(std::string_view key, std::string_view text);
// Takes as long wherever a wrong signature differs.
bool isSigned(std::string_view key, std::string_view text, std::string_view signature);

// A random UUID in lower case.
std::string randomUUID();
