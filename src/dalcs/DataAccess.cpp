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

  bool matches(const DataAccess* access, int code, const ServerObject& message) const {
    if (request.access != access || (code != request.answer && code != action)) return false;
    if (!options.accepts || message.has(EsConstants::ACTION_ERROR)) return true;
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
  auto match = std::ranges::find_if(requests, [&](const OpenRequest& open) {
    return open.index == ServerPlugin::engine().handled() + 1 && matches(open);
  });
  if (match == requests.end()) match = std::ranges::find_if(requests, matches);
  if (match == requests.end()) return {};
  OpenRequest answered = std::move(*match);
  requests.erase(match);
  return answered;
}

void endLoading(const OpenRequest& asked, bool failed) {
  if (!asked.options.loading) return;
  if (asked.options.keepLoading && !failed && asked.owner.alive())
    askHooks().loading(true);  // restart the timeout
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

// Reports an error to the caller if the answer is malformed. Otherwise the caller would wait
// forever.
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
  // Find the request before calling the listeners, because they may send new requests.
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

void forgetRequests() { std::exchange(openRequests(), {}); }
