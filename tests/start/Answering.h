#pragma once

#include <httplib.h>
#include <string>
#include <thread>

// A web server on this machine that answers every request with the same text.
class Answering {
 public:
  explicit Answering(std::string text) {
    host_.set_keep_alive_max_count(1);                                 // allows an immediate stop
    host_.new_task_queue = [] { return new httplib::ThreadPool(1); };  // avoids races on `asked`
    host_.Get(".*", [this, text = std::move(text)](const auto& request, auto& response) {
      asked = request.target;
      response.set_content(text, "application/json");
    });
    address = "http://127.0.0.1:" + std::to_string(host_.bind_to_any_port("127.0.0.1")) + "/";
    thread_ = std::thread([this] { host_.listen_after_bind(); });
  }
  ~Answering() {
    host_.stop();
    thread_.join();
  }
  std::string address, asked;

 private:
  httplib::Server host_;
  std::thread thread_;
};
