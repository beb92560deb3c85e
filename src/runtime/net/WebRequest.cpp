#include "runtime/net/WebRequest.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cmath>
#include <curl/curl.h>
#include <gio/gio.h>

#include "runtime/core/Background.h"
#include "runtime/core/Errors.h"
#include "runtime/core/Flaws.h"

namespace {

constexpr std::size_t MAX_AT_ONCE = 6;  // downloads that run at the same time
constexpr int MAX_JOBS = 16;            // new downloads wait while more jobs are running
constexpr double MIN_SPEED = 1;         // bytes per millisecond, once the timeout has passed

bool isWebAddress(const std::string& url) {
  const auto isBlankOrControl = [](unsigned char c) { return c <= ' ' || c == 0x7f; };
  const bool isWeb = url.starts_with("http://") || url.starts_with("https://");
  return isWeb && std::ranges::none_of(url, isBlankOrControl);
}

// Follows redirects, either to all addresses or only to encrypted ones.
void followRedirects(CURL* handle, bool onlyEncrypted) {
  curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
  curl_easy_setopt(handle, CURLOPT_MAXREDIRS, 5L);
  curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, onlyEncrypted ? "https" : "http,https");
  // Send forms again after a redirect.
  curl_easy_setopt(handle, CURLOPT_POSTREDIR, long{CURL_REDIR_POST_301});
}

// Sets the address, and how to reach it.
void setAddress(CURL* handle, const std::string& url, bool secure) {
  curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
  curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
  const bool onlyEncrypted = secure || url.starts_with("https://");
  followRedirects(handle, onlyEncrypted);

  constexpr const char* noProxy = "";  // ignores the proxy that the environment may name
  constexpr const char* allCompressions = "";
  if (isThisMachine(hostOf(url)))
    curl_easy_setopt(handle, CURLOPT_PROXY, noProxy);
  else
    curl_easy_setopt(handle, CURLOPT_ACCEPT_ENCODING, allCompressions);
}

// `timeout` is WebOptions::timeout, in seconds.
void configureConnection(CURL* handle, double timeout) {
  // Don't use HTTP/2, because all requests would share a connection, and urgent files would wait
  // for the others.
  curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
  // Spend at most two thirds of the time on connecting. A host may have a second address, and curl
  // tries it after half of this time.
  const double milliseconds = timeout * 1000 * 2 / 3;
  curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(milliseconds));

  // Routers drop connections that are silent for a minute.
  curl_easy_setopt(handle, CURLOPT_TCP_KEEPALIVE, 1L);
  curl_easy_setopt(handle, CURLOPT_TCP_KEEPIDLE, 45L);
  curl_easy_setopt(handle, CURLOPT_TCP_KEEPINTVL, 45L);

  curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);  // cancelling doesn't wait for a name look-up
}

}  // namespace

struct WebRequest::Body {
  std::string contentType;
  std::string text;
};

// The request as curl knows it.
struct WebRequest::Transfer {
  CURL* handle = curl_easy_init();
  curl_slist* headers = nullptr;
  curl_off_t reported = 0;  // received bytes at the last progress report

  ~Transfer() {
    curl_easy_cleanup(handle);
    curl_slist_free_all(headers);
  }

