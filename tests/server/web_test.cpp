#include <asio/read.hpp>
#include <asio/write.hpp>
#include <filesystem>
#include <fstream>
#include <glib.h>
#include <httplib.h>
#include <unistd.h>

#include "runtime/core/Flaws.h"
#include "runtime/net/Hash.h"
#include "runtime/net/WebRequest.h"
#include "runtime/render/Pixels.h"
#include "runtime/storage/Files.h"
#include "tests/OddNetwork.h"
#include "tests/server/Playground.h"

using testing::ElementsAre, testing::EndsWith, testing::HasSubstr, testing::Not, testing::TempDir,
    testing::Test;
namespace fs = std::filesystem;

static std::atomic<int> lookUps, pendingLookUps;  // of names ending in ".test" or ".invalid"
static std::atomic<bool> lookUpMayEnd;

// Simulates a name server that never answers for names ending in ".invalid".
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints,
                           addrinfo** found) {
  const std::string_view host = name ? name : "";
  if (host.ends_with(".test") || host.ends_with(".invalid")) ++lookUps;
  if (!host.ends_with(".invalid")) return lookUp(name, service, hints, found);

  ++pendingLookUps;
  for (int i = 0; i < 3000 && !lookUpMayEnd; ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  --pendingLookUps;
  return EAI_FAIL;
}

namespace {

std::string read(const fs::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

void write(const fs::path& path, const std::string& text) { std::ofstream(path) << text; }

constexpr int LARGE = 300'000;  // bytes of the page /large

// Runs a web server with test pages on its own thread.
struct WebTest : Test {
  WebTest() {
    web.Post("/echo", [](const httplib::Request& request, httplib::Response& response) {
      response.set_content(request.get_header_value("Content-Type") + "|" +
                               request.get_header_value("X-Key") + "|" +
                               request.get_header_value("User-Agent") + "|" + request.body,
                           "text/plain");
    });
    web.Post("/moved", [](const httplib::Request&, httplib::Response& response) {
      response.set_redirect("/echo", 301);
    });
    web.Get("/missing", [](const httplib::Request&, httplib::Response& response) {
      response.status = 404;
      response.set_content("no such thing", "text/plain");
    });
    web.Get("/large", [](const httplib::Request&, httplib::Response& response) {
      response.set_content(std::string(LARGE, 'x'), "text/plain");
    });
    web.Get("/file", [](const httplib::Request&, httplib::Response& response) {
      response.set_redirect("file:///etc/passwd");
    });
    web.Get("/moved", [](const httplib::Request&, httplib::Response& response) {
      response.set_redirect("/large");
    });
    web.Get("/never", [this](const httplib::Request&, httplib::Response&) {
      ++unanswered;
      while (!over) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    });
    web.Get("/drip", [this](const httplib::Request&, httplib::Response& response) {
      response.set_chunked_content_provider(
          "text/plain", [this](std::size_t, httplib::DataSink& sink) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            return sink.write("x", 1) && !over;
          });
    });
    web.set_keep_alive_max_count(1);
    port = static_cast<std::uint16_t>(web.bind_to_any_port("127.0.0.1"));
    address = "http://127.0.0.1:" + std::to_string(port);
    thread = std::thread([this] { web.listen_after_bind(); });
  }
  ~WebTest() override {
    over = true;
    while (!web.is_running()) std::this_thread::yield();
    web.stop();
    thread.join();
  }

  // Returns a callback that keeps the reply to a request.
  WebRequest::Done keep() {
    return [this](const WebReply& given) {
      reply = given;
      ++replies;
    };
  }
  // Waits for the reply, and returns it.
  const WebReply& answer() {
    replies = 0;
    EXPECT_TRUE(until([this] { return replies > 0; }));
    return reply;
  }
  const WebReply& load(const std::string& url, const WebOptions& options = {}) {
    WebRequest::get(url, nullptr, keep(), options);
    return answer();
  }

  std::atomic<bool> over = false;
  std::atomic<int> unanswered = 0;  // requests for the page /never
  httplib::Server web;
  std::uint16_t port;
  std::string address;
  std::thread thread;
  WebReply reply;
  int replies = 0;
};

struct Owner : Object {};

// Sets an environment variable until the end of the test.
class WithVariable {
 public:
  WithVariable(const char* name, const char* value) : name_(name) { setenv(name, value, 1); }
  ~WithVariable() { unsetenv(name_); }

 private:
  const char* const name_;
};

// Contains a fake browser for the system to find. GLib reads XDG_DATA_HOME only once, so the
// variable must be set before any test runs.
const fs::path applications = [] {
  const fs::path data = fs::path(TempDir()) / ("desktop" + std::to_string(getpid()));
  fs::create_directories(data / "applications");
  write(data / "applications/browser.desktop",
        "[Desktop Entry]\nType=Application\nName=Browser\nMimeType=x-scheme-handler/https;\nExec=" +
            (data / "applications/browser").string() + " %u\n");
  write(data / "applications/mimeinfo.cache",
        "[MIME Cache]\nx-scheme-handler/https=browser.desktop;\n");
  setenv("XDG_DATA_HOME", data.c_str(), 1);
  g_get_user_data_dir();
  unsetenv("XDG_DATA_HOME");
  return data / "applications";
}();

}  // namespace

// The address /echo returns the request's content type, its header X-Key, its agent and its body.
TEST_F(WebTest, SendsFormEncoded) {
  WebRequest::post(address + "/echo", {{"name", "Größe & co"}, {"id", "1"}}, nullptr, keep());

  EXPECT_EQ(answer().body, "application/x-www-form-urlencoded||" + WebRequest::agent +
                               "|name=Gr%C3%B6%C3%9Fe%20%26%20co&id=1");
}

TEST_F(WebTest, SendsJsonWithHeadersEvenAfterRedirect) {
  for (const char* path : {"/echo", "/moved"}) {
    WebRequest::postJson(address + path, "{}", nullptr, keep(), {.headers = {{"X-Key", "a b"}}});

    EXPECT_EQ(answer().body, "application/json|a b|" + WebRequest::agent + "|{}") << path;
  }
}

TEST_F(WebTest, ErrorReplyIncludesBody) {
  load(address + "/missing");

  EXPECT_FALSE(reply.ok());
  EXPECT_EQ(reply.status, 404);
  EXPECT_EQ(reply.body, "no such thing");
}

TEST_F(WebTest, ReportsGrowingProgress) {
  double loaded = 0, expected = 0;
  const auto onProgress = [&](double bytes, double total) {
    EXPECT_GT(bytes, loaded);
    loaded = bytes;
    expected = total;
  };

  WebRequest::get(address + "/large", nullptr, keep(), {.progress = onProgress});

  EXPECT_TRUE(answer().ok());
  EXPECT_EQ(loaded, LARGE);
  EXPECT_EQ(expected, LARGE);
}

TEST_F(WebTest, FailsIfReplyExceedsSizeLimit) {
  EXPECT_FALSE(load(address + "/large", {.maxSize = LARGE - 1}).ok());
}

TEST_F(WebTest, OnlyWebAddressesAreLoaded) {
  const std::string redirectToFile = address + "/file";
  for (const std::string& url : {std::string("file:///etc/passwd"), std::string("etc/passwd"),
                                 std::string("ftp://127.0.0.1/"), std::string(), redirectToFile}) {
    EXPECT_FALSE(load(url).ok()) << url;
    EXPECT_EQ(reply.body, "") << url;
  }
}

TEST_F(WebTest, FailsIfThereIsNoServer) { EXPECT_FALSE(load("http://127.0.0.1:1/").ok()); }

TEST_F(WebTest, HeaderCannotContainAnother) {
  WebRequest::postJson(address + "/echo", "{}", nullptr, keep(),
                       {.headers = {{"X-Key", "a\r\nX-Other: b"}}});

  EXPECT_FALSE(answer().ok());
}

TEST_F(WebTest, RequestFailsAtTimeout) {
  WebRequest::get(address + "/never", nullptr, keep(), {.timeout = 5});

  Loop::step(4999);
  EXPECT_EQ(replies, 0);

  Loop::step(1);
  EXPECT_EQ(replies, 1);
  EXPECT_FALSE(reply.ok());
}

TEST_F(WebTest, RequestEndsWithItsOwnerOrWhenCanceled) {
  auto owner = make<Owner>();
  WebRequest::get(address + "/large", owner, keep());
  const auto canceled = WebRequest::get(address + "/large", nullptr, keep());

  owner = nullptr;
  canceled->cancel();

  Loop::step(1000);
  EXPECT_EQ(WebRequest::running(), 0);
  EXPECT_EQ(replies, 0);
}

// All connections are busy, so further downloads have to wait.
struct WaitingDownloads : WebTest {
  WaitingDownloads() {
    for (int i = 1; i <= MAX_CONNECTIONS; ++i) {
      busy.push_back(WebRequest::get(address + "/never", owner, keep()));
      EXPECT_TRUE(until([&] { return unanswered == i; }));
    }
  }
  Ref<WebRequest> request(const std::string& name) {
    return WebRequest::get(address + "/large", owner,
                           [this, name](const WebReply&) { arrived.push_back(name); });
  }
  // Finishes the two waiting downloads one after the other, and returns their names.
  const std::vector<std::string>& order() {
    busy[0]->cancel();
    EXPECT_TRUE(until([this] { return arrived.size() == 2; }));
    return arrived;
  }

  static constexpr int MAX_CONNECTIONS = 6;
  const Ref<Owner> owner = make<Owner>();  // ends all requests after the test
  std::vector<Ref<WebRequest>> busy;
  std::vector<std::string> arrived;
};

TEST_F(WaitingDownloads, StartWithNewest) {
  request("old");
  Loop::step(10);
  request("new");

  EXPECT_THAT(order(), ElementsAre("new", "old"));
}

// Otherwise, the newest download would start first.
TEST_F(WaitingDownloads, StartWithUrgentOne) {
  const Ref<WebRequest> old = request("old");
  Loop::step(10);
  request("new");
  Loop::step(10);

  old->hurry();

  EXPECT_THAT(order(), ElementsAre("old", "new"));
}

TEST_F(WaitingDownloads, KeepOrderIfRequestedTogether) {
  request("first");
  request("second");

  EXPECT_THAT(order(), ElementsAre("first", "second"));
}

// The loop sleeps until the next frame, which is almost a second away.
struct OneFramePerSecond : WebTest {
  OneFramePerSecond() { Loop::setFrameRate(1); }
  ~OneFramePerSecond() override { Loop::setFrameRate(30); }
};

TEST_F(OneFramePerSecond, DoesNotDelayDownload) {
  WebRequest::get(address + "/large", nullptr, keep());

  EXPECT_LT(Loop::idle(), 10) << "milliseconds until the loop wakes up";
  EXPECT_TRUE(answer().ok());
}

TEST_F(OneFramePerSecond, LetsLoopSleepAfterDownload) {
  load(address + "/large");
  Loop::step(10);

  EXPECT_GT(Loop::idle(), 100) << "milliseconds until the loop wakes up";
}

// A server that only reads what clients say first.
struct SilentServer : Test {
  SilentServer() {
    acceptor.async_accept(peer, [this](const asio::error_code&) {
      peer.async_read_some(asio::buffer(heard), [this](auto, std::size_t read) { size = read; });
    });
  }
  // Begins a secure request. Returns its first message, which lists the protocols that the client
  // accepts.
  const std::string& greetingOfSecureRequest() {
    const auto port = std::to_string(acceptor.local_endpoint().port());
    const auto request = WebRequest::get("https://127.0.0.1:" + port, nullptr, {});
    EXPECT_TRUE(until([this] { return size > 0; }));
    request->cancel();
    return heard;
  }

  asio::ip::tcp::acceptor acceptor{Network::context(), {asio::ip::address_v4::loopback(), 0}};
  asio::ip::tcp::socket peer{Network::context()};
  std::string heard = std::string(4096, ' ');
  std::size_t size = 0;
};

// HTTP/2 would use a single connection, in which urgent downloads wait behind the others.
TEST_F(SilentServer, IsNotOfferedHttp2) {
  const std::string greeting = greetingOfSecureRequest();

  // A byte with the length precedes each name.
  EXPECT_THAT(greeting, HasSubstr("\x08http/1.1"));
  EXPECT_THAT(greeting, Not(HasSubstr("\x02h2")));
}

TEST_F(WebTest, UnreachableFirstAddressLeavesTimeForNext) {
  const DeadAddress dead(port);
  const std::string hostWithTwoAddresses = "http://21.test:" + std::to_string(port);

  EXPECT_TRUE(load(hostWithTwoAddresses + "/large", {.timeout = 3}).ok());
}

// Serves the page /port, which contains the client's port. Connections stay open for a second
// request.
struct OpenConnections : WebTest {
  OpenConnections() {
    web.set_keep_alive_max_count(2);
    web.Get("/port", [](const httplib::Request& request, httplib::Response& response) {
      response.set_content(std::to_string(request.remote_port), "text/plain");
    });
  }
  // Returns the client's port, which is different for each connection.
  std::string askForPort() { return load("http://1.test:" + std::to_string(port) + "/port").body; }
  static void waitTwoSeconds() { std::this_thread::sleep_for(std::chrono::milliseconds(2100)); }
};

// After a change of network, old connections no longer work, and host names may have new addresses.
TEST_F(OpenConnections, AreNotReusedAfterChangeOfNetwork) {
  const std::string oldPort = askForPort();
  const int oldLookUps = lookUps;
  waitTwoSeconds();  // connections can't be forgotten in their first second

  WebRequest::forgetConnections();

  const std::string newPort = askForPort();
  EXPECT_NE(newPort, oldPort);
  EXPECT_GT(lookUps, oldLookUps);
  EXPECT_EQ(askForPort(), newPort) << "new connections can be reused";
}

TEST_F(OpenConnections, AreCheckedAfter45SecondsOfSilence) {
  askForPort();

  EXPECT_EQ(keepAlive(port, TCP_KEEPIDLE), 45);

  askForPort();  // the last request of this connection, so that the server can stop at once
}

struct Compression : WebTest {
  // Loads the page /large from this host. Returns the number of bytes sent over the network.
  double bytesSentBy(const std::string& host) {
    double loaded = 0;
    const auto onProgress = [&](double bytes, double) { loaded = bytes; };
    load("http://" + host + ":" + std::to_string(port) + "/large", {.progress = onProgress});
    EXPECT_EQ(reply.body.size(), LARGE);
    return loaded;
  }
};

// The name "far.localhost" leads to this machine, but the game treats it like any other host.
TEST_F(Compression, IsOnlyUsedByOtherMachines) {
  EXPECT_EQ(bytesSentBy("127.0.0.1"), LARGE);
  EXPECT_LT(bytesSentBy("far.localhost"), LARGE);
}

// The page /drip sends one byte after the other, and never ends.
struct TrickledResponse : WebTest {
  // Returns the number of seconds until the request fails.
  int secondsToFailure(WebOptions options) {
    double loaded = 0;
    options.progress = [&](double bytes, double) { loaded = bytes; };
    WebRequest::get(address + "/drip", nullptr, keep(), options);

    int seconds = 0;
    while (replies == 0 && seconds < 60) {
      const double before = loaded;
      EXPECT_TRUE(until([&] { return loaded > before || replies > 0; })) << "no further byte";
      Loop::step(1000);
      ++seconds;
    }
    EXPECT_FALSE(reply.ok());
    return seconds;
  }
};

TEST_F(TrickledResponse, OfServiceFailsAtTimeout) {
  EXPECT_EQ(secondsToFailure({.timeout = 5, .service = true}), 5);
}

TEST_F(TrickledResponse, OfDownloadFailsLaterThanTimeout) {
  const int seconds = secondsToFailure({.timeout = 5});

  EXPECT_GT(seconds, 5) << "the server is still sending";
  EXPECT_LE(seconds, 30);
}

TEST_F(WebTest, LocalAddressesBypassProxy) {
  const WithVariable noExceptions("no_proxy", ""), noOtherExceptions("NO_PROXY", "");
  const WithVariable missingProxy("http_proxy", "http://127.0.0.1:1");

  EXPECT_TRUE(load(address + "/large").ok());
}

TEST_F(WebTest, ProbeReportsWhetherServerAnswers) {
  std::vector<bool> reachable;
  const auto remember = [&](bool answers) { reachable.push_back(answers); };

  probeAddress(address + "/large", nullptr, remember);
  EXPECT_TRUE(until([&] { return reachable == std::vector{true}; }));

  probeAddress("http://127.0.0.1:1/", nullptr, remember);
  EXPECT_TRUE(until([&] { return reachable == std::vector{true, false}; }));
}

// Installs a browser that writes its address into a file.
struct OpenAddress : Test {
  OpenAddress() {
    fs::remove(opened);
    write(browser, "#!/bin/sh\nprintf '%s' \"$1\" > '" + opened.string() + ".part'\nmv '" +
                       opened.string() + ".part' '" + opened.string() + "'\n");
    fs::permissions(browser, fs::perms::owner_all);
  }
  void open(const std::string& url) {
    openAddress(url, [this] { ++failures; });
  }

  const fs::path browser = applications / "browser", opened = applications / "opened";
  int failures = 0;
};

TEST_F(OpenAddress, PassesAddressToBrowserUnchanged) {
  const std::string url = "https://example.org/$(touch%20x);`id`?a='b'&c=\"d\"";

  open(url);

  EXPECT_TRUE(until([&] { return fs::exists(opened); }));
  EXPECT_EQ(read(opened), url);
  EXPECT_EQ(failures, 0);
}

TEST_F(OpenAddress, IgnoresEverythingButWebAddresses) {
  for (const char* other : {"file:///etc/passwd", "javascript:1", "--help", "http://a b", ""})
    open(other);

  EXPECT_EQ(failures, 0);
  EXPECT_FALSE(fs::exists(opened));
}

TEST_F(OpenAddress, ReportsMissingBrowser) {
  fs::remove(browser);

  open("https://example.org/");

  EXPECT_EQ(failures, 1);
}

constexpr std::uint32_t RED = 0xFFFF0000;

// Serves a folder with a red drawing of 8 by 4 pixels. Next to the folder is a secret file.
struct ContentFolder : Test {
  ContentFolder() {
    draw("images/pet", DRAWING);
    write(top / "secret.txt", "secret");
    write(top / "secret.svg", DRAWING);
  }
  ~ContentFolder() override { fs::remove_all(top); }

  // Saves a drawing in the folder, and forgets its picture from an earlier run.
  void draw(const std::string& name, const std::string& drawing) {
    const fs::path file = content / (name + ".svg");
    fs::create_directories(file.parent_path());
    write(file, drawing);
    fs::remove(cached(drawing));
  }
  std::string get(const std::string& path) {
    const auto result = client.Get(path);
    return result && result->status == 200 ? result->body : "nothing";
  }
  RawPicture picture(const std::string& path) {
    const std::string file = get(path);
    return RawPicture::decode(std::vector<std::uint8_t>(file.begin(), file.end()));
  }
  bool isRedRectangle(const std::string& path) {
    return picture(path).data == std::vector(WIDTH * HEIGHT, RED);
  }
  // Returns where the host keeps the picture of a drawing.
  static fs::path cached(const std::string& drawing) {
    return Files::project("build/pictures") / (md5(drawing) + ".png");
  }

  static constexpr int WIDTH = 8, HEIGHT = 4;
  static constexpr const char* DRAWING =
      "<svg xmlns='http://www.w3.org/2000/svg' width='8' height='4'><rect width='8' height='4' "
      "fill='red'/></svg>";
  const fs::path top = fs::path(TempDir()) / ("host" + std::to_string(getpid()));
  const fs::path content = [this] {
    fs::create_directories(top / "content/images");  // must exist before the host starts
    return top / "content";
  }();
  ContentHost host{content, 0, {{"/Server.xml", "<server/>"}}, [](const WebCall&) {
                     return WebAnswer{200, ""};
                   }};
  httplib::Client client{"127.0.0.1", host.port()};
};

TEST_F(ContentFolder, IsServedWithGeneratedFiles) {
  write(content / "images/a.txt", "text");

  EXPECT_EQ(get("/images/a.txt?v=7"), "text");
  EXPECT_EQ(get("/images/pet.svg"), DRAWING);
  EXPECT_EQ(get("/Server.xml"), "<server/>");
}

TEST_F(ContentFolder, DoesNotRevealFilesOutside) {
  for (const char* path :
       {"/../secret.txt", "/%2e%2e/secret.txt", "/images/../../secret.txt", "/..%2fsecret.txt",
        "/../secret.png", "/%2e%2e/secret.png", "//etc/passwd", "/images", "/"})
    EXPECT_EQ(get(path), "nothing") << path;
}

// The folder contains only pet.svg.
TEST_F(ContentFolder, DrawingsAreServedAsPictures) {
  EXPECT_TRUE(isRedRectangle("/images/pet.png"));
  EXPECT_TRUE(isRedRectangle("/images/pet.jpg")) << "also a PNG, so the colour is exact";
}

TEST_F(ContentFolder, ViewBoxDeterminesSizeOfDrawingInPerCent) {
  draw("images/wide",
       "<svg xmlns='http://www.w3.org/2000/svg' width='100%' viewBox='-4 -2 8 4'>"
       "<rect x='-4' y='-2' width='8' height='4' fill='red'/></svg>");

  EXPECT_TRUE(isRedRectangle("/images/wide.png"));
}

TEST_F(ContentFolder, DrawingsTooLongForGameAreScaledDown) {
  draw("images/tall", "<svg xmlns='http://www.w3.org/2000/svg' width='10' height='20000'/>");
  draw("images/wide", "<svg xmlns='http://www.w3.org/2000/svg' width='20000' height='10'/>");

  EXPECT_EQ(picture("/images/tall.png").height, Pixels::maxSize);
  EXPECT_EQ(picture("/images/wide.png").width, Pixels::maxSize);
}

TEST_F(ContentFolder, MissingAndDamagedDrawingsAreNotFound) {
  write(content / "images/broken.svg", "no drawing");

  const std::string tooLongForFile(300, 'a');
  for (const std::string& name : {std::string("none"), std::string("broken"), tooLongForFile}) {
    const auto reply = client.Get("/images/" + name + ".png");

    ASSERT_TRUE(reply) << name;
    EXPECT_EQ(reply->status, 404) << name;
  }
}

TEST_F(ContentFolder, LargeDrawingsAreScaledDownOnlyAsFarAsNecessary) {
  for (const std::string width : {"6400", "18300"})
    write(content / ("images/map" + width + ".svg"),
          "<svg xmlns='http://www.w3.org/2000/svg' width='" + width + "' height='1000'/>");

  EXPECT_GT(picture("/images/map6400.jpg").width, 5000);
  EXPECT_GT(picture("/images/map18300.jpg").width, 8000);
}

TEST_F(ContentFolder, PicturesOfEarlierRunsAreReused) {
  write(content / "images/old.svg", "drawn before");
  write(cached("drawn before"), "kept");

  EXPECT_EQ(get("/images/old.png"), "kept");
}

// Scripts draw most of the game's pictures, such as this coin.
TEST_F(ContentFolder, OwnDrawingsReplaceThoseOfScripts) {
  const std::string coin = "zembo_assets/images/currency/icon/gold";
  EXPECT_FALSE(isRedRectangle("/" + coin + ".png"));

  draw(coin, DRAWING);

  EXPECT_TRUE(isRedRectangle("/" + coin + ".png"));
  EXPECT_EQ(get("/" + coin + ".svg"), DRAWING);
}

TEST_F(ContentFolder, RequestForSamePartTwiceIsRejected) {
  const auto reply = client.Get("/images/pet.svg", httplib::Headers{{"Range", "bytes=0-,0-"}});

  ASSERT_TRUE(reply);
  EXPECT_EQ(reply->status, 416);
}

// The host draws a picture again only if the date of its drawing has changed.
TEST_F(ContentFolder, PictureIsDrawnOnceHoweverItsPathIsWritten) {
  const std::string picture = get("/images/pet.png");
  const fs::path drawing = content / "images/pet.svg";
  const fs::file_time_type date = fs::last_write_time(drawing);
  write(drawing, "<svg xmlns='http://www.w3.org/2000/svg' width='1' height='1'/>");
  fs::last_write_time(drawing, date);

  EXPECT_EQ(get("/images/pet.png"), picture);
  EXPECT_EQ(get("//images/pet.png"), picture);
  EXPECT_EQ(get("/images/./pet.png"), picture);
}

#if !__has_feature(address_sanitizer)  // keeps freed memory
double usedMegabytes() {
  long total = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> total >> resident;
  return resident * sysconf(_SC_PAGESIZE) / 1e6;
}

// If the host matched these paths with a regular expression, each request would keep five megabytes
// of stack.
TEST_F(ContentFolder, LongPathsNeedLittleMemory) {
  constexpr int REQUESTS = 10;
  const std::string longName(8000, 'a');
  get("/a.png");
  const double before = usedMegabytes();

  for (int i = 0; i < REQUESTS; ++i) {
    EXPECT_EQ(get("/" + longName + ".png"), "nothing");
    EXPECT_EQ(get("/web/" + longName), "nothing");
  }

  EXPECT_LT(usedMegabytes() - before, REQUESTS) << "more than a megabyte for each request";
}
#endif

// Serves the file /a.txt to clients that send their request in parts.
struct SlowClients : Test {
  SlowClients() { write(folder / "a.txt", "text"); }
  ~SlowClients() override { fs::remove_all(folder); }

  // Connects a client that sends only the beginning of its request.
  asio::ip::tcp::socket connectAndSend(const std::string& beginning) {
    asio::ip::tcp::socket client(context);
    client.connect({asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(host.port())});
    asio::write(client, asio::buffer(beginning));
    return client;
  }
  static std::string readAnswer(asio::ip::tcp::socket& client) {
    std::string answer;
    asio::error_code end;
    asio::read(client, asio::dynamic_buffer(answer), end);
    return answer;
  }

  const fs::path folder = [] {
    const fs::path path = fs::path(TempDir()) / ("slow" + std::to_string(getpid()));
    fs::create_directories(path);  // must exist before the host starts
    return path;
  }();
  ContentHost host{folder, 0, {}};
  asio::io_context context;
};

TEST_F(SlowClients, DoNotBlockOthers) {
  std::vector<asio::ip::tcp::socket> slow;
  for (int i = 0; i < 200; ++i) slow.push_back(connectAndSend("GET /"));

  const auto file = httplib::Client("127.0.0.1", host.port()).Get("/a.txt");

  ASSERT_TRUE(file);
  EXPECT_EQ(file->body, "text");
}

// On a busy machine, more than a second can pass between two parts of a request.
TEST_F(SlowClients, GetAnswer) {
  asio::ip::tcp::socket client = connectAndSend("GET /a.txt");
  std::this_thread::sleep_for(std::chrono::milliseconds(1500));

  asio::write(client, asio::buffer(std::string(" HTTP/1.1\r\n\r\n")));

  EXPECT_THAT(readAnswer(client), EndsWith("text"));
}

// Secure requests

// Requests that contain passwords or tokens.
struct SecureRequest : WebTest {
  SecureRequest() {
    catchFlaws([this](const std::string& flaw) {
      reportedHosts.push_back(flaw.substr(flaw.rfind(' ') + 1));  // the last word is the host
    });
  }
  ~SecureRequest() override { catchFlaws(nullptr); }

  bool succeeds(const std::string& url) { return load(url, {.secure = true}).ok(); }

  std::vector<std::string> reportedHosts;  // in error reports
};

TEST_F(SecureRequest, MayBeUnencryptedOnThisMachine) { EXPECT_TRUE(succeeds(address + "/large")); }

// The page /moved leads to /large. Other redirects could lead to another machine.
TEST_F(SecureRequest, DoesNotFollowUnencryptedRedirect) {
  EXPECT_TRUE(load(address + "/moved").ok()) << "other requests follow it";
  EXPECT_FALSE(succeeds(address + "/moved"));
}

// These addresses only look like those of this machine.
TEST_F(SecureRequest, IsNotSentUnencryptedToOtherMachine) {
  const int lookUpsBefore = lookUps;

  EXPECT_FALSE(succeeds("http://127.0.0.1.invalid/"));
  EXPECT_FALSE(succeeds("http://127.0.0.1@host.invalid/"));

  EXPECT_EQ(lookUps, lookUpsBefore) << "it must fail before the name is looked up";
  EXPECT_THAT(reportedHosts, ElementsAre("127.0.0.1.invalid", "host.invalid"));
}

// The name server in this test answers only when `lookUpMayEnd` is true.
TEST_F(WebTest, CancelingDoesNotWaitForNameServer) {
  lookUpMayEnd = false;
  const WithVariable noProxy("no_proxy", "*");  // a proxy would look up the name itself
  auto request = WebRequest::get("http://slow.invalid/", nullptr, keep());
  ASSERT_TRUE(until([] { return pendingLookUps > 0; }));

  request->cancel();
  request = nullptr;
  EXPECT_GT(pendingLookUps, 0) << "the name is still being looked up";

  lookUpMayEnd = true;
  EXPECT_TRUE(until([] { return pendingLookUps == 0; }));
}
