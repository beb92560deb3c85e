#include "ui/mail/SpecificInboxMessageWindow.h"

#include <charconv>

#include "dalcs/MailDALC.h"
#include "model/character/PlayerSession.h"
#include "model/character/Reward.h"
#include "model/error/ErrorCode.h"
#include "model/job/JobBook.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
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
#include "utility/ForeignText.h"
#include "utility/Format.h"

namespace {

class MailItemLootTile : public GameSprite {
 public:
  explicit MailItemLootTile(const ItemData& item) {
    Art::fill(*this, "MailItemLootTile");
    Util::showPicture(child("placeholderIcon"), item.itemRef()->icon());
    child<TextField>("qtyTxt").setText("x" + Util::numberFormat(item.qty()));
    inspectOnClick(*this, item.itemRef(), item.qty());
  }
};

// The text of a message below its picture, to be scrolled. Its links are dead.
class MessageBody : public GameSprite {
 public:
  MessageBody(const Rect& box, TextField& text, const InboxMessageData& message)
      : panel_(add(make<Panel>())), bar_(add(make<ScrollBar>())), text_(text) {
    constexpr double gap = 6;
    graphics().fill(0, 0);
    graphics().rect(0, 0, box.width, box.height);
    panel_.setSize(box.width - ScrollBar::WIDTH - gap, box.height);
    panel_.addBG();
    text_.mouseEnabled = false;
    bar_.setX(box.width - ScrollBar::WIDTH);
    bar_.setHeight(box.height);
    bar_.listenForWheel(&panel_);
    bar_.listenForSwipe(&panel_);
    bar_.on(event::change, this, [this] { panel_.contents().setY(-bar_.scrollPosition() * STEP); });

    panel_.add(Ref(&text_));
    text_.setWidth(panel_.width());
    text_.setHtmlText(message.innerTextMessage);
    text_.setHeight(text_.textHeight() + 16);
    placeText(std::max(0.0, std::floor((box.height - text_.textHeight()) / 2)));
    if (!message.imageUrl.empty()) loadPicture(message.imageUrl);
  }

 private:
  static constexpr double STEP = 22;  // a line: what the bar counts in

  void loadPicture(const std::string& path) {
    constexpr double side = 64;
    const Ref<Sprite> loading = Art::create("LoadingCircle");
    Util::fitInto(panel_.add(loading), {0, 0, panel_.width(), side});
    placeText(side);
    const Ref<DisplayAsset> picture = AssetLoader::getDisplayAsset(path, false);
    whenLoaded(picture, this, [=, this] {
      loading->detach();
      if (!picture || picture->width() <= 0) return placeText(0);
      picture->setScale(panel_.width() / picture->width());
      placeText(panel_.add(picture).height() + 8);
    });
  }

  void placeText(double top) {
    const double total = std::ceil(top + text_.textHeight());
    text_.setPosition(0, top);
    bar_.setThumbSize(panel_.height() / STEP);
    bar_.setTrackSize(total / STEP);
    bar_.setVisible(total > panel_.height());
    bar_.setScrollPosition(0);
    panel_.contents().setY(0);
  }

  Panel& panel_;
  ScrollBar& bar_;
  TextField& text_;
};

class SpecificInboxMessageWindowContent : public GameSprite {
 public:
  explicit SpecificInboxMessageWindowContent(const InboxMessageData& message) {
    Art::fill(*this, "SpecificInboxMessageWindowContent");
    showHeader(message);
    const bool hasItems = message.hasItemsToClaim();
    child(hasItems ? "plainMC" : "giftMC").detach();
    DisplayObject& area = child<Sprite>(hasItems ? "giftMC" : "plainMC").child("placeholderBody");
    Util::showNew<MessageBody>(area, Util::vacate(area), child<TextField>("bodyTxt"), message);
    if (hasItems) showItems(child<Sprite>("giftMC"), *message.itemsAttached);
  }

 private:
  static constexpr double ITEM_BUFFER = 20;

  void showHeader(const InboxMessageData& message) {
    MailTexts::writeHtmlLine(child<TextField>("subjectTxt"), message.subject);
    auto &from = child<TextField>("fromTxt"), &date = child<TextField>("dateTxt");
    const std::string age = MailTexts::age(message);
    Util::writeLine(from, Util::plainName(message.senderString) + ": ");
    date.setText(age.empty() ? "" : age + " ago");
    date.setX(from.x() + from.textWidth() + 2);
  }

