#include "runtime/device/Credentials.h"

#include <libsecret/secret.h>

namespace Credentials {
namespace {

const SecretSchema schema = {"zembo.Password",
                             SECRET_SCHEMA_NONE,
                             {{"name", SECRET_SCHEMA_ATTRIBUTE_STRING}},
                             0,
                             {},
                             {},
                             {},
                             {},
                             {},
                             {},
                             {}};

}  // namespace

std::string load(const std::string& name) {
  GError* error = nullptr;
  gchar* found =
      secret_password_lookup_sync(&schema, nullptr, &error, "name", name.c_str(), nullptr);
  g_clear_error(&error);
  const std::string password = found ? found : "";
  secret_password_free(found);
  return password;
}

void save(const std::string& name, const std::string& password) {
  GError* error = nullptr;
  if (password.empty())
    secret_password_clear_sync(&schema, nullptr, &error, "name", name.c_str(), nullptr);
  else
    secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT, "Game password",
                               password.c_str(), nullptr, &error, "name", name.c_str(), nullptr);
  g_clear_error(&error);
}

}  // namespace Credentials
