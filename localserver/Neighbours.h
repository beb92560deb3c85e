#pragma once

#include <asio/ip/tcp.hpp>
#include <cstdio>
#include <fstream>
#include <string>
#include <unistd.h>
#include <utility>

namespace localserver {

// True if the connection comes from another user of this machine. Such connections are rejected,
// because the passwords of the starting accounts are public.
inline bool isOfAnotherUser(const asio::ip::tcp::socket& socket) {
  asio::error_code error;
  const asio::ip::tcp::endpoint caller = socket.remote_endpoint(error);
  // Reject other loopback addresses, because the search below only finds 127.0.0.1.
  if (error || caller.address() != asio::ip::address_v4::loopback()) return true;
  // Search for the caller's socket. Each line contains a local address, a remote address and a
  // user.
  for (const auto& [table, prefix] :
       {std::pair("/proc/net/tcp", ""), {"/proc/net/tcp6", "0000000000000000FFFF0000"}}) {
    char ends[64];
    const int size = std::snprintf(ends, sizeof ends, "0100007F:%04X %s0100007F:%04X",
                                   caller.port(), prefix, socket.local_endpoint(error).port());
    std::ifstream lines(table);
    for (std::string line; std::getline(lines, line);) {
      unsigned user = 0;
      const std::size_t at = line.find(ends);
      if (at == line.npos) continue;
      std::sscanf(line.c_str() + at + size, "%*s %*s %*s %*s %u", &user);
      return user != geteuid();
    }
  }
  return false;
}

}  // namespace localserver