  void addHeader(const std::string& name, const std::string& value) {
    headers = curl_slist_append(headers, (name + ": " + value).c_str());
    curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers);
  }

  void setBody(const Body& body) {
    addHeader("Content-Type", body.contentType);
    const auto size = static_cast<curl_off_t>(body.text.size());
    curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, size);
    curl_easy_setopt(handle, CURLOPT_COPYPOSTFIELDS, body.text.data());
  }

  // Makes curl pass the response to receive().
  void deliverTo(WebRequest* request) {
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, request);
    curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, receive);
  }

  // Called by curl for each piece of the response. The transfer fails unless it returns `size`.
  static std::size_t receive(const char* data, std::size_t, std::size_t size, void* target) {
    auto* request = static_cast<WebRequest*>(target);
    std::string& body = request->reply_.body;
    request->reply_.tooLarge = size > request->options_.maxSize - body.size();
    if (request->reply_.tooLarge) return 0;

    body.append(data, size);
    return size;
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
    beginWaiting();
    transferData();

    // Handlers may add and cancel requests, so use a copy of the list.
    for (const Ref<WebRequest>& request : std::vector(requests)) {
      if (request->owner_.alive())
        report(*request);
      else
        request->cancel();
    }
    finishCompleted();
  }

  // Starts the requests that don't have to wait for other downloads.
  void beginWaiting() {
    std::size_t downloads = 0;
    for (const Ref<WebRequest>& request : requests) {
      if (!request->options_.service) ++downloads;
      const bool downloadMayRun = downloads <= MAX_AT_ONCE && Background::running() < MAX_JOBS;
      if (request->options_.service || downloadMayRun) begin(request);
    }
  }

  // Starts a request and its timeout, unless it has been started before.
  void begin(WebRequest* request) {
    if (request->started()) return;
    request->began_ = Loop::now();
    request->timeout_ = Timer::once(request->options_.timeout * 1000, request,
                                    [request] { request->finish("timed out"); });

    // Don't reuse connections that were last used a minute ago or before forgetConnections().
    const double maxAge = std::clamp((Loop::now() - forgottenAt) / 1000, 1.0, 60.0);  // seconds
    CURL* handle = request->transfer_->handle;
    curl_easy_setopt(handle, CURLOPT_MAXAGE_CONN, static_cast<long>(maxAge));
    // Forget addresses quickly, because newer versions of curl also remember failed look-ups.
    curl_easy_setopt(handle, CURLOPT_DNS_CACHE_TIMEOUT, 1L);
    curl_multi_add_handle(multi_, handle);
  }

  // Sends and receives as long as there is something to do, because a request goes through several
  // states.
  void transferData() {
    constexpr int MAX_ROUNDS = 16;
    for (int round = 0; round < MAX_ROUNDS; ++round) {
      int unfinished = 0, ready = 0;
      curl_multi_perform(multi_, &unfinished);
      curl_multi_poll(multi_, nullptr, 0, 0, &ready);
      if (ready == 0) return;
    }
  }

  // Reports the progress of a request, and extends its timeout if new data have arrived.
  static void report(WebRequest& request) {
    WebRequest::Transfer& transfer = *request.transfer_;
    curl_off_t loaded = 0;  // received bytes, which may be compressed
    curl_easy_getinfo(transfer.handle, CURLINFO_SIZE_DOWNLOAD_T, &loaded);
    if (loaded == transfer.reported) return;
    transfer.reported = loaded;

    const double allowed =
        request.options_.timeout * 1000 + static_cast<double>(loaded) / MIN_SPEED;
    if (Loop::now() - request.began_ > allowed) return request.finish("timed out");
    if (!request.options_.service) request.timeout_->restart();
    if (request.options_.progress) callProgress(request, loaded);
  }

  static void callProgress(WebRequest& request, curl_off_t loaded) {
    curl_off_t expected = 0;  // -1 if the server doesn't send it
    curl_easy_getinfo(request.transfer_->handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &expected);
    expected = std::max<curl_off_t>(expected, 0);
    guarded([&] {
      request.options_.progress(static_cast<double>(loaded), static_cast<double>(expected));
    });
  }

  void finishCompleted() {
    int ignored;
    while (const CURLMsg* message = curl_multi_info_read(multi_, &ignored)) {
      if (message->msg != CURLMSG_DONE) continue;
      const CURLcode result = message->data.result;
      const std::string error = result == CURLE_OK ? "" : curl_easy_strerror(result);
      if (const Ref<WebRequest> request = find(message->easy_handle)) request->finish(error);
    }
  }

  Ref<WebRequest> find(const CURL* handle) const {
    for (const Ref<WebRequest>& request : requests) {
      if (request->transfer_->handle == handle) return request;
    }
    return nullptr;
  }

  CURLM* multi_;
};

WebRequest::WebRequest(const Object* owner, Done done, WebOptions options)
    : transfer_(new Transfer),
      owner_(owner),
      done_(std::move(done)),
      options_(std::move(options)) {}

WebRequest::~WebRequest() = default;

// Wakes up the loop every few milliseconds, so that the transfer continues between frames.
static void keepLoopAwake(const WebRequest* request) {
  constexpr double pollingInterval = 4;  // milliseconds
  Timer::every(pollingInterval, request, [] {});
}

Ref<WebRequest> WebRequest::start(const std::string& url, const std::optional<Body>& body,
                                  const Object* owner, Done done, WebOptions options) {
  const auto request = make<WebRequest>(owner, std::move(done), std::move(options));
  Transfer& transfer = *request->transfer_;
  configureConnection(transfer.handle, request->options_.timeout);
  // Without an address, the request fails immediately.
  if (request->mayBeSentTo(url)) setAddress(transfer.handle, url, request->options_.secure);

  // Some firewalls reject requests without a user agent.
  curl_easy_setopt(transfer.handle, CURLOPT_USERAGENT, agent.c_str());
  if (body) transfer.setBody(*body);
  for (const auto& [name, value] : request->options_.headers) transfer.addHeader(name, value);
  transfer.deliverTo(request);

  request->hurry();  // adds the request to the list
  keepLoopAwake(request);
  return request;
}

