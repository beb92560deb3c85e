#pragma once

#include <asio/ip/tcp.hpp>
#include <asio/ssl/stream.hpp>
#include <functional>
#include <list>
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

  void limit(std::size_t maxFrame) { received_.limit(maxFrame); }
  // Called for a message: the next one has to wait so many seconds.
  void rest(double seconds) { rest_ = seconds; }
  // No event follows. What was sent before still goes out.
  void close();

 private:
  template <class F>
  void withStream(F call);
  void tryNext();
  void start();
  void read();
  void take();
  void flush();
  void fail();
  void finish();

  const Events events_;
  double rest_ = 0;
  Frames received_;
  asio::ip::tcp::resolver::results_type::iterator next_;  // of the host's addresses
  std::list<asio::ip::tcp::socket> attempts_;             // to reach one of them
  asio::ip::tcp::socket socket_;
  std::unique_ptr<asio::ssl::stream<asio::ip::tcp::socket&>> encrypted_;
  bool greeted_ = false, ended_ = false, writing_ = false;
  ServerObject::Bytes chunk_, waiting_, written_;
};
