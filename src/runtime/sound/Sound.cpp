#include "runtime/sound/Sound.h"

#include <SDL.h>
#include <SDL_mixer.h>
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <mutex>
#include <stdexcept>

namespace {

constexpr int channels = 32;
std::atomic<bool> isOpen;
std::array<unsigned, channels> turns;

}  // namespace

Playback::Playback(int channel) : channel_(channel), turn_(++turns[channel]) {}

bool Playback::playing() const { return turns[channel_] == turn_ && Mix_Playing(channel_); }

void Playback::setVolume(double volume) {
  volume_ = std::clamp(volume, 0.0, 1.0);
  if (playing()) Mix_Volume(channel_, static_cast<int>(std::lround(volume_ * MIX_MAX_VOLUME)));
}

void Playback::stop() {
  if (playing()) Mix_HaltChannel(channel_);
}

void Sound::open() {
  if (isOpen || SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
  Mix_Init(MIX_INIT_MP3);
  // Short enough for a click to be heard with the press.
  constexpr int samples = 1024;
  isOpen = Mix_OpenAudio(MIX_DEFAULT_FREQUENCY, AUDIO_S16SYS, 2, samples) == 0;
  if (isOpen)
    Mix_AllocateChannels(channels);
  else
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

Sound Sound::decode(std::string_view file) {
  Sound sound;
  if (!isOpen) return sound;
  static std::mutex mutex;  // the library's decoders share their state
  const std::lock_guard lock(mutex);
  Mix_Chunk* chunk =
      Mix_LoadWAV_RW(SDL_RWFromConstMem(file.data(), static_cast<int>(file.size())), 1);
  if (!chunk) throw std::runtime_error(std::string("unreadable sound: ") + Mix_GetError());
  sound.data_ = {chunk, Mix_FreeChunk};
  return sound;
}

Ref<Playback> Sound::play(double volume, bool loop) const {
  if (!data_) return nullptr;
  const int channel = Mix_PlayChannel(-1, data_.get(), loop ? -1 : 0);
  if (channel < 0) return nullptr;
  const auto playback = make<Playback>(channel);
  playback->setVolume(volume);
  return playback;
}
