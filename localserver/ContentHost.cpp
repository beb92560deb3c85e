#include "localserver/ContentHost.h"

#include <array>
#include <asio/post.hpp>
#include <fstream>
#include <future>
#include <httplib.h>
#include <librsvg/rsvg.h>
#include <poll.h>
#include <sstream>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

#include "runtime/net/Hash.h"
#include "runtime/net/Network.h"

namespace localserver {

namespace fs = std::filesystem;

static std::string readFile(const fs::path& path) {
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return std::move(content).str();
}

static const char* contentType(const fs::path& path) {
  static const std::map<std::string, const char*> types = {
      {".xml", "application/xml"}, {".txt", "text/plain"}, {".json", "application/json"},
      {".png", "image/png"},       {".jpg", "image/jpeg"}, {".svg", "image/svg+xml"},
      {".mp3", "audio/mpeg"},      {".ogg", "audio/ogg"}};
  const auto type = types.find(path.extension());
  return type == types.end() ? "application/octet-stream" : type->second;
}

static std::string draw(const fs::path& svg, const std::string& format) {
  std::string content;
  if (RsvgHandle* handle = rsvg_handle_new_from_file(svg.c_str(), nullptr)) {
    if (GdkPixbuf* pixels = rsvg_handle_get_pixbuf(handle)) {
      char* data = nullptr;
      gsize size = 0;
      if (gdk_pixbuf_save_to_buffer(pixels, &data, &size, format.c_str(), nullptr, nullptr)) {
        content.assign(data, size);
        g_free(data);
      }
      g_object_unref(pixels);
    }
    g_object_unref(handle);
  }
  return content;
}

// Whole or not at all, for other servers may read the folder meanwhile.
static void keep(const fs::path& file, const std::string& content) {
  std::error_code ignored;
  fs::create_directories(file.parent_path(), ignored);
  const fs::path part = file.string() + "." + std::to_string(getpid());
  if (std::ofstream(part, std::ios::binary) << content << std::flush)
    fs::rename(part, file, ignored);
}

namespace {

constexpr int THREADS = 32;
// For how many milliseconds a client may keep its thread waiting in all: the more others wait for a
// thread, the less. By then the request of an honest one has arrived, though it may read slowly.
constexpr int PATIENCE = 3000, LEAST_TO_READ = 100;

// A connection that gives up on a client who sends or reads by the drop.
class Line : public httplib::Stream {
 public:
  Line(int socket, int waiting)
      : socket_(socket),
        toSend_(std::chrono::milliseconds(waiting < THREADS ? PATIENCE / (1 + waiting) : 0)),
        toRead_(std::chrono::milliseconds(
            std::max(PATIENCE / (1 + waiting / THREADS), LEAST_TO_READ))) {}

  bool is_readable() const override { return begin_ < end_ || await(POLLIN, 0); }
  bool is_writable() const override { return await(POLLOUT, 0); }
  ssize_t read(char* to, std::size_t size) override {
    if (begin_ == end_) {
      if (!patient(POLLIN, toSend_)) return -1;
      const ssize_t got = recv(socket_, received_.data(), received_.size(), 0);
      if (got <= 0) return got;
      begin_ = 0;
      end_ = static_cast<std::size_t>(got);
    }
    size = std::min(size, end_ - begin_);
    std::copy_n(received_.data() + begin_, size, to);
    begin_ += size;
    return static_cast<ssize_t>(size);
  }
  ssize_t write(const char* from, std::size_t size) override {
    return patient(POLLOUT, toRead_) ? send(socket_, from, size, MSG_NOSIGNAL | MSG_DONTWAIT) : -1;
  }
  void get_remote_ip_and_port(std::string&, int&) const override {}
  void get_local_ip_and_port(std::string&, int&) const override {}
  int socket() const override { return socket_; }

 private:
  bool await(short event, int milliseconds) const {
    pollfd waiting{socket_, event, 0};
    return poll(&waiting, 1, milliseconds) > 0;
  }
  bool patient(short event, std::chrono::microseconds& left) {
    using Clock = std::chrono::steady_clock;
    const auto began = Clock::now();
    const bool ready = await(event, static_cast<int>(left.count() / 1000));
    left =
        std::max(left - std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - began),
                 std::chrono::microseconds(0));
    return ready;
  }

  const int socket_;
  std::chrono::microseconds toSend_, toRead_;  // the client
  std::array<char, 4096> received_;
  std::size_t begin_ = 0, end_ = 0;
};

// Knows how many connections wait for a thread.
class Queue : public httplib::ThreadPool {
 public:
  explicit Queue(std::atomic<int>& waiting) : ThreadPool(THREADS), waiting_(waiting) {}

  void enqueue(std::function<void()> work) override {
    ++waiting_;
    ThreadPool::enqueue([this, work = std::move(work)] {
      --waiting_;
      work();
    });
  }

