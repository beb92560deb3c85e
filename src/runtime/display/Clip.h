#pragma once

#include <memory>
#include <string>
#include <vector>

#include "runtime/display/Sprite.h"

// How the children of a clip look over its frames. Frames count from 1.
struct Timeline {
  // How a child goes on to its next key.
  enum class Move { steady, eased, jump };
  struct Key {
    double frame;
    double x = 0, y = 0, scaleX = 1, scaleY = 1, rotation = 0, alpha = 1;
    bool visible = true;
    Move move = Move::steady;
  };
  struct Track {
    std::string child;
    std::vector<Key> keys;  // in order of their frames
  };
  struct Label {
    std::string name;
    int frame;
  };

  int frames = 1;
  std::vector<Label> labels;  // in order of their frames
  std::vector<Track> tracks;
};

// A sprite with a timeline. It plays from its first frame as soon as it exists, over and over.
class Clip : public Sprite {
 public:
  Clip();

  void setTimeline(std::shared_ptr<const Timeline> timeline);

  int frame() const { return frame_; }
  int frames() const { return timeline_ ? timeline_->frames : 1; }
  // The label of the current frame: the last one at or before it. Empty before the first.
  std::string label() const;
  const std::vector<Timeline::Label>& labels() const;
  int frameOf(std::string_view label) const;  // 0 when there is none
  bool playing() const { return playing_; }

  void play();
  void stop();
  void next() { goStop(frame_ + 1); }
  void goPlay(int frame);
  void goStop(int frame);
  // A label that the clip lacks changes nothing and answers false.
  bool goStop(std::string_view label);

  // Runs each time the playhead reaches the frame.
  void onFrame(int frame, const Object* owner, std::function<void()> call);

  // Stops the clip and every clip inside it.
  void stopAll();

 private:
  void advance();
  void show(int frame);

  std::shared_ptr<const Timeline> timeline_;
  int frame_ = 1;
  bool playing_ = true;
};
