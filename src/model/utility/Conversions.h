#pragma once

#include <cstdint>
#include <optional>
#include <pugixml.hpp>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/Geometry.h"

// Conversions between stored or transmitted text and the types used in the game.
namespace Util {

// Reads numbers such as "1,2,3". Invalid numbers become 0.
std::vector<int> getIntVectorFromString(std::string_view text);

std::string getStringFromIntArray(const std::vector<int>& numbers);

// Accepts "1", "true", "0" and "false". Returns `fallback` for any other text.
bool parseBoolean(std::string_view text, bool fallback = true);

// A list of points is written as "1:2,3:4", and several lists as "[1:2,3:4] [5:6]". Invalid points
// are empty.
using Points = std::vector<std::optional<Point>>;
Points stringToPoints(std::string_view text);
std::string pointsToString(const Points& points);
std::vector<Points> stringToPointVectors(std::string_view text);
std::string pointVectorsToString(const std::vector<Points>& lists);

// Reads the attribute "hitbox", which contains x,y,width,height. Missing numbers are taken from a
// default box of the given size.
Rect getHitboxFromXML(const pugi::xml_node& element, int width = 100, int height = 140);
// Same as above, but takes missing numbers from `missing`.
Rect getHitboxFromXML(const pugi::xml_node& element, const Rect& missing);

// Decompresses zlib data. Throws if the data is invalid or if the text is longer than `maxSize`.
std::string uncompressString(std::span<const std::uint8_t> bytes, std::size_t maxSize = 64 << 20);
std::vector<std::uint8_t> compressString(std::string_view text);

// Adds a random number to an address, so that the file isn't taken from a cache.
std::string cacheBreak(const std::string& address);

}  // namespace Util
