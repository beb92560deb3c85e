#include <random>

#include "Screen.h"
#include "runtime/display/Clip.h"
#include "runtime/display/TextField.h"
#include "ui/game/GameMovieClip.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

// Adds, moves and removes display objects while events are still being dispatched.
struct Turmoil : Screen {
  Turmoil() {
    for (int i = 0; i < 24; ++i) all.push_back(makeObject(i));
    for (const auto& object : all) {
      for (Name type :
           {event::removed, event::toStage, event::fromStage, event::press, event::release,
            event::click, event::over, event::out, event::focusIn, event::focusOut, event::close})
        object->on(type, handlers, [this] { changeTree(); });
    }
  }

  Ref<DisplayObject> makeObject(int i) {
    Ref<DisplayObject> object;
    if (i % 6 == 0) {
      auto field = make<TextField>(60, 60);
      field->setEditable(true);
      object = field;
    } else {
      const Ref<Sprite> sprite = i % 6 == 1   ? Ref<Sprite>(make<GameMovieClip>())
                                 : i % 6 == 2 ? make<Sprite>()
                                              : Ref<Sprite>(make<GameSprite>());
      sprite->graphics().fill(0x80C0FF);
      sprite->graphics().rect(0, 0, 60, 60);
      object = sprite;
    }
    object->setPosition(random(80), random(80));
    return object;
  }

  int random(int below) { return static_cast<int>(source() % below); }
  DisplayObject* any() { return all[random(static_cast<int>(all.size()))]; }
  Sprite* anySprite() {
    auto* sprite = dynamic_cast<Sprite*>(any());
    return sprite && random(4) ? sprite : &layer;
  }

  // Changes the display tree. Each change can cause events, whose handlers change it again.
  void makeTurmoil() {
    changesLeft = 20;
    changeTree();
    move({double(random(160)), double(random(160))});
    if (random(2)) stage->pressPointer();
    if (random(2)) stage->releasePointer();
    wait(random(100));
  }

  // Does something at random, such as moving or removing an object.
  void changeTree() {
    if (changesLeft <= 0) return;
    --changesLeft;
    DisplayObject* object = any();
    Sprite* holder = anySprite();
    auto* sprite = dynamic_cast<Sprite*>(object);
    switch (random(12)) {
      case 0:
        return Util::removeObject(object);
      case 1:
        return holder->removeChildren();
      case 2:
        return object->detach();
      case 3:
        if (!object->parent() || (sprite && sprite->contains(holder))) return;
        return Util::tweenOut(object, {.destroy = random(2) == 0});
      case 4:
        return Util::tweenIn(object);
      case 5:
        return Util::glow(object, any());
      case 6:
        return stage->setFocus(dynamic_cast<TextField*>(object));
      case 7:
        return Util::bringToTop(object);
      default:
        if (!sprite || !sprite->contains(holder)) holder->insert(object, random(4));
    }
  }

  // Each object must be among the children of its parent, and on the same stage.
  void expectConsistentTree() {
    for (const auto& object : all) {
      const Sprite* parent = object->parent();
      ASSERT_EQ(object->stage(), parent ? parent->stage() : nullptr);
      ASSERT_TRUE(!parent || parent->indexOf(object) >= 0);
      auto* sprite = dynamic_cast<Sprite*>(object.get());
      for (int i = 0; sprite && i < sprite->count(); ++i)
        ASSERT_EQ(sprite->at(i)->parent(), sprite);
    }
  }

  Sprite& layer = container->getLayer(GameContainer::LAYER_DIALOG);
  std::vector<Ref<DisplayObject>> all;
  std::mt19937 source{7};  // always the same numbers, so that a failure can be repeated
  int changesLeft = 0;
  const Ref<Sprite> handlers = make<Sprite>();  // owner of the event handlers
};

// The changes are the same in each run.
TEST_F(Turmoil, LeavesDisplayTreeConsistent) {
  for (int round = 0; round < 1000 && !HasFatalFailure(); ++round) {
    makeTurmoil();
    expectConsistentTree();
  }
}

}  // namespace
