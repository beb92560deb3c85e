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
  serverContent->ask();
  screen.add(serverContent);
  return *serverContent;
}

ServerContent& ServerContent::forListener(DisplayObject& placeholder, Send send,
                                          AskOptions options) {
  ServerContent& serverContent = of(
      placeholder, std::move(send), [] {}, std::move(options));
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
    if (!done_ && !waiting_) this->ask();
  });
}

void ServerContent::ask() {
  const int number = ++latest_;
  const auto fail = [this, number](DALCEvent& refusal) {
    if (number == latest_) {
      showReason(refusal.error());
      setState(false, false);
    }
    if (options.failed) (*options.failed)(refusal);
  };
  AskOptions asked = options;
  asked.failed = fail;
  const auto take = [this, number](DALCEvent& answer) {
    show_(answer);
    if (isForListener_ && number == latest_)
      throw std::runtime_error("no listener has shown this answer");
    setState(true, waiting_ && number != latest_);
  };
  ::ask(send_(), this, take, std::move(asked));
  setState(done_, true);
  Loop::later(ServerPlugin::TIMEOUT / 1000, this, [this, number, fail] {
    const ServerObject nothing;
    DALCEvent silence(Name{"ANSWER"}, nothing);
    if (waiting_ && number == latest_) fail(silence);
  });
}

void ServerContent::showReason(int error) {
  const Sprite& unread = child<Sprite>("unread");
  const bool final = ErrorCode::isFinal(error);
  const std::string reason = !final ? ""
                             : error == ErrorCode::GUILD_PERMISSIONS
                                 ? "You don't have access to this."
                                 : ErrorCode::getErrorMessage(error);
  unread.child("unreadTxt").setVisible(reason.empty());
  unread.child("retryBtn").setVisible(!final);
  Util::verticalAlignTextfield(unread.child<TextField>("reasonTxt"), reason);
}

void ServerContent::settle() {
  ++latest_;
  setState(true, false);
}

void ServerContent::setState(bool done, bool waiting) {
  const bool wasWaiting = waiting_ && !done_;
  done_ = done;
  waiting_ = waiting;
  if (placeholder_) placeholder_->setVisible(done);
  setVisible(!done);
  child("loadingIcon").setVisible(waiting);
  if (waiting && !wasWaiting) Util::fadeInAfterMoment(&child("loadingIcon"));
  child("unread").setVisible(!waiting);
}
