#include "runtime/core/Object.h"

#include <thread>
#include <vector>

#include "runtime/core/Census.h"

int KeepAlive::depth_ = 0;

namespace {
int watched = 0;  // number of objects that have a Life

std::vector<const Object*>& waitingObjects() {
  // Never destroyed, because static objects may still need it at exit.
  static auto* objects = new std::vector<const Object*>;
  return *objects;
}
}  // namespace

int watchedObjects() { return watched; }

Object::~Object() {
  if (!life_) return;
  --watched;

  life_->object = nullptr;
  --life_->holders;  // the object itself was one of them
  if (life_->holders == 0) delete life_;
}

bool Object::onOwningThread() {
  static const auto first = std::this_thread::get_id();  // the first thread that used an object
  return std::this_thread::get_id() == first;
}

void Object::drop() const {
  if (ending_) return;  // the destructor may create temporary references
  ending_ = true;
  if (KeepAlive::depth_ == 0)
    delete this;
  else
    waitingObjects().push_back(this);
}

void Object::endBonds() {
  if (life_) ++life_->epoch;
}

LifeRef::LifeRef(const Object* object) {
  if (!object) return;

  // An object gets its Life with the first LifeRef. The last holder of the Life deletes it.
  if (!object->life_) {
    // The pointer isn't const, because Weak::get() returns it.
    object->life_ = new Life{const_cast<Object*>(object)};
    ++watched;
  }
  life_ = object->life_;
  ++life_->holders;
}

KeepAlive::~KeepAlive() {
  --depth_;
  const bool isOutermost = depth_ == 0;
  if (!isOutermost) return;

  // Delete the objects that have lost their last reference in the meantime. Their destructors may
  // add others to the list, or empty it with a KeepAlive of their own.
  auto& objects = waitingObjects();
  while (!objects.empty()) {
    const Object* object = objects.back();
    objects.pop_back();

    const bool hasNewReference = object->refs_ > 0;
    if (hasNewReference)
      object->ending_ = false;  // drop() will be called again
    else
      delete object;
  }
}
