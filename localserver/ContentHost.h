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
struct Request;
struct Response;
}  // namespace httplib

namespace localserver {

// A request to a web service.
struct WebCall {
  std::string path;  // relative to /web/
  std::string body, authorization;
  std::map<std::string, std::string> fields;  // from the query or the form

  std::string field(const std::string& name) const {
    return fields.contains(name) ? fields.at(name) : "";
  }
};
struct WebAnswer {
  int status;
  std::string text;
};

// Serves a folder over HTTP on the loopback interface, in separate threads. If a picture exists
// only as X.svg, requests for X.png and X.jpg both return it as a PNG. Files that aren't in the
// folder are taken from build/drawings, which contains the pictures drawn by scripts.
class ContentHost {
 public:
  using Services = std::function<WebAnswer(const WebCall& call)>;

  // `files` maps paths to content that is served from memory. `services` handles requests below
  // /web/ on the event loop's thread.
  ContentHost(const std::string& folder, int port, std::map<std::string, std::string> files,
              Services services = {});
  ~ContentHost();

  int port() const { return port_; }
  // Serves `content` at `path`, even if the folder contains a file with that path.
  void put(const std::string& path, std::string content);

 private:
  // Answers requests for anything but files in the folders and web services. Returns false for
  // those.
  bool answerSpecially(const httplib::Request& request, httplib::Response& response);
  bool answerFromMemory(const httplib::Request& request, httplib::Response& response);
  void addServices(httplib::Server& host);
  WebAnswer callOnLoop(WebCall call);
  // Returns the drawing for the path of a picture. Returns an empty string if there is none, or if
  // the picture exists as a file.
  std::string missingPicture(const std::string& path);
  // Returns a picture as a PNG, or an empty string if there is no such drawing.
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
  // One part of the picture cache. Each part draws only one picture at a time.
  struct Shelf {
    std::mutex mutex;
    std::map<std::string, Drawing> drawings;
  };
  std::vector<Shelf> shelves_{std::max(std::thread::hardware_concurrency(), 1U)};
};

}  // namespace localserver
