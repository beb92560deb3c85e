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
    return {};
  return ChatLine{
      .charID = object.getInteger(CHARACTER_ID),
      .name = Util::parseName(Util::plainName(object.getString(CHARACTER_NAME)),
                              Util::plainName(object.getString(GUILD_INITIALS, ""))),
      .message = Filter::filter(Util::plainLine(object.getString(CHAT_MESSAGE), MAX_LENGTH)),
      .moderator = object.getBoolean(CHARACTER_MODERATOR, false),
      .admin = object.getBoolean(CHARACTER_ADMIN, false),
      .time = Util::dateToNumber()};
}

std::optional<ChatLine> ChatLine::fromHistory(const ServerObject& object,
                                              std::string_view timeKey) {
  std::optional<ChatLine> line = fromEsObject(object);
  if (line) line->time = Util::parseServerDate(object.getString(timeKey, ""));
  return line;
}

bool ChatLine::isOwn() const { return charID == player().id(); }

bool ChatLine::isIgnored() const { return !admin && !moderator && player().getChatData(charID); }

bool ChatLine::isSinceLastLogin() const {
  return !std::isnan(time) && time > player().lastLoginTime();
}

const char* ChatLine::getNameColor(bool dark) const {
  if (isOwn()) return dark ? TEXT_COLOR_CHAT_SELF_DARK : TEXT_COLOR_CHAT_SELF_LIGHT;
  if (admin) return TEXT_COLOR_CHAT_ADMIN;
  if (moderator) return TEXT_COLOR_CHAT_MODERATOR;
  return dark ? TEXT_COLOR_CHAT_OTHERS_DARK : TEXT_COLOR_CHAT_OTHERS_LIGHT;
}

std::string ChatLine::markup(bool withTime) const {
  std::string line = colored(Util::isolateDirection(Util::escapeHTML(name)), getNameColor());
  if (!isOwn())
    line =
        "<a href='event:" + std::string(linkStart) + std::to_string(charID) + "'>" + line + "</a>";
  if (withTime && !std::isnan(time))
    line = colored(Util::timeOfDay(time) + " - ", TEXT_COLOR_TIME) + line;
  return line + ": " + Util::isolateDirection(Util::escapeHTML(message));
}

std::string ChatLine::whisperMarkup() const {
  return colored(Util::isolateDirection(Util::escapeHTML(name)), getNameColor(false)) + ": " +
         Util::isolateDirection(Util::escapeHTML(message));
}

int ChatLine::charIDOfLink(std::string_view target) {
  return target.starts_with(linkStart) ? toInt(target.substr(linkStart.size())) : 0;
}

std::string ChatLine::refusal(const ServerObject& reply) {
  const int code = reply.getInteger(ACTION_ERROR, 0);
  std::string text = ErrorCode::getErrorMessage(code);
  if (code == ErrorCode::CHAT_MUTE)
    text += Util::timeFormatShort(reply.getNumber(CHARACTER_CHAT_MUTE_TIME, 0)) + " for " +
            VariableBook::getChatMuteReason(reply.getInteger(CHARACTER_CHAT_MUTE_REASON, -1));
  return colored(text, TEXT_COLOR_ERROR);
}
