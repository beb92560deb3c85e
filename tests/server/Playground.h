#pragma once

#include <chrono>
#include <gmock/gmock.h>
#include <map>
#include <thread>

#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "runtime/core/Loop.h"
#include "runtime/net/Hash.h"
#include "runtime/net/ServerConnection.h"
#include "runtime/storage/Files.h"
#include "tools/Client.h"
#include "tools/ScriptDate.h"

using namespace localserver;

// Starts a new server for each test, with the clock at SCRIPT_DATE.
struct WithServer : testing::Test {
  explicit WithServer(const std::string& database = ":memory:",
                      const std::string& data = "localserver/data") {
    Loop::setWallClock(SCRIPT_DATE);
    server = make<Server>(Settings::isolated(database, data));
  }
  // Uses a server that is already running.
  explicit WithServer(const Ref<Server>& running) : server(running) {}
  ~WithServer() override { Loop::setWallClock(SCRIPT_DATE); }

  // Runs a command that changes the server, such as "clock +60". They are listed in
  // tests/README.md.
  void tellServer(const std::string& command) {
    ASSERT_EQ(server->control(command), "ok") << command;
  }
  // Replaces the first occurrence of `from` in a data file, for this server only. Starts from the
  // file on disk each time, so a second call for the same file undoes the first.
  void replaceInData(const std::string& file, const std::string& from, const std::string& to) {
    std::string text = Files::read(server->settings.data + "/" + file);
    server->data.put(file, text.replace(text.find(from), from.size(), to));
  }
  Player& account(const std::string& name) {
    return *server->accounts.withLogin(name + "@local.test");
  }
  // Finds an account, such as "veteran", or a resident, such as "Petra".
  Player& who(const std::string& name) {
    Player* player = server->accounts.withLogin(name + "@local.test");
    return player ? *player : *server->accounts.withName(name);
  }
  // Returns the player's client, and logs the player in if necessary.
  Client& as(const std::string& name) {
    Ref<Client>& client = clients[name];
    if (!client) {
      client = make<Client>(*server);
      EXPECT_EQ(errorOf(client->logIn(who(name))), 0) << name;
    }
    client->catchUp();
    return *client;
  }
  // Connects another player and logs them in.
  Ref<Client> logIn(const std::string& name) {
    const auto client = make<Client>(*server);
    EXPECT_EQ(errorOf(client->logIn(name + "@local.test")), 0) << name;
    return client;
  }

  Ref<Server> server;
  std::map<std::string, Ref<Client>> clients;  // those of as()
};

// A room that sends everybody in it a message after each move.
struct EchoRoom : localserver::GameRoom {
  void play(localserver::Session& session, const ServerObject& message) override {
    played.push_back(session.player->id * 100 + message.getInteger("act0"));
    tellAll({{"act0", 3}});
  }
  void tellAll(const localserver::Json& message) const {
    for (localserver::Session* session : sessions) send(*session, message);
  }
  void onLeft(localserver::Session&) override {}

  std::vector<int> played;  // the player's id times 100, plus the action
};
