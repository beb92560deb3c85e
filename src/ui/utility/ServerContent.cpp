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

  // Ask before adding it to the screen. Once a request is pending, the constructor's listener for
  // `toStage` doesn't send another.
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
    if (state_ == State::UNREAD) this->ask();
  });
}

void ServerContent::ask() {
  const int request = ++latest_;  // so that the handlers recognise answers to earlier requests
  AskOptions requestOptions = options;
  requestOptions.failed = [this, request](DALCEvent& refusal) { onFailure(request, refusal); };
  const auto onSuccess = [this, request](DALCEvent& answer) { onAnswer(request, answer); };
  ::ask(send_(), this, onSuccess, std::move(requestOptions));
  setState(isDone() ? State::RELOADING : State::LOADING);

  Loop::later(ServerPlugin::TIMEOUT / 1000, this, [this, request] { onTimeout(request); });
}

void ServerContent::onTimeout(int request) {
  if (!isWaiting() || request != latest_) return;
  // The handlers of failures expect an answer, so pass them an empty one.
  const ServerObject nothing;
  DALCEvent emptyAnswer(Name{"ANSWER"}, nothing);
  onFailure(request, emptyAnswer);
}

void ServerContent::onAnswer(int request, DALCEvent& answer) {
  show_(answer);

  const bool isLatest = request == latest_;
  // If the listener had shown the answer, it would have called settle(), which changes latest_.
  if (isForListener_ && isLatest) throw std::runtime_error("no listener has shown this answer");
  const bool waitsForNewerAnswer = isWaiting() && !isLatest;
  setState(waitsForNewerAnswer ? State::RELOADING : State::SHOWN);
}

void ServerContent::onFailure(int request, DALCEvent& refusal) {
  if (request == latest_) {
    showReason(refusal.error());
    setState(State::UNREAD);
  }
  if (options.failed) (*options.failed)(refusal);
}

void ServerContent::showReason(int error) {
  const bool mayRetry = !ErrorCode::isFinal(error);
  std::string reason;  // if empty, the artwork's own text is shown
  if (!mayRetry) {
    const bool isForbidden = error == ErrorCode::GUILD_PERMISSIONS;
    reason = isForbidden ? "You don't have access to this." : ErrorCode::getErrorMessage(error);
  }

  const Sprite& unread = child<Sprite>("unread");
  unread.child("unreadTxt").setVisible(reason.empty());
  unread.child("retryBtn").setVisible(mayRetry);
  Util::verticalAlignTextfield(unread.child<TextField>("reasonTxt"), reason);  // also sets the text
}

void ServerContent::settle() {
  ++latest_;  // earlier requests no longer matter, even if they fail
  setState(State::SHOWN);
}

void ServerContent::setState(State state) {
  const bool startsLoading = state == State::LOADING && state_ != State::LOADING;
  state_ = state;

  // Show either the data, or one of the two parts of this object.
  if (placeholder_) placeholder_->setVisible(isDone());
  setVisible(!isDone());
  child("loadingIcon").setVisible(state == State::LOADING);
  child("unread").setVisible(state == State::UNREAD);  // the reason, with the retry button
  if (startsLoading) Util::fadeInAfterMoment(&child("loadingIcon"));
}
