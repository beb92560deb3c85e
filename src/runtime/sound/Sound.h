#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "runtime/core/Object.h"

// A sound while it plays: to its end, unless it is stopped.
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
};

// An MP3, shared by its copies. It is decoded while it plays, so however long it is, it takes no
// more than its file.
class Sound {
 public:
  // Opens the sound device. Before that, and where there is none, nothing plays.
  static void open();

  // Any thread may do it. Throws when the file is no MP3.
  static Sound read(std::string_view file);

  explicit operator bool() const { return file_ != nullptr; }
  // None when nothing can be heard, or when too much is heard already.
  Ref<Playback> play(double volume, bool loop = false) const;

 private:
  std::shared_ptr<const std::string> file_;
  int rounds_ = 0;
};
