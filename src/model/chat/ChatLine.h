#pragma once

#include <cmath>
#include <optional>
#include <string>
#include <string_view>

#include "es/ServerObject.h"

// A message in a chat. Escapes text from other players, so that it can't forge messages, colours or
// links.
struct ChatLine {
  static constexpr int MAX_LENGTH = 250;  // in characters
  static constexpr const char *TEXT_COLOR_ERROR = "CCCCCC", *TEXT_COLOR_TIME = "8394C4",
                              *TEXT_COLOR_CHAT_SELF_DARK = "FF008C",
                              *TEXT_COLOR_CHAT_SELF_LIGHT = "BD0068",
                              *TEXT_COLOR_CHAT_OTHERS_DARK = "0077A3",
                              *TEXT_COLOR_CHAT_OTHERS_LIGHT = "00A9E8",
                              *TEXT_COLOR_CHAT_ADMIN = "00FF6F",
                              *TEXT_COLOR_CHAT_MODERATOR = "DB6BFF";

  int charID = 0;
  std::string name;     // plain text, starts with the guild's initials
  std::string message;  // plain text, after the word filter
  bool moderator = false, admin = false;
  double time = NAN;

  // Reads a message that has just arrived. Returns std::nullopt if the text or its sender is
  // missing.
  static std::optional<ChatLine> fromEsObject(const ServerObject& object);
  // Reads a message from a chat history. `timeKey` is the key of the field that contains its time.
  static std::optional<ChatLine> fromHistory(const ServerObject& object, std::string_view timeKey);

  bool isOwn() const;
  bool isIgnored() const;  // always false for staff
  bool isSinceLastLogin() const;

  const char* getNameColor(bool dark = true) const;
  // Returns markup such as "09:05:07 - [ABC]Rex: Hello". The names of other players are links.
  std::string markup() const;
  std::string markupWithoutTime() const;
  // Returns markup such as "Rex: Hello".
  std::string whisperMarkup() const;
  // Returns the id of the player that a name links to, or 0 if the link isn't a name.
  static int charIDOfLink(std::string_view target);

  // Returns markup that explains why the server rejected a message. If the player is muted, it
  // includes the duration and the reason.
  static std::string refusal(const ServerObject& reply);
};
