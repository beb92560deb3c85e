#pragma once

#include <string>

namespace localserver {

struct Settings {
  std::string folder;                   // contains content/ and settings.json
  std::string data = folder + "/data";  // contains the catalogues and accounts/
  std::string database;                 // a path, or ":memory:" to save nothing
  int gamePort = 0;                     // 0 for any free port
  int contentPort = 0;
  std::string hashSalt;  // shared with the clients
  std::string adminPassword;
  std::string storeKey{};  // signs the receipts of the simulated stores
  std::string analyticsGameKey{}, analyticsSecretKey{};
  bool residentsAwake = false;  // true if residents act by themselves

  // Reads "localserver/settings.json". The database path in that file is relative to the user's
  // data folder.
  static Settings read();
  // Returns settings for a separate server on free ports, so that several servers can run at once.
  static Settings isolated(const std::string& database = ":memory:",
                           const std::string& data = "localserver/data");
};

}  // namespace localserver
