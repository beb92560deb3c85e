/*
 * Lets staff compose a mail with optional items and send it to a player. The attachments are kept
 * in one list, whose objects are shared with the rows, so that a quantity edited in a row is
 * already part of the mail. update() rebuilds the rows after an attachment is added or removed,
 * and updateSendButton() follows every edit of a required field. Sending takes two requests,
 * because the second needs the template id from the reply to the first.
 */
#include "ui/admin/MailAdminWindow.h"

#include "dalcs/AdminDALC.h"
#include "model/mail/InboxMessageData.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/admin/PromoItemWindow.h"
#include "ui/item/ItemTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/UntrustedText.h"

namespace {

// Used both for listening to changes and for enabling the send button, so a new required field
// only has to be added here.
constexpr const char* REQUIRED_FIELDS[] = {"subjectTxt", "playerIDTxt", "messageTxt"};

// Pets need a PetData with a state of their own, which starts at level 0. Other items get a plain
// ItemData.
Ref<ItemData> attachmentOf(const Record<ItemRef>& item) {
  if (item->itemType() != ItemRef::ITEM_TYPE_PET) return make<ItemData>(item);
  return make<PetData>(PetBook::lookup(item->id()), PetState{.level = 0});
}

// An attachment with an editable quantity. Dispatches `clear` when its remove button is clicked.
class PromoLootTile : public GameSprite {
 public:
  explicit PromoLootTile(const Ref<ItemData>& itemData) {
    Art::fill(*this, "PromoLootTile");
    Util::setFittedHtml(child<TextField>("nameTxt"), itemData->itemRef()->coloredName());
    auto& tile = Util::showNew<ItemTileSmall>(child("placeholderTile"), itemData);
    tile.loadAssets();
    tile.setViewable();

    auto& qty = child<TextField>("qtyTxt");
    qty.setAllowed(Util::NUMBER_RESTRICTIONS);
    qty.setText(std::to_string(itemData->qty()));
    // Writes to the shared attachment itself: after typing 5, send() finds a quantity of 5 without
    // any further step. The small tile has to be told to redraw its number.
    qty.on(event::change, this, [&qty, &tile, itemData] {
      itemData->setQty(toInt(qty.text()));
      tile.updateText();
    });
    // The tile doesn't know its place in the list, so it only reports the click and leaves the
    // removal to the window.
    Util::onClick(child("removeTileBtn"), this, [this] { dispatch(event::clear); });
  }
};

// Subject and recipient are typed by hand, so they are escaped to make characters such as "<"
// appear as text.
void showSuccess(const std::string& subject, const std::string& recipient) {
  DialogManager::showMessage("Success!", "Message sent successfully with subject '" +
                                             Util::escapeHTML(subject) + "' to user '" +
                                             Util::escapeHTML(recipient) + "' !");
}

}  // namespace

MailAdminWindow::MailAdminWindow() : BasicWindow({.title = "Test Mail", .tweenOut = false}) {
  setContent(Art::create("MailAdminWindow"));
  DisplayObject& box = content().child("placeholderList");
  // Half the height of the box makes two rows fit: a box of 200 gives a pitch of 100.
  list_ = &RowList::in(box, {.pitch = box.height() / 2});
  list_->setEmptyText("No items are attached.");
  for (const char* field : REQUIRED_FIELDS)
    content().child(field).on(event::change, this, &MailAdminWindow::updateSendButton);
  Util::onClick(content().child("lootBtn"), this, &MailAdminWindow::addItem);
  Util::onClick(content().child("saveBtn"), this, &MailAdminWindow::send);
  // Also gives the send button its initial state, before a field has been edited.
  update();
}

std::string MailAdminWindow::typed(const char* field) const {
  return content().child<TextField>(field).text();
}

// Attachments take precedence, so a mail with items has the items type even if a link is typed in.
// Without items, an empty link gives the plain type, "news/today" counts as a web address because
// of its slash, and "shop" counts as a page.
int MailAdminWindow::mailType() const {
  if (!attachments_.empty()) return InboxMessageData::MESSAGE_ITEMS;

  const std::string link = typed("goNowTxt");
  if (link.empty()) return InboxMessageData::MESSAGE_NONE;

  // All other links are names of pages or ids of quests.
  const bool isWebAddress = link.find('/') != link.npos || link.find("http") != link.npos;
  return isWebAddress ? InboxMessageData::MESSAGE_READ_MORE : InboxMessageData::MESSAGE_GO_NOW;
}

void MailAdminWindow::update() {
  list_->setRows(std::ssize(attachments_), [this](int index) {
    const auto row = make<PromoLootTile>(attachments_[index]);
    // Listening once is enough, because update() replaces this row with new ones that have fresh
    // indices.
    row->once(event::clear, this, [this, index] {
      attachments_.erase(attachments_.begin() + index);
      update();
    });
    return row;
  });
  updateSendButton();
}

void MailAdminWindow::updateSendButton() {
  const auto isEmpty = [this](const char* field) { return typed(field).empty(); };
  const bool isComplete = std::ranges::none_of(REQUIRED_FIELDS, isEmpty);
  Util::enableButton(&content().child("saveBtn"), isComplete);
}

void MailAdminWindow::addItem() {
  const auto picker = make<PromoItemWindow>(attachments_);
  // The listener belongs to the picker, so it captures a plain pointer. With a Ref, the picker
  // would hold a reference to itself.
  picker->once(event::select, this, [this, picker = picker.get()] {
    attachments_.push_back(attachmentOf(picker->selectedItem()));
    update();
  });
  DialogManager::showDialog(picker);
}

// Creates a template from the fields, and then sends it to the player.
void MailAdminWindow::send() {
  const std::string subject = typed("subjectTxt");
  const std::string recipient = typed("playerIDTxt");
  // Runs when the template has been created, after send() has returned, and therefore captures
  // copies of subject and recipient. The success message appears only after the second request.
  const auto sendTemplate = [=, this](DALCEvent& reply) {
    const std::int64_t id = reply.esob.getLong(EsConstants::MESSAGE_TEMPLATE_ID);
    ask(AdminDALC::sendMailFromTemplate(id, recipient, attachments_), this,
        [=] { showSuccess(subject, recipient); });
  };

  // The type is worked out at the moment of sending, from the attachments and the link as they are
  // then.
  const AdminDALC::MailTemplate mail{
      .type = mailType(),
      .senderID = toInt(typed("senderNameTxt")),  // the field expects an id
      .subject = subject,
      .text = typed("messageTxt"),
      .link = typed("goNowTxt"),
      .imageAsset = typed("imageAssetTxt")};
  ask(AdminDALC::createMailTemplate(mail), this, sendTemplate);
}
