#pragma once

#include <deque>
#include <optional>

#include "runtime/net/MessageSocket.h"
#include "tools/Garbler.h"

// The connection between the server and the Driver's game. It adds two switches to the server:
//   lag MS             delays everything from the server by MS milliseconds of game time
//   garble SEED COUNT  damages one in COUNT replies and pushes, or none if COUNT is 0
// Requests aren't delayed, so that a script knows when the server has handled them.
class Line : public Object {
 public:
  Line();
  ~Line() override;

  // True while the server is still handling a request from the game.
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
  void damage(ServerObject& message);
  void carry(std::function<void()> arrive);
  void deliver();

  std::deque<Parcel> travelling_;
  int handled_ = 0;      // requests that the server has finished
  bool broken_ = false;  // true once the connection has dropped
};
