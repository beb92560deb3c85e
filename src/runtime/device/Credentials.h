#pragma once

#include <memory>
#include <string>
#include <vector>

// Passwords, which are kept in memory and stored by a credential service that encrypts them. Such a
// service can be slow or wait for the user, so it is called only in the background.
class Credentials {
 public:
  struct Service {
    std::string (*load)(const std::string& name);
    void (*save)(const std::string& name, const std::string& password);
  };
  static const Service SYSTEM;
  // Null until the program sets it, because tests and tools must not touch the user's passwords.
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
