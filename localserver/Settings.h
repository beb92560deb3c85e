#pragma once

#include <string>

namespace localserver {

struct Settings {
  std::string folder;                   // with content/ and the settings file
  std::string data = folder + "/data";  // the catalogues, and accounts/
  std::string database;                 // ":memory:" forgets everything at the end
  int gamePort = 0;                     // 0 picks a free one
  int contentPort = 0;
  std::string hashSalt;  // shared with the clients
  std::string adminPassword;
  std::string storeKey{};  // with which the simulated stores sign their receipts
  std::string analyticsGameKey{}, analyticsSecretKey{};
  bool residentsAwake = false;  // they follow their habits unasked

  // From "localserver/settings.json"; the database's path counts from the user's data folder.
  static Settings read();
  // For a server beside others, on free ports.
  static Settings isolated(const std::string& database = ":memory:",
                           const std::string& data = "localserver/data");
};

}  // namespace localserver
