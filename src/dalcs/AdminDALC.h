/*
 * Declares the requests for administration, such as uploading game data, kicking a player or
 * sending mail. Requests with a fixed set of fields are Sender constants, which pair an action
 * with the keys for its arguments. Those that take lists or optional fields are functions that
 * build a ServerObject themselves.
 */
#pragma once

#include <pugixml.hpp>

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class ItemData;

class AdminDALC : public DALC<AdminDALC, ServerPlugin::ADMIN_DALC> {
 public:
  // The codes are written out and skip 4 and 9, so don't derive a code from an action's position
  // in this list.
  static constexpr Action LOGIN{1, "LOGIN"}, UPLOAD_XML{2, "UPLOAD_XML"},
      CLEAR_XMLS{3, "CLEAR_XMLS"}, GLOBAL_MESSAGE{5}, DISABLE_BATTLES{6, "DISABLE_BATTLES"},
      KICK_PLAYER_ID{7}, SEND_MAIL{8, "SEND_MAIL"},
      INSERT_DUMMYS_FOR_EVENT{10, "INSERT_DUMMYS_FOR_EVENT"},
      REQUEST_EVENT_REWARDS_PRINT_OUT{11, "REQUEST_EVENT_REWARDS_PRINT_OUT"},
      CREATE_MAIL_TEMPLATE{12, "CREATE_MAIL_TEMPLATE"},
      SEND_MAIL_FROM_TEMPLATE{13, "SEND_MAIL_FROM_TEMPLATE"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<std::string_view> login{LOGIN, EsConstants::ADMIN_PASSWORD};
  // Pairs of a file name and the root element of that file.
  using Documents = std::vector<std::pair<std::string, pugi::xml_node>>;
  // An xml_node is only a handle, so the documents that own these roots must stay alive during the
  // call. The markup is printed and compressed before it returns.
  static Request uploadXML(const Documents& documents);
  static constexpr Sender<> clearXMLs{CLEAR_XMLS};
  static constexpr Sender<std::string_view> globalMessage{GLOBAL_MESSAGE,
                                                          EsConstants::NOTIFICATION_DATA};
  static constexpr Sender<bool> disableBattles{DISABLE_BATTLES, EsConstants::BATTLE_DISABLED};
  static constexpr Sender<std::string_view> kickPlayerID{KICK_PLAYER_ID,
                                                         EsConstants::CHARACTER_PLAYER_ID};
  // Always returns 1, because this platform doesn't support the request.
  static int doInsertDummysForEvent(int, int, int, int, int) { return 1; }
  // All five arguments are integers, so the compiler can't notice if two are swapped. Pass them in
  // the order of the keys below.
  static constexpr Sender<int, int, int, int, int> doRequestRewardsPrintOut{
      REQUEST_EVENT_REWARDS_PRINT_OUT,
      EsConstants::ADMIN_EVENT_TEST_TYPE,
      EsConstants::ADMIN_EVENT_TEST_ID,
      EsConstants::ADMIN_EVENT_TEST_REWARDS_RANK,
      EsConstants::ADMIN_EVENT_TEST_REWARDS_POINTS,
      EsConstants::ADMIN_EVENT_TEST_REWARDS_GUILD_POINTS};
  struct MailTemplate {
    int type = 0;  // one of InboxMessageData's MESSAGE constants
    int senderID = 0;
    std::string subject, text;
    std::string tag{}, link{}, imageAsset{};  // these may be empty
  };
  static Request createMailTemplate(const MailTemplate& mail);
  static Request sendMailFromTemplate(std::int64_t templateID, const std::string& recipient,
                                      const std::vector<Ref<ItemData>>& items);
};

using AdminDALCEvent = AdminDALC;