// Returns false if something secret would be sent without encryption, or if the address or a header
// contains characters that could change the request.
bool WebRequest::mayBeSentTo(const std::string& url) const {
  const std::string host = hostOf(url);
  const bool encrypted = url.starts_with("https://");
  if (options_.secure && !encrypted && !isThisMachine(host)) {
    noteFlaw("passwords and tokens need https, so no request was sent to " + host);
    return false;
  }

  const auto hasLineBreak = [](const auto& header) {
    return (header.first + header.second).find_first_of("\r\n") != std::string::npos;
  };
  return isWebAddress(url) && std::ranges::none_of(options_.headers, hasLineBreak);
}

Ref<WebRequest> WebRequest::get(const std::string& url, const Object* owner, Done done,
                                WebOptions options) {
  return start(url, std::nullopt, owner, std::move(done), std::move(options));
}

Ref<WebRequest> WebRequest::post(const std::string& url, const Form& form, const Object* owner,
                                 Done done, WebOptions options) {
  std::string text;
  for (const auto& [name, value] : form) {
    if (!text.empty()) text += '&';
    text += escapeAddress(name) + '=' + escapeAddress(value);
  }
  const Body body{"application/x-www-form-urlencoded", text};
  return start(url, body, owner, std::move(done), std::move(options));
}

Ref<WebRequest> WebRequest::postJson(const std::string& url, const std::string& json,
                                     const Object* owner, Done done, WebOptions options) {
  const Body body{"application/json", json};
  return start(url, body, owner, std::move(done), std::move(options));
}

void WebRequest::finish(std::string error) {
  if (!done_) return;                 // already finished or cancelled
  const Ref<WebRequest> keep = this;  // cancel() may drop the last other reference
  const Done done = std::exchange(done_, nullptr);

  long status = 0;
  curl_easy_getinfo(transfer_->handle, CURLINFO_RESPONSE_CODE, &status);
  reply_.status = static_cast<int>(status);
  reply_.error = std::move(error);

  cancel();  // removes the request from the list, and ends its timers
  if (owner_.alive()) guarded([&] { done(reply_); });
}

// Moves the request ahead of older ones. Requests from the same moment keep their order.
void WebRequest::hurry() {
  if (started() || asked_ == Loop::now()) return;
  asked_ = Loop::now();

  const Ref<WebRequest> keep = this;  // the list may hold the last reference
  auto& requests = WebClient::get().requests;
  std::erase(requests, this);

  const auto isWaitingAndOlder = [this](const Ref<WebRequest>& other) {
    return !other->started() && other->asked_ < asked_;
  };
  const auto firstOlder = std::ranges::find_if(requests, isWaitingAndOlder);
  requests.insert(firstOlder, keep);
}

void WebRequest::cancel() {
  const Ref<WebRequest> keep = this;  // the list may hold the last reference
  done_ = nullptr;
  endBonds();
  WebClient::get().remove(this);
}

void WebRequest::forgetConnections() { WebClient::get().forgottenAt = Loop::now(); }

int WebRequest::running() { return static_cast<int>(WebClient::get().requests.size()); }

void probeAddress(const std::string& url, const Object* owner,
                  std::function<void(bool reachable)> done) {
  const auto onReply = [done = std::move(done)](const WebReply& reply) {
    const bool reachable = reply.status != 0;
    done(reachable);
  };
  constexpr std::size_t noBody = 0;  // any answer will do, even if it is cut off
  WebRequest::get(url, owner, onReply, {.maxSize = noBody, .service = true});
}

std::string hostOf(const std::string& url) {
  CURLU* parts = curl_url();
  char* found = nullptr;  // stays null if the address is invalid
  curl_url_set(parts, CURLUPART_URL, url.c_str(), 0);
  curl_url_get(parts, CURLUPART_HOST, &found, 0);
  const std::string host = found ? found : "";

  curl_free(found);
  curl_url_cleanup(parts);
  return host;
}

bool isThisMachine(const std::string& host) {
  // Parse the whole address, because a host can be named 127.0.0.1.example.org.
  in_addr address{};
  const bool isNumeric = inet_pton(AF_INET, host.c_str(), &address) == 1;
  if (isNumeric) {
    const auto firstByte = ntohl(address.s_addr) >> 24;
    return firstByte == 127;
  }
  return host == "localhost" || host == "::1" || host == "[::1]";
}

void openAddress(const std::string& url, const std::function<void()>& failed) {
  if (!isWebAddress(url)) return;
  if (standInBrowser) return standInBrowser(url);

  const bool opened = g_app_info_launch_default_for_uri(url.c_str(), nullptr, nullptr);
  if (!opened) failed();
}

std::string escapeAddress(const std::string& text) {
  constexpr bool keepUnicode = false;
  g_autofree char* escaped = g_uri_escape_string(text.c_str(), nullptr, keepUnicode);
  return escaped;
}
