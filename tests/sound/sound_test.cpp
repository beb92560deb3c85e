#include "runtime/sound/Sound.h"

#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <thread>

#include "runtime/storage/Files.h"

namespace {

std::string file(const char* name) {
  return Files::read(std::string(Files::project("localserver/content/zembo_assets/audio/sound/")) +
                     name);
}

// Of this process until now, in kilobytes.
long mostMemory() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

TEST(Sounds, AreSilentWithoutADeviceAndPlayWithOne) {
  setenv("SDL_AUDIODRIVER", "nothing like it", 1);
  Sound::open();
  EXPECT_FALSE(Sound::read(file("click.mp3")));
  EXPECT_FALSE(Sound().play(1));

  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  const Sound click = Sound::read(file("click.mp3"));
  ASSERT_TRUE(click);
  EXPECT_THROW(Sound::read("no sound at all"), std::runtime_error);
  EXPECT_THROW(Sound::read(""), std::runtime_error);

  const auto once = click.play(0.5), looped = click.play(1, true);
  ASSERT_TRUE(once && looped);
  EXPECT_TRUE(once->playing());
  for (int i = 0; i < 500 && once->playing(); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_FALSE(once->playing());
  EXPECT_TRUE(looped->playing());

  // What is played now may take the place of the one that has ended, but not its controls.
  const auto next = click.play(1, true);
  once->setVolume(0);
  once->stop();
  EXPECT_TRUE(next->playing());
  next->stop();
  looped->stop();
  EXPECT_FALSE(looped->playing());
}

// An hour of silence: frames of 72 bytes, each for 576 samples at 8 kHz.
TEST(Sounds, TakeNoMoreThanTheirFileHoweverLongTheyAre) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  std::string frame(72, '\0'), hour;
  frame.replace(0, 4, "\xFF\xE3\x18\xC0");
  for (int i = 0; i < 50'000; ++i) hour += frame;
  const long before = mostMemory();
  const Sound sound = Sound::read(hour);
  const auto once = sound.play(1), looped = sound.play(1, true);
  ASSERT_TRUE(once && looped);
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_TRUE(once->playing());
  once->stop();
  looped->stop();
  EXPECT_LT(mostMemory() - before, 30'000);
}

// What other libraries unpack can have any length in a few bytes.
TEST(Sounds, OfAnotherKindAreRefused) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  const std::string wave = std::string("RIFF\x2C\0\0\0WAVEfmt \x10\0\0\0\1\0\1\0", 24) +
                           std::string("\x40\x1F\0\0\x80\x3E\0\0\2\0\x10\0", 12) +
                           std::string("data\x08\0\0\0........", 16);
  EXPECT_THROW(Sound::read(wave), std::runtime_error);
}

}  // namespace
