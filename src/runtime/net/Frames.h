#pragma once

#include <optional>
#include <span>

#include "runtime/net/ServerObject.h"

// Reads and writes the messages on a connection. Each side first sends a greeting of four bytes,
// which contains the protocol and its version. Then each message is sent as a frame: its length in
// four bytes, highest byte first, followed by the object.
class Frames {
 public:
  static void writeGreeting(ServerObject::Bytes& to);
  static void write(ServerObject::Bytes& to, const ServerObject& message);

  // `maxLength` is the maximum length of a frame in bytes.
  explicit Frames(std::size_t maxLength) : maxLength_(maxLength) {}
  void limit(std::size_t maxLength) { maxLength_ = maxLength; }

  void add(std::span<const std::uint8_t> received);

  // Returns false until the whole greeting has arrived. Throws std::runtime_error if it is wrong.
  bool takeGreeting();
  // Returns nothing until a whole message has arrived. Throws std::runtime_error if it is invalid.
  std::optional<ServerObject> take();

 private:
  std::span<const std::uint8_t> unread() const { return std::span(bytes_).subspan(taken_); }

  std::size_t maxLength_;
  ServerObject::Bytes bytes_;
  std::size_t taken_ = 0;  // number of bytes at the start of `bytes_` that have been read
};
