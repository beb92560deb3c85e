#include "runtime/sound/Sound.h"

#include <SDL.h>
#include <SDL_mixer.h>
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <mpg123.h>
#include <mutex>
#include <stdexcept>

namespace {

constexpr int channels = 32;
std::atomic<bool> isOpen;
std::array<unsigned, channels> turns;

// Decodes an MP3 piece by piece, over and over.
class Stream {
 public:
  explicit Stream(std::shared_ptr<const std::string> file)
      : file_(std::move(file)), decoder_(mpg123_new(nullptr, nullptr)) {
    mpg123_param(decoder_, MPG123_ADD_FLAGS, MPG123_QUIET, 0);
    mpg123_param(decoder_, MPG123_FORCE_RATE, MIX_DEFAULT_FREQUENCY, 0);
    mpg123_format_none(decoder_);
    mpg123_format(decoder_, MIX_DEFAULT_FREQUENCY, MPG123_STEREO, MPG123_ENC_SIGNED_16);
    begin();
  }
  ~Stream() { mpg123_delete(decoder_); }
  Stream(const Stream&) = delete;

  // False when there is nothing but silence.
  bool read(std::uint8_t* to, std::size_t size) {
    for (int failures = 0; size > 0 && failures < 3;) {
      std::size_t count = 0;
      const int result = mpg123_read(decoder_, to, size, &count);
      to += count;
      size -= count;
      failures = count ? 0 : failures + 1;
      if (result != MPG123_OK && result != MPG123_NEW_FORMAT) begin();
    }
    std::fill_n(to, size, 0);
    return size == 0;
  }

 private:
  void begin() {
    mpg123_open_feed(decoder_);
    mpg123_feed(decoder_, reinterpret_cast<const std::uint8_t*>(file_->data()), file_->size());
  }

  std::shared_ptr<const std::string> file_;
  mpg123_handle* decoder_;
};

std::shared_ptr<Mix_Chunk> silence() {
  static std::array<std::uint8_t, 4096> samples;
  return {Mix_QuickLoad_RAW(samples.data(), samples.size()), Mix_FreeChunk};
}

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
  // A small file can last for hours. What is long is streamed.
  constexpr std::size_t largest = 4 << 20, longest = 64 << 20;  // bytes, packed and unpacked
  if (file.size() > largest) throw std::runtime_error("a sound is too large");
  static std::mutex mutex;  // the library's decoders share their state
  const std::lock_guard lock(mutex);
  Mix_Chunk* chunk =
      Mix_LoadWAV_RW(SDL_RWFromConstMem(file.data(), static_cast<int>(file.size())), 1);
  if (!chunk) throw std::runtime_error(std::string("unreadable sound: ") + Mix_GetError());
  sound.data_ = {chunk, Mix_FreeChunk};
  if (chunk->alen > longest) throw std::runtime_error("a sound is too long");
  return sound;
}

Sound Sound::stream(std::string_view file) {
  Sound sound;
  if (!isOpen) return sound;
  sound.file_ = std::make_shared<const std::string>(file);
  std::array<std::uint8_t, 4096> beginning;
  if (!Stream(sound.file_).read(beginning.data(), beginning.size())) return decode(file);
  sound.data_ = silence();
  return sound;
}

Ref<Playback> Sound::play(double volume, bool loop) const {
  if (!data_) return nullptr;
  if (file_ && !loop) return decode(*file_).play(volume);
  const int channel = Mix_PlayChannel(-1, data_.get(), loop ? -1 : 0);
  if (channel < 0) return nullptr;
  if (file_) {
    Mix_RegisterEffect(
        channel,
        [](int, void* to, int size, void* stream) {
          static_cast<Stream*>(stream)->read(static_cast<std::uint8_t*>(to), size);
        },
        [](int, void* stream) { delete static_cast<Stream*>(stream); }, new Stream(file_));
  }
  const auto playback = make<Playback>(channel);
  playback->data_ = data_;
  playback->setVolume(volume);
  return playback;
}
