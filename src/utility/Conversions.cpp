/*
 * Reads numbers and hitboxes from text, and packs text with zlib. The hitbox functions lay the
 * given numbers over a default box, and compressString() makes the zlib stream that
 * uncompressString() reads. Both of these throw a runtime_error on failure.
 */
#include "utility/Conversions.h"

#include <stdexcept>
#include <zlib.h>

#include "model/xml/XMLReader.h"
#include "runtime/core/Numbers.h"
#include "utility/Random.h"

namespace Util {

std::vector<int> getIntVectorFromString(std::string_view text) {
  std::vector<int> numbers;
  if (!text.empty())
    for (const std::string& piece : XMLReader::split(text)) numbers.push_back(toInt(piece));
  return numbers;
}

// The default box has its origin at the middle of its bottom edge: 100 by 80 gives {-50, -80, 100,
// 80}.
Rect getHitboxFromXML(const pugi::xml_node& element, int width, int height) {
  return getHitboxFromXML(
      element, Rect{double(-(width / 2)), double(-height), double(width), double(height)});
}

Rect getHitboxFromXML(const pugi::xml_node& element, const Rect& missing) {
  const std::vector<int> given = getIntVectorFromString(element.attribute("hitbox").value());
  double box[] = {missing.x, missing.y, missing.width, missing.height};
  // Two numbers replace only x and y; those after the fourth are ignored.
  std::copy_n(given.begin(), std::min(given.size(), std::size(box)), box);
  return {box[0], box[1], box[2], box[3]};
}

std::string uncompressString(std::span<const std::uint8_t> bytes) {
  constexpr std::size_t largest = 64 << 20;
  z_stream stream{};
  stream.next_in = const_cast<Bytef*>(bytes.data());
  stream.avail_in = static_cast<uInt>(bytes.size());
  if (inflateInit(&stream) != Z_OK) throw std::runtime_error("Nothing can be unpacked");
  std::string text;
  int result = Z_OK;
  // Input that ends too early also ends the loop, with Z_BUF_ERROR. Text still unfinished at 64
  // MiB is rejected below.
  while (result == Z_OK && text.size() < largest) {
    char piece[65536];
    stream.next_out = reinterpret_cast<Bytef*>(piece);
    stream.avail_out = sizeof piece;
    result = inflate(&stream, Z_NO_FLUSH);
    text.append(piece, sizeof piece - stream.avail_out);
  }
  inflateEnd(&stream);
  if (result != Z_STREAM_END) throw std::runtime_error("Packed data is damaged or too large");
  return text;
}

std::vector<std::uint8_t> compressString(std::string_view text) {
  uLongf size = compressBound(text.size());
  std::vector<std::uint8_t> bytes(size);
  if (compress(bytes.data(), &size, reinterpret_cast<const Bytef*>(text.data()), text.size()) !=
      Z_OK)
    throw std::runtime_error("A text can't be packed");
  // compress() has replaced the worst-case size by the real one.
  bytes.resize(size);
  return bytes;
}

std::string cacheBreak(const std::string& address) {
  return address + "?v=" + std::to_string(randomInt(0, 9999999));
}

}  // namespace Util
