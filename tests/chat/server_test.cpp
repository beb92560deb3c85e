/*
 * Checks the server's rules by sending requests to it without a user interface. as(name) acts as a
 * player: ask returns the server's reply, errorFor gives its error code with 0 for success, and
 * heard tells whether that player received a matching message. Receivers have to be online before
 * the sender acts, so bringOnline or an earlier as(name) comes first. ChatServer holds the shared
 * requests, and the fixtures derived from it add the setup for muting, gifts and rare pets. Time
 * is moved by hand, so limits and expiry need no real waiting.
 */
#include "dalcs/ChatDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "tests/server/SharedPlayground.h"
#include "ui/game/GameNotification.h"

using namespace EsConstants;
using testing::ElementsAre, testing::IsEmpty;

namespace {

// The server's rules for the chat and for friends.
struct ChatServer : WithSharedServer {
  int idOf(const std::string& name) { return who(name).id; }

  // Lets these players receive what others send.
  void bringOnline(std::initializer_list<const char*> names) {
    // The result isn't needed: calling as(name) is what connects the player.
    for (const char* name : names) as(name);
  }

  Json about(const std::string& name) { return {{CHARACTER_ID, idOf(name)}}; }
  // In a request, CHARACTER_ID names the recipient. In the friend's message that arrives, the same
  // key holds the sender.
  Json to(const std::string& name, const std::string& text) {
    return {{CHARACTER_ID, idOf(name)}, {CHAT_MESSAGE, text}};
  }
  struct Access {
    std::string reader;
  };
  // Returns the messages between two friends that this reader can load.
  std::vector<std::string> messagesBetween(const std::string& one, const std::string& other,
                                           const Access& access) {
    // The request names both friends, and the reader may be neither of them. That lets a test ask
    // for a conversation as a stranger.
    const Json friends = {
        {CHARACTER_ID, idOf(one)}, {MESSAGE_RECIPIENT, idOf(other)}, {FRIEND_NAME, ""}};
    const ServerObject history = as(access.reader).ask(ChatDALC::LOAD_ONE_TO_ONE_MESSAGES, friends);
    // A reply without messages gives an empty list, whatever the cause, so callers can't tell a
    // refusal from an empty conversation.
    if (!history.has(ONE_ON_ONE_MSG_OBJECT)) return {};

    std::vector<std::string> texts;
    for (const ServerObject& message : history.getObjects(ONE_ON_ONE_MSG_OBJECT))
      texts.push_back(message.getString(CHAT_MESSAGE));
    return texts;
  }

  Json byPlayerID(const std::string& name) {
    return {{CHARACTER_PLAYER_ID, who(name).state().at(CHARACTER_PLAYER_ID)}};
  }
};

TEST_F(ChatServer, WorldMessageReachesOnlyItsChannel) {
  tellServer("set Odo " + std::string(CHARACTER_CHAT_CHANNEL) + " 1");
  bringOnline({"Pip", "Odo"});

  as("Fennel").ask(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "all"}});

  // Pip is the control: the message did go out, so Odo's silence comes from the other channel.
  EXPECT_TRUE(as("Pip").heard(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "all"}}));
  EXPECT_FALSE(as("Odo").heard(ChatDALC::GLOBAL_MESSAGE));
}

TEST_F(ChatServer, SenderCannotForgeNameOrRights) {
  bringOnline({"Pip"});

  as("Fennel").ask(ChatDALC::GLOBAL_MESSAGE,
                   {{CHAT_MESSAGE, "hi"}, {CHARACTER_NAME, "Warden"}, {CHARACTER_ADMIN, true}});

  // The server fills in both fields from the sender's own character and drops the values sent by
  // the client.
  EXPECT_TRUE(as("Pip").heard(ChatDALC::GLOBAL_MESSAGE,
                              {{CHARACTER_NAME, "Fennel"}, {CHARACTER_ADMIN, false}}));
}

TEST_F(ChatServer, MessageToFriendReachesOnlyThatFriend) {
  tellServer("friends Fennel Pip");
  bringOnline({"Pip", "Odo"});

  as("Fennel").ask(ChatDALC::ONE_TO_ONE_MESSAGE, to("Pip", "secret"));

  EXPECT_TRUE(as("Pip").heard(ChatDALC::ONE_TO_ONE_MESSAGE,
                              {{CHARACTER_ID, idOf("Fennel")}, {MESSAGE_RECIPIENT, idOf("Pip")}}));
  EXPECT_FALSE(as("Odo").heard(ChatDALC::ONE_TO_ONE_MESSAGE));
}

