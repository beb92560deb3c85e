#include "dalcs/DataAccess.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "runtime/core/Errors.h"

namespace {

constexpr int UNREADABLE = -1;  // not a server code, so players see the general message

std::vector<DataAccess*>& classes() {
  static auto* classes = new std::vector<DataAccess*>;
  return *classes;
}

// A request that hasn't been answered yet. It is kept even if nobody is waiting for the answer.
// Otherwise, a later request would receive that answer.
struct OpenRequest {
  Request request;
  int action;
  Bond owner{nullptr};
  std::optional<Handler> handler{};  // empty until ask() is called
  AskOptions options{.loading = false, .showError = false};
  int index = ServerPlugin::engine().sent() + 1;  // position among the messages of this connection

  // True if this is the request that the server is currently handling.
  bool isCurrent() const { return index == ServerPlugin::engine().handled() + 1; }

  // True if the message may be the answer to this request.
  bool matches(const DataAccess* access, int code, const ServerObject& message) const {
    const bool sameAction = code == request.answer || code == action;
    if (request.access != access || !sameAction) return false;

    const bool isError = message.has(EsConstants::ACTION_ERROR);
    if (isError || !options.accepts) return true;
    try {
      return options.accepts(message);
    } catch (const std::exception&) {  // deliver the message, so that the caller notices the error
      return true;
    }
  }
};

std::vector<OpenRequest>& openRequests() {
  static auto* requests = new std::vector<OpenRequest>;
  return *requests;
}

// Finds the request that a message answers, and removes it from the list. Messages don't identify
// their request, so this prefers the one that the server is currently handling.
std::optional<OpenRequest> closeAnswered(const DataAccess* access, int code,
                                         const ServerObject& message) {
  auto& requests = openRequests();
  const auto matches = [&](const OpenRequest& open) { return open.matches(access, code, message); };
  const auto isCurrentMatch = [&](const OpenRequest& open) {
    return open.isCurrent() && matches(open);
  };
  auto match = std::ranges::find_if(requests, isCurrentMatch);
  if (match == requests.end()) match = std::ranges::find_if(requests, matches);
  if (match == requests.end()) return {};

  OpenRequest answered = std::move(*match);
  requests.erase(match);
  return answered;
}

// The loading window is already open, so showing it again only restarts its timeout.
void restartLoadingTimeout() { askHooks().loading(true); }

// Updates the loading window after an answer. It stays open as long as another request needs it.
void endLoading(const OpenRequest& asked, const ServerObject& answer) {
  if (!asked.options.loading) return;

  const bool failed = answer.has(EsConstants::ACTION_ERROR);
  const bool handlerClosesIt = asked.options.keepLoading && !failed && asked.owner.alive();
  const bool isNeeded =
      std::ranges::any_of(openRequests(), [](auto& open) { return open.options.loading; });
  if (handlerClosesIt)
    restartLoadingTimeout();
  else if (!isNeeded)
    askHooks().loading(false);
}

unsigned nextRequestNumber() {
  static unsigned last = 0;
  return ++last;
}

void deliver(const OpenRequest& asked, DALCEvent& answer) {
  const AskOptions& options = asked.options;
  const bool successful = !answer.esob.has(EsConstants::ACTION_ERROR);
  if (successful) {
    if (options.apply) (*options.apply)(answer);
    if (asked.handler && asked.owner.alive()) (*asked.handler)(answer);
  } else if (asked.owner.alive()) {
    if (options.showError) askHooks().showErrorCode(answer.error(), options.loading);
    if (options.failed) (*options.failed)(answer);
  }
}

// Reports an error to the caller instead of an answer that its handler couldn't read.
void deliverFailure(const OpenRequest& asked, const DALCEvent& answer) {
  const ServerObject error = ServerObject().setInteger(EsConstants::ACTION_ERROR, UNREADABLE);
  endLoading(asked, error);  // the handler may not have closed the loading window

  const bool alreadyReported = answer.esob.has(EsConstants::ACTION_ERROR);
  if (alreadyReported) return;
  DALCEvent failure(answer.type, error);
  deliver(asked, failure);
}

// Delivers the answer, or an error if the answer is malformed. Otherwise the caller would wait
// forever.
void deliverOrFail(const OpenRequest& asked, DALCEvent& answer) {
  bool delivered = false;
  guarded([&] {
    deliver(asked, answer);
    delivered = true;
  });
  if (!delivered) guarded([&] { deliverFailure(asked, answer); });
}

}  // namespace

int DALCEvent::error() const {
  try {
    return esob.getInteger(EsConstants::ACTION_ERROR, 0);
  } catch (const std::exception&) {  // malformed, but still an error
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
  // parse() dispatches the events of these actions.
  learn(action);
  learn(answer);

  request.setInteger(EsConstants::ACTION_TYPE, action.code).setInteger(EsConstants::DALC_ID, id_);
  const Request sent{.access = this, .answer = answer.code, .number = nextRequestNumber()};
  openRequests().push_back({sent, action.code});
  transport(request);
  return sent;
}

void DataAccess::parse(const ServerObject& message) {
  if (!message.has(EsConstants::ACTION_TYPE)) return;
  const int code = message.getInteger(EsConstants::ACTION_TYPE);

  // Find the request first, because the functions that are called below may send new ones.
  const std::optional<OpenRequest> asked = closeAnswered(this, code, message);
  if (asked) guarded([&] { endLoading(*asked, message); });

  // The class itself comes first, then the listeners, and then whoever has sent the request.
  if (first_) guarded([&] { first_(code, message); });
  const auto type = events_.find(code);
  const bool hasEvent = type != events_.end();
  DALCEvent event(hasEvent ? type->second : Name{"ANSWER"}, message);
  if (hasEvent) dispatch(event);
  if (asked) deliverOrFail(*asked, event);
}

void ask(Request request, const Object* owner, Handler handler, AskOptions options) {
  const auto open = std::ranges::find(openRequests(), request.number,
                                      [](const OpenRequest& open) { return open.request.number; });
  if (open == openRequests().end())
    throw std::logic_error("ask() must be called before the answer arrives");

  open->owner = Bond(owner);
  open->handler = std::move(handler);
  open->options = std::move(options);
  if (open->options.loading) askHooks().loading(true);
}

AskHooks& askHooks() {
  static auto* hooks = new AskHooks;
  return *hooks;
}

void forgetRequests() {
  // Destroy the requests only after the list is empty, because their handlers may own objects.
  const std::vector<OpenRequest> forgotten = std::exchange(openRequests(), {});
}
