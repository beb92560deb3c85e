#include "localserver/ContentHost.h"

#include <asio/post.hpp>
#include <condition_variable>
#include <fstream>
#include <future>
#include <httplib.h>
#include <librsvg/rsvg.h>
#include <queue>
#include <sstream>
#include <stdexcept>
#include <sys/socket.h>

#include "runtime/net/Hash.h"
#include "runtime/net/Network.h"
#include "runtime/render/Pixels.h"
#include "runtime/storage/Files.h"

namespace localserver {

namespace fs = std::filesystem;
using httplib::Request, httplib::Response;

namespace {

constexpr std::size_t MAX_CALL_SIZE = 1024 * 1024;

struct Host : httplib::Server {
  // By default, only five connections can wait to be accepted. Further connections are delayed by a
  // second or more.
  void allowManyConnections() { ::listen(svr_sock_, SOMAXCONN); }
};

// Runs the requests. Starts a thread only if all others are busy, so that a server starts quickly.
class Threads : public httplib::TaskQueue {
 public:
  // Newer versions of the library expect true if the request was accepted, older ones nothing.
  using Accepted = decltype(std::declval<httplib::TaskQueue>().enqueue({}));

  Accepted enqueue(std::function<void()> request) override {
    const std::lock_guard lock(mutex_);
    requests_.push(std::move(request));
    const bool allBusy = requests_.size() > idle_;
    if (allBusy && threads_.size() < MAX_THREADS) threads_.emplace_back([this] { run(); });
    changed_.notify_one();
    return Accepted(true);
  }

  void shutdown() override {
    {
      const std::lock_guard lock(mutex_);
      closing_ = true;
    }
    changed_.notify_all();
    for (std::thread& thread : threads_) thread.join();
  }

 private:
  // An idle connection blocks its thread for five seconds, so many may be needed.
  static constexpr std::size_t MAX_THREADS = 256;

  void run() {
    std::unique_lock lock(mutex_);
    while (true) {
      ++idle_;
      changed_.wait(lock, [this] { return closing_ || !requests_.empty(); });
      --idle_;
      if (requests_.empty()) return;

      const std::function<void()> request = std::move(requests_.front());
      requests_.pop();
      lock.unlock();
      request();
      lock.lock();
    }
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::queue<std::function<void()>> requests_;
  std::vector<std::thread> threads_;
  std::size_t idle_ = 0;
  bool closing_ = false;
};

std::string readFile(const fs::path& path) {
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return std::move(content).str();
}

// Returns the area that a drawing covers in pixels, with its top left corner at 0, 0.
RsvgRectangle areaOf(RsvgHandle* drawing) {
  RsvgRectangle area{};
  if (rsvg_handle_get_intrinsic_size_in_pixels(drawing, &area.width, &area.height)) return area;

  // The drawing has no absolute size, so use its view box.
  rsvg_handle_get_intrinsic_dimensions(drawing, nullptr, nullptr, nullptr, nullptr, nullptr, &area);
  area.x = 0;
  area.y = 0;
  return area;
}

cairo_status_t appendTo(void* file, const unsigned char* data, unsigned size) {
  static_cast<std::string*>(file)->append(reinterpret_cast<const char*>(data), size);
  return CAIRO_STATUS_SUCCESS;
}

// Reduces the area of a picture that would be too large for the game.
RsvgRectangle scaledDown(RsvgRectangle area) {
  const double scaleForSide = Pixels::maxSize / std::max(area.width, area.height);
  const double scaleForPixels = std::sqrt(Budget::pixelsToRead / area.width / area.height);
  const double scale = std::min({1.0, scaleForSide, scaleForPixels});
  area.width *= scale;
  area.height *= scale;
  return area;
}

// Owns an object of a C library. `release` is the library's function that frees it.
template <class Object, class Release>
std::unique_ptr<Object, Release> owned(Object* object, Release release) {
  return {object, release};
}

// Converts a drawing to a PNG. Returns an empty string if the drawing is damaged.
std::string draw(const fs::path& svg) {
  const auto drawing = owned(rsvg_handle_new_from_file(svg.c_str(), nullptr), g_object_unref);
  if (!drawing) return "";

  const RsvgRectangle area = scaledDown(areaOf(drawing.get()));
  const auto surface =
      owned(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, area.width, area.height),
            cairo_surface_destroy);
  const auto context = owned(cairo_create(surface.get()), cairo_destroy);
  if (!rsvg_handle_render_document(drawing.get(), context.get(), &area, nullptr)) return "";

