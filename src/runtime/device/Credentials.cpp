#include "runtime/device/Credentials.h"

#include <asio/post.hpp>
#include <asio/thread_pool.hpp>
#include <atomic>
#include <cstdlib>
#include <functional>
#include <libsecret/secret.h>
#include <map>
#include <mutex>

namespace {

const SecretSchema* const schema = secret_schema_new("zembo.Password", SECRET_SCHEMA_NONE, "name",
                                                     SECRET_SCHEMA_ATTRIBUTE_STRING, nullptr);

// Returns the name under which a password is stored. A second game window, opened with tools/start,
// has its own passwords.
std::string entryOf(const std::string& name) {
  const char* window = std::getenv("DROSKANS_WINDOW");
  return window ? name + " " + window : name;
}

// Returns an empty string if there is no password or if it can't be read.
std::string loadSecret(const std::string& name) {
  gchar* found =
      secret_password_lookup_sync(schema, nullptr, nullptr, "name", entryOf(name).c_str(), nullptr);
  const std::string password = found ? found : "";
  secret_password_free(found);
  return password;
}

// Ignores errors, because the game works without saved passwords.
void saveSecret(const std::string& name, const std::string& password) {
  if (password.empty())
    secret_password_clear_sync(schema, nullptr, nullptr, "name", entryOf(name).c_str(), nullptr);
  else
    secret_password_store_sync(schema, SECRET_COLLECTION_DEFAULT, "Game password", password.c_str(),
                               nullptr, nullptr, "name", entryOf(name).c_str(), nullptr);
}

std::atomic<int> pendingCalls;

// Runs the calls one after the other on a background thread.
void callService(std::function<void()> call) {
  // Never destroyed, because this would wait for a service that doesn't answer.
  static auto* worker = new asio::thread_pool(1);
  ++pendingCalls;
  asio::post(*worker, [call = std::move(call)] {
    call();
    --pendingCalls;
  });
}

}  // namespace

const Credentials::Service Credentials::SYSTEM{loadSecret, saveSecret};

struct Credentials::Known {
  std::mutex mutex;
  std::map<std::string, std::string> passwords;

  // Adds a password from the service, unless another one was saved in the meantime.
  void addLoaded(const std::string& name, const std::string& password) {
    const std::lock_guard lock(mutex);
    passwords.emplace(name, password);
  }
};

Credentials::Credentials(const std::vector<std::string>& names)
    : known_(std::make_shared<Known>()) {
  if (!service) return;
  for (const std::string& name : names) {
    callService(
        [name, known = known_, fetch = service->load] { known->addLoaded(name, fetch(name)); });
  }
}

std::string Credentials::load(const std::string& name) const {
  const std::lock_guard lock(known_->mutex);
  const auto found = known_->passwords.find(name);
  return found == known_->passwords.end() ? "" : found->second;
}

void Credentials::save(const std::string& name, const std::string& password) {
  const std::lock_guard lock(known_->mutex);
  std::string& known = known_->passwords[name];
  // Don't store an unchanged password, because some services ask the user each time. But always
  // delete an entry when asked to, because it may exist even if it couldn't be read.
  const bool isUnchanged = password == known;
  const bool deletesEntry = password.empty();
  if (isUnchanged && !deletesEntry) return;

  known = password;
  if (service) callService([=, store = service->save] { store(name, password); });
}

bool Credentials::busy() { return pendingCalls > 0; }