  static void showItems(Sprite& strip, const ItemList& items) {
    std::vector<Ref<DisplayObject>> tiles;
    double pitch = 0;
    for (const Ref<ItemData>& item : items)
      pitch =
          std::max(pitch, tiles.emplace_back(make<MailItemLootTile>(*item))->width() + ITEM_BUFFER);
    const bool fit = pitch * tiles.size() <= strip.child("placeholderItems").width();
    RowList& list = RowList::in(strip.child(fit ? "placeholderItems" : "placeholderManyItems"),
                                {.pitch = pitch, .horizontal = true, .centered = true});
    list.useArrows(strip.child("leftBtn"), strip.child("rightBtn"), 1);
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

auto SpecificInboxMessageWindow::choices() const -> std::pair<Choice, Choice> {
  using W = SpecificInboxMessageWindow;
  const Choice none, discard{"Delete", &W::deleteMessage};
  if (message_->hasItemsToClaim()) return {{"Claim", &W::claim}, none};
  switch (message_->messageType) {
    case InboxMessageData::MESSAGE_NONE:
    case InboxMessageData::MESSAGE_ITEMS:
      return {none, discard};
    case InboxMessageData::MESSAGE_GUILD_INVITE:
      if (message_->rewardsClaimed) return {none, discard};
      return {{"Accept", &W::accept}, {"Decline", &W::decline}};
    case InboxMessageData::MESSAGE_GO_NOW:
      return {{"Go Now", &W::goNow}, discard};
    case InboxMessageData::MESSAGE_READ_MORE:
      return {{"Read More", &W::readMore}, discard};
    default:
      return {{"Support", &W::openSupport}, none};
  }
}

void SpecificInboxMessageWindow::showButtons() {
  auto &green = content().child<StateButton>("greenButton"),
       &red = content().child<StateButton>("redButton");
  const auto [first, second] = choices();
  if (!first.caption || !second.caption) {
    const double middle = (green.x() + red.x()) / 2;
    green.setX(middle);
    red.setX(middle);
  }
  for (const auto& [button, choice] : {std::pair(&green, first), std::pair(&red, second)}) {
    button->setVisible(choice.caption);
    if (!choice.caption) continue;
    Util::setButtonText(*button, choice.caption);
    Util::onClick(*button, this, choice.action);
  }
}

void SpecificInboxMessageWindow::claim() {
  ask(MailDALC::doClaimItems(message_->messageID), this, &SpecificInboxMessageWindow::onClaimed,
      {.apply = [](DALCEvent& reply) { creditReward(reply.esob); },
       .showError = false,
       .failed = Handler(this, &SpecificInboxMessageWindow::onRefused)});
}

void SpecificInboxMessageWindow::answer(bool accept) {
  ask(MailDALC::doGuildInvite(message_->messageID, accept), this,
      &SpecificInboxMessageWindow::onClaimed,
      {.showError = false, .failed = Handler(this, &SpecificInboxMessageWindow::onRefused)});
}

// Trying again never helps: the message has run out, or was answered from another device.
void SpecificInboxMessageWindow::onRefused(DALCEvent& reply) {
  if (reply.error() != ErrorCode::ERROR_IN_CLAIMING_ITEM)
    return void(DialogManager::showErrorCode(reply.error()));
  DialogManager::showError(LangBook::lookupString("error", "message_settled"));
  MailWindow::refreshOpen(true);
}

void SpecificInboxMessageWindow::onClaimed(DALCEvent& reply) {
  message_->rewardsClaimed = true;
  remove();
  const auto view = make<SpecificInboxMessageWindow>(message_);
  DialogManager::showDialog(view);
  MailWindow::refreshOpen(true);
  if (message_->itemsAttached)
    DialogManager::showDialog(RevampedItemListWindow::collected("Items Collected", reply.esob),
                              view);
}

// The link names a page, or a job by its number.
void SpecificInboxMessageWindow::goNow() {
  const std::string& link = message_->goNowLocation;
  if (const int page = Page::getPageIDFromLink(link); page >= 0) {
    if (auto* inbox = DialogManager::getDialogByClass<MailWindow>()) inbox->close();
    return MenuScreen::current()->setPage(page);
  }
  int id = -1;
  if (std::from_chars(link.data(), link.data() + link.size(), id).ptr != link.data() + link.size())
    return;
  if (const Record<JobRef> job = JobBook::lookup(id)) job->gotoObjective();
}

void SpecificInboxMessageWindow::readMore() { showWebPage(message_->readMoreUrl); }

void SpecificInboxMessageWindow::openSupport() {
  remove();
  DialogManager::showDialog(
      make<RevampedSupportTicketWindow>(SupportTicketWindowContent::TYPE_OTHER));
}

// Whatever the answer is, the new list shows whether the message is gone. The player may have
// closed this window by then.
void SpecificInboxMessageWindow::deleteMessage() {
  Util::disableButton(&content().child("redButton"));
  const auto done = [view = Weak(this)] {
    MailWindow::refreshOpen(false);
    if (view) view->remove();
  };
  ask(MailDALC::doDeleteMessage(message_->messageID), PlayerSession::owner(), done,
      {.loading = false, .showError = false, .failed = done});
}
