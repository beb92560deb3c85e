#pragma once

#include <chrono>
#include <gmock/gmock.h>
#include <thread>

#include "localserver/Server.h"
#include "runtime/core/Loop.h"
#include "runtime/net/ServerConnection.h"

using namespace localserver;

// Turns the loop without letting time pass until the condition holds; false when it never does.
inline bool until(const std::function<bool()>& condition) {
  for (int i = 0; i < 5000; ++i) {
    Loop::step(0);
    if (condition()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return false;
}

inline Settings testSettings(const std::string& database = ":memory:") {
  Settings settings = Settings::read(SOURCE_DIR "/localserver");
  settings.database = database;
  settings.gamePort = settings.contentPort = 0;
  return settings;
}

inline std::string contentAddress(const Server& server) {
  return "http://127.0.0.1:" + std::to_string(server.contentPort()) + "/";
}
