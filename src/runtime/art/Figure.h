#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/Clip.h"
#include "runtime/render/Pixels.h"

// The bones of a figure, the pictures that hang on them, and how they move.
struct Skeleton {
  // A pose is a row of numbers, these for each bone: its placement in the bone that carries it.
  enum { x, y, rotation, scaleX, scaleY, alpha, valuesPerBone };
  using Pose = std::vector<double>;

  struct Slot {
    int bone, page;
    Rect part;  // of the page, in pixels
    Rect box;   // where it is shown, as the bone sees it
  };
  struct Key {
    double time, value;
    Timeline::Move move;
  };
  struct Channel {
    int value;  // which number of the pose it changes
    std::vector<Key> keys;
  };
  struct Animation {
    std::string name;
    double duration;  // seconds
    std::vector<Channel> channels;

    void pose(Pose& pose, double time) const;
  };

  const Animation* find(std::string_view animation) const;

  Rect box;                  // around the figure at rest
  std::vector<int> parents;  // of the bones: an earlier one, or -1
  Pose rest;
  std::vector<Slot> slots;  // from the back to the front
  std::vector<Animation> animations;
};

// What a downloaded figure holds, as plain data that any thread may read.
struct FigurePackage {
  std::shared_ptr<const Skeleton> skeleton;
  std::vector<RawPicture> pages;

  // Throws when the bytes are no whole package.
  static FigurePackage read(std::string_view bytes);
};

// Shows a skeleton and plays its animations. `complete` tells that one has been played through,
// each time that it was.
class Figure : public DisplayObject {
 public:
  // All figures of one kind share what they are made of.
  struct Model : Object {
    explicit Model(FigurePackage package);
    std::shared_ptr<const Skeleton> skeleton;
    std::vector<Ref<Pixels>> pages;
  };

  explicit Figure(Ref<Model> model);

  const Rect& box() const { return skeleton().box; }
  std::optional<double> duration(std::string_view animation) const;  // in seconds

  // Starts an animation in place of the present one. Played once, it gives way to the next one, if
  // any, in a loop. False, and without effect, when the figure lacks either.
  bool play(std::string_view animation, bool loop, std::string_view next = {});
  void setSpeed(double speed) { now_.speed = speed; }  // of the animation that plays now
  void seek(double share);                             // to a part of its duration
  // Whenever the one animation gives way to the other, the pose changes gradually.
  void setBlend(std::string_view from, std::string_view to, double seconds);
  // Back to rest.
  void stop();
  // Stays as it is for good.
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

    bool advance(double seconds);  // whether it came to its end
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
  void advance();
  std::vector<Placed> bones() const;

  Ref<Model> model_;
  std::vector<Blend> blends_;
  Play now_, before_;
  const Skeleton::Animation* next_ = nullptr;
  double blendTime_ = 0, blended_ = 0;
  double clock_;
  bool frozen_ = false;
};
