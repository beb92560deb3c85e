#pragma once

#include <asio/ip/tcp.hpp>
#include <dlfcn.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <string>

#include "runtime/net/Network.h"

// Resolves each digit of a test name to a local address: "21.test" becomes 127.0.0.2 and 127.0.0.1.
// All other names go to the real getaddrinfo().
inline int lookUp(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  static const auto real =
      reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  const std::string host = name ? name : "";
  if (!host.ends_with(".test")) return real(name, service, hints, found);
  for (const char last : host.substr(0, host.find('.'))) {
    if (const int error = real(("127.0.0." + std::string{last}).c_str(), service, hints, found))
      return error;
    while (*found) found = &(*found)->ai_next;
  }
  return 0;
}

// A port on 127.0.0.2 that never accepts a connection, as if the address were unreachable.
class DeadAddress {
 public:
  explicit DeadAddress(std::uint16_t port) {
    const asio::ip::tcp::endpoint here(asio::ip::make_address("127.0.0.2"), port);
    door_.open(here.protocol());
    door_.bind(here);
    door_.listen(0);
    waiting_.connect(here);  // fills the listen queue
  }

 private:
  asio::ip::tcp::acceptor door_{Network::context()};
  asio::ip::tcp::socket waiting_{Network::context()};
};

// Returns the value of a keep-alive option, such as TCP_KEEPIDLE, for the connection to this local
// port. Returns 0 if keep-alive is off.
inline int keepAlive(std::uint16_t port, int option) {
  for (int file = 0; file < 1024; ++file) {
    sockaddr_in peer{};
    socklen_t size = sizeof peer;
    if (getpeername(file, reinterpret_cast<sockaddr*>(&peer), &size)) continue;
    if (ntohl(peer.sin_addr.s_addr) != INADDR_LOOPBACK || ntohs(peer.sin_port) != port) continue;
    int speaks = 0, value = 0;
    getsockopt(file, SOL_SOCKET, SO_KEEPALIVE, &speaks, &(size = sizeof speaks));
    getsockopt(file, IPPROTO_TCP, option, &value, &(size = sizeof value));
    return speaks ? value : 0;
  }
  return 0;
}
