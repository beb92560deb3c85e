#pragma once

#include <deque>

#include "runtime/net/MessageSocket.h"

// The way from the server to the game of a script. While it lives it takes the switch
// `lag MS`: all that the server sends, and the end of the connection, then arrives so much later on
// the stepped clock, in its order. Requests still reach the server at once, so a script knows when
// they are done; to the game that is the same as half the time each way.
class Line : public Object {
 public:
  Line();
  ~Line() override;

  // The server still works on something of the game's, which takes no time on the stepped clock.
  bool busy() const;
  bool carriesSomething() const { return !travelling_.empty(); }

  double lag = 0;  // milliseconds
  // May change what a plugin sends, before it sets out.
  std::function<void(ServerObject& data)> garble;

 private:
  struct Parcel {
    double due;
    std::function<void()> arrive;
  };

  MessageSocket::Events connect(MessageSocket::Events game);
  void carry(std::function<void()> arrive);
  void deliver();

  std::deque<Parcel> travelling_;
  bool broken_ = false;  // and the game may not know yet
};
