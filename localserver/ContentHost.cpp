#include "localserver/ContentHost.h"

#include <asio/post.hpp>
#include <fstream>
#include <future>
#include <httplib.h>
#include <librsvg/rsvg.h>
#include <sstream>
#include <stdexcept>
#include <sys/socket.h>

#include "runtime/net/Hash.h"
#include "runtime/net/Network.h"
#include "runtime/storage/Files.h"

namespace localserver {

namespace fs = std::filesystem;

static std::string readFile(const fs::path& path) {
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return std::move(content).str();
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

namespace {

struct Host : httplib::Server {
  // The library lets five callers wait, and the others try again after a second or more.
  void letManyCall() { ::listen(svr_sock_, SOMAXCONN); }
};

}  // namespace

ContentHost::ContentHost(const std::string& folder, int port,
                         std::map<std::string, std::string> files, Services services)
    : folder_(folder), files_(std::move(files)), services_(std::move(services)) {
  using httplib::Request, httplib::Response;
  auto host = std::make_unique<Host>();
  // Whoever opens a connection and sends nothing has a thread for five seconds.
  host->new_task_queue = [] { return new httplib::ThreadPool(256); };
  host->set_keep_alive_max_count(1);
  host->set_payload_max_length(1024 * 1024);
  host->set_pre_routing_handler([this](const Request& request, Response& response) {
    const std::lock_guard lock(filesMutex_);
    const auto file = files_.find(request.path);
    if (request.ranges.size() > 1)  // each would be a copy of the file
      response.status = 416;
    else if (file != files_.end())
      response.set_content(file->second, "text/plain");
    else
      return httplib::Server::HandlerResponse::Unhandled;
    return httplib::Server::HandlerResponse::Handled;
  });
  host->set_mount_point("/", folder);
  host->Get("(/.*)[.](png|jpg)", [this](const Request& request, Response& response) {
    const std::string format = request.matches[2] == "jpg" ? "jpeg" : "png";
    const std::string picture = drawing(request.matches[1], format);
    response.status = picture.empty() ? 404 : 200;
    response.set_content(picture, "image/" + format);
  });
  const auto serve = [this](const Request& request, Response& response) {
    const WebAnswer answer = callOnLoop({request.matches[1],
                                         request.body,
                                         request.get_header_value("Authorization"),
                                         {request.params.begin(), request.params.end()}});
    response.status = answer.status;
    response.set_content(answer.text, "text/plain");
  };
  // The library itself reads no form of more than 8 KB.
  const auto servePost = [serve](Request request, Response& response, const auto& read) {
    const auto add = [&](auto... part) { return request.body.append(part...), true; };
    if (!read(add)) return;
    httplib::detail::parse_query_text(request.body, request.params);
    serve(request, response);
  };
  if (services_) host->Get("/web/(.*)", serve).Post("/web/(.*)", servePost);
  if (port == 0)
    port_ = host->bind_to_any_port("127.0.0.1");
  else if (host->bind_to_port("127.0.0.1", port))
    port_ = port;
  if (port_ <= 0) throw std::runtime_error("the content port is taken");
  host->letManyCall();
  server_ = std::move(host);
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

std::string ContentHost::drawing(const std::string& name, const std::string& format) {
  const fs::path svg = folder_ + name + ".svg";
  if (name.find("..") != std::string::npos || !fs::is_regular_file(svg)) return "";
  Shelf& shelf = shelves_[std::hash<std::string>()(name) % shelves_.size()];
  const std::lock_guard lock(shelf.mutex);
  Drawing& cached = shelf.drawings[format + name];
  const auto changed = fs::last_write_time(svg);
  if (cached.changed == changed) return cached.content;

  const fs::path kept = Files::project("build/drawings") / (md5(readFile(svg)) + "." + format);
  cached = {changed, readFile(kept)};
  if (cached.content.empty()) {
    cached.content = draw(svg, format);
    try {
      Files::write(kept, cached.content);
    } catch (const std::exception&) {  // then it is drawn again next time
    }
  }
  return cached.content;
}

}  // namespace localserver
