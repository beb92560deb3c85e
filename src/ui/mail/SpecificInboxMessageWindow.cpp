/*
 * Shows one message with its text, picture and items, and carries out what its buttons offer. The
 * content object lays out the message once, while the window derives its buttons from the
 * message's type and state. Claiming and answering an invitation end in the same two handlers:
 * onClaimed() replaces the window by a new one for the same message, and onRefused() reports the
 * error. Since the buttons are chosen only in the constructor, a changed message needs a new
 * window. Changes to the message are followed by a refresh of the inbox, if it is open.
 */
#include "ui/mail/SpecificInboxMessageWindow.h"

#include "dalcs/MailDALC.h"
#include "model/character/PlayerSession.h"
#include "model/character/Reward.h"
#include "model/error/ErrorCode.h"
#include "model/job/JobBook.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/DisplayAsset.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/WebPage.h"
#include "ui/item/Inspect.h"
#include "ui/item/ItemListWindow.h"
#include "ui/mail/MailTexts.h"
#include "ui/mail/MailWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/support/RevampedSupportTicketWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"
#include "utility/UntrustedText.h"

namespace {

// One item of a message with its icon and quantity, such as "x5". A click on any part of the tile
// inspects the item.
class MailItemLootTile : public GameSprite {
 public:
  explicit MailItemLootTile(const ItemData& item) {
    Art::fill(*this, "MailItemLootTile");
    Util::showPicture(child("placeholderIcon"), item.itemRef()->icon());
    child<TextField>("qtyTxt").setText("x" + Util::numberFormat(item.qty()));
    inspectOnClick(*this, item.itemRef(), item.qty());
  }
};

class SpecificInboxMessageWindowContent : public GameSprite {
 public:
  explicit SpecificInboxMessageWindowContent(const InboxMessageData& message) {
    Art::fill(*this, "SpecificInboxMessageWindowContent");
    showHeader(message);

    // The drawing contains two layouts, one of them with room for items.
    if (message.hasItemsToClaim()) {
      // Remove the unused layout rather than filling both. Each layout has its own
      // "placeholderBody", so the body must go into the one that stays.
      child("plainMC").detach();
      Sprite& layout = child<Sprite>("giftMC");
      showBody(layout.child("placeholderBody"), message);
      showItems(layout, *message.itemsAttached);
    } else {
      child("giftMC").detach();
      showBody(child<Sprite>("plainMC").child("placeholderBody"), message);
    }
  }

 private:
  static constexpr double ITEM_BUFFER = 20;  // minimum distance between two items
  static constexpr double GAP = 8;           // below the text and the picture

  void showHeader(const InboxMessageData& message) {
    MailTexts::writeHtmlLine(child<TextField>("subjectTxt"), message.subject);

    auto& from = child<TextField>("fromTxt");
    auto& date = child<TextField>("dateTxt");
    const std::string age = MailTexts::age(message);
    // The date follows directly after the sender, so the sender must be written before its text
    // width is read. If the sender starts at 10 and is 90 wide, the date starts at 102.
    Util::writeLine(from, Util::plainName(message.senderString) + ": ");
    // An unknown date gives an empty age, and then " ago" must not stand alone.
    date.setText(age.empty() ? "" : age + " ago");
    date.setX(from.x() + from.textWidth() + 2);
  }

  // Shows the text below the picture. Links in the text can't be clicked.
  void showBody(DisplayObject& area, const InboxMessageData& message) {
    constexpr double lineHeight = 22;
    RowList& list = RowList::in(area, {.pitch = lineHeight, .centered = true});
    auto& text = child<TextField>("bodyTxt");
    text.mouseEnabled = false;
    // Set the width and the text before reading the text height, which depends on both. A text
    // that is 100 high gets a field of 108.
    text.setWidth(list.panel().width());
    text.setHtmlText(message.innerTextMessage);
    text.setHeight(text.textHeight() + GAP);

    if (message.imageUrl.empty())
      showRows(list, {&text});
    else
      loadPicture(list, text, message.imageUrl);
  }

