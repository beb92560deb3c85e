/*
 * Turns server messages into chat lines, and chat lines into markup. fromEsObject() filters the
 * text and stamps it with the current time, which fromHistory() then replaces with the recorded
 * one. The fields hold plain text, so the markup methods have to escape it before they add colours
 * and links. charIDOfLink() reads back the targets that markupWithoutTime() writes.
 */
#include "model/chat/ChatLine.h"

#include "es/EsConstants.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/filter/Filter.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Markup.h"
#include "utility/Dates.h"
#include "utility/Format.h"
#include "utility/UntrustedText.h"

using namespace EsConstants;

namespace {
constexpr std::string_view linkStart = "charLink,";
}

std::optional<ChatLine> ChatLine::fromEsObject(const ServerObject& object) {
  if (!object.has(CHARACTER_ID) || !object.has(CHARACTER_NAME) || !object.has(CHAT_MESSAGE))
    return std::nullopt;

  const std::string name = Util::plainName(object.getString(CHARACTER_NAME));
  const std::string initials = Util::plainName(object.getString(GUILD_INITIALS, ""));
  const std::string text = Util::plainLine(object.getString(CHAT_MESSAGE), MAX_LENGTH);
  return ChatLine{.charID = object.getInteger(CHARACTER_ID),
                  .name = Util::parseName(name, initials),
                  .message = Filter::filter(text),
                  .moderator = object.getBoolean(CHARACTER_MODERATOR, false),
                  .admin = object.getBoolean(CHARACTER_ADMIN, false),
                  .time = Util::dateToNumber()};
}

std::optional<ChatLine> ChatLine::fromHistory(const ServerObject& object,
                                              std::string_view timeKey) {
  std::optional<ChatLine> line = fromEsObject(object);
  // Without this, an old message would keep the time at which it was read and count as newly
  // arrived.
  if (line) line->time = Util::parseServerDate(object.getString(timeKey, ""));
  return line;
}

bool ChatLine::isOwn() const { return charID == player().id(); }

bool ChatLine::isIgnored() const { return !admin && !moderator && player().getChatData(charID); }

bool ChatLine::isSinceLastLogin() const {
  // A line without a known time doesn't count as new.
  return !std::isnan(time) && time > player().lastLoginTime();
}

const char* ChatLine::getNameColor(bool dark) const {
  // The order decides for players with several roles: an admin sees their own messages in the
  // colour for own messages, not in the admin colour.
  if (isOwn()) return dark ? TEXT_COLOR_CHAT_SELF_DARK : TEXT_COLOR_CHAT_SELF_LIGHT;
  if (admin) return TEXT_COLOR_CHAT_ADMIN;
  if (moderator) return TEXT_COLOR_CHAT_MODERATOR;
  return dark ? TEXT_COLOR_CHAT_OTHERS_DARK : TEXT_COLOR_CHAT_OTHERS_LIGHT;
}

std::string ChatLine::markup() const {
  if (std::isnan(time)) return markupWithoutTime();
  return colored(Util::timeOfDay(time) + " - ", TEXT_COLOR_TIME) + markupWithoutTime();
}

std::string ChatLine::markupWithoutTime() const {
  // Escape before colouring, because escaping afterwards would turn the colour markup into visible
  // text.
  std::string sender = colored(Util::isolateDirection(Util::escapeHTML(name)), getNameColor());
  if (!isOwn()) {
    // Player 42 gets the target "charLink,42", from which charIDOfLink() returns 42.
    const std::string target = std::string(linkStart) + std::to_string(charID);
    sender = "<a href='event:" + target + "'>" + sender + "</a>";
  }
  return sender + ": " + Util::isolateDirection(Util::escapeHTML(message));
}

std::string ChatLine::whisperMarkup() const {
  // Uses the light variants of the colours, and leaves the name without a link even for other
  // players.
  constexpr bool dark = false;
  const std::string sender =
      colored(Util::isolateDirection(Util::escapeHTML(name)), getNameColor(dark));
  return sender + ": " + Util::isolateDirection(Util::escapeHTML(message));
}

int ChatLine::charIDOfLink(std::string_view target) {
  return target.starts_with(linkStart) ? toInt(target.substr(linkStart.size())) : 0;
}

std::string ChatLine::refusal(const ServerObject& reply) {
  const int code = reply.getInteger(ACTION_ERROR, 0);
  std::string text = ErrorCode::getErrorMessage(code);  // ends with "Still muted: " for CHAT_MUTE
  if (code == ErrorCode::CHAT_MUTE) {
    const double seconds = reply.getNumber(CHARACTER_CHAT_MUTE_TIME, 0);
    // A missing reason becomes -1, so that it can't be mistaken for the reason with index 0.
    const int reason = reply.getInteger(CHARACTER_CHAT_MUTE_REASON, -1);
    text += Util::timeFormatShort(seconds) + " for " + VariableBook::getChatMuteReason(reason);
  }
  return colored(text, TEXT_COLOR_ERROR);
}
