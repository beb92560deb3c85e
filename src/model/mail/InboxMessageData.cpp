/*
 * Converts the server's inbox messages into objects and decides whether they can still be shown
 * and claimed. The constructor copies the fields and then, depending on the type, assigns the link
 * or adds error texts. The two queries use the current state of the object, so changes to isActive
 * or rewardsClaimed take effect at once.
 */
#include "model/mail/InboxMessageData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "utility/Dates.h"

using namespace EsConstants;

InboxMessageData::InboxMessageData(const ServerObject& message)
    : messageID(message.getLong(MESSAGE_ID)),
      messageType(message.getInteger(MESSAGE_TYPE)),
      isOpened(message.getBoolean(MESSAGE_IS_OPENED)),
      senderString(message.getString(MESSAGE_SENDER_NAME)),
      dateSent(Util::parseServerDate(message.getString(MESSAGE_CREATE_DATE))),
      dateExpires(Util::parseServerDate(message.getString(MESSAGE_EXPIRE_DATE))),
      subject(message.getString(MESSAGE_SUBJECT)),
      innerTextMessage(message.getString(MESSAGE_TEXT)),
      rewardsClaimed(message.getBoolean(MESSAGE_REWARDS_CLAIMED)),
      itemsAttached(ItemData::listFromEsObject(message)),
      isActive(message.getBoolean(MESSAGE_IS_ACTIVE)),
      recipient(message.getInteger(MESSAGE_RECIPIENT)),
      imageUrl(message.getString(MESSAGE_IMAGE_ASSET, "")) {
  // The server uses one field for both kinds of link, and the type decides where it goes. For
  // other types, both members stay empty.
  const std::string link = message.getString(MESSAGE_GONOW_URL, "");
  if (messageType == MESSAGE_GO_NOW) goNowLocation = link;
  if (messageType == MESSAGE_READ_MORE) readMoreUrl = link;
  if (messageType == MESSAGE_ERROR) explainError();
}

// Fills in the texts that the server couldn't load.
void InboxMessageData::explainError() {
  // Each text is replaced separately, so whatever the server did send is kept.
  if (subject.empty()) subject = R"(<font color="#FF4444">Error</font>)";
  if (innerTextMessage.empty())
    innerTextMessage =
        R"(<font color="#FF4444">There was an error while trying to retrieve this message.)"
        "<br><br>Please contact support.</font>";
}

InboxMessageData::List InboxMessageData::listFromEsObject(const ServerObject& answer) {
  List messages;
  eachObject(answer, MESSAGES_LIST, [&](const ServerObject& message) {
    if (message.has(MESSAGE_ID)) messages.push_back(std::make_shared<InboxMessageData>(message));
  });
  return messages;
}

bool InboxMessageData::isOffered() const {
  // A message counts as expired from the very millisecond of its expiry date.
  const bool hasExpired = !std::isnan(dateExpires) && dateExpires <= Util::dateToNumber();
  return isActive && !hasExpired;
}

bool InboxMessageData::hasItemsToClaim() const {
  // The list may be absent or empty, and neither leaves anything to claim.
  const bool hasItems = itemsAttached && !itemsAttached->empty();
  return messageType == MESSAGE_ITEMS && hasItems && !rewardsClaimed;
}
