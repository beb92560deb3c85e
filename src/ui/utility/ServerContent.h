#pragma once

#include "dalcs/DataAccess.h"
#include "ui/game/GameSprite.h"

// What a screen asks the server for in order to show it. Until that is there, this stands in its
// place: a loading circle, and after a refusal or a silent minute a button that asks again, or the
// reason where that can't help. So nobody takes what could not be read for nothing.
class ServerContent : public GameSprite {
 public:
  using Send = std::function<Request()>;

  // Hides the placeholder, with all that it shows, until `show` has taken the answer. Asks at once,
  // and again when the player comes back to what could not be read.
  static ServerContent& of(DisplayObject& placeholder, Send send, Handler show,
                           AskOptions options = {.loading = false});

  // The screen shows whatever comes under this action, also unasked, and calls settle() for it.
  static ServerContent& forListener(DisplayObject& placeholder, Send send,
                                    AskOptions options = {.loading = false});

  // Asks again. What was read before stays until that fails.
  void ask();
  // It has come and is shown: the answer, or the same by a push.
  void settle();
  bool isDone() const { return done_; }

  AskOptions options;

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);

  ServerContent(DisplayObject& placeholder, Send send, Handler show, AskOptions asked);
  void setState(bool done, bool waits);
  void sayWhy(int error);

  const Weak<DisplayObject> placeholder_;
  const Send send_;
  const Handler show_;
  int latest_ = 0;  // of its requests
  bool done_ = false, waits_ = false, isForListener_ = false;
};
