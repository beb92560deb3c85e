#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "model/item/ItemData.h"

// A message in the player's mailbox. Its texts are marked up.
struct InboxMessageData {
  enum {
    MESSAGE_ERROR = -1,  // the server could not produce it
    MESSAGE_NONE,
    MESSAGE_ITEMS,
    MESSAGE_GUILD_INVITE,
    MESSAGE_GO_NOW,
    MESSAGE_READ_MORE
  };
  using List = std::vector<std::shared_ptr<InboxMessageData>>;

  explicit InboxMessageData(const ServerObject& message);
  // In the order of the server. What is no message is left out.
  static List listFromEsObject(const ServerObject& answer);

  // Active and not expired. One whose date can't be read stays: it may hold a gift.
  bool isOffered() const;
  bool hasItemsToClaim() const;

  const std::int64_t messageID;
  const int messageType;  // may be none of the above
  bool isOpened;
  const std::string senderString;
  const double dateSent, dateExpires;  // to be compared with the server's clock as it is
  std::string subject, innerTextMessage;
  bool rewardsClaimed;  // for an invitation: answered
  const std::optional<ItemList> itemsAttached;
  bool isActive;  // the server still offers it
  const int recipient;
  // Empty for none: a picture's path on the content host, a web address, the word for a page.
  std::string imageUrl, readMoreUrl, goNowLocation;
};
