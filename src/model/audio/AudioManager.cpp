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

struct Playing : Object {
  Ref<MusicRef> track;  // the last one asked for
  Ref<Playback> music, effect;
};

Playing& playing() {
  static auto* playing = new Ref<Playing>(make<Playing>());
  return **playing;
}

// While the player is in another window, nothing may begin to sound either.
double volumeOf(const MusicRef& track) {
  if (!Droskans::ACTIVE()) return 0;
  return Droskans::SAVE_STATE().musicVolume() / 100.0 * track.volume();
}

void setVolume(const Ref<Playback>& music, double volume) {
  Tween::stop(music);
  music->setVolume(volume);
}

// The music goes on until then, whoever else has forgotten it.
void fade(const Ref<Playback>& music, double to, std::function<void()> done = {}) {
  Tween::stop(music);
  Tween::value(music, music->volume(), to, fadeTime,
               [music](double volume) { music->setVolume(volume); }, {.done = std::move(done)});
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
  if (now.track) now.track->off(event::complete, &now);
  if (!track) return;
  now.track = track;
  if (!track->loaded()) {
    track->once(event::complete, &now, [] {
      if (playing().track->loaded()) playMusic(playing().track);
    });
    track->load();
    return;
  }
  now.music = track->sound().play(tween ? 0 : volumeOf(*track), loop);
  if (now.music && tween) fade(now.music, volumeOf(*track));
}

void AudioManager::stopMusic() {
  const Ref<Playback> music = std::exchange(playing().music, nullptr);
  if (!music) return;
  if (music->volume() > 0)
    fade(music, 0, [music] { music->stop(); });
  else
    music->stop();  // nothing of it can be heard yet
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
  Playing& now = playing();
  if (effect->loaded()) {
    if (const auto playback = effect->sound().play(volume / 100.0 * effect->volume()))
      now.effect = playback;
  } else {
    effect->off(event::complete, &now);  // however often it is asked for, it plays once
    effect->once(event::complete, &now, [effect, asked = Loop::now()] {
      // Later it would fit nothing any more, and a host that is away is not asked again at once.
      if (effect->loaded() && Loop::now() - asked < 5000) playSound(effect);
    });
    effect->load();
  }
}

void AudioManager::stopSound() {
  if (playing().effect) playing().effect->stop();
  playing().effect = nullptr;
}
