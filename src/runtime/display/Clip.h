#pragma once

#include <memory>
#include <string>
#include <vector>

#include "runtime/display/Sprite.h"

// The movements of a clip's children. Frames are counted from 1.
struct Timeline {
  // How a child moves to its next key.
  enum class Move { steady, eased, jump };
  struct Key {
    double frame;
    double x = 0, y = 0, scaleX = 1, scaleY = 1, rotation = 0, alpha = 1;
    bool visible = true;
    Move move = Move::steady;
  };
  struct Track {
    std::string child;
    std::vector<Key> keys;  // ordered by frame
  };
  struct Label {
    std::string name;
    int frame;
  };

  int frames = 1;
  std::vector<Label> labels;  // ordered by frame
  std::vector<Track> tracks;
};

// A sprite with a timeline. It starts playing as soon as it is created, and repeats forever.
class Clip : public Sprite {
 public:
  Clip();

  void setTimeline(std::shared_ptr<const Timeline> timeline);

  int frame() const { return frame_; }
  int frames() const { return timeline_ ? timeline_->frames : 1; }
  // Returns the last label at or before the current frame, or an empty string.
  std::string label() const;
  const std::vector<Timeline::Label>& labels() const;
  int frameOf(std::string_view label) const;  // 0 if the label doesn't exist
  bool playing() const { return playing_; }

  void play();
  void stop();
  void next() { goStop(frame_ + 1); }
  void goPlay(int frame);
  void goStop(int frame);
  // Returns false and changes nothing if the label doesn't exist.
  bool goStop(std::string_view label);

  // Calls a function each time the clip reaches this frame.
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
