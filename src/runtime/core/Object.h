#pragma once

#include <cassert>
#include <concepts>
#include <utility>

class Object;

// Outlives its object, so that a weak pointer can check whether the object still exists.
struct Life {
  Object* object;
  unsigned holders = 1;  // number of LifeRefs, plus one for the object itself
  unsigned epoch = 0;    // number of calls to endBonds()
};

template <class T>
class Ref;

// Base class of all reference-counted objects. The count starts at 1, so a constructor may already
// hand out references to its object. Objects may only be used on the main thread.
class Object {
 public:
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;

  void retain() const {
    assert(onOwningThread());
    ++refs_;
  }
  void release() const {
    assert(onOwningThread());
    if (--refs_ == 0) drop();
  }

  // Removes all listeners, timers, tweens and delayed calls that this object owns.
  void endBonds();

 protected:
  Object() = default;
  virtual ~Object();

  // Called by make() after the constructor. Unlike a constructor, it may call virtual functions.
  virtual void created() {}

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);
  friend class LifeRef;
  friend class KeepAlive;

  static bool onOwningThread();
  void drop() const;

  mutable unsigned refs_ = 1;
  // True once the last reference is gone and the object is about to be destroyed.
  mutable bool ending_ = false;
  mutable Life* life_ = nullptr;
};

template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* object) : object_(object) {
    if (object_) object_->retain();
  }
  Ref(const Ref& other) : Ref(other.object_) {}
  Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <std::derived_from<T> U>
  Ref(const Ref<U>& other) : Ref(static_cast<T*>(other.get())) {}
  ~Ref() {
    if (object_) object_->release();
  }
  Ref& operator=(Ref other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  // Takes over a reference that the caller already holds.
  static Ref adopt(T* object) {
    Ref ref;
    ref.object_ = object;
    return ref;
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }
  operator T*() const { return object_; }

 private:
  T* object_ = nullptr;
};

template <class T, class... A>
Ref<T> make(A&&... arguments) {
  Ref<T> ref = Ref<T>::adopt(new T(std::forward<A>(arguments)...));
  static_cast<Object*>(ref.get())->created();
  return ref;
}

// A reference to an object's Life.
class LifeRef {
 public:
  LifeRef() = default;
  explicit LifeRef(const Object* object);
  LifeRef(const LifeRef& other) : life_(other.life_) {
    if (life_) ++life_->holders;
  }
  LifeRef(LifeRef&& other) noexcept : life_(std::exchange(other.life_, nullptr)) {}
  LifeRef& operator=(LifeRef other) noexcept {
    std::swap(life_, other.life_);
    return *this;
  }
  ~LifeRef() {
    if (life_ && --life_->holders == 0) delete life_;
  }

  // Returns null once the object has no references left.
  Object* object() const {
    assert(Object::onOwningThread());
    if (!life_ || !life_->object) return nullptr;
    return life_->object->refs_ > 0 ? life_->object : nullptr;
  }
  unsigned epoch() const { return life_ ? life_->epoch : 0; }

 private:
  Life* life_ = nullptr;
};

// A pointer that doesn't keep its object alive. It becomes null once the object is gone.
template <class T>
class Weak {
 public:
  Weak() = default;
  Weak(T* object) : life_(object) {}
  template <std::derived_from<T> U>
  Weak(const Ref<U>& object) : life_(static_cast<T*>(object.get())) {}

  T* get() const { return static_cast<T*>(life_.object()); }
  T* operator->() const { return get(); }
  explicit operator bool() const { return get() != nullptr; }
  bool operator==(const T* other) const { return get() == other; }

 private:
  LifeRef life_;
};

// Ties a listener, timer, tween or call to its owner. The bond ends when the owner is destroyed or
// calls endBonds(). Without an owner, it lasts until the program exits.
class Bond {
 public:
  explicit Bond(const Object* owner) : owner_(owner), life_(owner), epoch_(life_.epoch()) {}

  bool alive() const {
    if (!owner_) return true;
    return life_.object() && life_.epoch() == epoch_;
  }
  bool belongsTo(const Object* owner) const { return owner_ == owner && alive(); }

 private:
  const Object* owner_;  // only compared, never dereferenced
  LifeRef life_;
  unsigned epoch_;
};

// While a KeepAlive exists, no object is destroyed. This lets a handler safely remove its own
// object.
class KeepAlive {
 public:
  KeepAlive() { ++depth_; }
  ~KeepAlive();
  KeepAlive(const KeepAlive&) = delete;
  KeepAlive& operator=(const KeepAlive&) = delete;

 private:
  friend class Object;
  static int depth_;
};
