/*
 * Sends the requests that read, delete and answer mail. Messages are identified by 64-bit ids, so
 * an id must not be narrowed to int on the way.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class MailDALC : public DALC<MailDALC, ServerPlugin::MAIL_DALC> {
 public:
  /* GUILD_INVITE shares the string of CLAIM_ITEMS, so only the codes, 6 and 5, tell them apart. */
  static constexpr Action NEW_MESSAGE{1, "NEW_MESSAGE"}, GET_MESSAGES{2, "GET_MESSAGES"},
      OPEN_MESSAGE{3, "OPEN_MESSAGE"}, DELETE_MESSAGE{4, "DELETE_MESSAGE"},
      CLAIM_ITEMS{5, "CLAIM_ITEMS"}, GUILD_INVITE{6, "CLAIM_ITEMS"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<> doGetMessages{GET_MESSAGES};
  static constexpr Sender<std::int64_t> doUpdateReadStatus{OPEN_MESSAGE, EsConstants::MESSAGE_ID};
  static constexpr Sender<std::int64_t> doDeleteMessage{DELETE_MESSAGE, EsConstants::MESSAGE_ID};
  static constexpr Sender<std::int64_t> doClaimItems{CLAIM_ITEMS, EsConstants::MESSAGE_ID};
  static constexpr Sender<std::int64_t, bool> doGuildInvite{
      GUILD_INVITE, EsConstants::MESSAGE_ID, EsConstants::GUILD_APPLICATIONSRESPONSE};
};

using MailDALCEvent = MailDALC;
