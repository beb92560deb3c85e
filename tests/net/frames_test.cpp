#include "runtime/net/Frames.h"

#include <gtest/gtest.h>
#include <random>

static std::vector<std::uint8_t> bytesOf(const std::string& text) {
  return {text.begin(), text.end()};
}

TEST(Frames, AreReassembledFromAnyPieces) {
  ServerObject::Bytes stream;
  Frames::writeGreeting(stream);
  for (int i = 0; i < 50; ++i)
    Frames::write(stream,
                  ServerObject().setInteger("i", i).setString("s", std::string(i * 7, 'x')));

  std::mt19937 random(3);
  for (int round = 0; round < 100; ++round) {
    Frames frames(1000);
    bool greeted = false;
    int next = 0;
    for (std::size_t at = 0; at < stream.size();) {
      const std::size_t size = std::min<std::size_t>(1 + random() % 300, stream.size() - at);
      frames.add(std::span(stream).subspan(at, size));
      at += size;
      if (!greeted) greeted = frames.takeGreeting();
      if (!greeted) continue;
      while (const auto message = frames.take()) EXPECT_EQ(message->getInteger("i"), next++);
    }
    EXPECT_EQ(next, 50);
  }
}

TEST(Frames, RejectMalformedInput) {
  for (const std::string greeting : {"G", "MOB\1", "GET / HTTP/1.1"}) {
    Frames frames(1000);
    frames.add(bytesOf(greeting));
    EXPECT_ANY_THROW(frames.takeGreeting()) << greeting;
  }
  Frames frames(1000);
  frames.add(std::vector<std::uint8_t>{0, 0, 3, 0xe9});  // a length of 1001, which is too large
  EXPECT_ANY_THROW(frames.take());
}
