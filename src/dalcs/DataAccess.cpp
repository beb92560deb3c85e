#include "dalcs/DataAccess.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "runtime/core/Errors.h"

namespace {

std::vector<DataAccess*>& classes() {
  static auto* classes = new std::vector<DataAccess*>;
  return *classes;
}

struct Waiting {
  Request request;
  Bond owner;  // without it the request keeps its place, or a later one would get its answer
  Handler handler;
  AskOptions options;
};

std::vector<Waiting>& waiting() {
  static auto* requests = new std::vector<Waiting>;
  return *requests;
}

void answerOldest(const DataAccess* access, int action, DALCEvent& answer) {
  auto& requests = waiting();
  const auto oldest = std::ranges::find_if(requests, [&](const Waiting& waiting) {
    return waiting.request.access == access && waiting.request.answer == action;
  });
  if (oldest == requests.end()) return;
  const Waiting asked = std::move(*oldest);
  requests.erase(oldest);

  const bool othersLoad =
      std::ranges::any_of(requests, [](const Waiting& other) { return other.options.loading; });
  if (asked.options.loading && !othersLoad && askHooks().loading) askHooks().loading(false);
  if (!asked.owner.alive()) return;
  if (!answer.esob.has(EsConstants::ACTION_ERROR)) {
    asked.handler(answer);
    return;
  }
  if (askHooks().showErrorCode)
    askHooks().showErrorCode(answer.esob.getInteger(EsConstants::ACTION_ERROR));
  if (asked.options.failed) asked.options.failed();
}

}  // namespace

DataAccess::DataAccess(int id, std::initializer_list<DALCAction> actions)
    : id_(id), actions_(actions) {
  classes().push_back(this);
}

DataAccess* DataAccess::find(int id) {
  for (DataAccess* access : classes()) {
    if (access->id_ == id) return access;
  }
  return nullptr;
}

Request DataAccess::send(int action, ServerObject request, int answer) {
  request.setInteger(EsConstants::ACTION_TYPE, action).setInteger(EsConstants::DALC_ID, id_);
  transport(request);
  return {this, answer};
}

void DataAccess::parse(const ServerObject& message) {
  if (!message.has(EsConstants::ACTION_TYPE)) return;
  const int code = message.getInteger(EsConstants::ACTION_TYPE);
  const auto action = std::ranges::find(actions_, code, &DALCAction::code);
  DALCEvent event(Name{"ANSWER"}, message);
  if (action != actions_.end()) {
    if (action->first) guarded([&] { action->first(message); });
    if (action->event) {
      event.type = *action->event;
      dispatch(event);
    }
  }
  guarded([&] { answerOldest(this, code, event); });
}

void DataAccess::raise(Name event, const ServerObject& esob) {
  DALCEvent raised(event, esob);
  dispatch(raised);
}

void ask(Request request, const Object* owner, Handler handler, AskOptions options) {
  if (options.loading && askHooks().loading) askHooks().loading(true);
  waiting().push_back({request, Bond(owner), std::move(handler), std::move(options)});
}

AskHooks& askHooks() {
  static auto* hooks = new AskHooks;
  return *hooks;
}

void forgetRequests() { waiting().clear(); }
