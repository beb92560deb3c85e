#pragma once

#include <gmock/gmock.h>

#include "Project.h"
#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "localserver/Server.h"
#include "localserver/game/Record.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "runtime/net/Hash.h"

// Reads the local server's accounts in the same way as a client that logs in, but without running
// the game. Requests aren't sent.
class LocalAccounts : public testing::Test {
 protected:
  // All tests of a class share the server and the catalogues, because building them takes a second.
  static void SetUpTestSuite() {
    server = make<localserver::Server>(localserver::Settings::isolated());
    Catalogues::build(
        localserver::toServerObject({{std::string(EsConstants::XMLS), server->data.batch()}}));
  }
  static void TearDownTestSuite() { server = nullptr; }

  LocalAccounts() {
    DataAccess::transport = [](const ServerObject&) {};
  }
  ~LocalAccounts() override {
    DataAccess::transport = ServerPlugin::send;
    Character::setCurrent(nullptr);
  }

  // Makes the owner of this account the current player.
  Ref<Character> logIn(const std::string& email) {
    localserver::Player* account =
        server->accounts.find(email, md5("pets" + server->settings.hashSalt));
    EXPECT_TRUE(account);

    Project::WARNINGS.clear();
    current_ = Character::fromEsObject(
        localserver::toServerObject(localserver::playerRecord(*server, *account)));
    Character::setCurrent(current_);
    EXPECT_THAT(Project::WARNINGS, testing::IsEmpty());
    return current_;
  }

  static inline Ref<localserver::Server> server;

 private:
  Ref<Character> current_;
};
