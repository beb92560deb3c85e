/*
 * Tests how answers from the server find the requests that wait for them, and what the game shows
 * meanwhile. A sender such as `SampleDALC::get()` returns a request, and `ask()` ties a handler
 * and options to it. Answers come either from the test server, once `settled()` has waited for
 * them, or straight from a test that passes a `reply()` to `parse()`. Hooks of the fixture write
 * windows, error codes and connection events to `heard`, so one list shows the order in which
 * things happened.
 */
#include "dalcs/DataAccess.h"
#include "dalcs/XmlDALC.h"
#include "es/EsConstants.h"
#include "model/error/ErrorCode.h"
#include "runtime/net/Hash.h"
#include "tests/server/Playground.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty, testing::Test;

namespace {

// Sends two kinds of requests, which the tests answer themselves. Tests that need real answers use
// XmlDALC, which works without logging in.
class SampleDALC : public DALC<SampleDALC, 26> {
 public:
  // Two actions let the tests check that an answer is matched by its action and not just by its
  // class.
  static constexpr Action GET{1, "GET"}, PUT{2};
  static inline DataAccess access{CLASS_ID};
  static constexpr Sender<> get{GET}, put{PUT};
};

struct Screen : Object {
  // Answers without "n" are recorded as 0, so even a wrong call of this handler leaves a trace in
  // `replies`.
  void onReply(DALCEvent& event) { replies.push_back(event.esob.getInteger("n", 0)); }
  std::vector<int> replies;
};

ServerObject reply(int n, const DALCAction& action = SampleDALC::GET) {
  return ServerObject().setInteger(ACTION_TYPE, action.code).setInteger("n", n);
}

// All tests share a server and the program's only connection, so each test logs in and disconnects.
struct RequestsTest : Test {
  static void SetUpTestSuite() {
    server = make<Server>(Settings::isolated());
    ServerPlugin::init(7, "salt");
    // These listeners have no owner because they serve the whole suite, while each test has its
    // own `screen`.
    ServerPlugin::engine().on(event::connectionClosed, nullptr, [] { heard.push_back("closed"); });
    ServerPlugin::engine().on(event::unreachable, nullptr, [] { heard.push_back("unreachable"); });
    // Both hooks only take notes. An error code is noted as plain digits, which tells it apart
    // from the notes of `failed` handlers.
    askHooks() = {.loading = [](bool on) { heard.push_back(on ? "loading" : "loaded"); },
                  .showErrorCode = [](int code, bool) { heard.push_back(std::to_string(code)); }};
  }
  static void TearDownTestSuite() { server = nullptr; }
  void SetUp() override {
    ServerPlugin::connect(contentAddress(*server) + "ServerWeb.xml");
    ASSERT_TRUE(until([] { return ServerPlugin::engine().connected(); }));
    ServerPlugin::login("Login");
    ASSERT_TRUE(settled());
  }
  void TearDown() override {
    // Disconnecting twice would report an unreachable server, and some tests have already
    // disconnected.
    if (ServerPlugin::engine().connected()) ServerPlugin::disconnect();
    server->control("silence off");
    // This comes last because disconnecting adds "closed", which the next test would otherwise
    // find in the shared list.
    heard.clear();
  }
  // Waits until the server has finished all requests.
  static bool settled() {
    // This is about the connection and not about handlers: it also becomes true after a request
    // that the server has ignored.
    return until([] { return !ServerPlugin::engine().busy(); });
  }

  static inline Ref<Server> server;
  static inline std::vector<std::string> heard;  // what the game shows, and what the tests note
  Ref<Screen> screen = make<Screen>();
};

}  // namespace

// The fixture notes when the loading window appears and disappears.
TEST_F(RequestsTest, AnswerReachesListenersBeforeCaller) {
  XmlDALC::on(XmlDALC::GET_XMLS, screen, [] { heard.push_back("listener"); });

  ask(XmlDALC::doGetXMLs(), screen, [](DALCEvent& event) {
    EXPECT_TRUE(event.esob.has(XMLS));
    heard.push_back("caller");
  });

  // The window opens within `ask()`, before any answer can be handled. Once the answer is there,
  // the window closes first, then listeners run, and the caller comes last.
  EXPECT_THAT(heard, ElementsAre("loading"));
  EXPECT_TRUE(settled());
  EXPECT_THAT(heard, ElementsAre("loading", "loaded", "listener", "caller"));
}

