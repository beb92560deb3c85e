#pragma once

#include <deque>
#include <optional>

#include "runtime/net/MessageSocket.h"
#include "tools/Garbler.h"

// The way from the server to the game of a script. While it lives, the server has two more
// switches:
//   lag MS             all that the server sends, and the end of the connection, arrives so much
//                      later on the stepped clock, in its order
//   garble SEED COUNT  one in so many replies and pushes is spoilt; none with 0
// Requests reach the server at once, so that a script knows when they are done. To the game that is
// the same as half the lag each way.
class Line : public Object {
 public:
  Line();
  ~Line() override;

  // The server still works on something of the game's, which takes no time on the stepped clock.
  bool busy() const;
  bool carriesSomething() const { return !travelling_.empty(); }

  double lag = 0;  // milliseconds
  std::optional<Garbler> garbler;

 private:
  struct Parcel {
    double due;
    std::function<void()> arrive;
  };

  MessageSocket::Events connect(MessageSocket::Events game);
  void carry(std::function<void()> arrive);
  void deliver();

  std::deque<Parcel> travelling_;
  int handled_ = 0;      // messages of the game with which the server has finished
  bool broken_ = false;  // and the game may not know yet
};
