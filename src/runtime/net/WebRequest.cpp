#include "runtime/net/WebRequest.h"

#include <algorithm>
#include <arpa/inet.h>
#include <curl/curl.h>
#include <gio/gio.h>

#include "runtime/core/Background.h"
#include "runtime/core/Errors.h"
#include "runtime/core/Flaws.h"

namespace {

constexpr std::size_t MAX_AT_ONCE = 6;
constexpr int MAX_JOBS = 16;     // new downloads wait while more jobs are running
constexpr double MIN_SPEED = 1;  // bytes per millisecond, once the timeout has passed

bool isWebAddress(const std::string& url) {
  return (url.starts_with("http://") || url.starts_with("https://")) &&
         std::ranges::none_of(url, [](unsigned char c) { return c <= ' ' || c == 0x7f; });
}

}  // namespace

struct WebRequest::Transfer {
  CURL* handle = curl_easy_init();
  curl_slist* headers = nullptr;
  curl_off_t reported = 0;

  ~Transfer() {
    curl_easy_cleanup(handle);
    curl_slist_free_all(headers);
  }
};

// Runs all requests, so that they can share connections.
class WebClient {
 public:
  static WebClient& get() {
    static auto* client = new WebClient;
    return *client;
  }

  void remove(WebRequest* request) {
    curl_multi_remove_handle(multi_, request->transfer_->handle);
    std::erase(requests, request);
  }

  std::vector<Ref<WebRequest>> requests;
  double forgottenAt = -INFINITY;  // time of the last forgetConnections()

 private:
  WebClient() {
    curl_global_init(CURL_GLOBAL_DEFAULT);
    multi_ = curl_multi_init();
    Loop::phases().on(event::input, nullptr, [this] { poll(); });
  }

  void poll() {
    if (requests.empty()) return;
    std::size_t downloads = 0;
    for (const Ref<WebRequest>& request : requests)
      if (request->options_.service ||
          (++downloads <= MAX_AT_ONCE && Background::running() < MAX_JOBS))
        begin(request);
    // Continue as long as there is something to do, because a request goes through several states.
    for (int ready = 1, i = 0; ready && i < 16; ++i) {
      int ignored;
      curl_multi_perform(multi_, &ignored);
      curl_multi_poll(multi_, nullptr, 0, 0, &ready);
    }
    for (const Ref<WebRequest>& request : std::vector(requests)) {
      request->owner_.alive() ? report(*request) : request->cancel();
    }
    int ignored;
    while (CURLMsg* message = curl_multi_info_read(multi_, &ignored)) {
      if (message->msg != CURLMSG_DONE) continue;
      const CURLcode result = message->data.result;
      const auto request = std::ranges::find_if(requests, [&](const Ref<WebRequest>& request) {
        return request->transfer_->handle == message->easy_handle;
      });
      if (request != requests.end())
        Ref(*request)->finish(result == CURLE_OK ? "" : curl_easy_strerror(result));
    }
  }

  // Starts a waiting request and its timeout.
  void begin(WebRequest* request) {
    if (request->timeout_) return;
    request->began_ = Loop::now();
    request->timeout_ = Timer::once(request->options_.timeout * 1000, request,
                                    [request] { request->finish("timed out"); });
    const double age = std::clamp((Loop::now() - forgottenAt) / 1000, 1.0, 60.0);  // seconds
    curl_easy_setopt(request->transfer_->handle, CURLOPT_MAXAGE_CONN, long(age));
    // Forget addresses quickly, because newer versions of curl also remember failed look-ups.
    curl_easy_setopt(request->transfer_->handle, CURLOPT_DNS_CACHE_TIMEOUT, 1L);
    curl_multi_add_handle(multi_, request->transfer_->handle);
  }

