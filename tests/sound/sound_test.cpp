#include "runtime/sound/Sound.h"

#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

#include "runtime/storage/Files.h"

namespace {

std::string file(const char* name) {
  return Files::read(std::string(Files::project("localserver/content/zembo_assets/audio/sound/")) +
                     name);
}

TEST(Sounds, AreSilentWithoutADeviceAndPlayWithOne) {
  setenv("SDL_AUDIODRIVER", "nothing like it", 1);
  Sound::open();
  EXPECT_FALSE(Sound::decode(file("click.mp3")));
  EXPECT_FALSE(Sound().play(1));

  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  const Sound click = Sound::decode(file("click.mp3"));
  ASSERT_TRUE(click);
  EXPECT_THROW(Sound::decode("no sound at all"), std::runtime_error);
  EXPECT_THROW(Sound::decode(""), std::runtime_error);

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

TEST(Sounds, MusicIsDecodedWhileItPlays) {
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sound::open();
  EXPECT_THROW(Sound::stream("no sound at all"), std::runtime_error);
  const Sound click = Sound::stream(file("click.mp3"));
  const auto once = click.play(1), looped = click.play(1, true);
  ASSERT_TRUE(once && looped);
  EXPECT_TRUE(once->playing());
  for (int i = 0; i < 500 && once->playing(); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_FALSE(once->playing());
  EXPECT_TRUE(looped->playing());
  looped->stop();
  EXPECT_FALSE(looped->playing());
}

}  // namespace
