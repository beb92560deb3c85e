#include "runtime/sound/Sound.h"

#include <SDL.h>
#include <SDL_mixer.h>
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <mpg123.h>
#include <stdexcept>

namespace {

constexpr int CHANNELS = 32;
constexpr int BYTES_PER_SAMPLE = 4;  // 16 bits for each side

std::atomic<bool> isOpen;
std::array<unsigned, CHANNELS> turns;  // number of sounds that each channel has played
// The mixer plays this silence again and again, and an effect replaces it with the decoded sound.
std::array<std::uint8_t, 4096> silence;

// Decodes an MP3 file piece by piece into 16-bit stereo.
class Stream {
 public:
  Stream(std::shared_ptr<const std::string> file, bool loop)
      : file_(std::move(file)), loop_(loop), decoder_(mpg123_new(nullptr, nullptr)) {
    // Only allow 16-bit samples, at any rate that the decoder knows.
    mpg123_param(decoder_, MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_SKIP_ID3V2, 0);
    mpg123_format_none(decoder_);
    mpg123_format2(decoder_, 0, MPG123_MONO | MPG123_STEREO, MPG123_ENC_SIGNED_16);
    mpg123_replace_reader_handle(decoder_, readFile, seekFile, nullptr);
    mpg123_open_handle(decoder_, this);
  }
  ~Stream() {
    mpg123_delete(decoder_);
    SDL_FreeAudioStream(converter_);
  }
  Stream(const Stream&) = delete;

  // Returns the length in samples at the mixer's frequency, or 0 if the file isn't a sound.
  double length() {
    long rate = 0;
    int channels, encoding;
    if (mpg123_getformat(decoder_, &rate, &channels, &encoding) != MPG123_OK) return 0;

    mpg123_scan(decoder_);  // find the exact length instead of an estimate
    return double(mpg123_length(decoder_)) * MIX_DEFAULT_FREQUENCY / double(rate);
  }

  // Fills the buffer with decoded samples. If there aren't enough, the rest is silent.
  void read(std::uint8_t* to, int size) {
    constexpr int MAX_FAILURES = 3;  // in a row
    int failures = 0;
    while (SDL_AudioStreamAvailable(converter_) < size && failures < MAX_FAILURES) {
      if (decode())
        failures = 0;
      else
        ++failures;
    }

    const int count = std::max(SDL_AudioStreamGet(converter_, to, size), 0);
    std::fill_n(to + count, size - count, 0);
  }

 private:
  // Decodes the next piece of the file. Returns false if there were no samples, for example at the
  // end of the file.
  bool decode() {
    // Use a size that converts to a whole number of samples at the device's rate. Otherwise, there
    // would be an audible click after each piece.
    std::array<std::uint8_t, 5120> piece;
    std::size_t count = 0;
    const int result = mpg123_read(decoder_, piece.data(), piece.size(), &count);
    if (result == MPG123_NEW_FORMAT) createConverter();
    if (count > 0) SDL_AudioStreamPut(converter_, piece.data(), int(count));

    const bool ended = result != MPG123_OK && result != MPG123_NEW_FORMAT;
    if (ended && loop_) mpg123_seek(decoder_, 0, SEEK_SET);
    if (ended && !loop_) SDL_AudioStreamFlush(converter_);
    return count > 0;
  }

  // Creates a converter from the file's format to the mixer's.
  void createConverter() {
    long rate = 0;
    int channels = 0, encoding;
    mpg123_getformat(decoder_, &rate, &channels, &encoding);
    SDL_FreeAudioStream(converter_);
    converter_ = SDL_NewAudioStream(AUDIO_S16SYS, Uint8(channels), int(rate), AUDIO_S16SYS, 2,
                                    MIX_DEFAULT_FREQUENCY);
  }

  static ssize_t readFile(void* stream, void* to, std::size_t size) {
    auto& self = *static_cast<Stream*>(stream);
    const std::size_t count = self.file_->copy(static_cast<char*>(to), size, self.at_);
    self.at_ += count;
    return ssize_t(count);
  }

  static off_t seekFile(void* stream, off_t offset, int from) {
    auto& self = *static_cast<Stream*>(stream);
    const auto size = off_t(self.file_->size());
    if (from == SEEK_CUR) offset += off_t(self.at_);
    if (from == SEEK_END) offset += size;
    self.at_ = std::size_t(std::clamp<off_t>(offset, 0, size));
    return off_t(self.at_);
  }

