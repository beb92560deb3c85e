#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

namespace httplib {
class Server;
}

namespace localserver {

// Serves a folder over HTTP, on loopback only and on threads of its own. A picture that exists only
// as X.svg is drawn when X.png or X.jpg is asked for.
class ContentHost {
 public:
  // `files` are served from memory, by their path. What was drawn is kept in the folder `kept`, if
  // there is one.
  ContentHost(const std::string& folder, int port, std::map<std::string, std::string> files,
              const std::string& kept = "");
  ~ContentHost();

  int port() const { return port_; }

 private:
  // False when there is no such file in the folder.
  bool load(const std::string& path, std::string& content);
  std::string drawing(const std::filesystem::path& svg, const std::string& format);

  const std::filesystem::path folder_, kept_;
  const std::map<std::string, std::string> files_;
  std::unique_ptr<httplib::Server> server_;
  int port_ = 0;
  std::thread thread_;

  struct Drawing {
    std::filesystem::file_time_type changed;
    std::string content;
  };
  std::mutex mutex_;
  std::map<std::string, Drawing> drawings_;
};

}  // namespace localserver
