#include "runtime/sound/Sound.h"

#include <SDL_mixer.h>
#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>
#include <span>
#include <sys/resource.h>
#include <thread>

#include "runtime/storage/Files.h"

namespace {

std::string file(const char* name) {
  return Files::read(std::string(Files::project("localserver/content/zembo_assets/audio/sound/")) +
                     name);
}

// Returns the highest memory usage of this process so far, in kilobytes.
long maxMemory() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

void openDevice(const char* driver) {
  setenv("SDL_AUDIODRIVER", driver, 1);
  Sound::open();
}

void pause(int milliseconds) {
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

// Returns false if the sound is still playing after five seconds.
bool ends(const Playback& playback) {
  for (int i = 0; i < 500 && playback.playing(); ++i) pause(10);
  return !playback.playing();
}

// The sound device can't be closed, so this test runs in a process of its own.
TEST(SoundDevice, IsNeededToPlay) {
  const auto playWithoutAndWithDevice = [] {
    const Sound click = Sound::read(file("click.mp3"));
    openDevice("no such driver");
    EXPECT_FALSE(click.play(1));
    openDevice("dummy");
    EXPECT_TRUE(click.play(1));
    std::_Exit(testing::Test::HasFailure() ? EXIT_FAILURE : EXIT_SUCCESS);
  };

  GTEST_FLAG_SET(death_test_style, "threadsafe");  // starts a new process
  EXPECT_EXIT(playWithoutAndWithDevice(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

class Sounds : public testing::Test {
 protected:
  static constexpr bool LOOP = true;

  Sounds() { openDevice("dummy"); }

  const Sound click_ = Sound::read(file("click.mp3"));
};

TEST_F(Sounds, PlayNothingIfEmpty) { EXPECT_FALSE(Sound().play(1)); }

TEST_F(Sounds, PlayOnceUnlessLooped) {
  const auto once = click_.play(0.5), looped = click_.play(1, LOOP);
  ASSERT_TRUE(once && looped);
  EXPECT_TRUE(once->playing());

  EXPECT_TRUE(ends(*once));

  EXPECT_TRUE(looped->playing());
  looped->stop();
  EXPECT_FALSE(looped->playing());
}

// Returns the average volume of all channels.
int averageVolume() { return Mix_Volume(-1, -1); }

TEST_F(Sounds, AreNotControlledByFinishedPlaybackOnSameChannel) {
  const auto finished = click_.play(1);
  ASSERT_TRUE(ends(*finished));
  const auto next = click_.play(1, LOOP);
  const int before = averageVolume();

  finished->setVolume(0);
  finished->stop();

  EXPECT_EQ(averageVolume(), before);
  EXPECT_TRUE(next->playing());
  next->stop();
}

// Returns an hour of silence as an MP3 of less than 4 MB.
std::string hourOfSilence() {
  // A frame of silence has 72 bytes and contains 576 samples at 8 kHz.
  std::string frame(72, '\0'), hour;
  frame.replace(0, 4, "\xFF\xE3\x18\xC0");
  for (int i = 0; i < 50'000; ++i) hour += frame;
  return hour;
}

// An hour of sound needs 600 MB when it is decoded, far more than all other tests.
TEST_F(Sounds, AreNotDecodedAsWhole) {
  constexpr long allowedKilobytes = 30'000;
  const std::string hour = hourOfSilence();
  const long before = maxMemory();

  const Sound sound = Sound::read(hour);
  const auto once = sound.play(1), looped = sound.play(1, LOOP);
  pause(100);
  EXPECT_TRUE(once->playing());
  once->stop();
  looped->stop();

  EXPECT_LT(maxMemory() - before, allowedKilobytes);
}

// Returns a steady tone at 32 kHz that repeats every 576 samples.
std::string steadyTone() {
  std::string frame("\xFF\xFB\x18\xC0\0\0\1\x40\x93\x90\0\x84\x20\x08\x28\x12\x72\0\x10\x84\1", 21);
  for (int i = 0; i < 2; ++i) frame += std::string(9, '\xFF') + '\x2F';
  frame.resize(144);

  std::string tone;
  for (int i = 0; i < 20; ++i) tone += frame;
  return tone;
}

// Five repetitions of the tone are exactly this number of samples at the device's rate. A decoded
// piece has only 3528 of them, so one ends in each period.
constexpr int PERIOD = 3969;

// Plays a sound to its end, and returns the samples of its left channel.
std::vector<int> samplesOf(const Sound& sound) {
  static std::vector<int> samples;
  samples.clear();
  Mix_SetPostMix(
      [](void*, std::uint8_t* bytes, int size) {
        const auto* both = reinterpret_cast<std::int16_t*>(bytes);
        for (int i = 0; i < size / 2; i += 2) samples.push_back(both[i]);
      },
      nullptr);
  ends(*sound.play(1));
  Mix_SetPostMix(nullptr, nullptr);
  return samples;
}

// Returns the largest difference between two parts of a sound.
int difference(std::span<const int> one, std::span<const int> other) {
  int largest = 0;
  for (std::size_t i = 0; i < one.size(); ++i)
    largest = std::max(largest, std::abs(one[i] - other[i]));
  return largest;
}

// A sound is decoded in pieces. If one of them ended with a click, the parts of a steady tone would
// differ.
TEST_F(Sounds, HaveNoClicksBetweenDecodedPieces) {
  const std::vector<int> samples = samplesOf(Sound::read(steadyTone()));
  ASSERT_GT(std::ssize(samples), 4 * PERIOD);

  const auto third = std::span(samples).subspan(2 * PERIOD, PERIOD);
  const auto fourth = std::span(samples).subspan(3 * PERIOD, PERIOD);

  const int loudest = std::ranges::max(third);
  EXPECT_GT(loudest, 5000) << "the tone can't be heard";
  EXPECT_LT(difference(third, fourth), loudest / 20);
}

TEST_F(Sounds, CannotBeReadFromOtherData) {
  EXPECT_THROW(Sound::read(""), std::runtime_error);
  EXPECT_THROW(Sound::read("no sound at all"), std::runtime_error);
}

// The samples in a WAV, AIFF or M4A file can look like an MP3. So each of these files contains one
// behind the first bytes of its own format.
TEST_F(Sounds, InOtherFormatsAreRejected) {
  const std::string mp3 = file("click.mp3");

  EXPECT_THROW(Sound::read("RIFF....WAVEdata...." + mp3), std::runtime_error);
  EXPECT_THROW(Sound::read("FORM....AIFF" + mp3), std::runtime_error);
  EXPECT_THROW(Sound::read("....ftypM4A " + mp3), std::runtime_error);
}

}  // namespace
