#include "runtime/net/MessageSocket.h"

#include <asio/post.hpp>
#include <asio/ssl/host_name_verification.hpp>
#include <asio/write.hpp>

#include "runtime/core/Errors.h"
#include "runtime/core/Loop.h"

namespace {

constexpr std::size_t CHUNK = 64 * 1024;
// Maximum number of bytes waiting to be sent. A peer that falls further behind is disconnected.
constexpr std::size_t MAX_WAITING = 32 * 1024 * 1024;
constexpr double NEXT_ADDRESS_DELAY = 0.25;  // seconds
// Milliseconds that the last messages have to reach the peer after close().
constexpr double LINGER = 5000;

using asio::ip::tcp;

asio::ssl::context* createEncryption() {
  auto* context = new asio::ssl::context(asio::ssl::context::tls_client);
  context->set_default_verify_paths();
  context->set_verify_mode(asio::ssl::verify_peer);
  return context;
}

asio::ssl::context& encryption() {
  static asio::ssl::context* const context = createEncryption();
  return *context;
}

void setOption(tcp::socket& socket, int option, int value) {
  setsockopt(socket.native_handle(), IPPROTO_TCP, option, &value, sizeof value);
}

// Keeps an idle connection open, and notices if it breaks.
void keepAlive(tcp::socket& socket) {
  asio::error_code ignored;
  socket.set_option(asio::socket_base::keep_alive(true), ignored);

  // Routers drop connections that are silent for a minute, so send a packet every 45 seconds.
  setOption(socket, TCP_KEEPIDLE, 45);
  setOption(socket, TCP_KEEPINTVL, 45);
  // Give up only after 45 packets without an answer (about half an hour), because the network may
  // be away while nobody plays.
  setOption(socket, TCP_KEEPCNT, 45);
}

}  // namespace

MessageSocket::MessageSocket(Events events, std::size_t maxFrame)
    : events_(std::move(events)), received_(maxFrame), socket_(Network::context()), chunk_(CHUNK) {
  Frames::writeGreeting(waiting_);
}

// Calls a function with the stream that transfers the data.
template <class F>
void MessageSocket::withStream(F call) {
  if (encrypted_)
    call(*encrypted_);
  else
    call(socket_);
}

void MessageSocket::openEncrypted(const std::string& host, int port) {
  encrypted_ = std::make_unique<asio::ssl::stream<tcp::socket&>>(socket_, encryption());
  SSL_set_tlsext_host_name(encrypted_->native_handle(), host.c_str());
  encrypted_->set_verify_callback(asio::ssl::host_name_verification(host));
  open(host, port);
}

void MessageSocket::open(const std::string& host, int port) {
  const auto resolver = std::make_shared<tcp::resolver>(Network::context());
  // The handler holds the resolver, because destroying it would cancel the look-up.
  const auto onResolved = [self = Ref(this), resolver](const asio::error_code& error,
                                                       const Addresses& addresses) {
    if (error || self->ended_) return self->fail();
    self->nextAddress_ = addresses.begin();
    self->tryNextAddress();
  };
  resolver->async_resolve(host, std::to_string(port), onResolved);
}

// Connects to the next address of the host. If it doesn't answer quickly, tries the following
// address at the same time. Does nothing once there is a connection.
void MessageSocket::tryNextAddress() {
  const bool isConnected = socket_.is_open();
  const Addresses::iterator end;  // in asio, every list of addresses ends with a default iterator
  if (ended_ || isConnected || nextAddress_ == end) return;

  const tcp::endpoint address = *nextAddress_;
  ++nextAddress_;
  connectTo(address);
  Loop::later(NEXT_ADDRESS_DELAY, this, [this] { tryNextAddress(); });
}

void MessageSocket::connectTo(const tcp::endpoint& address) {
  const auto attempt = attempts_.emplace(attempts_.end(), Network::context());
  const auto onAttempted = [self = Ref(this), attempt](const asio::error_code& error) {
    self->onAttempted(attempt, error);
  };
  attempt->async_connect(address, onAttempted);
}

void MessageSocket::onAttempted(Attempts::iterator attempt, const asio::error_code& error) {
  // After close() or a successful attempt, the others no longer exist.
  if (ended_ || socket_.is_open()) return;

  if (error) {
    attempts_.erase(attempt);
    tryNextAddress();
    if (attempts_.empty()) fail();
    return;
  }

  socket_ = std::move(*attempt);
  attempts_.clear();
  if (encrypted_)
    encrypt();
  else
    start();
}

