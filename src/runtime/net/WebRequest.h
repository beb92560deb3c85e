#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "runtime/core/Budget.h"
#include "runtime/core/Loop.h"

struct WebReply {
  int status = 0;     // 0 if there was no response
  std::string body;   // also set for error pages
  std::string error;  // why there is no complete response
  bool tooLarge = false;

  bool ok() const { return error.empty() && status >= 200 && status < 300; }
};

struct WebOptions {
  std::vector<std::pair<std::string, std::string>> headers{};
  std::size_t maxSize = Budget::answer;
  // The request fails after this many seconds without any data. A large download may take longer in
  // total.
  double timeout = 30;
  // Receives the number of bytes loaded so far and in total. The total is 0 if the server doesn't
  // send it.
  std::function<void(double loaded, double expected)> progress{};
  // Requires https, unless the server is on this machine, so that nobody else can read or change
  // the data.
  bool secure = false;
  // For short requests, such as those to a web service. They don't wait for downloads to finish,
  // and the timeout applies to the whole request.
  bool service = false;
};

// A request to an http or https address. `done` is called once, in a later iteration of the loop,
// unless the owner has been destroyed.
class WebRequest : public Object {
 public:
  using Done = std::function<void(const WebReply& reply)>;
  using Form = std::vector<std::pair<std::string, std::string>>;

  static Ref<WebRequest> get(const std::string& url, const Object* owner, Done done,
                             WebOptions options = {});
  static Ref<WebRequest> post(const std::string& url, const Form& form, const Object* owner,
                              Done done, WebOptions options = {});
  static Ref<WebRequest> postJson(const std::string& url, const std::string& json,
                                  const Object* owner, Done done, WebOptions options = {});

  void cancel();
  void hurry();  // moves the request ahead of older ones that are still waiting
  // Makes new requests open new connections and look up addresses again. Call this when the network
  // may have changed.
  static void forgetConnections();
  static inline std::string agent = "droskans";  // user agent, with the version once it is known
  // Returns the number of unfinished requests.
  static int running();

 private:
  friend class WebClient;
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);

  WebRequest(const Object* owner, Done done, WebOptions options);
  ~WebRequest() override;
  struct Body;
  struct Transfer;

  static Ref<WebRequest> start(const std::string& url, const std::optional<Body>& body,
                               const Object* owner, Done done, WebOptions options);
  bool mayBeSentTo(const std::string& url) const;
  bool started() const { return timeout_; }
  void finish(std::string error);

  std::unique_ptr<Transfer> transfer_;
  Bond owner_;
  Done done_;
  WebOptions options_;
  WebReply reply_;
  Ref<Timer> timeout_;
  double asked_ = -1;  // time of the request, or of the last hurry()
  double began_ = 0;   // time at which it was sent
};

// Checks whether a server responds at this address, even with an error.
void probeAddress(const std::string& url, const Object* owner,
                  std::function<void(bool reachable)> done);

std::string hostOf(const std::string& url);  // empty if there is no host
// True if the name or IP address of a host refers to this machine.
bool isThisMachine(const std::string& host);

// Shows a web page in the user's browser. Ignores all addresses except http and https. `failed` is
// called if no browser can be opened.
void openAddress(const std::string& url, const std::function<void()>& failed);
// Tests can set this to receive the addresses that the browser would open.
inline std::function<void(const std::string& url)> standInBrowser;

// Escapes text for use in an address. Everything except letters, digits and "-._~" becomes %XX.
std::string escapeAddress(const std::string& text);
