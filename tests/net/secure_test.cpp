#include <asio/ssl.hpp>
#include <asio/write.hpp>
#include <chrono>
#include <fstream>
#include <gtest/gtest.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <thread>

#include "runtime/core/Loop.h"
#include "runtime/net/MessageSocket.h"
#include "runtime/storage/Files.h"

using asio::ip::tcp;

namespace {

// Writes a self-signed certificate for this host to a file, together with its private key.
void writeCertificate(const std::string& file, const std::string& host) {
  EVP_PKEY* key = EVP_EC_gen("P-256");
  X509* certificate = X509_new();
  X509_set_version(certificate, 2);
  X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
  X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
  X509_set_pubkey(certificate, key);
  X509_NAME* name = X509_get_subject_name(certificate);
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                             reinterpret_cast<const unsigned char*>(host.c_str()), -1, -1, 0);
  X509_set_issuer_name(certificate, name);
  X509_EXTENSION* names =
      X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, ("DNS:" + host).c_str());
  X509_add_ext(certificate, names, -1);
  X509_sign(certificate, key, EVP_sha256());
  FILE* output = std::fopen(file.c_str(), "w");
  PEM_write_PrivateKey(output, key, nullptr, nullptr, 0, nullptr, nullptr);
  PEM_write_X509(output, certificate);
  std::fclose(output);
  X509_EXTENSION_free(names);
  X509_free(certificate);
  EVP_PKEY_free(key);
}

// Returns the message that a client receives over a secure connection to "localhost", or "closed"
// if it can't connect.
std::string connectTo(const std::string& certificate) {
  asio::ssl::context context(asio::ssl::context::tls_server);
  context.use_certificate_chain_file(certificate);
  context.use_private_key_file(certificate, asio::ssl::context::pem);
  asio::ssl::stream<tcp::socket> peer(Network::context(), context);
  tcp::acceptor acceptor(Network::context(), {asio::ip::address_v4::loopback(), 0});
  ServerObject::Bytes bytes;
  Frames::writeGreeting(bytes);
  Frames::write(bytes, ServerObject().setString("text", "hello"));
  acceptor.async_accept(peer.lowest_layer(), [&](const asio::error_code&) {
    peer.async_handshake(asio::ssl::stream_base::server, [&](const asio::error_code& error) {
      if (!error) asio::async_write(peer, asio::buffer(bytes), [](auto, auto) {});
    });
  });

  std::string heard;
  const auto client = make<MessageSocket>(
      MessageSocket::Events{
          .message = [&](const ServerObject& message) { heard = message.getString("text"); },
          .closed = [&] { heard = "closed"; }},
      1000);
  client->open("localhost", acceptor.local_endpoint().port(), true);
  for (int i = 0; i < 5000 && heard.empty(); ++i) {
    Loop::step(0);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  client->close();
  for (int i = 0; i < 10; ++i) Loop::step(0);
  return heard;
}

}  // namespace

TEST(SecureConnection, RequiresCertificateForHost) {
  const auto file = [](const char* name) { return testing::TempDir() + name + ".pem"; };
  writeCertificate(file("own"), "localhost");
  writeCertificate(file("others"), "game.example");
  writeCertificate(file("unknown"), "localhost");
  std::ofstream(file("trusted")) << Files::read(file("own")) << Files::read(file("others"));
  setenv("SSL_CERT_FILE", file("trusted").c_str(), 1);
  EXPECT_EQ(connectTo(file("own")), "hello");
  EXPECT_EQ(connectTo(file("others")), "closed");
  EXPECT_EQ(connectTo(file("unknown")), "closed");
}
