#include "model/audio/AudioManager.h"

#include "Droskans.h"
#include "model/audio/MusicBook.h"
#include "model/audio/SoundBook.h"
#include "model/utility/SaveState.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Tween.h"
#include "runtime/display/Events.h"

namespace {

constexpr double fadeTime = 2;

// The sounds that are playing. This object lives as long as the program, so it also owns the
// listeners for sounds that are still loading.
struct Playing : Object {
  Ref<MusicRef> track;  // the last track requested
  Ref<Playback> music, effect;
};

Playing& playing() {
  static auto* playing = new Ref<Playing>(make<Playing>());
  return **playing;
}

// Returns 0 while the game is in the background.
double volumeOf(const MusicRef& track) {
  if (!Droskans::ACTIVE()) return 0;
  return Droskans::SAVE_STATE().musicVolume() / 100.0 * track.volume();
}

void setVolume(const Ref<Playback>& music, double volume) {
  Tween::stop(music);
  music->setVolume(volume);
}

// Fades the music to a volume, and keeps it alive until the fade has ended.
void fade(const Ref<Playback>& music, double to, std::function<void()> done = {}) {
  Tween::stop(music);
  Tween::value(music, music->volume(), to, fadeTime,
               [music](double volume) { music->setVolume(volume); }, {.done = std::move(done)});
}

void playWhenLoaded(const Ref<SoundRef>& effect) {
  const Object* listener = &playing();  // lives as long as the program
  // Play the effect only once, even if it is requested several times while loading.
  effect->off(event::complete, listener);
  effect->once(event::complete, listener, [effect, requested = Loop::now()] {
    // Skip the effect if it failed to load, or took so long that it no longer fits the scene.
    const bool inTime = Loop::now() - requested < 5000;
    if (effect->loaded() && inTime) AudioManager::playSound(effect);
  });
  effect->load();
}

// Plays a track as soon as it has loaded. It then fades in and repeats.
void playWhenLoaded(const Ref<MusicRef>& track) {
  track->once(event::complete, &playing(), [] {
    const Ref<MusicRef>& loaded = playing().track;
    if (loaded->loaded()) AudioManager::playMusic(loaded);
  });
  track->load();
}

}  // namespace

void AudioManager::init() {
  Sound::open();
  MusicBook::init();
}

void AudioManager::playMusic(std::string_view link) { playMusic(MusicBook::lookup(link)); }

void AudioManager::playMusic(const Ref<MusicRef>& track, bool loop, bool tween) {
  stopMusic();
  Playing& now = playing();
  if (now.track) now.track->off(event::complete, &now);  // it may still be loading
  if (!track) return;

  now.track = track;
  // Deliberately ignore `loop` and `tween` if the track has to be loaded first.
  if (!track->loaded()) return playWhenLoaded(track);

  const double volume = volumeOf(*track);
  now.music = track->sound().play(tween ? 0 : volume, loop);
  if (now.music && tween) fade(now.music, volume);
}

void AudioManager::stopMusic() {
  const Ref<Playback> music = playing().music;
  playing().music = nullptr;
  if (!music) return;

  if (music->volume() > 0)
    fade(music, 0, [music] { music->stop(); });
  else
    music->stop();  // still silent, so there is nothing to fade
}

void AudioManager::pauseMusic() {
  if (playing().music) setVolume(playing().music, 0);
}

void AudioManager::updateVolume() {
  if (playing().music) setVolume(playing().music, volumeOf(*playing().track));
}

void AudioManager::playSound(std::string_view link) {
  if (onSound) onSound(link);
  playSound(SoundBook::lookup(link));
}

void AudioManager::playSound(const Ref<SoundRef>& effect) {
  const int volume = Droskans::SAVE_STATE().soundVolume();
  if (!effect || volume <= 0) return;

  if (!effect->loaded()) {
    playWhenLoaded(effect);
    return;
  }
  const Ref<Playback> playback = effect->sound().play(volume / 100.0 * effect->volume());
  if (playback) playing().effect = playback;
}

void AudioManager::stopSound() {
  if (playing().effect) playing().effect->stop();
  playing().effect = nullptr;
}
