/*
 * Sends the requests about friends, friend requests and gifts. Most are plain senders; the
 * functions written out either set a default, wrap a single value in a list or name a second
 * action. RECEIVE_REQUEST, FRIEND_ADDED, FRIEND_LOGOUT and FRIEND_REMOVED have codes but no sender
 * in this class.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class FriendDALC : public DALC<FriendDALC, ServerPlugin::FRIEND_DALC> {
 public:
  /* The string isn't always the constant's own name: SEND_GIFT has "SENT_GIFTS" and CLAIM_GIFT has
     "CLAIM_GIFTS". SEND_CHARID_REQUEST has only a code. */
  static constexpr Action SEND_REQUEST{1, "SEND_REQUEST"}, RECEIVE_REQUEST{2, "RECEIVE_REQUEST"},
      ACCEPT_REQUEST{3, "ACCEPT_REQUEST"}, DENY_REQUEST{4, "DENY_REQUEST"},
      FRIEND_ADDED{5, "FRIEND_ADDED"}, FRIEND_LOGIN{6, "FRIEND_LOGIN"},
      FRIEND_LOGOUT{7, "FRIEND_LOGOUT"}, REMOVE_FRIEND{8, "REMOVE_FRIEND"},
      FRIEND_REMOVED{9, "FRIEND_REMOVED"}, SEND_GIFT{10, "SENT_GIFTS"},
      CLAIM_GIFT{11, "CLAIM_GIFTS"}, LOAD_GIFTS{12, "LOAD_GIFTS"},
      CHECK_FRIENDS_ACHIEVEMENT{13, "CHECK_FRIEND_ACHIEVEMENTS"},
      FRIENDS_ONLINE{14, "FRIENDS_ONLINE"}, SEND_CHARID_REQUEST{15},
      LOAD_GIFT_COUNT{16, "LOAD_GIFT_COUNT"}, FRIEND_DATES{17, "FRIEND_DATES"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<std::string_view> doSendRequest{SEND_REQUEST,
                                                          EsConstants::CHARACTER_PLAYER_ID};
  static constexpr Sender<int> doAcceptRequest{ACCEPT_REQUEST, EsConstants::CHARACTER_ID};
  static constexpr Sender<int> doDenyRequest{DENY_REQUEST, EsConstants::CHARACTER_ID};
  static constexpr Sender<> doFriendLogin{FRIEND_LOGIN};
  static constexpr Sender<int> doRemoveFriend{REMOVE_FRIEND, EsConstants::CHARACTER_ID};
  /* The friend's id is sent even if `toAll` is true, so both keys are present in every gift
     request. */
  static Request doSendGift(int friendID, bool toAll = false) {
    return send(SEND_GIFT, ServerObject()
                               .setInteger(EsConstants::FRIEND_CHARID, friendID)
                               .setBoolean(EsConstants::FRIEND_GIFT_ALL, toAll));
  }
  static constexpr Sender<> doClaimGifts{CLAIM_GIFT};
  static constexpr Sender<> doLoadGifts{LOAD_GIFTS};
  static constexpr Sender<> doCheckFriendsAchievements{CHECK_FRIENDS_ACHIEVEMENT};
  static constexpr Sender<std::vector<int>> doFriendsOnline{FRIENDS_ONLINE,
                                                            EsConstants::FRIEND_CHARID};
  /* Wraps the id in a list of one, because FRIENDS_ONLINE takes a list under FRIEND_CHARID.
     SEND_GIFT stores a single integer under that same key. */
  static Request doFriendOnline(int friendID) { return doFriendsOnline({friendID}); }
  /* Does the job of doSendRequest for a caller that has the numeric character id instead of the
     player id string. Its action has no name of its own, so SEND_REQUEST is passed along as well. */
  static Request doSendCharIDRequest(int charID) {
    return send(SEND_CHARID_REQUEST, ServerObject().setInteger(EsConstants::CHARACTER_ID, charID),
                SEND_REQUEST);
  }
  static constexpr Sender<> doLoadGiftCount{LOAD_GIFT_COUNT};
  static constexpr Sender<int> doFriendDates{FRIEND_DATES, EsConstants::CHARACTER_ID};
};

using FriendDALCEvent = FriendDALC;