// Starts encryption on the new connection. `encrypted_` refers to `socket_`.
void MessageSocket::encrypt() {
  const auto onHandshake = [self = Ref(this)](const asio::error_code& error) {
    if (error || self->ended_)
      self->fail();
    else
      self->start();
  };
  encrypted_->async_handshake(asio::ssl::stream_base::client, onHandshake);
}

void MessageSocket::open(tcp::socket accepted) {
  socket_ = std::move(accepted);
  start();
}

void MessageSocket::start() {
  asio::error_code ignored;
  socket_.set_option(tcp::no_delay(true), ignored);
  keepAlive(socket_);

  flush();
  read();
}

void MessageSocket::read() {
  const auto onRead = [self = Ref(this)](const asio::error_code& error, std::size_t size) {
    self->onRead(error, size);
  };
  withStream([&](auto& stream) { stream.async_read_some(asio::buffer(chunk_), onRead); });
}

void MessageSocket::onRead(const asio::error_code& error, std::size_t size) {
  if (error) return fail();
  // After close(), ignore the data and wait until the peer closes its side too.
  if (ended_) return read();

  received_.add(std::span(chunk_).first(size));
  takeMessage();
}

// Handles the next message if it is complete, and otherwise reads more data.
void MessageSocket::takeMessage() {
  std::optional<ServerObject> message;
  try {
    message = nextMessage();
  } catch (const std::exception&) {
    return fail();  // the peer has sent invalid data
  }
  if (!message) return read();

  if (events_.message) guarded([&] { events_.message(*message); });
  scheduleNextMessage();
}

// Returns the next message, or nothing if it isn't complete yet. Throws if the data is invalid.
std::optional<ServerObject> MessageSocket::nextMessage() {
  if (!greeted_) takeGreeting();
  // After close(), ignore all messages and wait until the peer closes its side too.
  if (!greeted_ || ended_) return {};
  return received_.take();
}

// Lets other connections run before the following message is handled.
void MessageSocket::scheduleNextMessage() {
  const auto takeNext = [self = Ref(this)] { self->takeMessage(); };
  if (nextMessageDelay_ > 0)
    Loop::later(nextMessageDelay_, this, takeNext);
  else
    asio::post(Network::context(), takeNext);
  nextMessageDelay_ = 0;
}

// Checks the peer's greeting once it is complete, and then sends the messages that waited for it.
void MessageSocket::takeGreeting() {
  greeted_ = received_.takeGreeting();
  if (!greeted_) return;

  flush();
  if (events_.opened) guarded(events_.opened);
}

void MessageSocket::send(const ServerObject& message) {
  if (ended_) return;
  Frames::write(waiting_, message);

  if (waiting_.size() > MAX_WAITING) {
    waiting_.clear();
    // Fail later, because events are only dispatched by the loop.
    asio::post(Network::context(), [self = Ref(this)] { self->fail(); });
  } else if (greeted_) {
    flush();
  }
}

// Sends everything that is waiting, unless something is already being sent.
void MessageSocket::flush() {
  if (!sending_.empty() || waiting_.empty()) return;

  sending_ = std::exchange(waiting_, {});
  const auto onWritten = [self = Ref(this)](const asio::error_code& error, std::size_t) {
    self->onWritten(error);
  };
  withStream([&](auto& stream) { asio::async_write(stream, asio::buffer(sending_), onWritten); });
}

void MessageSocket::onWritten(const asio::error_code& error) {
  sending_.clear();
  if (error) return fail();

  flush();
  const bool sentAll = sending_.empty();
  if (ended_ && sentAll) finish();
}

void MessageSocket::close() {
  if (ended_) return;
  ended_ = true;

  attempts_.clear();
  if (sending_.empty()) finish();
  Timer::once(LINGER, this, [this] { fail(); });
}

// Closes this side of the connection once everything has been sent.
void MessageSocket::finish() {
  asio::error_code ignored;
  if (greeted_) {
    // When the peer closes its side too, everything has been delivered.
    socket_.shutdown(tcp::socket::shutdown_send, ignored);
  } else {
    socket_.close(ignored);  // there may be no connection yet
  }
}

void MessageSocket::fail() {
  asio::error_code ignored;
  socket_.close(ignored);
  if (ended_) return;

  ended_ = true;
  if (events_.closed) guarded(events_.closed);
}
