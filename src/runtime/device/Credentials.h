#pragma once

#include <memory>
#include <string>
#include <vector>

// Stores passwords in the system's credential service. The service may be slow or ask the user, so
// it is called in the background, and the passwords are also kept in memory.
class Credentials {
 public:
  struct Service {
    std::string (*load)(const std::string& name);
    void (*save)(const std::string& name, const std::string& password);
  };
  static const Service SYSTEM;
  // Null by default, because tests and tools must not touch the user's passwords.
  static inline const Service* service = nullptr;

  // Starts loading the passwords with these names.
  explicit Credentials(const std::vector<std::string>& names);

  // Returns an empty string if there is no password, or if the service hasn't answered yet.
  std::string load(const std::string& name) const;
  // An empty password deletes the entry.
  void save(const std::string& name, const std::string& password);

  // True while calls to the service are pending.
  static bool busy();

 private:
  struct Known;
  std::shared_ptr<Known> known_;
};
