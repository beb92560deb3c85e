#pragma once

#include "dalcs/DataAccess.h"
#include "ui/game/GameSprite.h"

// Loads part of a screen from the server, with a loading circle until the answer arrives. If the
// request fails or times out, shows the reason or a button to retry.
class ServerContent : public GameSprite {
 public:
  using Send = std::function<Request()>;

  // Sends the request, and hides the placeholder until `show` has handled the answer. After a
  // failure, the request is repeated when the player returns to the screen.
  static ServerContent& of(DisplayObject& placeholder, Send send, Handler show,
                           AskOptions options = {.loading = false});

  // Like of(), but for data that the server may also push. The screen must add its own listener,
  // which shows the data and then calls settle().
  static ServerContent& forListener(DisplayObject& placeholder, Send send,
                                    AskOptions options = {.loading = false});

  // Sends the request again. The current data stays visible unless the request fails.
  void ask();
  // Call this after showing new data from the server.
  void settle();
  // True while the placeholder shows data, even if the data is being loaded again.
  bool isDone() const { return state_ == State::SHOWN || state_ == State::RELOADING; }

  AskOptions options;

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);

  ServerContent(DisplayObject& placeholder, Send send, Handler show, AskOptions asked);
  enum class State {
    UNREAD,     // the request was never sent, or has failed
    LOADING,    // waits for the first answer
    SHOWN,      // the placeholder shows the data
    RELOADING,  // shows the old data and waits for an answer
  };
  bool isWaiting() const { return state_ == State::LOADING || state_ == State::RELOADING; }
  void setState(State state);
  void onAnswer(int request, DALCEvent& answer);
  void onTimeout(int request);
  void onFailure(int request, DALCEvent& refusal);
  void showReason(int error);

  const Weak<DisplayObject> placeholder_;
  const Send send_;
  const Handler show_;
  int latest_ = 0;  // number of the latest request
  State state_ = State::UNREAD;
  bool isForListener_ = false;
};