  // Shows a loading circle above the text until the picture has loaded.
  static void loadPicture(RowList& list, TextField& text, const std::string& url) {
    // The text can be read while the picture is loading, and moves down or up when the circle is
    // replaced.
    showRows(list, {Art::create("LoadingCircle"), &text});
    const Ref<DisplayAsset> picture = AssetLoader::getDisplayAsset(url);
    // The callback runs after this function has returned, so it holds its own references to the
    // picture and the text. It has only a plain reference to the list, which is why the list is
    // given as the owner.
    whenLoaded(picture, &list, [picture, &list, text = Ref(&text)] {
      // A picture without a width counts as failed, which also prevents a division by zero below.
      // Then only the text remains.
      const bool hasLoaded = picture && picture->width() > 0;
      if (!hasLoaded) return showRows(list, {text});

      // Fit the picture to the width of the list. A picture 400 wide in a list 300 wide gets the
      // scale 0.75, and a smaller one is enlarged. Do this before showRows(), which reads the
      // height.
      picture->setScale(list.panel().width() / picture->width());
      showRows(list, {picture, text});
    });
  }

  static void showRows(RowList& list, const std::vector<Ref<DisplayObject>>& rows) {
    list.setRows(
        int(rows.size()), [rows](int i) { return rows[i]; },
        [&rows](int i) { return rows[i]->height() + GAP; });
    // The list is at its start and its end at once only if all rows are visible, so there is
    // nothing to scroll.
    const bool fits = list.atStart() && list.atEnd();
    list.scrollBar().setVisible(!fits);
  }

  static void showItems(Sprite& layout, const ItemList& items) {
    std::vector<Ref<DisplayObject>> tiles;
    double pitch = 0;
    for (const Ref<ItemData>& item : items) {
      tiles.push_back(make<MailItemLootTile>(*item));
      // The widest tile sets the distance for all of them. Tiles 60 and 80 wide give a pitch of
      // 100.
      pitch = std::max(pitch, tiles.back()->width() + ITEM_BUFFER);
    }

    // If the items don't fit, the list is narrower and has arrows beside it.
    const bool fit = pitch * tiles.size() <= layout.child("placeholderItems").width();
    DisplayObject& place = layout.child(fit ? "placeholderItems" : "placeholderManyItems");
    if (!fit) {
      // Adjust the distance so that no item is cut off at the edge.
      const double visibleItems = std::floor(place.width() / pitch);
      pitch = place.width() / visibleItems;
    }

    RowList& list = RowList::in(place, {.pitch = pitch, .horizontal = true, .centered = true});
    list.useArrows(layout.child("leftBtn"), layout.child("rightBtn"), 1);
    list.setRows(std::move(tiles));
  }
};

}  // namespace

SpecificInboxMessageWindow::SpecificInboxMessageWindow(std::shared_ptr<InboxMessageData> message)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSmall, .title = "Message"}),
      message_(std::move(message)) {
  setContent(make<SpecificInboxMessageWindowContent>(*message_));
  showButtons();
}

// Items to claim take precedence over the type. Such a message offers no Delete button, so its
// items can't be thrown away by mistake. Types that aren't listed lead to the support window and
// can't be deleted here either.
SpecificInboxMessageWindow::Choices SpecificInboxMessageWindow::choices() const {
  using W = SpecificInboxMessageWindow;
  const Choice discard{"Delete", &W::deleteMessage};
  if (message_->hasItemsToClaim()) return {.green = {"Claim", &W::claim}};

  switch (message_->messageType) {
    case InboxMessageData::MESSAGE_NONE:
    case InboxMessageData::MESSAGE_ITEMS:
      return {.red = discard};
    case InboxMessageData::MESSAGE_GUILD_INVITE:
      // onClaimed() sets this flag after Decline as well as after Accept, so it means "answered"
      // here.
      if (message_->rewardsClaimed) return {.red = discard};  // has been answered
      return {.green = {"Accept", &W::accept}, .red = {"Decline", &W::decline}};
    case InboxMessageData::MESSAGE_GO_NOW:
      return {.green = {"Go Now", &W::goNow}, .red = discard};
    case InboxMessageData::MESSAGE_READ_MORE:
      return {.green = {"Read More", &W::readMore}, .red = discard};
    default:
      return {.green = {"Support", &W::openSupport}};
  }
}

void SpecificInboxMessageWindow::showButtons() {
  auto& greenButton = content().child<StateButton>("greenButton");
  auto& redButton = content().child<StateButton>("redButton");
  const auto [green, red] = choices();

  // A single button is in the middle.
  if (!green.caption || !red.caption) {
    // Calculate the middle before moving either button. Buttons at 100 and 200 both go to 150,
    // where the one without a caption is hidden.
    const double middle = (greenButton.x() + redButton.x()) / 2;
    greenButton.setX(middle);
    redButton.setX(middle);
  }
  showButton(greenButton, green);
  showButton(redButton, red);
}

