#include <chrono>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

#include "runtime/core/Loop.h"
#include "runtime/net/MessageSocket.h"
#include "tests/OddNetwork.h"

using asio::ip::tcp;

extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** found) {
  return lookUp(name, service, hints, found);
}

namespace {

constexpr std::size_t MAX_FRAME = 1000;

auto openFiles() { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); }

// Handles network events for some milliseconds, without advancing the game's clock.
void handleNetwork(int milliseconds) {
  for (int i = 0; i < milliseconds; ++i) {
    Loop::step(0);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

// Does the same until the condition is true. Returns false after five seconds.
bool until(const std::function<bool()>& condition) {
  for (int i = 0; i < 5000 && !condition(); ++i) handleNetwork(1);
  return condition();
}

// Connects to hosts with several addresses, which are the digits in their names. The server listens
// at 127.0.0.1. 127.0.0.2 never answers, and 127.0.0.3 refuses connections.
class HostWithSeveralAddresses : public testing::Test {
 protected:
  HostWithSeveralAddresses() { acceptNext(); }

  ~HostWithSeveralAddresses() override {
    door_.close();
    handleNetwork(5);
  }

  void connect(const std::string& host) {
    events_.clear();
    filesBefore_ = openFiles();
    client_ = make<MessageSocket>(MessageSocket::Events{.opened = [this] { events_ += "opened"; },
                                                        .closed = [this] { events_ += "closed"; }},
                                  MAX_FRAME);
    client_->open(host, port_);
  }

  // Gives the client enough time to try the host's other addresses.
  void waitForFurtherAttempts() {
    for (int i = 0; i < 3; ++i) {
      Loop::step(250);
      handleNetwork(50);
    }
  }

  // The client's connections, including those that are being opened.
  auto connections() const { return openFiles() - filesBefore_ - std::ssize(peers_); }

  void close() {
    client_->close();
    EXPECT_TRUE(until([this] { return openFiles() == filesBefore_; }));
    peers_.clear();
  }

  std::string events_;  // what the client has reported
  tcp::acceptor door_{Network::context(), {asio::ip::address_v4::loopback(), 0}};
  const std::uint16_t port_ = door_.local_endpoint().port();

 private:
  void acceptNext() {
    door_.async_accept([this](const asio::error_code& error, tcp::socket socket) {
      if (error) return;
      peers_.push_back(make<MessageSocket>(MessageSocket::Events{}, MAX_FRAME));
      peers_.back()->open(std::move(socket));
      acceptNext();
    });
  }

  const DeadAddress dead_{port_};
  std::vector<Ref<MessageSocket>> peers_;
  Ref<MessageSocket> client_;
  std::ptrdiff_t filesBefore_ = 0;
};

TEST_F(HostWithSeveralAddresses, IsReachedAtFirstAddressThatAnswers) {
  for (const char* host : {"1.test", "12.test", "11.test", "31.test"}) {
    SCOPED_TRACE(host);
    connect(host);
    EXPECT_TRUE(until([this] { return events_ == "opened"; }));

    waitForFurtherAttempts();

    EXPECT_TRUE(until([this] { return connections() == 1; }));
    EXPECT_EQ(events_, "opened");
    close();
  }
}

TEST_F(HostWithSeveralAddresses, IsReachedAtNextAddressIfFirstIsSilent) {
  for (const char* host : {"21.test", "2231.test"}) {
    SCOPED_TRACE(host);
    connect(host);
    handleNetwork(50);
    EXPECT_EQ(events_, "");

    waitForFurtherAttempts();

    EXPECT_TRUE(until([this] { return events_ == "opened" && connections() == 1; })) << events_;
    close();
  }
}

TEST_F(HostWithSeveralAddresses, IsStillTriedWhileAllAddressesAreSilent) {
  connect("22.test");

  waitForFurtherAttempts();

  EXPECT_EQ(events_, "");
  EXPECT_EQ(connections(), 2);
  close();
}

TEST_F(HostWithSeveralAddresses, IsGivenUpWhenAllAddressesRefuse) {
  connect("33.test");
  EXPECT_TRUE(until([this] { return events_ == "closed"; }));

  waitForFurtherAttempts();

  EXPECT_EQ(events_, "closed");
  EXPECT_EQ(connections(), 0);
  close();
}

TEST_F(HostWithSeveralAddresses, KeepsIdleConnectionForHalfAnHourWithoutAnswer) {
  connect("1.test");
  ASSERT_TRUE(until([this] { return events_ == "opened"; }));

  const int secondsBetweenPackets = keepAlive(port_, TCP_KEEPINTVL);
  const int packets = keepAlive(port_, TCP_KEEPCNT);

  EXPECT_EQ(keepAlive(port_, TCP_KEEPIDLE), 45);
  EXPECT_GT(secondsBetweenPackets * packets, 30 * 60);
  close();
}

}  // namespace
