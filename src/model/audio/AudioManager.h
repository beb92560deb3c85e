#pragma once

#include <functional>
#include <string_view>

#include "model/audio/AudioRef.h"

// Plays one track of music at a time, and sound effects, at the volumes of the player's settings.
class AudioManager {
 public:
  // Without a sound device the game goes on in silence.
  static void init();

  // Fades the present track out and this one in from its start, as soon as it has loaded. None only
  // ends the music.
  static void playMusic(const Ref<MusicRef>& track, bool loop = true, bool tween = true);
  static void playMusic(std::string_view link);
  static void stopMusic();
  static void pauseMusic();  // it goes on unheard
  static void unpauseMusic() { updateVolume(); }
  static void updateVolume();  // after a change of the settings

  // Plays an effect, as soon as it has loaded. An unknown one is silence.
  static void playSound(const Ref<SoundRef>& effect);
  static void playSound(std::string_view link);
  static void playClick() { playSound(SoundRef::CLICK); }  // every button press
  static void stopSound();                                 // the last one

  // Hears of each effect that is asked for by name: the ears of the tests.
  static inline std::function<void(std::string_view link)> onSound;
};
