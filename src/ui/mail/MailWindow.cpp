/*
 * Shows the inbox as a list of tiles and keeps it in step with the server. An answer from the
 * server goes through setMail(), which sets the menu's indicator, drops messages that aren't
 * offered and rebuilds the tiles. A click on a tile opens the message, marks it as read and asks
 * for the list again. The tile, the list and the opened window share one InboxMessageData, so a
 * change to it by one of them is visible to the others.
 */
#include "ui/mail/MailWindow.h"

#include "dalcs/MailDALC.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/home/HomePageIcon.h"
#include "ui/mail/MailTexts.h"
#include "ui/mail/SpecificInboxMessageWindow.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"
#include "utility/UntrustedText.h"

namespace {

// Lets code that knows only MenuOpeners create the inbox.
const AtStartup registration([] { MenuOpeners::get().mail = [] { return make<MailWindow>(); }; });

class InboxMessageTile : public GameSprite {
 public:
  static constexpr double PITCH = 68;

  explicit InboxMessageTile(std::shared_ptr<InboxMessageData> message)
      : message_(std::move(message)) {
    Art::fill(*this, "InboxMessageTile");
    Util::writeLine(child<TextField>("fromTxt"), Util::plainName(message_->senderString));
    MailTexts::writeHtmlLine(child<TextField>("subjectTxt"), message_->subject);
    child<TextField>("timeSentTxt").setText(MailTexts::age(*message_));
    // The front item is read without another check, so hasItemsToClaim() must imply a list with at
    // least one item. Only that first item is pictured, however many there are.
    if (message_->hasItemsToClaim()) {
      const ItemData& gift = *message_->itemsAttached->front();
      Util::showPicture(child("placeholderGift"), gift.itemRef()->thumbnail());
    }

    for (const char* part : {"opener", "viewBtn", "viewNewBtn"})
      Util::onClick(child(part), this, &InboxMessageTile::onView);
    makeOpenerClickable();
    update();
  }

  void update() override {
    for (const char* name : {"newMC", "viewNewBtn"}) child(name).setVisible(!message_->isOpened);
    for (const char* name : {"openIcon", "viewBtn"}) child(name).setVisible(message_->isOpened);
  }

 private:
  // Makes the tile clickable, except for the area behind a message's Delete button. Otherwise a
  // double click on Delete would also open the next message.
  void makeOpenerClickable() {
    constexpr Color anyColor = 0;
    constexpr double invisible = 0;
    Sprite& opener = child<Sprite>("opener");
    // Measure the area before drawing, so that the new rectangle can't influence its own size.
    const Rect area = opener.bounds();
    opener.handCursor = true;
    opener.graphics().fill(anyColor, invisible);
    opener.graphics().rect(area.x, area.y, area.width, area.height);
  }

  // Only the first view of an unread message reaches the server. The flag is set locally without
  // waiting for an answer, so the tile changes at once and a second click stops at the check
  // above.
  void onView() {
    DialogManager::showDialog(make<SpecificInboxMessageWindow>(message_));
    if (message_->isOpened) return;

    message_->isOpened = true;
    MailDALC::doUpdateReadStatus(message_->messageID);
    update();
    MailWindow::refreshOpen(MailWindow::KEEP_POSITION);
  }

  const std::shared_ptr<InboxMessageData> message_;
};

}  // namespace

MailWindow::MailWindow()
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSlanted, .title = "Inbox"}) {
  const Ref<Sprite> panel = Art::create("InboxMessagePanel");
  // The list lies inside the panel, which becomes the content of the window. The plain pointer is
  // therefore valid only as long as this content stays.
  list_ = &RowList::in(panel->child("placeholderList"), {.pitch = InboxMessageTile::PITCH});
  list_->scrollBar().setVisible(false);
  setContent(panel);

  const auto show = [this](DALCEvent& reply) {
    setMail(InboxMessageData::listFromEsObject(reply.esob));
  };
  serverContent_ =
      &ServerContent::of(panel->child("placeholderList"), MailDALC::doGetMessages, show);
}

void MailWindow::refresh(Scroll scroll, AskOptions options) {
  // The answer arrives later, so setMail() reads the scroll mode from this field. If two calls
  // overlap, the later mode applies to both answers.
  scroll_ = scroll;
  // Don't say that the inbox is empty if its messages couldn't be loaded.
  options.failed = [this] {
    if (!serverContent_->isDone()) content().child("emptyMC").setVisible(false);
  };
  serverContent_->options = std::move(options);
  serverContent_->ask();
}

void MailWindow::refreshOpen(Scroll scroll, AskOptions options) {
  if (auto* inbox = DialogManager::getDialogByClass<MailWindow>())
    inbox->refresh(scroll, std::move(options));
}

bool MailWindow::determineVisibilityOfIndicator(const InboxMessageData::List& messages) {
  // An empty list gives false, because all_of() is true for an empty range.
  return !std::ranges::all_of(messages, &InboxMessageData::isOpened);
}

void MailWindow::showIndicator(bool on) {
  if (const MenuScreen* menu = MenuScreen::current())
    menu->mailBtn().homePageIcon().makeIndicatorVisible(on);
}

void MailWindow::setMail(InboxMessageData::List messages) {
  showIndicator(determineVisibilityOfIndicator(messages));

  std::erase_if(messages, [](const auto& message) { return !message->isOffered(); });
  // With KEEP_POSITION, the list isn't scrolled here before its rows are renewed.
  if (scroll_ == SCROLL_TO_TOP) list_->scrollTo(0);
  // The function that makes the tiles holds its own copy of the list, because the parameter ends
  // with this call. Don't move the list into it, since the lines below still read it.
  list_->renew(int(messages.size()),
               [messages](int i) { return make<InboxMessageTile>(messages[i]); });

  DisplayObject& emptySign = content().child("emptyMC");
  emptySign.setVisible(messages.empty());
  if (messages.empty()) Util::zoomIn(&emptySign);
}
