#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "model/item/ItemData.h"

// A message in the player's inbox. Its text contains markup.
struct InboxMessageData {
  enum {
    MESSAGE_ERROR = -1,  // the server failed to load it
    MESSAGE_NONE,
    MESSAGE_ITEMS,
    MESSAGE_GUILD_INVITE,
    MESSAGE_GO_NOW,
    MESSAGE_READ_MORE
  };
  using List = std::vector<std::shared_ptr<InboxMessageData>>;

  explicit InboxMessageData(const ServerObject& message);
  // Keeps the order of the server's list, but skips entries without an id.
  static List listFromEsObject(const ServerObject& answer);

  // True if the message is active and hasn't expired. A message with an invalid date never expires,
  // because it may contain a gift.
  bool isOffered() const;
  bool hasItemsToClaim() const;

  const std::int64_t messageID;
  const int messageType;  // may be an unknown type
  bool isOpened;
  const std::string senderString;
  const double dateSent, dateExpires;  // in milliseconds since 1970; NaN if invalid
  std::string subject, innerTextMessage;
  bool rewardsClaimed;  // for an invitation, true if it was answered
  const std::optional<ItemList> itemsAttached;
  bool isActive;  // false if the server has withdrawn it
  const int recipient;
  // A picture on the content host, a web address and the name of a page. Empty if not used.
  std::string imageUrl, readMoreUrl, goNowLocation;

 private:
  void explainError();
};
