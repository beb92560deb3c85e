#pragma once

#include <asio/ip/tcp.hpp>
#include <cstdio>
#include <fstream>
#include <optional>
#include <string>
#include <unistd.h>

namespace localserver {

// Searches one of the kernel's tables of sockets, such as /proc/net/tcp, for a socket with these
// two addresses. Returns its user, or nothing if the table doesn't contain it.
inline std::optional<unsigned> findSocketOwner(const char* table, const std::string& addresses) {
  std::ifstream lines(table);
  for (std::string line; std::getline(lines, line);) {
    const std::size_t at = line.find(addresses);
    if (at == line.npos) continue;
    unsigned user = 0;
    const char* columns = line.c_str() + at + addresses.size();
    std::sscanf(columns, "%*s %*s %*s %*s %u", &user);  // the user is in the fifth column
    return user;
  }
  return std::nullopt;
}

// True if the connection comes from another user of this machine. Such connections are rejected,
// because the passwords of the starting accounts are public.
inline bool isOfAnotherUser(const asio::ip::tcp::socket& socket) {
  asio::error_code error;
  const asio::ip::tcp::endpoint caller = socket.remote_endpoint(error);
  // Reject other loopback addresses, because the search below only finds 127.0.0.1.
  if (error || caller.address() != asio::ip::address_v4::loopback()) return true;

  // Search for the caller's own socket, whose remote address is the server's. Both are 127.0.0.1.
  const int port = socket.local_endpoint(error).port();
  char addresses[64];
  std::snprintf(addresses, sizeof addresses, "0100007F:%04X 0100007F:%04X", caller.port(), port);
  std::optional<unsigned> user = findSocketOwner("/proc/net/tcp", addresses);
  if (!user) {
    // An IPv6 socket can connect to an IPv4 address, which is then written in this form.
    std::snprintf(addresses, sizeof addresses,
                  "0100007F:%04X 0000000000000000FFFF00000100007F:%04X", caller.port(), port);
    user = findSocketOwner("/proc/net/tcp6", addresses);
  }
  return user && *user != geteuid();
}

}  // namespace localserver
