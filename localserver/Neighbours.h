#pragma once

#include <asio/ip/tcp.hpp>
#include <cstdio>
#include <fstream>
#include <string>
#include <unistd.h>
#include <utility>

namespace localserver {

// True if the connection comes from another user of this machine. Other users could log in to the
// starting accounts, whose passwords are in the README.
inline bool isOfAnotherUser(const asio::ip::tcp::socket& socket) {
  asio::error_code error;
  const asio::ip::tcp::endpoint caller = socket.remote_endpoint(error);
  // Reject other loopback addresses, because a connection from one could have the same port as a
  // player's game.
  if (error || caller.address() != asio::ip::address_v4::loopback()) return true;
  // Search for the caller's end of the connection. Each entry contains the local address and then
  // the remote one.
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
