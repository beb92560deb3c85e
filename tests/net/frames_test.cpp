#include "runtime/net/Frames.h"

#include <gtest/gtest.h>
#include <numeric>
#include <random>

namespace {

constexpr std::size_t MAX_FRAME = 1000;

Frames received(const std::string& bytes) {
  Frames frames(MAX_FRAME);
  frames.add(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
  return frames;
}

// Returns a greeting and messages of different lengths, with the indices 0, 1, 2 and so on.
ServerObject::Bytes streamOf(int messages) {
  ServerObject::Bytes stream;
  Frames::writeGreeting(stream);
  for (int i = 0; i < messages; ++i) {
    const std::string text(i * 7, 'x');
    Frames::write(stream, ServerObject().setInteger("index", i).setString("text", text));
  }
  return stream;
}

// Splits a stream into pieces of random sizes.
std::vector<std::span<const std::uint8_t>> pieces(std::span<const std::uint8_t> stream,
                                                  std::mt19937& random) {
  std::vector<std::span<const std::uint8_t>> pieces;
  while (!stream.empty()) {
    const std::size_t size = std::min<std::size_t>(1 + random() % 300, stream.size());
    pieces.push_back(stream.first(size));
    stream = stream.subspan(size);
  }
  return pieces;
}

}  // namespace

TEST(Frames, AreReassembledFromPiecesOfAnySize) {
  constexpr int messages = 50;
  const ServerObject::Bytes stream = streamOf(messages);
  std::vector<int> sent(messages);
  std::iota(sent.begin(), sent.end(), 0);

  std::mt19937 random(3);
  for (int round = 0; round < 100; ++round) {
    Frames frames(MAX_FRAME);
    bool greeted = false;
    std::vector<int> taken;
    for (const auto piece : pieces(stream, random)) {
      frames.add(piece);
      if (!greeted) greeted = frames.takeGreeting();
      if (!greeted) continue;  // the first pieces may contain only a part of the greeting
      while (const auto message = frames.take()) taken.push_back(message->getInteger("index"));
    }
    EXPECT_EQ(taken, sent);
  }
}

TEST(Frames, RejectGreetingsOfOtherProtocolsAndVersions) {
  for (const std::string greeting : {"G", "GET / HTTP/1.1", "MOB\1"})
    EXPECT_ANY_THROW(received(greeting).takeGreeting()) << greeting;
}

TEST(Frames, RejectMessageThatWouldBeTooLong) {
  const std::string length{0, 0, 3, '\xe9'};  // 3 * 256 + 0xe9 = MAX_FRAME + 1

  EXPECT_ANY_THROW(received(length).take());
}
