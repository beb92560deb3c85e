#include <asio/posix/stream_descriptor.hpp>
#include <asio/read_until.hpp>
#include <asio/signal_set.hpp>
#include <cstdio>
#include <iostream>
#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include "localserver/Server.h"
#include "runtime/core/Loop.h"

using namespace localserver;

// The options --database FILE, --game-port N and --content-port N replace values of settings.json.
//
// The program prints "ready GAMEPORT CONTENTPORT", or an error if it can't start. Then it reads
// commands for Server::control from standard input.

static Settings readOptions(const std::vector<std::string>& words) {
  Settings settings = Settings::read();
  settings.residentsAwake = true;
  for (std::size_t i = 0; i < words.size(); i += 2) {
    const std::string& option = words[i];
    if (i + 1 == words.size()) throw std::runtime_error(option + " needs a value");

    const std::string& value = words[i + 1];
    if (option == "--database")
      settings.database = value;
    else if (option == "--game-port")
      settings.gamePort = std::stoi(value);
    else if (option == "--content-port")
      settings.contentPort = std::stoi(value);
    else
      throw std::runtime_error("unknown option " + option);
  }
  return settings;
}

// Runs each line of the input as a command. The arguments must exist as long as the event loop
// runs.
static void readCommands(asio::posix::stream_descriptor& input, std::string& buffer,
                         Server& server) {
  const auto runLine = [&](const asio::error_code& error, std::size_t size) {
    if (error) return;  // standard input is closed if ./run has started the server
    const std::string line = buffer.substr(0, size - 1);
    buffer.erase(0, size);
    std::cout << server.control(line) << std::endl;
    readCommands(input, buffer, server);
  };
  constexpr std::size_t maxLength = 1'000'000;
  asio::async_read_until(input, asio::dynamic_buffer(buffer, maxLength), '\n', runLine);
}

// Raises the limit on open files, so that 1000 idle connections can't keep new players out.
static void allowManyConnections() {
  rlimit files;
  if (getrlimit(RLIMIT_NOFILE, &files) != 0) return;
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
}

// Keeps freed memory for reuse, because new memory from the system is slow and large messages need
// a lot of it.
static void keepMemory() {
  mallopt(M_TRIM_THRESHOLD, 64 << 20);
  mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

// Serves players and runs commands until the program is told to end.
static void run(Server& server) {
  asio::posix::stream_descriptor input(Network::context(), dup(STDIN_FILENO));
  std::string buffer;
  readCommands(input, buffer, server);

  bool ended = false;
  asio::signal_set signals(Network::context(), SIGINT, SIGTERM);
  signals.async_wait([&](const asio::error_code&, int) { ended = true; });

  RealTime time;
  while (!ended) {
    Network::wait(time.idle());
    time.catchUp();
  }
}

int main(int count, char** texts) try {
  allowManyConnections();
  keepMemory();
  const auto server = make<Server>(readOptions({texts + 1, texts + count}));
  server->addAccount("referee.json");
  std::cout << "ready " << server->gamePort() << " " << server->contentPort() << std::endl;

  run(*server);
  return 0;
} catch (const std::exception& error) {
  // Also print the error to standard output, because there is no log if the disk is full.
  std::cout << "The server can't start: " << error.what() << std::endl;
  std::cerr << "localserver: " << error.what() << "\n";
  return 1;
}
