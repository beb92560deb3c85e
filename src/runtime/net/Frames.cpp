#include "runtime/net/Frames.h"

#include <algorithm>
#include <stdexcept>

static constexpr std::uint8_t GREETING[] = {'M', 'O', 'B', 2};  // the last byte is the version
static constexpr std::size_t HEADER = 4;

void Frames::writeGreeting(ServerObject::Bytes& to) {
  to.insert(to.end(), std::begin(GREETING), std::end(GREETING));
}

void Frames::write(ServerObject::Bytes& to, const ServerObject& message) {
  const std::size_t start = to.size();
  to.resize(start + HEADER);
  message.write(to);
  const std::size_t length = to.size() - start - HEADER;
  for (std::size_t i = 0; i < HEADER; ++i)
    to[start + i] = static_cast<std::uint8_t>(length >> (24 - 8 * i));
}

void Frames::add(std::span<const std::uint8_t> received) {
  bytes_.erase(bytes_.begin(), bytes_.begin() + static_cast<std::ptrdiff_t>(taken_));
  taken_ = 0;
  bytes_.insert(bytes_.end(), received.begin(), received.end());
}

bool Frames::takeGreeting() {
  const auto start = left().first(std::min(left().size(), std::size(GREETING)));
  if (!std::equal(start.begin(), start.end(), GREETING))
    throw std::runtime_error("unknown protocol");
  if (start.size() < std::size(GREETING)) return false;
  taken_ += std::size(GREETING);
  return true;
}

std::optional<ServerObject> Frames::take() {
  if (left().size() < HEADER) return std::nullopt;
  std::size_t length = 0;
  for (std::uint8_t byte : left().first(HEADER)) length = length << 8 | byte;
  if (length > maxLength_) throw std::runtime_error("a frame is too long");
  if (left().size() < HEADER + length) return std::nullopt;
  const auto frame = left().subspan(HEADER, length);
  taken_ += HEADER + length;
  return ServerObject::read(frame);
}
