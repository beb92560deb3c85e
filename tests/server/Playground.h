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
  Settings settings = Settings::read(Files::project("localserver"));
  settings.database = database;
  settings.gamePort = settings.contentPort = 0;
  return settings;
}

inline std::string contentAddress(const Server& server) {
  return "http://127.0.0.1:" + std::to_string(server.contentPort()) + "/";
}

// A client that keeps what it hears.
struct Client : Object {
  explicit Client(const Server& server) {
    connection->on(event::connectionResponse, this,
                   [this](ConnectionResponseEvent& event) { connected = event.successful; });
    connection->on(event::loginResponse, this, [this](LoginResponseEvent& event) {
      loggedIn = event.successful;
      login = event.esob;
    });
    connection->on(event::connectionClosed, this, [this] { closed = true; });
    connection->on(event::pluginMessage, this,
                   [this](PluginMessageEvent& event) { messages.push_back(event.parameters); });
    connection->connect(contentAddress(server) + "ServerWeb.xml?v=1");
    EXPECT_TRUE(until([&] { return connected; }));
    connection->login("Login", ServerObject());
    EXPECT_TRUE(until([&] { return loggedIn; }));
  }

  // Sends a request and gives the first message that came before the server was done with it.
  ServerObject ask(int dalc, int action, ServerObject request = {}) {
    messages.clear();
    connection->sendToPlugin("ServerPlugin", request.setInteger(EsConstants::DALC_ID, dalc)
                                                 .setInteger(EsConstants::ACTION_TYPE, action));
    EXPECT_TRUE(until([&] { return !connection->busy(); }));
    return messages.empty() ? ServerObject() : messages.front();
  }
  ServerObject enter(const std::string& email, const std::string& password = "pets") {
    return ask(
        2, 2,
        ServerObject()
            .setString(EsConstants::CHARACTER_EMAIL, email)
            .setString(EsConstants::CHARACTER_PASSWORD, md5(password + testSettings().hashSalt)));
  }

  Ref<ServerConnection> connection = make<ServerConnection>();
  bool connected = false, loggedIn = false, closed = false;
  ServerObject login;
  std::vector<ServerObject> messages;
};

inline int errorOf(const ServerObject& reply) {
  return reply.getInteger(EsConstants::ACTION_ERROR, 0);
}
