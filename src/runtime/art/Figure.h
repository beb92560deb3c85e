#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/Clip.h"
#include "runtime/render/Pixels.h"

// The bones of a figure, the pictures attached to them, and the animations.
struct Skeleton {
  // A pose is a list of numbers. It contains these values for each bone, relative to its parent.
  enum { x, y, rotation, scaleX, scaleY, alpha, valuesPerBone };
  using Pose = std::vector<double>;

  struct Slot {
    int bone, page;
    Rect part;  // area of the page, in pixels
    Rect box;   // where the part is shown, in the bone's coordinates
  };
  struct Key {
    double time, value;
    Timeline::Move move;
  };
  struct Channel {
    int value;  // index of the animated value in a pose
    std::vector<Key> keys;
  };
  struct Animation {
    std::string name;
    double duration;  // seconds
    std::vector<Channel> channels;

    void pose(Pose& pose, double time) const;
  };

  const Animation* find(std::string_view animation) const;

  Rect box;                  // bounding box of the figure
  std::vector<int> parents;  // index of each bone's parent, or -1; parents come first
  Pose rest;
  std::vector<Slot> slots;  // from back to front
  std::vector<Animation> animations;
};

// The contents of a downloaded figure. Can be created on any thread.
struct FigurePackage {
  std::shared_ptr<const Skeleton> skeleton;
  std::vector<RawPicture> pages;

  // Throws if the package is damaged.
  static FigurePackage read(std::string_view bytes);
};

// Shows a skeleton and plays its animations. Dispatches `complete` each time an animation reaches
// its end, even if it loops.
class Figure : public DisplayObject {
 public:
  // Data shared by all figures of the same kind.
  struct Model : Object {
    explicit Model(FigurePackage package);
    std::shared_ptr<const Skeleton> skeleton;
    std::vector<Ref<Pixels>> pages;
  };

  explicit Figure(Ref<Model> model);

  const Rect& box() const { return skeleton().box; }
  // Returns the duration in seconds, or nothing if the animation doesn't exist.
  std::optional<double> duration(std::string_view animation) const;

  // Starts an animation. If it doesn't loop, `next` is played in a loop after it. Has no effect and
  // returns false if one of the animations doesn't exist.
  bool play(std::string_view animation, bool loop, std::string_view next = {});
  void setSpeed(double speed) { now_.speed = speed; }  // affects only the current animation
  void seek(double share);                             // from 0 (start) to 1 (end)
  // Sets the duration of the transition from one animation to another.
  void setBlend(std::string_view from, std::string_view to, double seconds);
  // Stops the animation and returns to the rest pose.
  void stop();
  // Stops all movement permanently.
  void freeze() { frozen_ = true; }

 protected:
  void draw(Painter& painter) const override;
  Rect contentBounds() const override { return box(); }
  bool covers(Point local) const override;

 private:
  struct Play {
    const Skeleton::Animation* animation = nullptr;
    bool loop = false;
    double speed = 1, time = 0;

    bool advance(double seconds);  // returns true if the animation has reached its end
  };
  struct Blend {
    const Skeleton::Animation *from, *to;
    double seconds;
  };
  struct Placed {
    Matrix matrix;
    double alpha;
  };

  const Skeleton& skeleton() const { return *model_->skeleton; }
  void begin(const Play& play);
  double transitionTime(const Skeleton::Animation* from, const Skeleton::Animation* to) const;
  void advance();
  void beginNext();
  Skeleton::Pose pose() const;
  std::vector<Placed> bones() const;

  Ref<Model> model_;
  std::vector<Blend> blends_;
  Play now_, before_;
  const Skeleton::Animation* next_ = nullptr;
  double blendTime_ = 0, blended_ = 0;
  double clock_;
  bool frozen_ = false;
};
