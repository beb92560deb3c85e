/*
 * Converts number lists, points, hitboxes and booleans from and to text, and packs text with zlib.
 * The readers replace bad input with empty points, defaults or fallbacks, while the zlib functions
 * throw. Point lists keep their positions when written, so an invalid point remains an empty entry
 * between commas.
 */
#include "model/utility/Conversions.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>
#include <zlib.h>

#include "model/xml/XMLReader.h"
#include "runtime/core/Numbers.h"
#include "utility/Random.h"

namespace Util {
namespace {

// Reads a point such as "1:2". Returns null if the text doesn't contain exactly one colon.
std::optional<Point> readPoint(const std::string& text) {
  if (std::ranges::count(text, ':') != 1) return std::nullopt;

  const std::size_t colon = text.find(':');
  const int x = toInt(text.substr(0, colon));
  const int y = toInt(text.substr(colon + 1));
  return Point{double(x), double(y)};
}

}  // namespace

std::vector<int> getIntVectorFromString(std::string_view text) {
  return text.empty() ? std::vector<int>() : XMLReader::splitNumbers(text);
}

std::string getStringFromIntArray(const std::vector<int>& numbers) {
  std::string text;
  // Each number adds at least one character, so `text` is empty only before the first: 1 and 2
  // give "1,2".
  for (int number : numbers) text += (text.empty() ? "" : ",") + std::to_string(number);
  return text;
}

bool parseBoolean(std::string_view text, bool fallback) {
  if (text == "true" || text == "1") return true;
  if (text == "false" || text == "0") return false;
  return fallback;
}

Points stringToPoints(std::string_view text) {
  if (text.empty()) return {};

  Points points;
  for (const std::string& piece : XMLReader::split(text)) points.push_back(readPoint(piece));
  return points;
}

std::string pointsToString(const Points& points) {
  std::string text;
  for (std::size_t i = 0; i < points.size(); ++i) {
    // Tests the index and not whether `text` is empty, because an empty point writes nothing. An
    // empty point followed by 1:2 becomes ",1:2", which keeps the second point in second place.
    if (i > 0) text += ',';
    if (points[i]) text += decimal(points[i]->x) + ':' + decimal(points[i]->y);
  }
  return text;
}

// Reads lists such as "[1:2,3:4] [5:6]".
std::vector<Points> stringToPointVectors(std::string_view text) {
  std::vector<Points> lists;
  std::istringstream pieces{std::string(text)};
  // A space ends a list even inside brackets, so "[1:2, 3:4]" would be read as two lists.
  for (std::string piece; std::getline(pieces, piece, ' ');) {
    if (piece.empty()) continue;
    std::erase_if(piece, [](char c) { return c == '[' || c == ']'; });
    lists.push_back(stringToPoints(piece));
  }
  return lists;
}

std::string pointVectorsToString(const std::vector<Points>& lists) {
  std::string text;
  // An empty list is written as "[]", which stringToPointVectors() reads back as an empty list.
  for (const Points& points : lists)
    text += (text.empty() ? "[" : " [") + pointsToString(points) + ']';
  return text;
}

Rect getHitboxFromXML(const pugi::xml_node& element, int width, int height) {
  // The default box stands on the origin, and is centred there.
  const int left = -(width / 2);
  // With the default size of 100 by 140, the box starts at -50, -140 and so reaches from -50 to 50
  // across and from -140 to 0 in height.
  const int top = -height;
  const Rect standing{double(left), double(top), double(width), double(height)};
  return getHitboxFromXML(element, standing);
}

Rect getHitboxFromXML(const pugi::xml_node& element, const Rect& missing) {
  // A missing attribute reads as empty text, so the whole default box is used. With "5,6", x and y
  // are 5 and 6, and the size comes from `missing`.
  const std::vector<int> given = getIntVectorFromString(element.attribute("hitbox").value());
  const auto numberAt = [&](std::size_t index, double fallback) {
    return index < given.size() ? double(given[index]) : fallback;
  };
  return {numberAt(0, missing.x), numberAt(1, missing.y), numberAt(2, missing.width),
          numberAt(3, missing.height)};
}

std::string uncompressString(std::span<const std::uint8_t> bytes, std::size_t maxSize) {
  z_stream stream{};
  stream.next_in = const_cast<Bytef*>(bytes.data());  // zlib doesn't change its input
  stream.avail_in = static_cast<uInt>(bytes.size());
  if (inflateInit(&stream) != Z_OK) throw std::runtime_error("failed to start the decompression");

  std::string text;
  text.reserve(std::min(32 * bytes.size(), maxSize));  // avoids most reallocations
  int result = Z_OK;
  // Stops soon after the limit is passed, so `text` exceeds `maxSize` by at most one piece of
  // 65536 bytes, however far the data would expand.
  while (result == Z_OK && text.size() <= maxSize) {
    char piece[65536];
    stream.next_out = reinterpret_cast<Bytef*>(piece);
    stream.avail_out = sizeof piece;
    // If the input ends too early, inflate() can make no progress and returns an error, which ends
    // the loop.
    result = inflate(&stream, Z_NO_FLUSH);

    const std::size_t written = sizeof piece - stream.avail_out;
    text.append(piece, written);
  }
  // Must come before the check, which may throw and would otherwise leak zlib's state.
  inflateEnd(&stream);

  // Only Z_STREAM_END shows that the data was complete. A text of exactly `maxSize` bytes is
  // accepted.
  if (result != Z_STREAM_END || text.size() > maxSize)
    throw std::runtime_error("the compressed data is damaged or too large");
  return text;
}

std::vector<std::uint8_t> compressString(std::string_view text) {
  // This is zlib's upper limit for the compressed size, so the buffer has enough room even for
  // text that doesn't shrink.
  uLongf size = compressBound(text.size());
  std::vector<std::uint8_t> bytes(size);

  // Replaces `size` by the number of bytes written.
  const int result =
      compress(bytes.data(), &size, reinterpret_cast<const Bytef*>(text.data()), text.size());
  if (result != Z_OK) throw std::runtime_error("failed to compress the text");

  bytes.resize(size);
  return bytes;
}

std::string cacheBreak(const std::string& address) {
  // Expects an address without a query, since it adds its own question mark.
  return address + "?v=" + std::to_string(randomInt(0, 9999999));
}

}  // namespace Util