 private:
  std::atomic<int>& waiting_;
};

// One request for each connection.
class Host : public httplib::Server {
 public:
  Host() {
    new_task_queue = [this] { return new Queue(waiting_); };
    // Each would be a copy of the file.
    set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
      if (request.ranges.size() <= 1) return HandlerResponse::Unhandled;
      response.status = 416;
      return HandlerResponse::Handled;
    });
  }

  // The library lets five callers wait, and the others try again after a second or more.
  void letManyCall() { ::listen(svr_sock_, SOMAXCONN); }

 private:
  bool process_and_close_socket(int socket) override {
    Line line(socket, waiting_);
    bool closed = false;
    const bool done = process_request(line, true, closed, nullptr);
    shutdown(socket, SHUT_RDWR);
    close(socket);
    return done;
  }

  std::atomic<int> waiting_ = 0;
};

}  // namespace

ContentHost::ContentHost(const std::string& folder, int port,
                         std::map<std::string, std::string> files, const std::string& kept,
                         Services services)
    : folder_(fs::weakly_canonical(folder)),
      kept_(kept),
      files_(std::move(files)),
      services_(std::move(services)),
      server_(new Host) {
  const auto serve = [this](const httplib::Request& request, httplib::Response& response) {
    const WebAnswer answer = callOnLoop({request.matches[1],
                                         request.body,
                                         request.get_header_value("Authorization"),
                                         {request.params.begin(), request.params.end()}});
    response.status = answer.status;
    response.set_content(answer.text, "text/plain");
  };
  if (services_) server_->Get("/web/(.*)", serve).Post("/web/(.*)", serve);
  server_->set_payload_max_length(1024 * 1024);
  server_->Get(".*", [this](const httplib::Request& request, httplib::Response& response) {
    std::string content;
    if (load(request.path, content))
      response.set_content(content, contentType(request.path));
    else
      response.status = 404;
  });
  if (port == 0)
    port_ = server_->bind_to_any_port("127.0.0.1");
  else if (server_->bind_to_port("127.0.0.1", port))
    port_ = port;
  if (port_ <= 0) throw std::runtime_error("the content port is taken");
  static_cast<Host&>(*server_).letManyCall();
  thread_ = std::thread([this] { server_->listen_after_bind(); });
}

ContentHost::~ContentHost() {
  *closed_ = true;
  while (!server_->is_running()) std::this_thread::yield();  // else it would miss the stop
  server_->stop();
  thread_.join();
}

WebAnswer ContentHost::callOnLoop(WebCall call) {
  const auto promise = std::make_shared<std::promise<WebAnswer>>();
  std::future<WebAnswer> answer = promise->get_future();
  asio::post(Network::context(), [this, promise, closed = closed_, call = std::move(call)] {
    if (!*closed) promise->set_value(services_(call));
  });
  while (answer.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready)
    if (*closed_) return {503, ""};
  return answer.get();
}

void ContentHost::put(const std::string& path, std::string content) {
  const std::lock_guard lock(filesMutex_);
  files_[path] = std::move(content);
}

bool ContentHost::load(const std::string& path, std::string& content) {
  if (const std::lock_guard lock(filesMutex_); files_.contains(path)) {
    content = files_.at(path);
    return true;
  }
  // Links and ".." are resolved before the check, so nothing outside the folder is ever read.
  const auto inFolder = [this](const fs::path& file) {
    const fs::path resolved = fs::weakly_canonical(file);
    return std::mismatch(folder_.begin(), folder_.end(), resolved.begin(), resolved.end()).first ==
               folder_.end() &&
           fs::is_regular_file(resolved);
  };
  if (path.find('\0') != std::string::npos) return false;
  fs::path file = folder_ / fs::path(path).relative_path();
  if (inFolder(file)) {
    content = readFile(file);
    return true;
  }
  const std::string extension = file.extension();
  file.replace_extension(".svg");
  if ((extension != ".png" && extension != ".jpg") || !inFolder(file)) return false;
  content = drawing(file, extension == ".png" ? "png" : "jpeg");
  return !content.empty();
}

std::string ContentHost::drawing(const fs::path& svg, const std::string& format) {
  const std::lock_guard lock(mutex_);
  Drawing& cached = drawings_[format + svg.string()];
  const auto changed = fs::last_write_time(svg);
  if (cached.changed == changed) return cached.content;

  const fs::path kept = kept_.empty() ? kept_ : kept_ / (md5(readFile(svg)) + "." + format);
  cached = {changed, readFile(kept)};
  if (cached.content.empty()) {
    cached.content = draw(svg, format);
    if (!kept.empty()) keep(kept, cached.content);
  }
  return cached.content;
}

}  // namespace localserver
