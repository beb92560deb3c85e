#pragma once

#include <optional>
#include <span>

#include "runtime/net/ServerObject.h"

// How messages follow each other on a connection. First come four bytes that name the protocol and
// its version, then frames: the length in four bytes, highest first, and an object.
class Frames {
 public:
  static void writeGreeting(ServerObject::Bytes& to);
  static void write(ServerObject::Bytes& to, const ServerObject& message);

  // `maxLength` bounds one frame.
  explicit Frames(std::size_t maxLength) : maxLength_(maxLength) {}
  void limit(std::size_t maxLength) { maxLength_ = maxLength; }

  void add(std::span<const std::uint8_t> received);
  // Both throw std::runtime_error for bytes that are something else, and give nothing (false) as
  // long as not all of it is there.
  bool takeGreeting();
  std::optional<ServerObject> take();

 private:
  std::span<const std::uint8_t> left() const { return std::span(bytes_).subspan(taken_); }

  std::size_t maxLength_;
  ServerObject::Bytes bytes_;
  std::size_t taken_ = 0;
};
