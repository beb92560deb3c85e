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

auto openFiles() { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); }

// Waits up to about `rounds` milliseconds for the condition, without advancing the game's clock.
// Returns false on a timeout.
bool until(const std::function<bool()>& condition, int rounds = 5000) {
  for (int i = 0; i < rounds && !condition(); ++i) {
    Loop::step(0);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return condition();
}

}  // namespace

TEST(MessageSocket, KeepsFirstAddressThatAnswers) {
  tcp::acceptor door(Network::context(), {asio::ip::address_v4::loopback(), 0});
  const std::uint16_t port = door.local_endpoint().port();
  const DeadAddress dead(port);
  std::vector<Ref<MessageSocket>> peers;
  std::function<void()> serve = [&] {
    door.async_accept([&](const asio::error_code& error, tcp::socket socket) {
      if (error) return;
      peers.push_back(make<MessageSocket>(MessageSocket::Events{}, 1000));
      peers.back()->open(std::move(socket));
      serve();
    });
  };
  serve();

  const struct {
    const char *host, *atOnce, *soon;
    int connections;  // including pending connections
  } cases[] = {{"1.test", "opened", "opened", 1},  {"12.test", "opened", "opened", 1},
               {"11.test", "opened", "opened", 1}, {"21.test", "", "opened", 1},
               {"2231.test", "", "opened", 1},     {"22.test", "", "", 2},
               {"31.test", "opened", "opened", 1},  // 127.0.0.3 refuses connections
               {"33.test", "closed", "closed", 0}};
  for (const auto& [host, atOnce, soon, connections] : cases) {
    SCOPED_TRACE(host);
    const auto files = openFiles();
    std::string heard;
    const auto client =
        make<MessageSocket>(MessageSocket::Events{.opened = [&] { heard += "opened"; },
                                                  .closed = [&] { heard += "closed"; }},
                            1000);
    client->open(host, port, false);
    until([&] { return !heard.empty(); }, *atOnce ? 5000 : 50);
    EXPECT_EQ(heard, atOnce);
    for (int i = 0; i < 3; ++i) {
      Loop::step(250);
      until([] { return false; }, 50);
    }
    EXPECT_TRUE(until([&] {
      return heard == soon && openFiles() == files + connections + std::ssize(peers);
    })) << heard;
    if (heard == "opened") {
      EXPECT_EQ(keepAlive(port, TCP_KEEPIDLE), 45);
      EXPECT_GT(keepAlive(port, TCP_KEEPINTVL) * keepAlive(port, TCP_KEEPCNT), 30 * 60);
    }
    client->close();
    EXPECT_TRUE(until([&] { return openFiles() == files; }));
    peers.clear();
  }
  door.close();
  until([] { return false; }, 5);
}