TEST_F(ChatServer, StrangerCannotReadConversationOfFriends) {
  tellServer("friends Fennel Pip");

  as("Fennel").ask(ChatDALC::ONE_TO_ONE_MESSAGE, to("Pip", "secret"));

  EXPECT_THAT(messagesBetween("Pip", "Fennel", {.reader = "Pip"}), ElementsAre("secret"));
  EXPECT_THAT(messagesBetween("Pip", "Fennel", {.reader = "Odo"}), IsEmpty());
}

TEST_F(ChatServer, OnlyFriendsCanSendMessagesToPlayer) {
  EXPECT_EQ(as("Odo").errorFor(ChatDALC::ONE_TO_ONE_MESSAGE, to("Pip", "let me in")),
            ErrorCode::NOT_CURRENTLY_FRIENDS);
}

TEST_F(ChatServer, WhisperReachesOnlyItsRecipientAndNamesThePartner) {
  bringOnline({"Pip", "Fennel"});

  as("Odo").ask(ChatDALC::PRIVATE_MESSAGE, to("Pip", "psst"));

  // Both sides get the same action, but the name is that of the other one: Odo's copy says Pip,
  // and Pip's says Odo.
  const auto talkWith = [](const char* partner) { return Json{{CHAT_PLAYER_NAME, partner}}; };
  EXPECT_TRUE(as("Odo").heard(ChatDALC::PRIVATE_MESSAGE, talkWith("Pip")));
  EXPECT_TRUE(as("Pip").heard(ChatDALC::PRIVATE_MESSAGE, talkWith("Odo")));
  EXPECT_FALSE(as("Fennel").heard(ChatDALC::PRIVATE_MESSAGE));
}

TEST_F(ChatServer, WhisperNeedsAnotherPlayerWhoIsOnline) {
  const auto errorForWhisperTo = [this](int charID) {
    return as("Odo").errorFor(ChatDALC::PRIVATE_MESSAGE,
                              {{CHARACTER_ID, charID}, {CHAT_MESSAGE, "psst"}});
  };

  EXPECT_EQ(errorForWhisperTo(idOf("veteran")), ErrorCode::PLAYER_OFFLINE);
  EXPECT_EQ(errorForWhisperTo(idOf("Odo")), ErrorCode::CANT_WHISPER_YOURSELF);
  EXPECT_EQ(errorForWhisperTo(0), ErrorCode::PLAYER_DOESNT_EXIST);
}

TEST_F(ChatServer, MessageHasAtMostTwoThousandBytes) {
  EXPECT_EQ(
      as("Fennel").errorFor(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, std::string(2001, 'a')}}),
      ErrorCode::BAD_CLIENT_DATA);
}

TEST_F(ChatServer, PlayerCanSendTwelveMessagesAtOnceAndThenOnePerSecond) {
  const auto errorFor = [this](const std::string& text) {
    return as("Fennel").errorFor(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, text}});
  };

  // All 30 attempts come without moving the clock: 12 use up the allowance and 18 are refused.
  int accepted = 0;
  for (int i = 0; i < 30; ++i)
    if (errorFor("spam") == 0) ++accepted;
  EXPECT_EQ(accepted, 12);

  // One second restores one message. The 18 refused attempts must not count against the player, or
  // the next message would be refused as well.
  Loop::skip(1000);
  EXPECT_EQ(errorFor("one more"), 0);
  EXPECT_EQ(errorFor("too many"), ErrorCode::SERVICE_COOLDOWN);
}

