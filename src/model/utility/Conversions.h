#pragma once

#include <cstdint>
#include <optional>
#include <pugixml.hpp>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/Geometry.h"

// Between the forms in which data travels and those in which the game uses it.
namespace Util {

// "1,2,3"; an empty text gives an empty list, a piece that is no number 0.
std::vector<int> getIntVectorFromString(std::string_view text);

std::string getStringFromIntArray(const std::vector<int>& numbers);

// "1" and "true" or "0" and "false"; any other text is the fallback.
bool parseBoolean(std::string_view text, bool fallback = true);

// Points as "1:2,3:4", and lists of them as "[1:2,3:4] [5:6]". A piece that is none has no point.
using Points = std::vector<std::optional<Point>>;
Points stringToPoints(std::string_view text);
std::string pointsToString(const Points& points);
std::vector<Points> stringToPointVectors(std::string_view text);
std::string pointVectorsToString(const std::vector<Points>& lists);

// The "hitbox" of an element: x,y,width,height. Without one, or where it ends early, the box stands
// on the origin.
Rect getHitboxFromXML(const pugi::xml_node& element, int width = 100, int height = 140);
// The same with another box to take the missing numbers from.
Rect getHitboxFromXML(const pugi::xml_node& element, const Rect& missing);

// The zlib form of a text. Throws when the bytes are none, or unpack to more than that.
std::string uncompressString(std::span<const std::uint8_t> bytes, std::size_t largest = 64 << 20);
std::vector<std::uint8_t> compressString(std::string_view text);

// An address that no cache answers.
std::string cacheBreak(const std::string& address);

}  // namespace Util
