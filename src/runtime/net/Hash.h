#pragma once

#include <string>
#include <string_view>

// Returns 32 lower-case hexadecimal digits.
std::string md5(std::string_view text);

// Returns the HMAC-SHA256 of the text in Base64.
std::string sign(std::string_view key, std::string_view text);
// True if the signature is correct. The comparison takes constant time.
bool isSigned(std::string_view key, std::string_view text, std::string_view signature);

// Returns a random UUID in lower case.
std::string randomUUID();
