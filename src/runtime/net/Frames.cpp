#include "runtime/net/Frames.h"

#include <algorithm>
#include <stdexcept>

static constexpr std::uint8_t GREETING[] = {'M', 'O', 'B', 2};  // the last byte is the version
static constexpr std::size_t HEADER = 4;  // bytes that contain the length of a frame

void Frames::writeGreeting(ServerObject::Bytes& to) {
  to.insert(to.end(), std::begin(GREETING), std::end(GREETING));
}

void Frames::write(ServerObject::Bytes& to, const ServerObject& message) {
  const std::size_t start = to.size();
  to.resize(start + HEADER);  // filled in below, once the length is known
  message.write(to);

  const std::size_t length = to.size() - start - HEADER;
  to[start] = static_cast<std::uint8_t>(length >> 24);
  to[start + 1] = static_cast<std::uint8_t>(length >> 16);
  to[start + 2] = static_cast<std::uint8_t>(length >> 8);
  to[start + 3] = static_cast<std::uint8_t>(length);
}

void Frames::add(std::span<const std::uint8_t> received) {
  const auto firstUnread = bytes_.begin() + static_cast<std::ptrdiff_t>(taken_);
  bytes_.erase(bytes_.begin(), firstUnread);
  taken_ = 0;

  bytes_.insert(bytes_.end(), received.begin(), received.end());
}

bool Frames::takeGreeting() {
  // Compare even an incomplete greeting, so that a wrong one is rejected at its first wrong byte.
  const std::size_t arrived = std::min(unread().size(), std::size(GREETING));
  if (!std::ranges::equal(unread().first(arrived), std::span(GREETING).first(arrived)))
    throw std::runtime_error("unknown protocol");
  if (arrived < std::size(GREETING)) return false;

  taken_ += std::size(GREETING);
  return true;
}

std::optional<ServerObject> Frames::take() {
  if (unread().size() < HEADER) return std::nullopt;

  std::size_t length = 0;
  for (std::uint8_t byte : unread().first(HEADER)) length = length << 8 | byte;
  if (length > maxLength_) throw std::runtime_error("a frame is too long");
  if (unread().size() < HEADER + length) return std::nullopt;

  const auto frame = unread().subspan(HEADER, length);
  taken_ += HEADER + length;
  return ServerObject::read(frame);
}
