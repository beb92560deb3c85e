#pragma once

#include <asio/ip/tcp.hpp>
#include <asio/ssl/stream.hpp>
#include <cmath>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "runtime/core/Loop.h"
#include "runtime/core/Object.h"
#include "runtime/net/Frames.h"
#include "runtime/net/Network.h"

// One end of a connection that carries message objects; client and server use the same. A peer that
// sends anything else loses the connection.
class MessageSocket : public Object {
 public:
  struct Events {
    std::function<void()> opened{};  // the peer speaks the protocol
    std::function<void(const ServerObject&)> message{};
    std::function<void()> closed{};  // by the peer or an error, also while opening
  };

  // `maxFrame` bounds one message of the peer.
  MessageSocket(Events events, std::size_t maxFrame);

  // A secure connection is encrypted, and the peer has to prove that it is the host.
  void open(const std::string& host, int port, bool secure);
  void open(asio::ip::tcp::socket accepted);

  void send(const ServerObject& message);

  // For a server, so that no peer takes it from the others. `share` is the part of the thread's
  // time that the peer may have; who has had more lately waits for all who have not, and so does
  // who has none. Who doesn't read what they were sent is given nothing more, and loses the
  // connection.
  void restrain(std::size_t maxFrame, double share);
  // Called for a message: the next one has to wait so many milliseconds.
  void rest(double milliseconds) { rest_ = milliseconds; }
  // No event follows. What was sent before still goes out.
  void close();

 private:
  template <class F>
  void withStream(F call);
  void start();
  void read();
  void take();
  bool mustWait();
  void awaitTurn();
  void flush();
  void fail();
  void finish();

  const Events events_;
  double share_ = INFINITY, rest_ = 0;
  double worked_ = 0, counted_ = 0;  // milliseconds for the peer beyond its share, and until when
  Frames received_;
  asio::ip::tcp::socket socket_;
  std::unique_ptr<asio::ssl::stream<asio::ip::tcp::socket&>> encrypted_;
  bool greeted_ = false, ended_ = false, writing_ = false;
  Ref<Timer> unread_;  // runs while the peer has too much to read
  ServerObject::Bytes chunk_, waiting_, written_;
};
