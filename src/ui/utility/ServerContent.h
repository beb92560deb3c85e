#pragma once

#include "dalcs/DataAccess.h"
#include "ui/game/GameSprite.h"

// Requests the data that a screen shows. Until the answer arrives, a loading circle replaces the
// placeholder. If the request fails or gets no answer for a minute, a retry button appears instead,
// or the reason if retrying can't help.
class ServerContent : public GameSprite {
 public:
  using Send = std::function<Request()>;

  // Hides the placeholder until `show` has handled the answer. Sends the request immediately, and
  // again when the player returns to the screen after a failure.
  static ServerContent& of(DisplayObject& placeholder, Send send, Handler show,
                           AskOptions options = {.loading = false});

  // Like of(), but for data that the server may also push. The screen shows the data in its own
  // listener, which must call settle().
  static ServerContent& forListener(DisplayObject& placeholder, Send send,
                                    AskOptions options = {.loading = false});

  // Sends the request again. The current data stays visible unless the request fails.
  void ask();
  // Call this after showing the data from an answer or a push.
  void settle();
  bool isDone() const { return done_; }

  AskOptions options;

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);

  ServerContent(DisplayObject& placeholder, Send send, Handler show, AskOptions asked);
  void setState(bool done, bool waiting);
  void showReason(int error);

  const Weak<DisplayObject> placeholder_;
  const Send send_;
  const Handler show_;
  int latest_ = 0;  // number of the latest request
  bool done_ = false, waiting_ = false, isForListener_ = false;
};
