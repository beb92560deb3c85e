/*
 * Sends chat messages and the requests around them, such as muting, ignoring, loading logs and
 * translating. Every request here is a Sender, so it contains just its arguments, the action code
 * and the class id. Answers are matched to open requests by code, so if the server also pushes
 * messages with the code of a request, ask() needs `accepts` to tell them apart.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

// PRIVATE_MESSAGE is a whisper, which can also be sent from the friends window. ONE_TO_ONE_MESSAGE
// is a message in the "Messaging" tab of the chat.
class ChatDALC : public DALC<ChatDALC, ServerPlugin::CHAT_DALC> {
 public:
  // The last action has no event, so its answer can be handled only through ask().
  static constexpr Action GLOBAL_MESSAGE{1, "GLOBAL_MESSAGE"},
      PRIVATE_MESSAGE{2, "PRIVATE_MESSAGE"}, GUILD_MESSAGE{3, "GUILD_MESSAGE"},
      LOAD_GUILDLOGS{4, "LOAD_GUILDLOGS"}, IGNORE{5, "IGNORE"}, UNIGNORE{6, "UNIGNORE"},
      MUTE{7, "MUTE"}, UNMUTE{8, "UNMUTE"}, MUTE_LIST{9, "MUTE_LIST"},
      ANOTHER_CHARACTER{10, "ANOTHER_CHARACTER"}, ONE_TO_ONE_MESSAGE{11, "ONE_TO_ONE_MESSAGE"},
      LOAD_ONE_TO_ONE_MESSAGES{12, "LOAD_ONE_TO_ONE_MESSAGES"}, TRANSLATE{13, "TRANSLATE"},
      REMOVE_FRIEND_FROM_MISSED_MESSAGES{14};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<std::string_view> doGlobalMessage{GLOBAL_MESSAGE,
                                                            EsConstants::CHAT_MESSAGE};
  // Has the same keys as doOneToOneMessage, so only the action code, 2 or 11, tells the server
  // which kind of message it is.
  static constexpr Sender<std::string_view, int> doPrivateMessage{
      PRIVATE_MESSAGE, EsConstants::CHAT_MESSAGE, EsConstants::CHARACTER_ID};
  static constexpr Sender<std::string_view> doGuildMessage{GUILD_MESSAGE,
                                                           EsConstants::CHAT_MESSAGE};
  static constexpr Sender<> doLoadGuildLogs{LOAD_GUILDLOGS};
  static constexpr Sender<int> doIgnore{IGNORE, EsConstants::CHARACTER_ID};
  static constexpr Sender<int> doUnignore{UNIGNORE, EsConstants::CHARACTER_ID};
  // The reason is a number, not a text. It comes after the mute time, and both are int, so their
  // order matters.
  static constexpr Sender<int, int, int, std::string_view> doMute{
      MUTE, EsConstants::CHARACTER_ID, EsConstants::CHARACTER_CHAT_MUTE_TIME,
      EsConstants::CHARACTER_CHAT_MUTE_REASON, EsConstants::CHAT_LOG};
  static constexpr Sender<int> doUnmute{UNMUTE, EsConstants::CHARACTER_ID};
  static constexpr Sender<> doMuteList{MUTE_LIST};
  static constexpr Sender<int> doGetAnotherCharacter{ANOTHER_CHARACTER, EsConstants::CHARACTER_ID};
  static constexpr Sender<std::string_view, int> doOneToOneMessage{
      ONE_TO_ONE_MESSAGE, EsConstants::CHAT_MESSAGE, EsConstants::CHARACTER_ID};
  // The other player's id goes under MESSAGE_RECIPIENT here, whereas doOneToOneMessage has no such
  // key and sends its id under CHARACTER_ID.
  static constexpr Sender<int, int, std::string_view> doLoadOneToOneMessages{
      LOAD_ONE_TO_ONE_MESSAGES, EsConstants::CHARACTER_ID, EsConstants::MESSAGE_RECIPIENT,
      EsConstants::FRIEND_NAME};
  // If two translations are open, the answer goes to the request that the server is currently
  // handling, or else to the first match in the list.
  static constexpr Sender<std::string_view> doTranslate{TRANSLATE,
                                                        EsConstants::FOREIGN_LANGUAGE_INPUT};
  static constexpr Sender<int> removeFriendFromMissedMessages{REMOVE_FRIEND_FROM_MISSED_MESSAGES,
                                                              EsConstants::MESSAGE_RECIPIENT};
};

using ChatDALCEvent = ChatDALC;