TEST_F(RequestsTest, ErrorIsShownInsteadOfCallingHandler) {
  refuseNext(*server, ErrorCode::SERVER_MAINTENANCE);

  // Without the loading window, `heard` contains just the error code and then the note of
  // `failed`, in this order.
  ask(XmlDALC::doGetXMLs(), screen.get(), &Screen::onReply,
      {.loading = false, .failed = [] { heard.push_back("failed"); }});

  EXPECT_TRUE(settled());
  EXPECT_THAT(heard, ElementsAre(std::to_string(ErrorCode::SERVER_MAINTENANCE), "failed"));
  EXPECT_THAT(screen->replies, IsEmpty());
}

TEST_F(RequestsTest, AnswerGoesToOldestRequestOfItsKind) {
  const auto second = make<Screen>();
  ask(SampleDALC::get(), screen.get(), &Screen::onReply);
  ask(SampleDALC::put(), second.get(), &Screen::onReply);
  ask(SampleDALC::get(), second.get(), &Screen::onReply);

  // Order matters only among requests with the same action. Answers 1 and 2 go to the two GET
  // requests in turn, and 3 goes to the PUT request, although that was sent before the second GET.
  SampleDALC::parse(reply(1, SampleDALC::GET));
  SampleDALC::parse(reply(2, SampleDALC::GET));
  SampleDALC::parse(reply(3, SampleDALC::PUT));

  EXPECT_THAT(screen->replies, ElementsAre(1));
  EXPECT_THAT(second->replies, ElementsAre(2, 3));
}

TEST_F(RequestsTest, AnswerForClosedScreenIsNotPassedToAnother) {
  auto closed = make<Screen>();
  ask(SampleDALC::get(), closed.get(), &Screen::onReply);
  ask(SampleDALC::get(), screen.get(), &Screen::onReply);
  // The request outlives its screen and keeps its place in the queue. It uses up answer 1, so that
  // answer 2 reaches the other screen.
  closed = nullptr;

  SampleDALC::parse(reply(1));
  SampleDALC::parse(reply(2));

  EXPECT_THAT(screen->replies, ElementsAre(2));
}

TEST_F(RequestsTest, LoadingWindowStaysOpenUntilAllRequestsAreAnswered) {
  ask(SampleDALC::get(), screen.get(), &Screen::onReply);
  ask(SampleDALC::put(), screen.get(), &Screen::onReply);

  SampleDALC::parse(reply(1, SampleDALC::GET));
  // Each `ask()` calls the hook, but the first answer doesn't close the window, because the PUT
  // request is still waiting.
  EXPECT_THAT(heard, ElementsAre("loading", "loading"));

  SampleDALC::parse(reply(2, SampleDALC::PUT));
  EXPECT_THAT(heard, ElementsAre("loading", "loading", "loaded"));
}

TEST_F(RequestsTest, AnswerToEarlierRequestIsIgnored) {
  SampleDALC::get();  // without ask(), so nobody waits for its answer
  ask(SampleDALC::get(), screen.get(), &Screen::onReply);

  // The request that nobody waits for still counts as the oldest one, so it takes answer 1.
  SampleDALC::parse(reply(1));
  SampleDALC::parse(reply(2));

  EXPECT_THAT(screen->replies, ElementsAre(2));
}

TEST_F(RequestsTest, RequestWaitsForAnswerThatItAccepts) {
  const auto isEven = [](const ServerObject& answer) { return answer.getInteger("n") % 2 == 0; };
  // Answer 1 is odd, so the request passes it over and keeps waiting. Answer 2 is even and ends
  // the wait.
  ask(SampleDALC::get(), screen.get(), &Screen::onReply, {.accepts = isEven});

  SampleDALC::parse(reply(1));
  SampleDALC::parse(reply(2));

  EXPECT_THAT(screen->replies, ElementsAre(2));
}

TEST_F(RequestsTest, RequestSentDuringPushIsNotAnsweredByIt) {
  // The listener runs while `parse()` is still handling the push, so the new request already
  // exists before that call returns. It must wait for a later answer.
  SampleDALC::once(SampleDALC::GET, screen,
                   [&] { ask(SampleDALC::get(), screen.get(), &Screen::onReply); });

  SampleDALC::parse(reply(1));  // a push, because there was no request

  EXPECT_THAT(screen->replies, IsEmpty());
}

TEST_F(RequestsTest, CallerCanShowErrorItself) {
  ask(SampleDALC::get(), screen.get(), &Screen::onReply,
      {.showError = false, .failed = [](DALCEvent& answer) {
         heard.push_back("own " + std::to_string(answer.error()));
       }});

  // An answer with ACTION_ERROR goes to `failed` instead of `onReply`. The window has closed by
  // then, and `showError = false` keeps a plain "25" out of the list.
  SampleDALC::parse(reply(0).setInteger(ACTION_ERROR, 25));

  EXPECT_THAT(heard, ElementsAre("loading", "loaded", "own 25"));
}

