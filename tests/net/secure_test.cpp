#include <asio/ssl.hpp>
#include <asio/write.hpp>
#include <chrono>
#include <fstream>
#include <gtest/gtest.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <thread>
#include <unistd.h>

#include "runtime/core/Loop.h"
#include "runtime/net/MessageSocket.h"
#include "runtime/storage/Files.h"

using asio::ip::tcp;

namespace {

// Writes a self-signed certificate for this host to a file, together with its private key.
void writeCertificate(const std::string& file, const std::string& host) {
  EVP_PKEY* key = EVP_EC_gen("P-256");
  X509* certificate = X509_new();
  constexpr long version3 = 2, hour = 3600;
  X509_set_version(certificate, version3);
  X509_gmtime_adj(X509_getm_notBefore(certificate), -hour);
  X509_gmtime_adj(X509_getm_notAfter(certificate), hour);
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

// Files with certificates of servers. Their names contain the process, because several may run.
const std::string PREFIX = testing::TempDir() + std::to_string(getpid());
const std::string VALID = PREFIX + "-valid.pem";
const std::string FOR_OTHER_HOST = PREFIX + "-other-host.pem";
const std::string UNTRUSTED = PREFIX + "-untrusted.pem";

// Creates the certificates, and lets clients trust the first two. Clients read the variable only
// once, so it must be set before any test runs.
const bool areCertificatesReady = [] {
  writeCertificate(VALID, "localhost");
  writeCertificate(FOR_OTHER_HOST, "game.example");
  writeCertificate(UNTRUSTED, "localhost");

  const std::string trusted = PREFIX + "-trusted.pem";
  std::ofstream(trusted) << Files::read(VALID) << Files::read(FOR_OTHER_HOST);
  setenv("SSL_CERT_FILE", trusted.c_str(), 1);
  return true;
}();

// A server on this machine that sends "hello" to its first client.
class SecureServer {
 public:
  // The file contains the server's certificate and private key.
  explicit SecureServer(const std::string& file) : context_(contextWith(file)) {
    Frames::writeGreeting(bytes_);
    Frames::write(bytes_, ServerObject().setString("text", "hello"));

    acceptor_.async_accept(client_.lowest_layer(), [this](const asio::error_code&) {
      client_.async_handshake(asio::ssl::stream_base::server,
                              [this](const asio::error_code& error) {
                                if (!error) sendBytes();
                              });
    });
  }

  int port() const { return acceptor_.local_endpoint().port(); }

 private:
  static asio::ssl::context contextWith(const std::string& file) {
    asio::ssl::context context(asio::ssl::context::tls_server);
    context.use_certificate_chain_file(file);
    context.use_private_key_file(file, asio::ssl::context::pem);
    return context;
  }

  void sendBytes() {
    asio::async_write(client_, asio::buffer(bytes_), [](auto, auto) {});
  }

  asio::ssl::context context_;
  asio::ssl::stream<tcp::socket> client_{Network::context(), context_};
  tcp::acceptor acceptor_{Network::context(), {asio::ip::address_v4::loopback(), 0}};
  ServerObject::Bytes bytes_;
};

// Connects to "localhost", where a server uses this certificate. Returns the server's message, or
// "closed" if the client rejects the certificate.
std::string messageFromServerWith(const std::string& certificate) {
  const SecureServer server(certificate);
  std::string result;
  const auto client = make<MessageSocket>(
      MessageSocket::Events{
          .message = [&](const ServerObject& message) { result = message.getString("text"); },
          .closed = [&] { result = "closed"; }},
      1000);

  client->openEncrypted("localhost", server.port());
  for (int i = 0; i < 5000 && result.empty(); ++i) {
    Loop::step(0);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  client->close();
  for (int i = 0; i < 10; ++i) Loop::step(0);
  return result;
}

}  // namespace

TEST(EncryptedConnection, NeedsTrustedCertificateForHost) {
  EXPECT_EQ(messageFromServerWith(VALID), "hello");
  EXPECT_EQ(messageFromServerWith(FOR_OTHER_HOST), "closed");
  EXPECT_EQ(messageFromServerWith(UNTRUSTED), "closed");
}
