#pragma once

#include <cmath>
#include <optional>
#include <string>
#include <string_view>

#include "es/ServerObject.h"

// One line of any chat. This is the only way from what a player has sent to the markup of a log, so
// nothing in a name or a message can forge a line, a colour or a link.
struct ChatLine {
  static constexpr int MAX_LENGTH = 250;  // characters of a message
  static constexpr const char *TEXT_COLOR_ERROR = "CCCCCC", *TEXT_COLOR_TIME = "8394C4",
                              *TEXT_COLOR_CHAT_SELF_DARK = "FF008C",
                              *TEXT_COLOR_CHAT_SELF_LIGHT = "BD0068",
                              *TEXT_COLOR_CHAT_OTHERS_DARK = "0077A3",
                              *TEXT_COLOR_CHAT_OTHERS_LIGHT = "00A9E8",
                              *TEXT_COLOR_CHAT_ADMIN = "00FF6F",
                              *TEXT_COLOR_CHAT_MODERATOR = "DB6BFF";

  int charID = 0;
  std::string name;     // plain, with the guild's initials before it
  std::string message;  // plain, and past the word filter
  bool moderator = false, admin = false;
  double time = NAN;

  // A line that arrives now; none without its sender, their name or the message.
  static std::optional<ChatLine> fromEsObject(const ServerObject& object);
  // One of a history, whose time stands under the key.
  static std::optional<ChatLine> fromHistory(const ServerObject& object, std::string_view timeKey);

  bool isOwn() const;
  bool isIgnored() const;  // never a line of the staff
  bool isSinceLastLogin() const;

  const char* getNameColor(bool dark = true) const;
  // "09:05:07 - [ABC]Rex: Hello", where another player's name is a link.
  std::string markup(bool withTime = true) const;
  // "Rex: Hello"
  std::string whisperMarkup() const;
  // Whose name such a link is; 0 for any other link.
  static int charIDOfLink(std::string_view target);

  // Why the server has refused a line, as markup; for a mute, with its time and reason.
  static std::string refusal(const ServerObject& reply);
};
