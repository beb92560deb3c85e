#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "runtime/core/Object.h"

// A sound that is playing. It continues to its end unless it is stopped.
class Playback : public Object {
 public:
  double volume() const { return volume_; }
  void setVolume(double volume);  // 0 to 1
  void stop();
  bool playing() const;

 private:
  friend class Sound;
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);
  explicit Playback(int channel);

  int channel_;
  unsigned turn_;  // sequence number of the sound on its channel
  double volume_ = 1;
};

// An MP3 file, which is shared by all copies of this object. It is decoded while it plays, so even
// a long sound needs no more memory than its file.
class Sound {
 public:
  // Opens the sound device. Without a device, play() does nothing.
  static void open();

  // Throws if the file isn't an MP3. May be called on any thread.
  static Sound read(std::string_view file);

  explicit operator bool() const { return file_ != nullptr; }
  // Returns null if there is no sound device, or if too many sounds are already playing.
  Ref<Playback> play(double volume, bool loop = false) const;

 private:
  std::shared_ptr<const std::string> file_;
  int rounds_ = 0;  // how often the mixer has to play its silence to cover the whole sound
};