void SpecificInboxMessageWindow::showButton(StateButton& button, const Choice& choice) {
  button.setVisible(choice.caption);
  // A choice without a caption has no action either, so there is nothing to connect.
  if (!choice.caption) return;

  Util::setButtonText(button, choice.caption);
  Util::onClick(button, this, choice.action);
}

// The reward is credited in `apply`, because onClaimed() only updates the message and the windows.
// It also serves invitations, which credit nothing here.
void SpecificInboxMessageWindow::claim() {
  ask(MailDALC::doClaimItems(message_->messageID), this, &SpecificInboxMessageWindow::onClaimed,
      {.apply = [](DALCEvent& reply) { creditReward(reply.esob); },
       .showError = false,
       .failed = Handler(this, &SpecificInboxMessageWindow::onRefused)});
}

void SpecificInboxMessageWindow::answerInvitation(bool accept) {
  ask(MailDALC::doGuildInvite(message_->messageID, accept), this,
      &SpecificInboxMessageWindow::onClaimed,
      {.showError = false, .failed = Handler(this, &SpecificInboxMessageWindow::onRefused)});
}

// ERROR_IN_CLAIMING_ITEM means that the message has expired or was answered on another device.
void SpecificInboxMessageWindow::onRefused(DALCEvent& reply) {
  const bool isSettled = reply.error() == ErrorCode::ERROR_IN_CLAIMING_ITEM;
  if (isSettled) {
    // The list shown in the inbox is out of date in this case, so it is requested again. After
    // other errors the message is unchanged, and the player can try again.
    DialogManager::showError(LangBook::lookupString("error", "message_settled"));
    MailWindow::refreshOpen(MailWindow::KEEP_POSITION);
  } else {
    DialogManager::showErrorCode(reply.error());
  }
}

// Opens the message again with other buttons, and shows the items that it contained.
void SpecificInboxMessageWindow::onClaimed(DALCEvent& reply) {
  const std::shared_ptr<InboxMessageData> message = message_;  // outlives this window
  // Set this before creating the new window, because its constructor chooses the buttons from the
  // message.
  message->rewardsClaimed = true;
  remove();
  const auto view = make<SpecificInboxMessageWindow>(message);
  DialogManager::showDialog(view);
  MailWindow::refreshOpen(MailWindow::KEEP_POSITION);

  // The window with the items comes from the reply, not from the attached list, which only decides
  // whether to show it. Invitations without items end here.
  if (message->itemsAttached) {
    const auto items = RevampedItemListWindow::collected("Items Collected", reply.esob);
    DialogManager::showDialog(items, view);
  }
}

// The link is the name of a page or the id of a quest.
void SpecificInboxMessageWindow::goNow() {
  // Try the name of a page first. A negative page means that the link isn't one.
  const std::string& link = message_->goNowLocation;
  const int page = Page::getPageIDFromLink(link);
  if (page >= 0) return goToPage(page);

  // Check for digits before converting, so that a link such as "12a" isn't taken for quest 12. An
  // empty link passes the search for other characters, so it is excluded separately. A link that
  // matches neither a page nor a quest does nothing.
  const bool isNumber = !link.empty() && link.find_first_not_of("0123456789") == link.npos;
  const Record<JobRef> job = isNumber ? JobBook::lookup(toInt(link)) : nullptr;
  if (job) job->gotoObjective();
}

void SpecificInboxMessageWindow::goToPage(int page) {
  if (auto* inbox = DialogManager::getDialogByClass<MailWindow>()) inbox->close();
  MenuScreen::current()->setPage(page);
}

void SpecificInboxMessageWindow::readMore() { showWebPage(message_->readMoreUrl); }

void SpecificInboxMessageWindow::openSupport() {
  remove();
  DialogManager::showDialog(
      make<RevampedSupportTicketWindow>(SupportTicketWindowContent::TYPE_OTHER));
}

// Refreshes the inbox even after an error, to show whether the message still exists.
void SpecificInboxMessageWindow::deleteMessage() {
  // Prevents a second request for the same message while the first is under way.
  Util::disableButton(&content().child("redButton"));
  // The window may be closed before the answer arrives, so it is held weakly and checked. The
  // request belongs to the session instead of the window, so that the inbox is still refreshed in
  // that case.
  const auto done = [view = Weak(this)] {
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    if (view) view->remove();
  };
  ask(MailDALC::doDeleteMessage(message_->messageID), PlayerSession::owner(), done,
      {.loading = false, .showError = false, .failed = done});
}
