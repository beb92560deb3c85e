/*
 * Computes MD5 digests, HMAC-SHA256 signatures and random UUIDs with GLib and OpenSSL; a signature
 * is checked by computing it again from the same key and text.
 */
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
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned digestSize = 0;
  HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()),
       reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest, &digestSize);

  // Base64 turns each 3 bytes, or what is left of them, into 4 characters, so the 32-byte digest
  // becomes 44. EVP_EncodeBlock also appends a null, which `length` doesn't count.
  unsigned char base64[2 * EVP_MAX_MD_SIZE];
  const int length = EVP_EncodeBlock(base64, digest, static_cast<int>(digestSize));
  return {base64, base64 + length};
}

bool isSigned(std::string_view key, std::string_view text, std::string_view signature) {
  const std::string expected = sign(key, text);
  // CRYPTO_memcmp reads the same number of bytes from both, so a shorter signature would be read
  // past its end.
  if (signature.size() != expected.size()) return false;

  // Unlike ==, this takes the same time wherever the first difference is.
  return CRYPTO_memcmp(signature.data(), expected.data(), expected.size()) == 0;
}

std::string randomUUID() {
  g_autofree char* text = g_uuid_string_random();
  return text;
}
