#include "runtime/sound/Sound.h"

#include <SDL_mixer.h>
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

// Returns the peak memory usage of this process in kilobytes.
long maxMemory() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

TEST(Sounds, PlayOnlyWithAudioDevice) {
  setenv("SDL_AUDIODRIVER", "nothing like it", 1);
  Sound::open();
  const Sound early = Sound::read(file("click.mp3"));
  EXPECT_FALSE(early.play(1) || Sound().play(1));

  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  EXPECT_TRUE(early.play(1)) << "must play after the sound server has started late";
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

  // A new sound may reuse the channel of a finished one, but the old handle must not control it.
  const auto next = click.play(1, true);
  once->setVolume(0);
  once->stop();
  EXPECT_TRUE(next->playing());
  next->stop();
  looped->stop();
  EXPECT_FALSE(looped->playing());
}

// Plays an hour of silence in MP3 frames of 72 bytes, each with 576 samples at 8 kHz.
TEST(Sounds, NeedNoMoreMemoryThanTheirFile) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  std::string frame(72, '\0'), hour;
  frame.replace(0, 4, "\xFF\xE3\x18\xC0");
  for (int i = 0; i < 50'000; ++i) hour += frame;
  const long before = maxMemory();
  const Sound sound = Sound::read(hour);
  const auto once = sound.play(1), looped = sound.play(1, true);
  ASSERT_TRUE(once && looped);
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_TRUE(once->playing());
  once->stop();
  looped->stop();
  EXPECT_LT(maxMemory() - before, 30'000);
}

// Plays a steady tone at 32 kHz that repeats every 576 samples. Five repetitions are exactly 3969
// samples at the device's rate.
TEST(Sounds, HaveNoGapsBetweenDecodedPieces) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  std::string frame("\xFF\xFB\x18\xC0\0\0\1\x40\x93\x90\0\x84\x20\x08\x28\x12\x72\0\x10\x84\1", 21),
      tone;
  for (int i = 0; i < 2; ++i) frame += std::string(9, '\xFF') + '\x2F';
  frame.resize(144);
  for (int i = 0; i < 20; ++i) tone += frame;
  static std::vector<std::int16_t> heard;
  Mix_SetPostMix(
      [](void*, std::uint8_t* bytes, int size) {
        const auto* samples = reinterpret_cast<std::int16_t*>(bytes);
        for (int i = 0; i < size / 2; i += 2) heard.push_back(samples[i]);
      },
      nullptr);
  const auto once = Sound::read(tone).play(1);
  while (once->playing()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  Mix_SetPostMix(nullptr, nullptr);
  constexpr int period = 3969, begin = 2 * period;
  ASSERT_GT(std::ssize(heard), 4 * period);
  int loudest = 0, difference = 0;
  for (int i = begin; i < begin + period; ++i) {
    loudest = std::max<int>(loudest, heard[i]);
    difference = std::max(difference, std::abs(heard[i] - heard[i + period]));
  }
  EXPECT_GT(loudest, 5000);
  EXPECT_LT(difference, loudest / 20);
}

// In other formats, a few bytes could unpack to a sound of any length.
TEST(Sounds, InOtherFormatsAreRejected) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  const std::string wave = std::string("RIFF\x2C\0\0\0WAVEfmt \x10\0\0\0\1\0\1\0", 24) +
                           std::string("\x40\x1F\0\0\x80\x3E\0\0\2\0\x10\0", 12) +
                           std::string("data\x08\0\0\0........", 16);
  EXPECT_THROW(Sound::read(wave), std::runtime_error);
  // The samples of these formats can look like MP3 frames.
  for (const std::string head : {"RIFF....WAVEdata....", "FORM....AIFF", "....ftypM4A "})
    EXPECT_THROW(Sound::read(head + file("click.mp3")), std::runtime_error) << head;
}

}  // namespace
