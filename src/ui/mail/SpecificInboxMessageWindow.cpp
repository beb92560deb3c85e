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
#include "utility/Format.h"
#include "utility/UntrustedText.h"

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

class SpecificInboxMessageWindowContent : public GameSprite {
 public:
  explicit SpecificInboxMessageWindowContent(const InboxMessageData& message) {
    Art::fill(*this, "SpecificInboxMessageWindowContent");
    showHeader(message);
    const bool hasItems = message.hasItemsToClaim();
    child(hasItems ? "plainMC" : "giftMC").detach();
    showBody(child<Sprite>(hasItems ? "giftMC" : "plainMC").child("placeholderBody"), message);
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

  // Shows the text below the picture. Links in the text can't be clicked.
  void showBody(DisplayObject& area, const InboxMessageData& message) {
    constexpr double line = 22, gap = 8;
    auto& text = child<TextField>("bodyTxt");
    RowList& list = RowList::in(area, {.pitch = line, .centered = true});
    text.mouseEnabled = false;
    text.setWidth(list.panel().width());
    text.setHtmlText(message.innerTextMessage);
    text.setHeight(text.textHeight() + gap);
    const auto show = [&list, text = Ref(&text)](const Ref<DisplayObject>& above) {
      std::vector<Ref<DisplayObject>> rows{text};
      if (above) rows.insert(rows.begin(), above);
      list.setRows(
          int(rows.size()), [rows](int i) { return rows[i]; },
          [&](int i) { return rows[i]->height() + gap; });
      list.scrollBar().setVisible(!list.atStart() || !list.atEnd());
    };
    if (message.imageUrl.empty()) return show(nullptr);
    show(Art::create("LoadingCircle"));
    const Ref<DisplayAsset> picture = AssetLoader::getDisplayAsset(message.imageUrl);
    whenLoaded(picture, &list, [=, &list] {
      if (!picture || picture->width() <= 0) return show(nullptr);
      picture->setScale(list.panel().width() / picture->width());
      show(picture);
    });
  }

  static void showItems(Sprite& strip, const ItemList& items) {
    std::vector<Ref<DisplayObject>> tiles;
    double pitch = 0;
    for (const Ref<ItemData>& item : items)
      pitch =
          std::max(pitch, tiles.emplace_back(make<MailItemLootTile>(*item))->width() + ITEM_BUFFER);
    const bool fit = pitch * tiles.size() <= strip.child("placeholderItems").width();
    DisplayObject& place = strip.child(fit ? "placeholderItems" : "placeholderManyItems");
    // Adjust the distance so that no item is cut off at the edge.
    if (!fit) pitch = place.width() / std::floor(place.width() / pitch);
    RowList& list = RowList::in(place, {.pitch = pitch, .horizontal = true, .centered = true});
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

// ERROR_IN_CLAIMING_ITEM means that the message has expired or was answered on another device.
void SpecificInboxMessageWindow::onRefused(DALCEvent& reply) {
  if (reply.error() != ErrorCode::ERROR_IN_CLAIMING_ITEM)
    return void(DialogManager::showErrorCode(reply.error()));
  DialogManager::showError(LangBook::lookupString("error", "message_settled"));
  MailWindow::refreshOpen(MailWindow::KEEP_POSITION);
}

void SpecificInboxMessageWindow::onClaimed(DALCEvent& reply) {
  message_->rewardsClaimed = true;
  remove();
  const auto view = make<SpecificInboxMessageWindow>(message_);
  DialogManager::showDialog(view);
  MailWindow::refreshOpen(MailWindow::KEEP_POSITION);
  if (message_->itemsAttached)
    DialogManager::showDialog(RevampedItemListWindow::collected("Items Collected", reply.esob),
                              view);
}

// The link is the name of a page or the id of a quest.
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

// Refreshes the inbox even after an error, to show whether the message still exists.
void SpecificInboxMessageWindow::deleteMessage() {
  Util::disableButton(&content().child("redButton"));
  const auto done = [view = Weak(this)] {
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    if (view) view->remove();
  };
  ask(MailDALC::doDeleteMessage(message_->messageID), PlayerSession::owner(), done,
      {.loading = false, .showError = false, .failed = done});
}
