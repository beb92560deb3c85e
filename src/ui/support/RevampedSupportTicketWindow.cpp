/*
 * Builds the form for one type of support ticket and posts it to the support URL. The constructor
 * shows the layout of the type, and fillFields() presets it from the saved state. The window's
 * Send button calls sendTicket(), which checks the address, lets createForm() collect the fields
 * and leaves the answer to onReply(). An accepted ticket stores the name and address for the next
 * form and dispatches `complete`, on which the window closes.
 */
#include "ui/support/RevampedSupportTicketWindow.h"

#include <cmath>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/lang/LangBook.h"
#include "model/utility/Conversions.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/net/WebRequest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/Waiting.h"
#include "ui/utility/Clicks.h"
#include "utility/Markup.h"

namespace {

std::string layoutOf(int type) { return "type" + std::to_string(type); }

// Returns the id, or "-1" if there is none.
std::string idOrNone(int id) { return id == 0 ? "-1" : std::to_string(id); }

}  // namespace

std::string SupportTicketWindowContent::getTypeName(int type) {
  static constexpr const char* names[] = {"General Inquiry", "Device Reset & Transfer Support",
                                          "Diamonds Purchase Support"};
  // A new type needs a name above, or the build fails: MAX_TYPE is 2, so there must be three
  // names.
  static_assert(std::size(names) == MAX_TYPE + 1);
  // The type may come from the FAQ file and be out of range, so 3 gives the general title instead
  // of reading past the array.
  return type >= 0 && type <= MAX_TYPE ? names[type] : "SUPPORT";
}

SupportTicketWindowContent::SupportTicketWindowContent(int type) : type_(type) {
  Art::fill(*this, "SupportTicketWindowContent");
  field("descTxt").setMultiline(true);
  for (int each = 0; each <= MAX_TYPE; ++each) child(layoutOf(each)).setVisible(each == type);

  const bool typeExists = find(layoutOf(type));
  if (typeExists) {
    fillFields();
    return;
  }
  // Wait until this window is open, so that the message appears in front of it.
  Loop::nextFrame(this, [type] {
    DialogManager::showError("Error opening support ticket for type: " + std::to_string(type));
  });
}

void SupportTicketWindowContent::fillFields() {
  // Move the fields out of the layout, so that Tab cycles through all fields of the form.
  auto& layout = child<Sprite>(layoutOf(type_));
  while (!layout.empty()) insert(layout.at(0), indexOf(&layout));

  const SaveState& saved = Droskans::SAVE_STATE();
  field("userNameTxt").setText(saved.userName());
  // onReply() stores the address of an accepted ticket, which takes precedence here over the other
  // saved address.
  field("emailTxt").setText(saved.replyAddress().empty() ? saved.email() : saved.replyAddress());
  field("playerNameTxt").setText(saved.lastPlayerName());
  field("playerIDTxt").setText(saved.lastPlayerID());
}

void SupportTicketWindowContent::sendTicket() {
  // Write the trimmed text back, so that the check below and createForm() use the same address.
  field("emailTxt").setText(Util::removeExtraWhiteSpace(field("emailTxt").text()));
  const std::string& email = field("emailTxt").text();
  // An empty address passes, so a ticket can be sent without one.
  if (!email.empty() && !Util::emailIsValid(email))
    return DialogManager::showError("You must enter a valid email address.");

  const auto handler = behindLoading<const WebReply>(this, [this](auto& reply) { onReply(reply); });
  // Without an owner, the request continues if this window closes, and then hides the loading
  // window.
  constexpr const Object* noOwner = nullptr;
  WebRequest::post(Util::cacheBreak(AppInfo::getSupportURL()), createForm(), noOwner, handler,
                   {.secure = true, .service = true});
}

WebRequest::Form SupportTicketWindowContent::createForm() const {
  const SaveState& saved = Droskans::SAVE_STATE();
  WebRequest::Form form{{"type", std::to_string(type_)},
                        {"serverID", idOrNone(saved.serverID())},
                        {"charID", idOrNone(saved.lastCharID())},
                        {"playerID", field("playerIDTxt").text()},
                        {"playerName", field("playerNameTxt").text()},
                        {"email", field("emailTxt").text()},
                        {"name", field("userNameTxt").text()},
                        {"desc", field("descTxt").text()}};

  // Only some types of tickets have these fields.
  for (const std::string key : {"otherPlayerName", "otherPlayerID", "transactionID"}) {
    // If the layout has no such field, the cast of null gives null and the key is left out instead
    // of being sent empty.
    const auto* extra = dynamic_cast<TextField*>(find(key + "Txt"));
    if (extra) form.emplace_back(key, extra->text());
  }
  return form;
}

// If the website accepts the ticket, it replies with its number, or with a number below 1 if it
// doesn't have one. Any other reply is an error message.
void SupportTicketWindowContent::onReply(const WebReply& reply) {
  if (!reply.ok())
    return DialogManager::showError(
        "Failed to send support ticket. Please try again and be sure you are on a stable internet "
        "connection. If you are still having trouble email us directly at " +
        AppInfo::SUPPORT_EMAIL() + ".");

  const double number = toNumber(reply.body);
  // A reply of "123" or "0" is accepted, while text that isn't a number becomes NaN and is shown
  // as the error. The form then stays open with its contents.
  const bool isAccepted = !std::isnan(number);
  if (!isAccepted) return DialogManager::showError(reply.body);

  Droskans::SAVE_STATE().setUserName(field("userNameTxt").text());
  Droskans::SAVE_STATE().setReplyAddress(field("emailTxt").text());
  // This closes the window, so the fields are read before it and only the local number is needed
  // after it.
  dispatch(event::complete);
  if (number > 0)
    DialogManager::showSuccess(LangBook::lookupString("support", "ticket_number", number));
  else
    DialogManager::showSuccess(LangBook::lookupString("support", "ticket_submit"));
}

RevampedSupportTicketWindow::RevampedSupportTicketWindow(int type)
    : BasicWindow({.title = SupportTicketWindowContent::getTypeName(type)}) {
  const auto form = make<SupportTicketWindowContent>(type);
  form->on(event::complete, this, [this] { closeWindow(); });
  setContent(form);
  const auto send = Util::standardButton("StandardGreenButton", "sendBtn", "Send");
  // The handler holds a plain pointer, so the form must remain the window's content for as long as
  // the button can be clicked.
  Util::onClick(*send, this, [form = form.get()] { form->sendTicket(); });
  setBottomContent(send);
}
