#pragma once

#include <asio/ip/tcp.hpp>
#include <asio/ssl/stream.hpp>
#include <functional>
#include <list>
#include <memory>
#include <optional>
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

  void open(const std::string& host, int port);
  // Opens an encrypted connection, on which the peer must prove that it is this host.
  void openEncrypted(const std::string& host, int port);
  // Uses a connection that a client has opened.
  void open(asio::ip::tcp::socket accepted);

  void send(const ServerObject& message);

  void limit(std::size_t maxFrame) { received_.limit(maxFrame); }
  // Delays the next received message. Can be called by message handlers.
  void delayNextMessage(double seconds) { nextMessageDelay_ = seconds; }
  // Closes the connection without an event. Messages that were sent before are still delivered.
  void close();

 private:
  using Addresses = asio::ip::tcp::resolver::results_type;
  using Attempts = std::list<asio::ip::tcp::socket>;

  template <class F>
  void withStream(F call);
  void tryNextAddress();
  void connectTo(const asio::ip::tcp::endpoint& address);
  void onAttempted(Attempts::iterator attempt, const asio::error_code& error);
  void encrypt();
  void start();
  void read();
  void onRead(const asio::error_code& error, std::size_t size);
  void takeGreeting();
  void takeMessage();
  std::optional<ServerObject> nextMessage();
  void scheduleNextMessage();
  void flush();
  void onWritten(const asio::error_code& error);
  void fail();
  void finish();

  const Events events_;
  double nextMessageDelay_ = 0;  // seconds
  Frames received_;
  Addresses::iterator nextAddress_;  // next address of the host to try
  Attempts attempts_;                // connections that are being opened
  asio::ip::tcp::socket socket_;
  std::unique_ptr<asio::ssl::stream<asio::ip::tcp::socket&>> encrypted_;  // null if not encrypted
  bool greeted_ = false;         // the peer has confirmed the protocol
  bool ended_ = false;           // the connection has failed or was closed by either side
  ServerObject::Bytes chunk_;    // the bytes that were read last
  ServerObject::Bytes sending_;  // messages that are being sent
  ServerObject::Bytes waiting_;  // messages to be sent after `sending_`
};