TEST_F(ChatServer, RejectsInvalidUtf8) {
  tellServer("friends Fennel Pip");

  // JSON can't contain invalid bytes, so send the object itself.
  const auto message =
      ServerObject().setInteger(CHARACTER_ID, idOf("Pip")).setString(CHAT_MESSAGE, "\xff\xc3");
  // The byte ff never occurs in UTF-8, and c3 starts a sequence of two bytes whose second byte is
  // missing. This form of ask takes the plugin and the action's code separately, along with the
  // finished object.
  const ServerObject reply =
      as("Fennel").ask(ServerPlugin::CHAT_DALC, ChatDALC::ONE_TO_ONE_MESSAGE.code, message);

  EXPECT_EQ(errorOf(reply), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_THAT(messagesBetween("Pip", "Fennel", {.reader = "Pip"}), IsEmpty());
}

// Players can be muted for one or five minutes. Fennel is a moderator.
struct MutingServer : ChatServer {
  // Replaces the durations and reasons that the server offers with a known list. The space before
  // 300 and the line break after it are part of the text, so the server has to read the numbers
  // despite them.
  MutingServer() {
    server->data.put("VariableBook.xml", R"(<x><variables><chatMuteSeconds>60, 300
        </chatMuteSeconds><chatMuteReasons>spam,spite</chatMuteReasons></variables></x>)");
    tellServer("set Fennel " + std::string(CHARACTER_MODERATOR) + " true");
  }

  // The duration must be one of the offered seconds. The reason is a position in the list
  // spam,spite counted from 0, so 1 means spite.
  static constexpr int FIVE_MINUTES = 300, SPITE = 1;
  int errorForMute(const std::string& moderator, const std::string& name,
                   int seconds = FIVE_MINUTES) {
    return as(moderator).errorFor(ChatDALC::MUTE, {{CHARACTER_ID, idOf(name)},
                                                   {CHARACTER_CHAT_MUTE_TIME, seconds},
                                                   {CHARACTER_CHAT_MUTE_REASON, SPITE},
                                                   {CHAT_LOG, ""}});
  }
};

TEST_F(MutingServer, ModeratorCanMutePlayersButNotAdmins) {
  EXPECT_EQ(errorForMute("Fennel", "Pip"), 0);
  // GUILD_PERMISSIONS is the server's answer to missing rights in the chat too; no guild is
  // involved here.
  EXPECT_EQ(errorForMute("Fennel", "staff"), ErrorCode::GUILD_PERMISSIONS);
}

TEST_F(MutingServer, PlayersCannotMuteOrUnmute) {
  EXPECT_EQ(errorForMute("Odo", "Pip"), ErrorCode::GUILD_PERMISSIONS);

  // Pip has to be muted, so that lifting the mute would have an effect. Not even the muted player
  // may do it.
  ASSERT_EQ(errorForMute("Fennel", "Pip"), 0);
  EXPECT_EQ(as("Odo").errorFor(ChatDALC::MUTE_LIST), ErrorCode::GUILD_PERMISSIONS);
  EXPECT_EQ(as("Odo").errorFor(ChatDALC::UNMUTE, about("Pip")), ErrorCode::GUILD_PERMISSIONS);
  EXPECT_EQ(as("Pip").errorFor(ChatDALC::UNMUTE, about("Pip")), ErrorCode::GUILD_PERMISSIONS);
}

TEST_F(MutingServer, MuteMustHaveOneOfTheOfferedDurations) {
  EXPECT_EQ(errorForMute("Fennel", "Pip", 999'999'999), ErrorCode::BAD_CLIENT_DATA);
}

TEST_F(MutingServer, MutedPlayerCannotWriteAnywhere) {
  // Odo is a friend and online, so the mute is what stops the whisper and the friend's message.
  // Otherwise NOT_CURRENTLY_FRIENDS or PLAYER_OFFLINE could be the reason for a refusal.
  tellServer("friends Pip Odo");
  bringOnline({"Odo"});
  ASSERT_EQ(errorForMute("Fennel", "Pip"), 0);

  for (const DALCAction& message :
       {ChatDALC::GLOBAL_MESSAGE, ChatDALC::PRIVATE_MESSAGE, ChatDALC::ONE_TO_ONE_MESSAGE}) {
    SCOPED_TRACE(message.code);
    EXPECT_EQ(as("Pip").errorFor(message, to("Odo", "hi")), ErrorCode::CHAT_MUTE);
    EXPECT_FALSE(as("Odo").heard(message));
  }
}

TEST_F(MutingServer, MutedPlayerLearnsDurationAndReason) {
  ASSERT_EQ(errorForMute("Fennel", "Pip", FIVE_MINUTES), 0);

  // The error code doesn't matter here. The attempt is made so that the server sends its reply,
  // which carries the details of the mute.
  as("Pip").errorFor(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "hi"}});

  EXPECT_TRUE(as("Pip").heard(ChatDALC::GLOBAL_MESSAGE, {{CHARACTER_CHAT_MUTE_TIME, FIVE_MINUTES},
                                                         {CHARACTER_CHAT_MUTE_REASON, SPITE}}));
}

