#pragma once

#include <chrono>
#include <gmock/gmock.h>
#include <thread>

#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "runtime/core/Loop.h"
#include "runtime/net/Hash.h"
#include "runtime/net/ServerConnection.h"
#include "runtime/storage/Files.h"
#include "tools/Client.h"

using namespace localserver;

inline Settings testSettings(const std::string& database = ":memory:") {
  Settings settings = Settings::read(Files::project("localserver"));
  settings.database = database;
  settings.gamePort = settings.contentPort = 0;
  return settings;
}
