#pragma once

#include <functional>
#include <string_view>

#include "model/audio/AudioRef.h"

// Plays sound effects and one track of music at a time, at the volumes set by the player.
class AudioManager {
 public:
  // If there is no sound device, the game runs silently.
  static void init();

  // Fades out the current track, and starts the new one as soon as it has loaded. If `track` is
  // null, the music just stops.
  static void playMusic(const Ref<MusicRef>& track, bool loop = true, bool tween = true);
  static void playMusic(std::string_view link);
  static void stopMusic();
  static void pauseMusic();  // mutes the music, but keeps it playing
  static void unpauseMusic() { updateVolume(); }
  static void updateVolume();  // called when the settings change

  // Plays an effect as soon as it has loaded. Does nothing if the effect is unknown.
  static void playSound(const Ref<SoundRef>& effect);
  static void playSound(std::string_view link);
  static void playClick() { playSound(SoundRef::CLICK); }  // the sound of every button
  static void stopSound();                                 // stops the last effect

  // Called for each sound effect that is played by name. Used by tests.
  static inline std::function<void(std::string_view link)> onSound;
};