TEST_F(MutingServer, MuteExpires) {
  ASSERT_EQ(errorForMute("Fennel", "Pip"), 0);
  // Without a mute, the reply has no CHAT_LIST at all, so its presence tells whether someone is
  // muted.
  EXPECT_TRUE(as("Fennel").ask(ChatDALC::MUTE_LIST).has(CHAT_LIST));

  // Moves on by exactly the 300 seconds of the mute, so it must be over at that moment and not a
  // second later.
  tellServer("clock +" + std::to_string(FIVE_MINUTES));

  EXPECT_EQ(as("Pip").errorFor(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "back"}}), 0);
  EXPECT_FALSE(as("Fennel").ask(ChatDALC::MUTE_LIST).has(CHAT_LIST));
}

TEST_F(ChatServer, FriendRequestNeedsAnotherPlayerWhoAllowsIt) {
  tellServer("set Odo " + std::string(CHARACTER_FRIEND_REQUESTS_ENABLED) + " false");
  const auto errorForRequest = [this](const Json& recipient) {
    return as("Fennel").errorFor(FriendDALC::SEND_REQUEST, recipient);
  };

  EXPECT_EQ(errorForRequest({{CHARACTER_PLAYER_ID, "nobody"}}), ErrorCode::PLAYER_DOESNT_EXIST);
  EXPECT_EQ(errorForRequest(byPlayerID("Fennel")), ErrorCode::CANNOT_FRIEND_SELF);
  EXPECT_EQ(errorForRequest(byPlayerID("Odo")), ErrorCode::FRIEND_REQUESTS_DISABLED);
}

TEST_F(ChatServer, FriendRequestCannotBeRepeatedOrReturned) {
  as("Fennel").ask(FriendDALC::SEND_REQUEST, byPlayerID("Pip"));

  EXPECT_EQ(as("Fennel").errorFor(FriendDALC::SEND_REQUEST, byPlayerID("Pip")),
            ErrorCode::ALREADY_SENT_REQUEST);
  // Pip already has Fennel's request and can accept it, so a request in return gets a different
  // error from a repeated one.
  EXPECT_EQ(as("Pip").errorFor(FriendDALC::SEND_REQUEST, byPlayerID("Fennel")),
            ErrorCode::ALREADY_HAS_REQUEST);
}

// Friends can also be requested by their character id. Clients expect the answer to the usual
// request in both cases.
TEST_F(ChatServer, BothKindsOfFriendRequestHaveSameAnswer) {
  // A request to oneself fails with a known error. It's sent as SEND_CHARID_REQUEST, but the
  // answer arrives as SEND_REQUEST.
  as("Fennel").errorFor(FriendDALC::SEND_CHARID_REQUEST, about("Fennel"));

  EXPECT_TRUE(as("Fennel").heard(FriendDALC::SEND_REQUEST,
                                 {{ACTION_ERROR, ErrorCode::CANNOT_FRIEND_SELF}}));
}

TEST_F(ChatServer, SenderCannotAcceptOwnFriendRequest) {
  as("Fennel").ask(FriendDALC::SEND_REQUEST, byPlayerID("Pip"));

  // The id names the player whose request is to be accepted. The pending one came from Fennel, so
  // none from Pip is found.
  EXPECT_EQ(as("Fennel").errorFor(FriendDALC::ACCEPT_REQUEST, about("Pip")),
            ErrorCode::REQUEST_DOESNT_EXIST);
}

TEST_F(ChatServer, FriendRequestCanBeAcceptedOnce) {
  as("Fennel").ask(FriendDALC::SEND_REQUEST, byPlayerID("Pip"));

  as("Pip").ask(FriendDALC::ACCEPT_REQUEST, about("Fennel"));

  EXPECT_TRUE(as("Fennel").heard(FriendDALC::FRIEND_ADDED, {{FRIEND_NAME, "Pip"}}));
  EXPECT_EQ(as("Pip").errorFor(FriendDALC::ACCEPT_REQUEST, about("Fennel")),
            ErrorCode::REQUEST_DOESNT_EXIST);
}

TEST_F(ChatServer, FriendCannotBeRequestedAgain) {
  tellServer("friends Fennel Pip");

  EXPECT_EQ(as("Fennel").errorFor(FriendDALC::SEND_REQUEST, byPlayerID("Pip")),
            ErrorCode::ALREADY_FRIENDS);
}

