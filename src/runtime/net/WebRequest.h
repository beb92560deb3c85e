#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "runtime/core/Budget.h"
#include "runtime/core/Loop.h"

struct WebReply {
  int status = 0;     // 0 when no answer came
  std::string body;   // also that of an error page
  std::string error;  // why no whole answer came
  bool tooLarge = false;

  bool ok() const { return error.empty() && status >= 200 && status < 300; }
};

struct WebOptions {
  std::vector<std::pair<std::string, std::string>> headers{};
  std::size_t maxSize = Budget::answer;
  // Seconds in which nothing arrives. A large download may take longer in all, but not by the drop.
  double timeout = 30;
  // How many bytes are there, and how many are expected, 0 when the server does not tell.
  std::function<void(double loaded, double expected)> progress{};
  // Nobody on the way may read or alter it: https only, unless it stays on this machine.
  bool secure = false;
  // It asks for a few words, of a web service or from a small file, and must hold up nothing
  // however slow that is: it takes none of the few places of the downloads, and the time-out is for
  // all of it.
  bool service = false;
};

// A request to a web address, http and https only. `done` runs once, with a later turn of the loop,
// and not at all after the owner is gone.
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
  void hurry();  // it was asked for again
  // From now on no connection is used that was idle before, and no address that was looked up: in
  // another network, or behind its log-in page, they are wrong, and nobody has told.
  static void forgetConnections();
  static inline std::string agent = "droskans";  // who asks, with the version once it is known
  // How many requests are on their way.
  static int running();

 private:
  friend class WebClient;
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);

  WebRequest(const Object* owner, Done done, WebOptions options);
  ~WebRequest() override;
  static Ref<WebRequest> start(const std::string& url, const std::string* body,
                               const char* contentType, const Object* owner, Done done,
                               WebOptions options);
  void finish(std::string error);

  struct Transfer;
  std::unique_ptr<Transfer> transfer_;
  Bond owner_;
  Done done_;
  WebOptions options_;
  WebReply reply_;
  Ref<Timer> timeout_;
  double asked_ = -1, began_ = 0;
};

// Whether a server answers at the address, whatever it says.
void probeAddress(const std::string& url, const Object* owner,
                  std::function<void(bool reachable)> done);

std::string hostOf(const std::string& url);  // empty when it has none
// Whether the name or number of a host means this machine.
bool isThisMachine(const std::string& host);

// Shows a web page in the user's browser. Only http and https; anything else is ignored. `failed`
// is called when no browser can be opened.
void openAddress(const std::string& url, const std::function<void()>& failed);
// Takes the addresses in place of the browser, where a test has set it.
inline std::function<void(const std::string& url)> standInBrowser;

// For a part of an address: everything but letters, digits and "-._~" becomes %XX.
std::string escapeAddress(const std::string& text);
