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

// One end of a connection that transfers message objects. Client and server both use this class.
// The connection is closed if the peer sends invalid data.
class MessageSocket : public Object {
 public:
  struct Events {
    std::function<void()> opened{};  // the peer has confirmed the protocol
    std::function<void(const ServerObject&)> message{};
    std::function<void()> closed{};  // the connection has failed or was closed by the peer
  };

  // `maxFrame` is the maximum size of a message from the peer, in bytes.
  MessageSocket(Events events, std::size_t maxFrame);

  // If `secure` is set, the connection is encrypted and the peer must prove that it is this host.
  void open(const std::string& host, int port, bool secure);
  void open(asio::ip::tcp::socket accepted);

  void send(const ServerObject& message);

  void limit(std::size_t maxFrame) { received_.limit(maxFrame); }
  // Delays the next received message. Can be called by message handlers.
  void rest(double seconds) { rest_ = seconds; }
  // Closes the connection without an event. Messages that were sent before are still delivered.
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
  asio::ip::tcp::resolver::results_type::iterator next_;  // next address of the host to try
  std::list<asio::ip::tcp::socket> attempts_;             // connections that are being opened
  asio::ip::tcp::socket socket_;
  std::unique_ptr<asio::ssl::stream<asio::ip::tcp::socket&>> encrypted_;
  bool greeted_ = false, ended_ = false, writing_ = false;
  ServerObject::Bytes chunk_, waiting_, written_;
};
