#pragma once

#include <memory>

#include "tests/ServerSnapshot.h"
#include "tests/server/Playground.h"

// Like WithServer, but all tests of a class share one server, so each of them needs only a quarter
// of the time. Before each test, the server restores its data files, and the players with their
// friends, messages, mail and guilds.
struct WithSharedServer : WithServer {
  static void SetUpTestSuite() {
    Loop::setWallClock(SCRIPT_DATE);
    shared = make<Server>(Settings::isolated());
    snapshot = std::make_unique<ServerSnapshot>(*shared);
  }
  static void TearDownTestSuite() {
    snapshot.reset();
    shared = nullptr;
  }

  WithSharedServer() : WithServer(shared) {
    server->data = StaticData(server->settings.data);
    snapshot->restore();
  }
  ~WithSharedServer() override {
    // "drop" disconnects all players.
    for (const char* command : {"silence off", "refuse 0", "drop"}) tellServer(command);
  }

 private:
  static inline Ref<Server> shared;
  static inline std::unique_ptr<ServerSnapshot> snapshot;
};
