#include "ui/utility/ServerContent.h"

#include <stdexcept>

#include "model/error/ErrorCode.h"
#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"

ServerContent& ServerContent::of(DisplayObject& placeholder, Send send, Handler show,
                                 AskOptions options) {
  Sprite& screen = *placeholder.parent();
  const Ref<ServerContent> serverContent =
      make<ServerContent>(placeholder, std::move(send), std::move(show), std::move(options));
  Util::fitInto(*serverContent, placeholder.bounds(&screen), Fit::shrink);

  // Ask before it is on the stage, because its arrival there would send the request as well.
  serverContent->ask();
  screen.add(serverContent);
  return *serverContent;
}

ServerContent& ServerContent::forListener(DisplayObject& placeholder, Send send,
                                          AskOptions options) {
  const Handler leaveToListener([] {});
  ServerContent& serverContent =
      of(placeholder, std::move(send), leaveToListener, std::move(options));
  serverContent.isForListener_ = true;
  return serverContent;
}

ServerContent::ServerContent(DisplayObject& placeholder, Send send, Handler show, AskOptions asked)
    : options(std::move(asked)),
      placeholder_(&placeholder),
      send_(std::move(send)),
      show_(std::move(show)) {
  Art::fill(*this, "ServerContent");
  Util::onClick(child<Sprite>("unread").child("retryBtn"), this, &ServerContent::ask);
  on(event::toStage, this, [this] {
    const bool hasFailed = !done_ && !waiting_;
    if (hasFailed) this->ask();
  });
}

void ServerContent::ask() {
  const int request = ++latest_;
  AskOptions asked = options;
  asked.failed = [this, request](DALCEvent& refusal) { onFailure(request, refusal); };
  const auto onSuccess = [this, request](DALCEvent& answer) { onAnswer(request, answer); };
  ::ask(send_(), this, onSuccess, std::move(asked));
  setState({.done = done_, .waiting = true});

  Loop::later(ServerPlugin::TIMEOUT / 1000, this, [this, request] {
    const ServerObject nothing;
    DALCEvent silence(Name{"ANSWER"}, nothing);
    if (waiting_ && request == latest_) onFailure(request, silence);
  });
}

void ServerContent::onAnswer(int request, DALCEvent& answer) {
  show_(answer);
  const bool isLatest = request == latest_;
  // If the listener had shown the answer, it would have called settle(), which changes latest_.
  if (isForListener_ && isLatest) throw std::runtime_error("no listener has shown this answer");
  setState({.done = true, .waiting = waiting_ && !isLatest});
}

void ServerContent::onFailure(int request, DALCEvent& refusal) {
  if (request == latest_) {
    showReason(refusal.error());
    setState({.done = false, .waiting = false});
  }
  if (options.failed) (*options.failed)(refusal);
}

void ServerContent::showReason(int error) {
  const bool mayRetry = !ErrorCode::isFinal(error);
  std::string reason;  // empty for the usual text
  if (!mayRetry) reason = ErrorCode::getErrorMessage(error);
  if (!mayRetry && error == ErrorCode::GUILD_PERMISSIONS) reason = "You don't have access to this.";

  const Sprite& unread = child<Sprite>("unread");
  unread.child("unreadTxt").setVisible(reason.empty());
  unread.child("retryBtn").setVisible(mayRetry);
  Util::verticalAlignTextfield(unread.child<TextField>("reasonTxt"), reason);
}

void ServerContent::settle() {
  ++latest_;  // earlier requests no longer matter, even if they fail
  setState({.done = true, .waiting = false});
}

void ServerContent::setState(const State& state) {
  const bool wasLoading = waiting_ && !done_;
  done_ = state.done;
  waiting_ = state.waiting;

  if (placeholder_) placeholder_->setVisible(done_);
  setVisible(!done_);
  child("loadingIcon").setVisible(waiting_);
  if (waiting_ && !wasLoading) Util::fadeInAfterMoment(&child("loadingIcon"));
  child("unread").setVisible(!waiting_);
}