  static void report(WebRequest& request) {
    curl_off_t loaded = 0, expected = 0;  // received bytes, which may be compressed
    curl_easy_getinfo(request.transfer_->handle, CURLINFO_SIZE_DOWNLOAD_T, &loaded);
    if (loaded == std::exchange(request.transfer_->reported, loaded)) return;
    const double allowed =
        request.options_.timeout * 1000 + static_cast<double>(loaded) / MIN_SPEED;
    if (Loop::now() - request.began_ > allowed) return request.finish("timed out");
    if (!request.options_.service) request.timeout_->restart();
    if (!request.options_.progress) return;
    curl_easy_getinfo(request.transfer_->handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &expected);
    guarded([&] {
      request.options_.progress(static_cast<double>(loaded),
                                static_cast<double>(std::max<curl_off_t>(expected, 0)));
    });
  }

  CURLM* multi_;
};

WebRequest::WebRequest(const Object* owner, Done done, WebOptions options)
    : transfer_(new Transfer),
      owner_(owner),
      done_(std::move(done)),
      options_(std::move(options)) {}

WebRequest::~WebRequest() = default;

Ref<WebRequest> WebRequest::start(const std::string& url, const std::string* body,
                                  const char* contentType, const Object* owner, Done done,
                                  WebOptions options) {
  auto request = make<WebRequest>(owner, std::move(done), std::move(options));
  CURL* handle = request->transfer_->handle;
  curl_slist*& headers = request->transfer_->headers;

  const bool encrypted = url.starts_with("https://"), secure = request->options_.secure;
  const std::string host = hostOf(url);
  const bool local = isThisMachine(host), exposed = secure && !encrypted && !local;
  if (exposed) noteFlaw("passwords and tokens need https, so no request was sent to " + host);
  bool valid = isWebAddress(url) && !exposed;
  if (contentType) headers = curl_slist_append(headers, contentType);
  for (const auto& [name, value] : request->options_.headers) {
    valid = valid && (name + value).find_first_of("\r\n") == std::string::npos;
    headers = curl_slist_append(headers, (name + ": " + value).c_str());
  }

  // If no address is set, the request fails immediately.
  if (valid) curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
  if (local)
    curl_easy_setopt(handle, CURLOPT_PROXY, "");  // ignore the environment's proxy
  else
    curl_easy_setopt(handle, CURLOPT_ACCEPT_ENCODING, "");  // accept compressed responses
  // Don't use HTTP/2, because all requests would share a connection, and urgent files would wait
  // for the others.
  curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
  curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers);
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR,
                   secure || encrypted ? "https" : "http,https");
  curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
  curl_easy_setopt(handle, CURLOPT_MAXREDIRS, 5L);
  // Send forms again after a redirect.
  curl_easy_setopt(handle, CURLOPT_POSTREDIR, long{CURL_REDIR_POST_301});
  // Some firewalls reject requests without a user agent.
  curl_easy_setopt(handle, CURLOPT_USERAGENT, agent.c_str());
  // Leave enough time for a second address, because curl spends half of the time on the first one.
  curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT_MS, long(request->options_.timeout * 2000 / 3));
  curl_easy_setopt(handle, CURLOPT_TCP_KEEPALIVE, 1L);  // as in MessageSocket
  curl_easy_setopt(handle, CURLOPT_TCP_KEEPIDLE, 45L);
  curl_easy_setopt(handle, CURLOPT_TCP_KEEPINTVL, 45L);
  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);  // cancelling doesn't wait for a name look-up
  if (body) {
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body->size()));
    curl_easy_setopt(handle, CURLOPT_COPYPOSTFIELDS, body->data());
  }
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, request.get());
  curl_easy_setopt(
      handle, CURLOPT_WRITEFUNCTION,
      +[](const char* data, std::size_t, std::size_t size, void* target) {
        auto* request = static_cast<WebRequest*>(target);
        std::string& body = request->reply_.body;
        request->reply_.tooLarge = size > request->options_.maxSize - body.size();
        if (request->reply_.tooLarge) return std::size_t{0};
        body.append(data, size);
        return size;
      });
  request->hurry();
  // Wake up the loop between frames, so that the transfer continues.
  Timer::every(4, request, [] {});
  return request;
}

