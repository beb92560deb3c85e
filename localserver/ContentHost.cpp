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

// Converts a drawing to a PNG. Returns an empty string if the drawing is damaged.
std::string draw(const fs::path& svg) {
  RsvgHandle* drawing = rsvg_handle_new_from_file(svg.c_str(), nullptr);
  if (!drawing) return "";

  // Scale down pictures that are too large for the game.
  RsvgRectangle area = areaOf(drawing);
  const double scaleForSide = Pixels::maxSize / std::max(area.width, area.height);
  const double scaleForPixels = std::sqrt(Budget::pixelsToRead / area.width / area.height);
  const double scale = std::min({1.0, scaleForSide, scaleForPixels});
  area.width *= scale;
  area.height *= scale;

  cairo_surface_t* surface =
      cairo_image_surface_create(CAIRO_FORMAT_ARGB32, area.width, area.height);
  cairo_t* context = cairo_create(surface);
  std::string png;
  if (rsvg_handle_render_document(drawing, context, &area, nullptr))
    cairo_surface_write_to_png_stream(surface, appendTo, &png);

  cairo_destroy(context);
  cairo_surface_destroy(surface);
  g_object_unref(drawing);
  return png;
}

// Opens the port, or any free port if it is 0. Returns the port that was opened.
int openPort(Host& host, int port) {
  const std::string thisMachine = "127.0.0.1";
  if (port == 0)
    port = host.bind_to_any_port(thisMachine);
  else if (!host.bind_to_port(thisMachine, port))
    port = -1;
  if (port <= 0) throw std::runtime_error("the content port is already in use");

  host.allowManyConnections();
  return port;
}

WebCall toWebCall(const Request& request) {
  return {request.matches[1],  // the part of the path that addServices() has matched
          request.body,
          request.get_header_value("Authorization"),
          {request.params.begin(), request.params.end()}};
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
  server_ = std::move(host);
  thread_ = std::thread([this] { server_->listen_after_bind(); });
}

bool ContentHost::answerSpecially(const Request& request, Response& response) {
  if (request.ranges.size() > 1) {  // many ranges of a large file could exhaust the memory
    response.status = 416;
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

  // Read the form here, because the library rejects forms of more than 8 KB.
  const auto answerPost = [answer](Request request, Response& response,
                                   const httplib::ContentReader& readBody) {
    const auto append = [&request](const char* part, std::size_t size) {
      request.body.append(part, size);
      return request.body.size() <= MAX_CALL_SIZE;  // the library doesn't limit chunked requests
    };
    if (!readBody(append)) return;
    httplib::detail::parse_query_text(request.body, request.params);
    answer(request, response);
  };

  // Limit the length of the path, because matching it needs stack for each character.
  const std::string pattern = "/web/(.{0,200})";
  host.Get(pattern, answer);
  host.Post(pattern, answerPost);
}

ContentHost::~ContentHost() {
  *closed_ = true;
  // Wait, because stop() has no effect before the server is running.
  while (!server_->is_running()) std::this_thread::yield();
  server_->stop();
  thread_.join();
}

WebAnswer ContentHost::callOnLoop(WebCall call) {
  const auto promise = std::make_shared<std::promise<WebAnswer>>();
  std::future<WebAnswer> answer = promise->get_future();
  asio::post(Network::context(), [this, promise, closed = closed_, call = std::move(call)] {
    if (!*closed) promise->set_value(services_(call));
  });

  // The loop may never run the call if the host is being closed.
  constexpr auto pause = std::chrono::milliseconds(10);
  while (answer.wait_for(pause) != std::future_status::ready)
    if (*closed_) return {503, ""};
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
  for (const fs::path& file : {fs::path(folder_ + path), Files::project("build/drawings" + path)})
    if (fs::is_regular_file(file, ignored)) return "";
  return drawing(path.substr(0, path.size() - std::string_view(".png").size()));
}

std::string ContentHost::drawing(const std::string& name) {
  const bool leavesFolder = name.find("..") != std::string::npos;
  if (leavesFolder) return "";

  std::error_code ignored;  // a name that is too long for a file is just missing
  fs::path svg = folder_ + name + ".svg";
  if (!fs::exists(svg, ignored)) svg = Files::project("build/drawings" + name + ".svg");
  if (!fs::is_regular_file(svg, ignored)) return "";

  svg = fs::canonical(svg);  // so that "//a.png" and "/./a.png" share a cache entry
  Shelf& shelf = shelves_[fs::hash_value(svg) % shelves_.size()];
  const std::lock_guard lock(shelf.mutex);
  Drawing& cached = shelf.drawings[svg];
  const auto changed = fs::last_write_time(svg);
  if (cached.changed != changed) cached = {changed, readOrDraw(svg)};
  return cached.content;
}

}  // namespace localserver