TEST_F(ChatServer, FriendshipEndsForBothFriends) {
  tellServer("friends Fennel Pip");
  bringOnline({"Fennel"});

  as("Pip").ask(FriendDALC::REMOVE_FRIEND, about("Fennel"));

  EXPECT_TRUE(as("Fennel").heard(FriendDALC::FRIEND_REMOVED, about("Pip")));
  EXPECT_EQ(as("Fennel").errorFor(FriendDALC::REMOVE_FRIEND, about("Pip")),
            ErrorCode::NOT_CURRENTLY_FRIENDS);
}

TEST_F(ChatServer, StrangerCannotSeeWhenPlayerWasOnline) {
  EXPECT_EQ(as("Odo").errorFor(FriendDALC::FRIEND_DATES, about("Pip")),
            ErrorCode::NOT_CURRENTLY_FRIENDS);
}

struct GiftServer : ChatServer {
  // Lets Fennel send a gift to Pip. Returns 0 if the server accepts it.
  int errorForGiftToPip() {
    return as("Fennel").errorFor(FriendDALC::SEND_GIFT,
                                 {{FRIEND_CHARID, idOf("Pip")}, {FRIEND_GIFT_ALL, false}});
  }
};

TEST_F(GiftServer, FriendCanGetOneGiftPerDay) {
  EXPECT_EQ(errorForGiftToPip(), ErrorCode::NOT_CURRENTLY_FRIENDS);

  tellServer("friends Fennel Pip");
  EXPECT_EQ(errorForGiftToPip(), 0);
  EXPECT_EQ(errorForGiftToPip(), ErrorCode::ALREADY_GIFTED_TODAY);

  // Ending and renewing the friendship doesn't allow another gift.
  as("Fennel").ask(FriendDALC::REMOVE_FRIEND, about("Pip"));
  tellServer("friends Fennel Pip");
  EXPECT_EQ(errorForGiftToPip(), ErrorCode::ALREADY_GIFTED_TODAY);

  constexpr int day = 24 * 60 * 60;
  // A full day, 86,400 seconds, leads to the next date at whatever hour the test starts.
  tellServer("clock +" + std::to_string(day));
  EXPECT_EQ(errorForGiftToPip(), 0);
}

TEST_F(GiftServer, GiftCanBeClaimedOnce) {
  tellServer("friends Fennel Pip");
  ASSERT_EQ(errorForGiftToPip(), 0);

  as("Pip").ask(FriendDALC::CLAIM_GIFT);

  // The gift arrives as one entry with the quantity 500. Claiming takes it, so nothing is left for
  // a second claim.
  const Json gold{{ITEM_QTY, 500}};
  EXPECT_TRUE(as("Pip").heard(FriendDALC::CLAIM_GIFT, {{ITEM_LIST, Json::array({gold})}}));
  EXPECT_EQ(as("Pip").errorFor(FriendDALC::CLAIM_GIFT), ErrorCode::NO_GIFTS);
}

// Everybody who is online is told when a player gets a very rare pet.
struct PetNews : ChatServer {
  // These are ids of pets, not levels of rarity.
  static constexpr int COMMON_PET = 9, LEGENDARY_PET = 36;

  // Pip is online too. Otherwise Pip's silence about the legendary pet would prove nothing.
  PetNews() { bringOnline({"Pip", "Odo"}); }
  void giveToPip(int petID) {
    // Builds the reward as XML, the form giveRewards takes, so the announcement follows from the
    // server's own way of handing out rewards. The legendary pet becomes an item with type pet, id
    // 36 and qty 1.
    pugi::xml_document rewards;
    pugi::xml_node pet = rewards.append_child("item");
    pet.append_attribute("type") = "pet";
    pet.append_attribute("id") = petID;
    pet.append_attribute("qty") = 1;
    server->change([&] { giveRewards(*server, who("Pip"), rewards); });
  }
};

TEST_F(PetNews, LegendaryPetIsAnnouncedToOthers) {
  giveToPip(LEGENDARY_PET);

  const std::string petAndQuantity = std::to_string(LEGENDARY_PET) + ",1";
  EXPECT_TRUE(as("Odo").heard(GameDALC::NOTIFICATION,
                              {{NOTIFICATION_TYPE, GameNotification::TYPE_ITEM_OBTAIN},
                               {CHARACTER_NAME, "Pip"},
                               {NOTIFICATION_DATA, petAndQuantity}}));
  EXPECT_FALSE(as("Pip").heard(GameDALC::NOTIFICATION));
}

TEST_F(PetNews, CommonPetIsNotAnnounced) {
  giveToPip(COMMON_PET);

  EXPECT_FALSE(as("Odo").heard(GameDALC::NOTIFICATION));
}

}  // namespace
