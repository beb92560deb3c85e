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
constexpr double LINGER = 5000;

using asio::ip::tcp;

asio::ssl::context& encryption() {
  static auto* context = [] {
    auto* created = new asio::ssl::context(asio::ssl::context::tls_client);
    created->set_default_verify_paths();
    created->set_verify_mode(asio::ssl::verify_peer);
    return created;
  }();
  return *context;
}

}  // namespace

MessageSocket::MessageSocket(Events events, std::size_t maxFrame)
    : events_(std::move(events)), received_(maxFrame), socket_(Network::context()), chunk_(CHUNK) {
  Frames::writeGreeting(waiting_);
}

template <class F>
void MessageSocket::withStream(F call) {
  encrypted_ ? call(*encrypted_) : call(socket_);
}

void MessageSocket::open(const std::string& host, int port, bool secure) {
  if (secure) {
    encrypted_ = std::make_unique<asio::ssl::stream<tcp::socket&>>(socket_, encryption());
    SSL_set_tlsext_host_name(encrypted_->native_handle(), host.c_str());
    encrypted_->set_verify_callback(asio::ssl::host_name_verification(host));
  }
  auto resolver = std::make_shared<tcp::resolver>(Network::context());
  resolver->async_resolve(
      host, std::to_string(port),
      [self = Ref(this), resolver](const asio::error_code& error, auto addresses) {
        if (error || self->ended_) return self->fail();
        self->next_ = addresses.begin();
        self->tryNext();
      });
}

// Connects to the next address of the host. If it doesn't answer quickly, tries the following
// address at the same time.
void MessageSocket::tryNext() {
  if (ended_ || socket_.is_open() || next_ == decltype(next_)()) return;
  const auto attempt = attempts_.emplace(attempts_.end(), Network::context());
  attempt->async_connect(*next_++, [self = Ref(this), attempt](const asio::error_code& error) {
    if (self->ended_ || self->socket_.is_open()) return;
    if (error) {
      self->attempts_.erase(attempt);
      self->tryNext();
      return self->attempts_.empty() ? self->fail() : void();
    }
    self->socket_ = std::move(*attempt);
    self->attempts_.clear();
    if (!self->encrypted_) return self->start();
    self->encrypted_->async_handshake(asio::ssl::stream_base::client,
                                      [self](const asio::error_code& error) {
                                        error || self->ended_ ? self->fail() : self->start();
                                      });
  });
  Loop::later(0.25, this, [this] { tryNext(); });
}

void MessageSocket::open(tcp::socket accepted) {
  socket_ = std::move(accepted);
  start();
}

void MessageSocket::start() {
  asio::error_code ignored;
  socket_.set_option(tcp::no_delay(true), ignored);
  socket_.set_option(asio::socket_base::keep_alive(true), ignored);
  // Routers drop connections that are silent for a minute, so send a packet every 45 seconds. Give
  // up only after 45 packets without an answer (about half an hour), because the network may be
  // away while nobody plays.
  const int often = 45;
  for (const int option : {TCP_KEEPIDLE, TCP_KEEPINTVL, TCP_KEEPCNT})
    setsockopt(socket_.native_handle(), IPPROTO_TCP, option, &often, sizeof often);
  flush();
  read();
}

void MessageSocket::read() {
  withStream([this](auto& stream) {
    stream.async_read_some(asio::buffer(chunk_),
                           [self = Ref(this)](const asio::error_code& error, std::size_t size) {
                             if (error) return self->fail();
                             if (self->ended_) return self->read();
                             self->received_.add(std::span(self->chunk_).first(size));
                             self->take();
                           });
  });
}

// Handles the next message if it is complete, and otherwise reads more data. Other connections can
// run before the following message is handled.
void MessageSocket::take() {
  try {
    if (!greeted_) {
      greeted_ = received_.takeGreeting();
      if (!greeted_) return read();
      flush();
      if (events_.opened) guarded(events_.opened);
    }
    if (const auto message = ended_ ? std::nullopt : received_.take()) {
      if (events_.message) guarded([&] { events_.message(*message); });
      const auto next = [self = Ref(this)] { self->take(); };
      if (rest_ > 0) return Loop::later(std::exchange(rest_, 0), this, next);
      return asio::post(Network::context(), next);
    }
  } catch (const std::exception&) {
    return fail();
  }
  read();
}

void MessageSocket::send(const ServerObject& message) {
  if (ended_) return;
  Frames::write(waiting_, message);
  if (waiting_.size() > MAX_WAITING) {
    waiting_.clear();
    asio::post(Network::context(), [self = Ref(this)] { self->fail(); });
  } else if (greeted_) {
    flush();
  }
}

void MessageSocket::flush() {
  if (writing_ || waiting_.empty()) return;
  writing_ = true;
  written_.swap(waiting_);
  withStream([this](auto& stream) {
    asio::async_write(stream, asio::buffer(written_),
                      [self = Ref(this)](const asio::error_code& error, std::size_t) {
                        self->writing_ = false;
                        self->written_.clear();
                        if (error) return self->fail();
                        self->flush();
                        if (self->ended_ && !self->writing_) self->finish();
                      });
  });
}

void MessageSocket::close() {
  if (std::exchange(ended_, true)) return;
  attempts_.clear();
  if (!writing_) finish();
  Timer::once(LINGER, this, [this] { fail(); });
}

// Tells the peer that nothing more will be sent. When the peer closes its side too, everything has
// been delivered.
void MessageSocket::finish() {
  asio::error_code ignored;
  if (greeted_)
    socket_.shutdown(tcp::socket::shutdown_send, ignored);
  else
    socket_.close(ignored);
}

void MessageSocket::fail() {
  asio::error_code ignored;
  socket_.close(ignored);
  if (!std::exchange(ended_, true) && events_.closed) guarded(events_.closed);
}