Ref<WebRequest> WebRequest::get(const std::string& url, const Object* owner, Done done,
                                WebOptions options) {
  return start(url, nullptr, nullptr, owner, std::move(done), std::move(options));
}

Ref<WebRequest> WebRequest::post(const std::string& url, const Form& form, const Object* owner,
                                 Done done, WebOptions options) {
  std::string body;
  for (const auto& [name, value] : form) {
    if (!body.empty()) body += '&';
    body += escapeAddress(name) + '=' + escapeAddress(value);
  }
  return start(url, &body, "Content-Type: application/x-www-form-urlencoded", owner,
               std::move(done), std::move(options));
}

Ref<WebRequest> WebRequest::postJson(const std::string& url, const std::string& json,
                                     const Object* owner, Done done, WebOptions options) {
  return start(url, &json, "Content-Type: application/json", owner, std::move(done),
               std::move(options));
}

void WebRequest::finish(std::string error) {
  if (!done_) return;
  const Done done = std::exchange(done_, nullptr);
  long status = 0;
  curl_easy_getinfo(transfer_->handle, CURLINFO_RESPONSE_CODE, &status);
  reply_.status = static_cast<int>(status);
  reply_.error = std::move(error);
  cancel();
  if (owner_.alive()) guarded([&] { done(reply_); });
}

// Moves the request ahead of older ones. Requests from the same moment keep their order.
void WebRequest::hurry() {
  if (timeout_ || asked_ == Loop::now()) return;
  asked_ = Loop::now();
  const Ref<WebRequest> keep = this;
  const auto isOlder = [this](auto& other) { return !other->timeout_ && other->asked_ < asked_; };
  auto& requests = WebClient::get().requests;
  std::erase(requests, this);
  requests.insert(std::ranges::find_if(requests, isOlder), keep);
}

void WebRequest::cancel() {
  const Ref<WebRequest> keep = this;
  done_ = nullptr;
  endBonds();
  WebClient::get().remove(this);
}

void WebRequest::forgetConnections() { WebClient::get().forgottenAt = Loop::now(); }

int WebRequest::running() { return static_cast<int>(WebClient::get().requests.size()); }

void probeAddress(const std::string& url, const Object* owner,
                  std::function<void(bool reachable)> done) {
  WebRequest::get(url, owner,
                  [done = std::move(done)](const WebReply& reply) { done(reply.status != 0); },
                  {.maxSize = 0, .service = true});
}

std::string hostOf(const std::string& url) {
  const std::unique_ptr<CURLU, void (*)(CURLU*)> parts(curl_url(), curl_url_cleanup);
  char* found = nullptr;
  curl_url_set(parts.get(), CURLUPART_URL, url.c_str(), 0);
  curl_url_get(parts.get(), CURLUPART_HOST, &found, 0);
  const std::string host = found ? found : "";
  curl_free(found);
  return host;
}

bool isThisMachine(const std::string& host) {
  in_addr number{};  // parse the whole address, because a host can be named 127.0.0.1.example.org
  if (inet_pton(AF_INET, host.c_str(), &number) == 1) return ntohl(number.s_addr) >> 24 == 127;
  return host == "localhost" || host == "::1" || host == "[::1]";
}

void openAddress(const std::string& url, const std::function<void()>& failed) {
  if (!isWebAddress(url)) return;
  if (standInBrowser) return standInBrowser(url);
  if (!g_app_info_launch_default_for_uri(url.c_str(), nullptr, nullptr)) failed();
}

std::string escapeAddress(const std::string& text) {
  g_autofree char* escaped = g_uri_escape_string(text.c_str(), nullptr, false);
  return escaped;
}
