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

}  // namespace

TEST(Frames, AreReassembledFromPiecesOfAnySize) {
  constexpr int messages = 50;
  ServerObject::Bytes stream;
  Frames::writeGreeting(stream);
  for (int i = 0; i < messages; ++i) {
    const std::string text(i * 7, 'x');  // gives each message another length
    Frames::write(stream, ServerObject().setInteger("index", i).setString("text", text));
  }
  std::vector<int> sent(messages);
  std::iota(sent.begin(), sent.end(), 0);

  std::mt19937 random(3);
  for (int round = 0; round < 100; ++round) {
    Frames frames(MAX_FRAME);
    bool greeted = false;
    std::vector<int> taken;
    std::span<const std::uint8_t> rest = stream;
    while (!rest.empty()) {
      const std::size_t size = std::min<std::size_t>(1 + random() % 300, rest.size());
      frames.add(rest.first(size));
      rest = rest.subspan(size);
      if (!greeted) greeted = frames.takeGreeting();
      if (!greeted) continue;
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
