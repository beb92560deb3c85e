#pragma once

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace httplib {
class Server;
}

namespace localserver {

// A request to a web service, and its answer.
struct WebCall {
  std::string path;  // below /web/
  std::string body, authorization;
  std::map<std::string, std::string> fields;  // of the query or the form

  std::string field(const std::string& name) const {
    return fields.contains(name) ? fields.at(name) : "";
  }
};
struct WebAnswer {
  int status;
  std::string text;
};

// Serves a folder over HTTP, on loopback only and on threads of its own. A picture that exists only
// as X.svg is drawn when X.png or X.jpg is asked for, and is a PNG in both cases. What the folder
// lacks is taken from the drawings that scripts make.
class ContentHost {
 public:
  using Services = std::function<WebAnswer(const WebCall& call)>;

  // `files` are served from memory, by their path. `services` takes what is asked below /web/, on
  // the thread of the loop.
  ContentHost(const std::string& folder, int port, std::map<std::string, std::string> files,
              Services services = {});
  ~ContentHost();

  int port() const { return port_; }
  // Serves this from now on, whatever the folder has under that path.
  void put(const std::string& path, std::string content);

 private:
  WebAnswer callOnLoop(WebCall call);
  // Empty when there is no such drawing in the folder.
  std::string drawing(const std::string& name);

  const std::string folder_;
  std::mutex filesMutex_;
  std::map<std::string, std::string> files_;
  const Services services_;
  const std::shared_ptr<std::atomic<bool>> closed_ = std::make_shared<std::atomic<bool>>();
  std::unique_ptr<httplib::Server> server_;
  int port_ = 0;
  std::thread thread_;

  struct Drawing {
    std::filesystem::file_time_type changed;
    std::string content;
  };
  // One caller at a time has a shelf, so no more pictures are drawn at once than there are cores.
  struct Shelf {
    std::mutex mutex;
    std::map<std::string, Drawing> drawings;
  };
  std::vector<Shelf> shelves_{std::max(std::thread::hardware_concurrency(), 1U)};
};

}  // namespace localserver
