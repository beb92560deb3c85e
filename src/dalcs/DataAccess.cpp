#include "dalcs/DataAccess.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "runtime/core/Errors.h"

namespace {

constexpr int UNREADABLE = -1;  // no code of the server's, so its message is the general one

std::vector<DataAccess*>& classes() {
  static auto* classes = new std::vector<DataAccess*>;
  return *classes;
}

// Every request keeps its place until it is answered, also one that nobody waits for: a later one
// would get its answer.
struct OpenRequest {
  Request request;
  int action;
  Bond owner{nullptr};
  std::optional<Handler> handler{};  // none without ask()
  AskOptions options{.loading = false, .showError = false};
  int place = ServerPlugin::engine().sent() + 1;  // among all messages of the connection

  bool takes(const DataAccess* access, int code, const ServerObject& message) const {
    if (request.access != access || (code != request.answer && code != action)) return false;
    if (!options.accepts || message.has(EsConstants::ACTION_ERROR)) return true;
    try {
      return options.accepts(message);
    } catch (const std::exception&) {  // whoever waits must hear that something is wrong
      return true;
    }
  }
};

std::vector<OpenRequest>& openRequests() {
  static auto* requests = new std::vector<OpenRequest>;
  return *requests;
}

// Answers do not say which request they belong to, but the server works on one after the other and
// tells when it has finished. What it sends without being asked goes to the oldest.
std::optional<OpenRequest> closeAnswered(const DataAccess* access, int code,
                                         const ServerObject& message) {
  auto& requests = openRequests();
  const auto takes = [&](const OpenRequest& open) { return open.takes(access, code, message); };
  auto taker = std::ranges::find_if(requests, [&](const OpenRequest& open) {
    return open.place == ServerPlugin::engine().handled() + 1 && takes(open);
  });
  if (taker == requests.end()) taker = std::ranges::find_if(requests, takes);
  if (taker == requests.end()) return {};
  OpenRequest answered = std::move(*taker);
  requests.erase(taker);
  return answered;
}

void endLoading(const OpenRequest& asked, bool refused) {
  if (!asked.options.loading) return;
  if (asked.options.keepLoading && !refused && asked.owner.alive())
    askHooks().loading(true);  // with a new time-out
  else if (std::ranges::none_of(openRequests(), [](auto& open) { return open.options.loading; }))
    askHooks().loading(false);
}

void deliver(const OpenRequest& asked, DALCEvent& answer) {
  const AskOptions& options = asked.options;
  if (!answer.esob.has(EsConstants::ACTION_ERROR)) {
    if (options.apply) (*options.apply)(answer);
    if (asked.handler && asked.owner.alive()) (*asked.handler)(answer);
  } else if (asked.owner.alive()) {
    if (options.showError) askHooks().showErrorCode(answer.error(), options.loading);
    if (options.failed) (*options.failed)(answer);
  }
}

// To whoever waits, an answer that can't be read is a refusal: else nothing would happen at all.
void deliverOrFail(const OpenRequest& asked, DALCEvent& answer) {
  bool delivered = false;
  guarded([&] {
    deliver(asked, answer);
    delivered = true;
  });
  if (delivered) return;
  const ServerObject refusal = ServerObject().setInteger(EsConstants::ACTION_ERROR, UNREADABLE);
  DALCEvent failure(answer.type, refusal);
  guarded([&] {
    endLoading(asked, true);
    if (!answer.esob.has(EsConstants::ACTION_ERROR)) deliver(asked, failure);
  });
}

}  // namespace

int DALCEvent::error() const {
  try {
    return esob.getInteger(EsConstants::ACTION_ERROR, 0);
  } catch (const std::exception&) {  // a refusal all the same
    return UNREADABLE;
  }
}

DataAccess::DataAccess(int id, void (*first)(int action, const ServerObject& message))
    : id_(id), first_(first) {
  classes().push_back(this);
}

DataAccess* DataAccess::find(int id) {
  for (DataAccess* access : classes()) {
    if (access->id_ == id) return access;
  }
  return nullptr;
}

Request DataAccess::send(const DALCAction& action, ServerObject request, const DALCAction& answer) {
  learn(action);
  learn(answer);
  request.setInteger(EsConstants::ACTION_TYPE, action.code).setInteger(EsConstants::DALC_ID, id_);
  static unsigned count = 0;
  const Request sent{this, answer.code, ++count};
  openRequests().push_back({sent, action.code});
  transport(request);
  return sent;
}

void DataAccess::parse(const ServerObject& message) {
  if (!message.has(EsConstants::ACTION_TYPE)) return;
  const int code = message.getInteger(EsConstants::ACTION_TYPE);
  // Before the listeners run: what they ask for is not answered by this message.
  std::optional<OpenRequest> asked;
  guarded([&] {
    asked = closeAnswered(this, code, message);
    if (asked) endLoading(*asked, message.has(EsConstants::ACTION_ERROR));
  });
  DALCEvent event(Name{"ANSWER"}, message);
  if (first_) guarded([&] { first_(code, message); });
  if (const auto raised = events_.find(code); raised != events_.end()) {
    event.type = raised->second;
    dispatch(event);
  }
  if (asked) deliverOrFail(*asked, event);
}

void ask(Request request, const Object* owner, Handler handler, AskOptions options) {
  const auto open = std::ranges::find(openRequests(), request.number,
                                      [](const OpenRequest& open) { return open.request.number; });
  if (open == openRequests().end()) throw std::logic_error("the answer has come before ask()");
  open->owner = Bond(owner);
  open->handler = std::move(handler);
  open->options = std::move(options);
  if (open->options.loading) askHooks().loading(true);
}

AskHooks& askHooks() {
  static auto* hooks = new AskHooks;
  return *hooks;
}

void forgetRequests() { std::exchange(openRequests(), {}); }