// `keepLoading` leaves it to the handler to close the loading window, but only after a success.
TEST_F(RequestsTest, ErrorAlwaysClosesLoadingWindow) {
  ask(SampleDALC::get(), screen.get(), &Screen::onReply, {.keepLoading = true, .showError = false});

  SampleDALC::parse(reply(0).setInteger(ACTION_ERROR, 25));

  EXPECT_THAT(heard, ElementsAre("loading", "loaded"));
}

TEST_F(RequestsTest, AnswerIsAppliedEvenIfScreenHasClosed) {
  ask(SampleDALC::get(), screen.get(), &Screen::onReply,
      {.loading = false, .apply = [] { heard.push_back("applied"); }});
  // Ending the bonds silences `onReply`, which belongs to the screen, but not `apply`.
  screen->endBonds();  // as when it closes

  SampleDALC::parse(reply(1));

  EXPECT_THAT(heard, ElementsAre("applied"));
  EXPECT_THAT(screen->replies, IsEmpty());
}

// The server ignores the first request, rejects the second one and answers the third one.
TEST_F(RequestsTest, LostAnswerIsNotMistakenForAnother) {
  const auto request = [&](const std::string& name) {
    const auto onAnswer = [name] { heard.push_back(name + " answered"); };
    const auto onRejection = [name] { heard.push_back(name + " rejected"); };
    ask(XmlDALC::doGetXMLs(), screen, onAnswer,
        {.loading = false, .showError = false, .failed = onRejection});
  };
  server->control("silence on");
  request("first");
  // The first request has left the connection by now, but its caller has heard nothing. The next
  // rejection must not be taken for its answer.
  EXPECT_TRUE(settled());
  server->control("silence off");
  refuseNext(*server, ErrorCode::SERVER_MAINTENANCE);

  request("second");
  request("third");

  EXPECT_TRUE(settled());
  EXPECT_THAT(heard, ElementsAre("second rejected", "third answered"));
}

TEST_F(RequestsTest, RequestEndsWithConnection) {
  ask(SampleDALC::get(), screen.get(), &Screen::onReply);

  ServerPlugin::disconnect();
  // The connection took the waiting request with it, so this late answer finds no handler, and no
  // "loaded" is noted either.
  SampleDALC::parse(reply(1));

  EXPECT_THAT(heard, ElementsAre("loading", "closed"));
  EXPECT_THAT(screen->replies, IsEmpty());
}

TEST_F(RequestsTest, NothingIsSentWithoutConnection) {
  ServerPlugin::disconnect();

  SampleDALC::get();

  EXPECT_FALSE(ServerPlugin::engine().busy());
}

TEST_F(RequestsTest, DisconnectingWithoutConnectionReportsUnreachableServer) {
  ServerPlugin::disconnect();
  // Removes the "closed" of the first call, so that only the effect of the second one is checked.
  heard.clear();

  ServerPlugin::disconnect();

  EXPECT_THAT(heard, ElementsAre("unreachable"));
}

TEST_F(RequestsTest, WaitingForAnsweredRequestThrows) {
  const Request request = XmlDALC::doGetXMLs();
  EXPECT_TRUE(settled());

  // The answer has already passed, so a handler attached now would wait in vain. `ask()` throws
  // before it opens the loading window, which is why `heard` stays empty.
  EXPECT_THROW(ask(request, screen.get(), &Screen::onReply), std::logic_error);
  EXPECT_THAT(heard, IsEmpty());
}

TEST_F(RequestsTest, DateFollowsServerClockInsteadOfMachines) {
  const double date = 1'700'000'000'000;
  ServerPlugin::setDate(date, "1.1");

  // The date advances with the time that the loop has run: 1'700'000'000'000 + 1500 milliseconds.
  // Setting the wall clock to 5 afterwards changes nothing.
  Loop::step(1500);
  Loop::setWallClock(5);  // somebody changes the machine's clock

  EXPECT_EQ(ServerPlugin::getDate(), date + 1500);
  EXPECT_EQ(ServerPlugin::getVersion(), "1.1");
}

TEST_F(RequestsTest, GlobalTimerTicksEverySecond) {
  int seconds = 0;
  ServerPlugin::globalTimer().on(event::timer, screen, [&] { ++seconds; });

  // 10'000 milliseconds make ten ticks, even when they pass in a single step.
  Loop::step(10'000);

  EXPECT_EQ(seconds, 10);
}

TEST_F(RequestsTest, HashIncludesSalt) {
  EXPECT_EQ(md5(""), "d41d8cd98f00b204e9800998ecf8427e");
  // The salt given to `init()` in SetUpTestSuite is appended to the text, so "pets" is hashed as
  // "petssalt".
  EXPECT_EQ(ServerPlugin::generateHash("pets"), md5("petssalt"));
}