  std::string png;
  cairo_surface_write_to_png_stream(surface.get(), appendTo, &png);
  return png;
}

// Opens the port, or any free port if it is 0. Returns the port that was opened.
int openPort(Host& host, int port) {
  const std::string thisMachine = "127.0.0.1";
  if (port == 0) {
    const int freePort = host.bind_to_any_port(thisMachine);
    if (freePort <= 0) throw std::runtime_error("the content port is already in use");
    return freePort;
  }

  const bool isOpen = port > 0 && host.bind_to_port(thisMachine, port);
  if (!isOpen) throw std::runtime_error("the content port is already in use");
  return port;
}

WebCall toWebCall(const Request& request) {
  return {request.matches[1],  // the part of the path that addServices() has matched
          request.body,
          request.get_header_value("Authorization"),
          {request.params.begin(), request.params.end()}};
}

// Reads the fields of a form, which may be larger than the 8 KB that the library accepts. Returns
// false if the form is too large or incomplete.
bool readForm(Request& form, const httplib::ContentReader& readBody) {
  const auto append = [&form](const char* part, std::size_t size) {
    form.body.append(part, size);
    return form.body.size() <= MAX_CALL_SIZE;  // the library doesn't limit chunked requests
  };
  if (!readBody(append)) return false;

  // The library has no public function for this.
  httplib::detail::parse_query_text(form.body, form.params);
  return true;
}

// Returns the file of a drawing, or an empty path if there is none.
fs::path findDrawing(const std::string& folder, const std::string& name) {
  const bool leavesFolder = name.find("..") != std::string::npos;
  if (leavesFolder) return {};

  std::error_code ignored;  // a name that is too long for a file is just missing
  fs::path svg = folder + name + ".svg";
  if (!fs::exists(svg, ignored)) svg = Files::project("build/drawings" + name + ".svg");
  if (!fs::is_regular_file(svg, ignored)) return {};
  return fs::canonical(svg);  // so that "//a.png" and "/./a.png" share a cache entry
}

}  // namespace

ContentHost::ContentHost(const std::string& folder, int port,
                         std::map<std::string, std::string> files, Services services)
    : folder_(folder), files_(std::move(files)), services_(std::move(services)) {
  auto host = std::make_unique<Host>();
  host->new_task_queue = [] { return new Threads; };
  host->set_keep_alive_max_count(1);
  host->set_payload_max_length(MAX_CALL_SIZE);

  host->set_pre_routing_handler([this](const Request& request, Response& response) {
    using Routing = httplib::Server::HandlerResponse;
    return answerSpecially(request, response) ? Routing::Handled : Routing::Unhandled;
  });
  host->set_mount_point("/", folder);
  host->set_mount_point("/", Files::project("build/drawings"));
  if (services_) addServices(*host);

  port_ = openPort(*host, port);
  host->allowManyConnections();
  server_ = std::move(host);
  thread_ = std::thread([this] { server_->listen_after_bind(); });
}

// Called before the library looks for a file or a web service.
bool ContentHost::answerSpecially(const Request& request, Response& response) {
  // Many ranges of a large file could exhaust the memory.
  const bool wantsManyRanges = request.ranges.size() > 1;
  if (wantsManyRanges) {
    constexpr int rangeNotSatisfiable = 416;
    response.status = rangeNotSatisfiable;
    return true;
  }
  if (answerFromMemory(request, response)) return true;

  const bool reads = request.method == "GET" || request.method == "HEAD";
  if (!reads) return false;

  // Draw pictures that exist only as a drawing. Do this here and not in a route. The library
  // matches the pattern of a route recursively, so a path of thousands of characters would need
  // megabytes of stack.
  const std::string picture = missingPicture(request.path);
  if (picture.empty()) return false;

  response.status = 200;
  response.set_content(picture, "image/png");
  return true;
}

bool ContentHost::answerFromMemory(const Request& request, Response& response) {
  const std::lock_guard lock(filesMutex_);
  const auto file = files_.find(request.path);
  if (file == files_.end()) return false;
  response.set_content(file->second, "text/plain");
  return true;
}

void ContentHost::addServices(httplib::Server& host) {
  const auto answer = [this](const Request& request, Response& response) {
    const WebAnswer reply = callOnLoop(toWebCall(request));
    response.status = reply.status;
    response.set_content(reply.text, "text/plain");
  };

  const auto answerForm = [answer](Request request, Response& response,
                                   const httplib::ContentReader& readBody) {
    if (readForm(request, readBody)) answer(request, response);
  };

  // Limit the length of the path, because matching it needs stack for each character.
  const std::string pattern = "/web/(.{0,200})";
  host.Get(pattern, answer);
  host.Post(pattern, answerForm);
}

ContentHost::~ContentHost() {
  *closed_ = true;
  // Wait, because stop() has no effect before the server is running.
  while (!server_->is_running()) std::this_thread::yield();
  server_->stop();
  thread_.join();
}

// Runs a web service on the event loop's thread, and waits for its answer.
WebAnswer ContentHost::callOnLoop(WebCall call) {
  const auto promise = std::make_shared<std::promise<WebAnswer>>();
  std::future<WebAnswer> answer = promise->get_future();
  // The loop may run this after the host was destroyed, but `closed` still exists then.
  asio::post(Network::context(), [this, promise, closed = closed_, call = std::move(call)] {
    if (!*closed) promise->set_value(services_(call));
  });

  // Don't wait any longer if the host is being closed, because there may never be an answer.
  constexpr auto pause = std::chrono::milliseconds(10);
  while (answer.wait_for(pause) != std::future_status::ready) {
    constexpr int serviceUnavailable = 503;
    if (*closed_) return {serviceUnavailable, ""};
  }
  return answer.get();
}

void ContentHost::put(const std::string& path, std::string content) {
  const std::lock_guard lock(filesMutex_);
  files_[path] = std::move(content);
}

// Returns the picture that an earlier run has drawn, or draws it.
static std::string readOrDraw(const fs::path& svg) {
  const fs::path kept = Files::project("build/pictures") / (md5(readFile(svg)) + ".png");
  const std::string earlier = readFile(kept);
  if (!earlier.empty()) return earlier;

  const std::string picture = draw(svg);
  try {
    Files::write(kept, picture);
  } catch (const std::exception&) {  // the picture is drawn again next time
  }
  return picture;
}

std::string ContentHost::missingPicture(const std::string& path) {
  const bool isPicture = path.ends_with(".png") || path.ends_with(".jpg");
  if (!isPicture || !path.starts_with('/')) return "";

  std::error_code ignored;
  const bool existsAsFile = fs::is_regular_file(folder_ + path, ignored) ||
                            fs::is_regular_file(Files::project("build/drawings" + path), ignored);
  if (existsAsFile) return "";  // the library returns the file itself

  const std::string pathWithoutExtension = path.substr(0, path.rfind('.'));
  return drawing(pathWithoutExtension);
}

std::string ContentHost::drawing(const std::string& name) {
  const fs::path svg = findDrawing(folder_, name);
  if (svg.empty()) return "";

  // The requests run in several threads. Each shelf has a lock of its own, so that they can draw
  // different pictures at the same time.
  Shelf& shelf = shelves_[fs::hash_value(svg) % shelves_.size()];
  const std::lock_guard lock(shelf.mutex);
  Drawing& cached = shelf.drawings[svg];
  const auto changed = fs::last_write_time(svg);
  if (cached.changed != changed) cached = {changed, readOrDraw(svg)};
  return cached.content;
}

}  // namespace localserver
