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

// How the addresses of a test host behave. Each digit in the name of a host is one of its
// addresses.
enum Address {
  listening = 1,  // the server accepts connections at 127.0.0.1
  silent = 2,     // nobody ever answers at 127.0.0.2
  refusing = 3    // connections to 127.0.0.3 are refused
};

// Returns the name of a host with these addresses, in this order.
std::string hostWith(std::initializer_list<Address> addresses) {
  std::string name;
  for (const Address address : addresses) name += std::to_string(address);
  return name + ".test";
}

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
  for (const std::string& host :
       {hostWith({listening}), hostWith({listening, silent}), hostWith({listening, listening}),
        hostWith({refusing, listening})}) {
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
  for (const std::string& host :
       {hostWith({silent, listening}), hostWith({silent, silent, refusing, listening})}) {
    SCOPED_TRACE(host);
    connect(host);
    handleNetwork(50);  // not long enough for a second attempt
    EXPECT_EQ(events_, "");

    waitForFurtherAttempts();

    EXPECT_TRUE(until([this] { return events_ == "opened" && connections() == 1; })) << events_;
    close();
  }
}

TEST_F(HostWithSeveralAddresses, IsStillTriedWhileAllAddressesAreSilent) {
  connect(hostWith({silent, silent}));

  waitForFurtherAttempts();

  EXPECT_EQ(connections(), 2) << "one attempt for each address";
  EXPECT_EQ(events_, "") << "the client should still be waiting for both";
  close();
}

TEST_F(HostWithSeveralAddresses, IsGivenUpWhenAllAddressesRefuse) {
  connect(hostWith({refusing, refusing}));
  EXPECT_TRUE(until([this] { return events_ == "closed"; }));

  waitForFurtherAttempts();

  EXPECT_EQ(events_, "closed");
  EXPECT_EQ(connections(), 0);
  close();
}

// Routers drop connections that are silent for a minute.
TEST_F(HostWithSeveralAddresses, GetsPacketsFromIdleClientEveryMinute) {
  connect(hostWith({listening}));
  ASSERT_TRUE(until([this] { return events_ == "opened"; }));

  const int secondsUntilFirstPacket = keepAlive(port_, TCP_KEEPIDLE);
  const int secondsBetweenPackets = keepAlive(port_, TCP_KEEPINTVL);

  EXPECT_GT(secondsUntilFirstPacket, 0) << "keep-alive is off";
  EXPECT_LT(secondsUntilFirstPacket, 60);
  EXPECT_LT(secondsBetweenPackets, 60);
  close();
}

// The network may be away while nobody plays.
TEST_F(HostWithSeveralAddresses, MayBeUnreachableForHalfAnHour) {
  connect(hostWith({listening}));
  ASSERT_TRUE(until([this] { return events_ == "opened"; }));

  const int secondsBetweenPackets = keepAlive(port_, TCP_KEEPINTVL);
  const int unansweredPackets = keepAlive(port_, TCP_KEEPCNT);

  EXPECT_GT(secondsBetweenPackets * unansweredPackets, 30 * 60);
  close();
}

}  // namespace
