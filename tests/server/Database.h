#pragma once

#include <sqlite3.h>

#include "tests/server/Playground.h"

// Keeps the accounts in a file, so that they survive a restart of the server.
struct WithDatabase : WithServer {
  WithDatabase() : WithServer(file) {}
  ~WithDatabase() override {
    server = nullptr;
    std::filesystem::remove_all(folder);
  }
  void restart() {
    server = nullptr;
    server = make<Server>(Settings::isolated(file));
  }
  // Runs SQL directly on the file, and returns the last value that it selects.
  static std::string query(const std::string& text) {
    sqlite3* database;
    sqlite3_open(file.c_str(), &database);
    std::string found;
    const auto keep = [](void* to, int, char** columns, char**) {
      *static_cast<std::string*>(to) = columns[0];
      return 0;
    };
    EXPECT_EQ(sqlite3_exec(database, text.c_str(), keep, &found, nullptr), SQLITE_OK) << text;
    sqlite3_close(database);
    return found;
  }

  static inline const std::string folder =
      testing::TempDir() + "accounts" + std::to_string(getpid());
  static inline const std::string file = folder + "/accounts.db";
};
