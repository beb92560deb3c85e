/*
 * Checks that a stream of bytes yields the same messages however it is cut on its way, and that
 * bad input is refused early. One helper writes a greeting and messages, another passes them on
 * piece by piece and collects the texts. The greeting has to be taken before the first message.
 */
#include "runtime/net/Frames.h"

#include <gtest/gtest.h>

namespace {

constexpr std::size_t MAX_FRAME = 1000;

Frames received(const std::string& bytes) {
  Frames frames(MAX_FRAME);
  frames.add(std::vector<std::uint8_t>(bytes.begin(), bytes.end()));
  return frames;
}

// Returns the bytes of a greeting and a message with each text.
ServerObject::Bytes streamOf(const std::vector<std::string>& texts) {
  ServerObject::Bytes stream;
  Frames::writeGreeting(stream);
  for (const std::string& text : texts)
    Frames::write(stream, ServerObject().setString("text", text));
  return stream;
}

// Receives a stream in pieces of this size. Returns the texts of its messages.
std::vector<std::string> receiveInPieces(std::span<const std::uint8_t> stream, std::size_t size) {
  Frames frames(MAX_FRAME);
  bool greeted = false;
  std::vector<std::string> texts;
  while (!stream.empty()) {
    const std::size_t next = std::min(size, stream.size());
    frames.add(stream.first(next));
    stream = stream.subspan(next);

    if (!greeted) greeted = frames.takeGreeting();
    if (!greeted) continue;  // the greeting isn't complete yet
    while (const auto message = frames.take()) texts.push_back(message->getString("text"));
  }
  return texts;
}

}  // namespace

TEST(Frames, AreReassembledFromPiecesOfAnySize) {
  const std::vector<std::string> texts{"short", std::string(500, 'x'), "", "last"};
  const ServerObject::Bytes stream = streamOf(texts);

  // Size 1 splits even the length in front of a message, while the last size delivers everything
  // at once, so that a single piece yields all four messages.
  for (std::size_t size = 1; size <= stream.size(); ++size)
    EXPECT_EQ(receiveInPieces(stream, size), texts) << size;
}

TEST(Frames, CanBeLongerThan64Kilobytes) {
  const std::string text(100'000, 'x');
  ServerObject::Bytes stream;
  Frames::write(stream, ServerObject().setString("text", text));

  Frames frames(stream.size());
  frames.add(stream);

  EXPECT_EQ(frames.take().value().getString("text"), text);
}

// "G" is refused although it could be the start of something longer: one wrong byte is enough,
// without waiting for the rest.
TEST(Frames, RejectGreetingsOfOtherProtocolsAndVersions) {
  for (const std::string greeting : {"G", "GET / HTTP/1.1", "MOB\1"})
    EXPECT_ANY_THROW(received(greeting).takeGreeting()) << greeting;
}

TEST(Frames, RejectMessageThatWouldBeTooLong) {
  // Only the length has arrived here, so the message is refused before any of its content.
  const std::string length{0, 0, 3, '\xe9'};  // 3 * 256 + 0xe9 = MAX_FRAME + 1

  EXPECT_ANY_THROW(received(length).take());
}