  const std::shared_ptr<const std::string> file_;
  const bool loop_;
  std::size_t at_ = 0;  // position in the file
  mpg123_handle* decoder_;
  SDL_AudioStream* converter_ = nullptr;
};

void openDevice() {
  if (isOpen || SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;

  // Keep the buffer short, so that the click of a button is heard as soon as it is pressed.
  constexpr int samples = 1024;
  // If the device uses another format, SDL converts the samples.
  constexpr int allowedChanges = 0;
  const int result =
      Mix_OpenAudioDevice(MIX_DEFAULT_FREQUENCY, AUDIO_S16SYS, 2, samples, nullptr, allowedChanges);
  if (result != 0) return SDL_QuitSubSystem(SDL_INIT_AUDIO);

  Mix_AllocateChannels(CHANNELS);
  isOpen = true;
}

// Runs openDevice() as a thread, and then signals the semaphore.
int runOpenDevice(void* opened) {
  openDevice();
  return SDL_SemPost(static_cast<SDL_sem*>(opened));
}

// Replaces the mixer's silence with the sound of a Stream.
void playStream(int, void* to, int size, void* stream) {
  static_cast<Stream*>(stream)->read(static_cast<std::uint8_t*>(to), size);
}

void deleteStream(int, void* stream) { delete static_cast<Stream*>(stream); }

// Plays a sound on a channel. The mixer can only play decoded samples. To save memory, it plays
// silence, and an effect replaces the silence with the sound, which is decoded piece by piece. The
// silence is repeated `rounds` times, or forever if this is -1.
void playOn(int channel, std::unique_ptr<Stream> stream, int rounds) {
  // Register the effect before the channel starts. Otherwise, there would be a short silence first.
  // deleteStream() deletes the stream when the channel stops.
  Mix_RegisterEffect(channel, playStream, deleteStream, stream.release());
  static Mix_Chunk chunk{0, silence.data(), silence.size(), MIX_MAX_VOLUME};
  Mix_PlayChannel(channel, &chunk, rounds);
}

}  // namespace

// The channel's next turn begins, so earlier playbacks on the same channel no longer control it.
Playback::Playback(int channel) : channel_(channel), turn_(++turns[channel]) {}

bool Playback::playing() const {
  const bool isItsTurn = turns[channel_] == turn_;  // no later sound is using the channel
  return isItsTurn && Mix_Playing(channel_);
}

void Playback::setVolume(double volume) {
  volume_ = std::clamp(volume, 0.0, 1.0);
  if (playing()) Mix_Volume(channel_, static_cast<int>(std::lround(volume_ * MIX_MAX_VOLUME)));
}

void Playback::stop() {
  if (playing()) Mix_HaltChannel(channel_);
}

void Sound::open() {
  // Try PipeWire last, because its sound can stop permanently during the game.
  SDL_SetHint(SDL_HINT_AUDIODRIVER, "pulseaudio,alsa,pipewire");
  // Open the device on a thread of its own, because this takes half a minute if the sound server
  // doesn't answer.
  static SDL_sem* const opened = SDL_CreateSemaphore(0);
  SDL_Thread* const thread = SDL_CreateThread(runOpenDevice, "sound", opened);

  // Detaching a thread that is about to end can crash, so do this only if it is still waiting for
  // the sound server.
  const bool openedInTime = SDL_SemWaitTimeout(opened, 3000) == 0;
  if (openedInTime)
    SDL_WaitThread(thread, nullptr);
  else
    SDL_DetachThread(thread);
}

// True for WAV, AIFF and M4A files. The decoder could mistake their contents for an MP3.
static bool isOtherFormat(std::string_view file) {
  const bool isWav = file.starts_with("RIFF");
  const bool isAiff = file.starts_with("FORM");
  const bool isM4a = file.substr(0, 8).ends_with("ftyp");
  return isWav || isAiff || isM4a;
}

Sound Sound::read(std::string_view file) {
  if (isOtherFormat(file)) throw std::runtime_error("not an MP3 file");

  Sound sound;
  sound.file_ = std::make_shared<const std::string>(file);
  constexpr bool loop = false;
  const double samples = Stream(sound.file_, loop).length();
  if (!(samples > 0)) throw std::runtime_error("unreadable MP3 file");

  // playOn() repeats a short silence until the sound has ended.
  constexpr std::size_t samplesPerRound = silence.size() / BYTES_PER_SAMPLE;
  sound.rounds_ = int(std::ceil(samples / samplesPerRound));
  return sound;
}

Ref<Playback> Sound::play(double volume, bool loop) const {
  if (!file_ || !isOpen) return nullptr;

  constexpr int anyGroup = -1;
  const int channel = Mix_GroupAvailable(anyGroup);
  if (channel < 0) return nullptr;  // all channels are busy

  constexpr int forever = -1;
  const int rounds = loop ? forever : rounds_;
  playOn(channel, std::make_unique<Stream>(file_, loop), rounds);

  const auto playback = make<Playback>(channel);
  playback->setVolume(volume);
  return playback;
}
