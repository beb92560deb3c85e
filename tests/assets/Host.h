#pragma once

#include <filesystem>
#include <gmock/gmock.h>
#include <httplib.h>
#include <map>
#include <semaphore>
#include <thread>
#include <unistd.h>

#include "model/app/AppInfo.h"
#include "runtime/core/Background.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Events.h"
#include "runtime/net/WebRequest.h"
#include "runtime/render/Pixels.h"
#include "ui/assets/AssetLoader.h"

// Waits for all downloads and background work, then lets half a second pass.
inline void settle() {
  for (int i = 0; i < 5000 && WebRequest::running() + Background::running(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    Loop::step(0);
  }
  Loop::step(500);  // clips become ready one step after their files
}

inline std::string png(int width, int height, std::uint32_t color = 0xFFFF0000) {
  const auto pixels = make<Pixels>(width, height);
  std::fill_n(pixels->data(), width * height, color);
  const auto file = pixels->encodePng();
  return {file.begin(), file.end()};
}

// Starts a content server that counts its requests. The game's cache is empty, and its storage is
// in a temporary folder.
class Host : public testing::Test {
 protected:
  Host() {
    server_.Get(".*", [this](const httplib::Request& request, httplib::Response& response) {
      const std::string path = request.path.substr(1);
      if (path == slowPath_) return servePieces(response);
      const std::lock_guard lock(mutex_);
      ++asked_[path];
      if (unavailable) {
        response.status = rejectionStatus;
        response.set_content("Come back later", "text/plain");
      } else if (const auto file = files.find(path); file != files.end()) {
        response.set_content(file->second, "application/octet-stream");
      } else {
        response.status = 404;
      }
    });
    server_.set_keep_alive_max_count(1);  // otherwise, stop() waits for idle clients
    port_ = server_.bind_to_any_port("127.0.0.1");
    thread_ = std::thread([this] { server_.listen_after_bind(); });
    setenv("XDG_DATA_HOME", storage.c_str(), 1);
    playOn(AppInfo::PLATFORM_LOCAL);
    AssetLoader::clearCache();
  }
  ~Host() override {
    AssetLoader::clearCache();
    closing_ = true;
    sendNextPiece();  // wakes a thread that is waiting for the next piece
    while (!server_.is_running()) std::this_thread::yield();
    server_.stop();
    thread_.join();
    std::filesystem::remove_all(storage);
  }

  void playOn(int platform, const char* version = "") {
    Launch launch;
    launch.swfVersion = version;
    launch.contentUrl = "http://127.0.0.1:" + std::to_string(port_) + "/";
    launch.platform = platform;
    AppInfo::init(launch);
  }
  int asked(const std::string& path) {
    const std::lock_guard lock(mutex_);
    return asked_[path];
  }

  // Returns a lock that blocks all responses while it is held.
  std::unique_lock<std::mutex> holdAnswers() { return std::unique_lock(mutex_); }

  // From now on, sends this file in small pieces, one for each call of sendNextPiece().
  void sendSlowly(const std::string& path, bool sendsLength) {
    slowPath_ = path;
    sendsLength_ = sendsLength;
  }
  void sendNextPiece() { pieces_.release(); }

  std::map<std::string, std::string> files;  // contents by path
  std::atomic<bool> unavailable = false;
  std::atomic<int> rejectionStatus = 503;
  const std::filesystem::path storage =
      std::filesystem::temp_directory_path() / ("assets_test" + std::to_string(getpid()));

 private:
  void servePieces(httplib::Response& response) {
    constexpr std::size_t all = 16 << 20, piece = 16 << 10;
    const auto next = [this](httplib::DataSink& sink) {
      return pieces_.try_acquire_for(std::chrono::seconds(5)) && !closing_ &&
             sink.write(std::string(piece, ' ').data(), piece);
    };
    if (sendsLength_)
      response.set_content_provider(
          all, "image/png", [next](auto, auto, httplib::DataSink& sink) { return next(sink); });
    else
      response.set_chunked_content_provider(
          "image/png", [next](auto, httplib::DataSink& sink) { return next(sink); });
  }

  std::string slowPath_;
  std::atomic<bool> sendsLength_ = true, closing_ = false;
  std::counting_semaphore<> pieces_{0};
  httplib::Server server_;
  std::thread thread_;
  std::mutex mutex_;
  std::map<std::string, int> asked_;
  int port_;
};
