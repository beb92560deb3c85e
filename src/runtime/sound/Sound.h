#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "runtime/core/Object.h"

struct Mix_Chunk;

// A sound while it plays: to its end, unless it is stopped, for as long as somebody holds this or
// the sound itself.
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
  unsigned turn_;  // which of the sounds on its channel it is
  double volume_ = 1;
  std::shared_ptr<Mix_Chunk> data_;  // stays while it plays
};

// A decoded sound, shared by its copies.
class Sound {
 public:
  // Opens the sound device. Before that, and where there is none, every sound is empty.
  static void open();

  // Any thread may do it. Throws when the file is no MP3, OGG or WAV.
  static Sound decode(std::string_view file);
  // The same for music, which is long: an MP3 stays as it is and is decoded while it plays.
  static Sound stream(std::string_view file);

  explicit operator bool() const { return data_ != nullptr; }
  // None when nothing can be heard, or when too much is heard already.
  Ref<Playback> play(double volume, bool loop = false) const;

 private:
  std::shared_ptr<Mix_Chunk> data_;
  std::shared_ptr<const std::string> file_;  // of a stream, whose data is silence
};
