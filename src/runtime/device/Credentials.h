#pragma once

#include <memory>
#include <string>
#include <vector>

// Passwords, kept in memory for the run and beyond it by a credential service, which encrypts them.
// Such a service may take long or wait for its user, so it is only spoken to beside the loop.
class Credentials {
 public:
  struct Service {
    std::string (*load)(const std::string& name);
    void (*save)(const std::string& name, const std::string& password);
  };
  static const Service SYSTEM;
  // None until the program chooses one: tests and tools must leave the user's passwords alone.
  static inline const Service* service = nullptr;

  // Begins to fetch the passwords of these names.
  explicit Credentials(const std::vector<std::string>& names);

  // Empty when there is none, or the service has not told yet.
  std::string load(const std::string& name) const;
  void save(const std::string& name, const std::string& password);  // an empty one removes it

  // Whether a service is still at work.
  static bool busy();

 private:
  struct Known;
  std::shared_ptr<Known> known_;
};
