#include "runtime/net/Hash.h"

#include <glib.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

std::string md5(std::string_view text) {
  g_autofree char* digits = g_compute_checksum_for_data(
      G_CHECKSUM_MD5, reinterpret_cast<const guchar*>(text.data()), text.size());
  return digits;
}

std::string sign(std::string_view key, std::string_view text) {
  unsigned char digest[EVP_MAX_MD_SIZE], base64[2 * EVP_MAX_MD_SIZE];
  unsigned size = 0;
  HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()),
       reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest, &size);
  return {base64, base64 + EVP_EncodeBlock(base64, digest, static_cast<int>(size))};
}

bool isSigned(std::string_view key, std::string_view text, std::string_view signature) {
  const std::string right = sign(key, text);
  return signature.size() == right.size() &&
         CRYPTO_memcmp(signature.data(), right.data(), right.size()) == 0;
}

std::string randomUUID() {
  g_autofree char* text = g_uuid_string_random();
  return text;
}
