#include "localserver/game/Chat.h"

#include <cmath>

#include "dalcs/ChatDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Residents.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int DALC = ServerPlugin::CHAT_DALC;
constexpr Circle IGNORED{"ignored"};
constexpr Circle MISSED{"missed"}, WHISPERERS{"whisperers"};  // senders of unread messages
constexpr Circle OVERHEARD{"overheard"};  // players whose public message a resident will answer
constexpr const char *TALKS = "talks", *MUTES = "mutes", *RATES = "chatRates";

// Limits in bytes. A message can have 250 characters, and each may be sent as an HTML entity.
constexpr std::size_t MAX_LINE_LENGTH = 2000, MAX_EVIDENCE_LENGTH = 32'000;
constexpr std::size_t KEPT_LINES = 50;
// These limits allow for players with several tabs open. In each tab, clients can send five
// messages at once and then one every two seconds.
constexpr double BURST = 12, LINE_INTERVAL = 1000;

bool isAdmin(const Player& player) { return player.state().at(CHARACTER_ADMIN); }
bool isModerator(const Player& player) { return player.state().at(CHARACTER_MODERATOR); }
int staffRankOf(const Player& player) {
  if (isAdmin(player)) return 2;
  return isModerator(player) ? 1 : 0;
}

Json channelOf(const Player& player) { return player.state().at(CHARACTER_CHAT_CHANNEL); }

// Throws a Refusal if the player sends messages too quickly. Each message adds LINE_INTERVAL to the
// player's backlog, which shrinks as time passes.
void enforceChatRate(Server& server, const Player& sender) {
  constexpr double MAX_BACKLOG = BURST * LINE_INTERVAL;
  constexpr const char* BACKLOG_END = "calmAt";  // the time when nothing will be left of it
  const double now = Loop::wallClock();
  Json& rate = server.accounts.shelf(RATES).edit(sender.id);

  double backlog = rate.value(BACKLOG_END, now) - now;
  const bool hasEnded = backlog < 0;
  const bool clockWasSetBack = backlog > MAX_BACKLOG;
  if (hasEnded || clockWasSetBack) backlog = 0;

  backlog += LINE_INTERVAL;
  if (backlog > MAX_BACKLOG) throw Refusal{ErrorCode::SERVICE_COOLDOWN};
  rate[BACKLOG_END] = now + backlog;
}

// Returns the remaining seconds of a mute and the reason for it, or null if the player isn't muted.
Json muteOf(const Server& server, int id) {
  const Json* mute = server.accounts.shelf(MUTES).find(id);
  if (!mute) return nullptr;
  const double timeLeft = mute->at("end").get<double>() - Loop::wallClock();
  if (timeLeft <= 0) return nullptr;
  return {{CHARACTER_CHAT_MUTE_TIME, std::ceil(timeLeft / 1000)},
          {CHARACTER_CHAT_MUTE_REASON, mute->at(CHARACTER_CHAT_MUTE_REASON)}};
}

// Returns a chat message with its sender's data.
Json lineOf(Server& server, const Player& sender, const std::string& text) {
  Json line = whoIs(server, sender);
  line.update({{CHAT_MESSAGE, text},
               {CHARACTER_ADMIN, isAdmin(sender)},
               {CHARACTER_MODERATOR, isModerator(sender)}});
  return line;
}

// Returns the message in a request. Throws a Refusal if it is too long, or if the player sends
// messages too quickly.
const std::string& readMessage(Session& session, const ServerObject& request) {
  const std::string& text = request.getString(CHAT_MESSAGE);
  if (text.size() > MAX_LINE_LENGTH) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  enforceChatRate(session.server, *session.player);
  return text;
}

// Returns the error for a muted player, or null if the player may write. This isn't a Refusal,
// because the reply also contains the remaining time and the reason.
Json muteErrorFor(const Server& server, const Player& sender) {
  Json error = muteOf(server, sender.id);
  if (!error.is_null()) error[ACTION_ERROR] = ErrorCode::CHAT_MUTE;
  return error;
}

// Adds a message to a list that keeps only the newest ones.
void addToHistory(Json& lines, const Json& line) {
  lines.push_back(line);
  if (lines.size() > KEPT_LINES) lines.erase(0);
}

// Lets a resident answer later. Nobody answers if the resident whose turn it is in this second
// isn't in the player's channel.
void letResidentAnswer(Server& server, const Player& player) {
  const std::vector<Player*> all = residents(server);
  const auto second = std::size_t(Loop::wallClock() / 1000);
  const Player& resident = *all[second % all.size()];
  if (channelOf(resident) == channelOf(player)) OVERHEARD.add(server, resident, player.id);
}

void pushToChannel(Server& server, const Json& channel, const Json& line) {
  for (const Ref<Session>& each : server.sessions)
    if (each->player && channelOf(*each->player) == channel)
      each->push(DALC, ChatDALC::GLOBAL_MESSAGE, line);
}

// Sends a message to everybody in the sender's channel.
Json sayToWorld(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& sender = *session.player;
  const std::string& text = readMessage(session, request);
  const Json muteError = muteErrorFor(server, sender);
  if (!muteError.is_null()) return muteError;

  pushToChannel(server, channelOf(sender), lineOf(server, sender, text));

  // Residents don't answer each other.
  const bool isPlayer = sender.session != nullptr;
  const bool isAlone = server.sessions.size() == 1;
  if (isPlayer && isAlone) letResidentAnswer(server, sender);
  return nullptr;
}

// Adds the other side of a private conversation to a message.
Json withPartner(Server& server, Json line, const Player& partner) {
  line[CHAT_PLAYER_CHAR_ID] = partner.id;
  line[CHAT_PLAYER_NAME] = whoIs(server, partner).at(CHARACTER_NAME);
  return line;
}

// Delivers a private message. Returns the error code if that is impossible, otherwise 0.
int deliverWhisper(Server& server, const Player& sender, const Player& recipient,
                   const Json& line) {
  if (&recipient == &sender) return ErrorCode::CANT_WHISPER_YOURSELF;
  if (!isOnline(recipient)) return ErrorCode::PLAYER_OFFLINE;

  if (recipient.session)
    push(recipient, DALC, ChatDALC::PRIVATE_MESSAGE, withPartner(server, line, sender));
  else
    WHISPERERS.add(server, recipient, sender.id);  // a resident, who answers later
  return 0;
}

// Sends a private message. The reply repeats the message, even if there is an error, so that the
// sender's client can show it.
Json whisper(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& sender = *session.player;
  const Player& recipient = playerWithId(server, request.getInteger(CHARACTER_ID));
  const Json line = lineOf(server, sender, readMessage(session, request));
  Json reply = withPartner(server, line, recipient);

  const Json muteError = muteErrorFor(server, sender);
  if (!muteError.is_null()) {
    reply.update(muteError);
    return reply;
  }

  const int error = deliverWhisper(server, sender, recipient, line);
  if (error != 0) reply[ACTION_ERROR] = error;
  return reply;
}

// Returns the key under which the messages between two friends are stored.
std::string talkOf(int one, int other) {
  const auto [lower, higher] = std::minmax(one, other);
  return std::to_string(lower) + "-" + std::to_string(higher);
}

// Nobody can ignore the staff.
bool isIgnoredBy(const Server& server, const Player& player, const Player& sender) {
  return staffRankOf(sender) == 0 && IGNORED.has(server, player, sender.id);
}

// Stores a message between two friends with its date.
void addToTalk(Server& server, const Player& sender, const Player& recipient, Json line) {
  // Dates of chat messages end with tenths of a second, such as "2024-05-31 18:00:00.0".
  line[MESSAGE_CREATE_DATE] = dateText(Loop::wallClock()) + ".0";
  Json& talk = server.accounts.shelf(TALKS).edit(talkOf(sender.id, recipient.id));
  addToHistory(talk[ONE_ON_ONE_MSG_OBJECT], line);
}

// Sends a message to a friend, who can also read it later.
Json sayToFriend(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& sender = *session.player;
  const Player& recipient = playerWithId(server, request.getInteger(CHARACTER_ID));
  if (!areFriends(server, sender, recipient)) throw Refusal{ErrorCode::NOT_CURRENTLY_FRIENDS};
  const std::string& text = readMessage(session, request);
  const Json muteError = muteErrorFor(server, sender);
  if (!muteError.is_null()) return muteError;

  Json line = lineOf(server, sender, text);
  line[MESSAGE_RECIPIENT] = recipient.id;
  push(sender, DALC, ChatDALC::ONE_TO_ONE_MESSAGE, line);
  // Clients hide the messages of ignored players themselves.
  push(recipient, DALC, ChatDALC::ONE_TO_ONE_MESSAGE, line);
  if (!isIgnoredBy(server, recipient, sender)) MISSED.add(server, recipient, sender.id);

  addToTalk(server, sender, recipient, line);
  return nullptr;
}

// Returns the messages between the player and a friend. The sender id in the request is ignored, so
// that players can't read other people's messages.
Json getHistory(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& other = playerWithId(server, request.getInteger(MESSAGE_RECIPIENT));
  const Json* talk = server.accounts.shelf(TALKS).find(talkOf(session.player->id, other.id));
  Json reply = talk ? *talk : Json::object();
  reply[FRIEND_NAME] = whoIs(server, other).at(CHARACTER_NAME);
  return reply;
}

// Notes that the player has read a friend's messages.
Json forgetMissed(Session& session, const ServerObject& request) {
  MISSED.remove(session.server, *session.player, request.getInteger(MESSAGE_RECIPIENT));
  return nullptr;
}

Json ignore(Session& session, const ServerObject& request) {
  const Player& other = playerWithId(session.server, request.getInteger(CHARACTER_ID));
  if (&other == session.player) throw Refusal{ErrorCode::INVALID_PLAYER};
  IGNORED.add(session.server, *session.player, other.id);
  return whoIs(session.server, other);
}

Json unignore(Session& session, const ServerObject& request) {
  const int id = request.getInteger(CHARACTER_ID);
  IGNORED.remove(session.server, *session.player, id);
  return {{CHARACTER_ID, id}};
}

// Returns the player named in the request. Throws a Refusal unless the sender has a higher staff
// rank than that player.
const Player& subordinate(Session& session, const ServerObject& request) {
  const Player& other = playerWithId(session.server, request.getInteger(CHARACTER_ID));
  if (staffRankOf(other) >= staffRankOf(*session.player))
    throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  return other;
}

// Returns the end of a chat log that is too long, starting with a whole message.
std::string newestMessages(std::string log) {
  if (log.size() > MAX_EVIDENCE_LENGTH)
    log.erase(0, log.find("<br>", log.size() - MAX_EVIDENCE_LENGTH));
  return log;
}

Json mute(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& other = subordinate(session, request);
  const int seconds = request.getInteger(CHARACTER_CHAT_MUTE_TIME);
  const int reason = request.getInteger(CHARACTER_CHAT_MUTE_REASON);
  const bool isValidTime = std::ranges::count(variableList(server, "chatMuteSeconds"), seconds);
  const bool isValidReason =
      reason >= 0 && reason < std::ssize(variableList(server, "chatMuteReasons"));
  if (!isValidTime || !isValidReason) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  server.accounts.shelf(MUTES).edit(other.id) = {
      {"end", Loop::wallClock() + seconds * 1000.0},
      {"by", session.player->id},
      {CHARACTER_CHAT_MUTE_REASON, reason},
      {CHAT_LOG, newestMessages(request.getString(CHAT_LOG))}};
  return Json::object();
}

Json unmute(Session& session, const ServerObject& request) {
  session.server.accounts.shelf(MUTES).erase(subordinate(session, request).id);
  return Json::object();
}

// Returns the players who are muted at the moment, or no list if there are none. Only for the
// staff.
Json listMuted(Session& session, const ServerObject&) {
  Server& server = session.server;
  if (staffRankOf(*session.player) == 0) throw Refusal{ErrorCode::GUILD_PERMISSIONS};

  Json reply = Json::object();
  for (const auto& [id, record] : server.accounts.shelf(MUTES).all()) {
    Json entry = muteOf(server, id);
    const bool isOver = entry.is_null();
    if (isOver) continue;

    entry.update(whoIs(server, playerWithId(server, id)));
    reply[CHAT_LIST].push_back(entry);
  }
  return reply;
}

const Answers answers{
    {DALC, ChatDALC::GLOBAL_MESSAGE, sayToWorld},
    {DALC, ChatDALC::PRIVATE_MESSAGE, whisper},
    {DALC, ChatDALC::ONE_TO_ONE_MESSAGE, sayToFriend},
    {DALC, ChatDALC::LOAD_ONE_TO_ONE_MESSAGES, getHistory},
    {DALC, ChatDALC::REMOVE_FRIEND_FROM_MISSED_MESSAGES, forgetMissed},
    {DALC, ChatDALC::IGNORE, ignore},
    {DALC, ChatDALC::UNIGNORE, unignore},
    {DALC, ChatDALC::MUTE, mute},
    {DALC, ChatDALC::UNMUTE, unmute},
    {DALC, ChatDALC::MUTE_LIST, listMuted},
};

// Adds the player's ignored players, unread messages and mute to the login record.
void addChat(Server& server, Player& player, Json& record) {
  Json& ignored = record[CHARACTER_CHAT_IGNORES] = Json::array();
  for (int id : IGNORED.of(server, player))
    ignored.push_back(whoIs(server, playerWithId(server, id)));

  const std::vector<int> missed = MISSED.of(server, player);
  if (!missed.empty()) record[CHARACTER_HAS_MISSED_MESSAGES] = missed;

  if (const Json* mute = server.accounts.shelf(MUTES).find(player.id))
    record[CHARACTER_CHAT_MUTE_TIME] = dateText(mute->at("end"));
}

const Hooks hooks{{.record = addChat}};

// Together, the residents write about one message a minute. More would distract the player, because
// each message scrolls across the screen.
void chatter(Server& server, Player& resident) {
  constexpr int quietTurns = 10;
  if (server.sessions.empty() || !feelsLikeIt(server, quietTurns)) return;
  actAs(server, resident, DALC, ChatDALC::GLOBAL_MESSAGE,
        {{CHAT_MESSAGE, nextSaying(server, "world")}});
}

// Lets a resident answer one of the players who have written to them: the one who has waited
// longest. `kind` is the kind of message that these players have sent.
void answerFirst(Server& server, Player& resident, const Circle& writers, Action kind) {
  const std::vector<int> waiting = writers.of(server, resident);
  if (waiting.empty()) return;

  const int writer = waiting.front();
  writers.remove(server, resident, writer);
  const std::string name = whoIs(server, playerWithId(server, writer)).at(CHARACTER_NAME);
  actAs(server, resident, DALC, kind,
        {{CHARACTER_ID, writer}, {CHAT_MESSAGE, nextSaying(server, "answers", name)}});
}

void answerLines(Server& server, Player& resident) {
  answerFirst(server, resident, MISSED, ChatDALC::ONE_TO_ONE_MESSAGE);
  answerFirst(server, resident, WHISPERERS, ChatDALC::PRIVATE_MESSAGE);
  answerFirst(server, resident, OVERHEARD, ChatDALC::GLOBAL_MESSAGE);
}

const Habits habits{{"chat", 210, chatter}, {"answer", 5, answerLines}};

}  // namespace

void deleteMessages(Server& server, const Player& one, const Player& other) {
  server.accounts.shelf(TALKS).erase(talkOf(one.id, other.id));
  MISSED.remove(server, one, other.id);
  MISSED.remove(server, other, one.id);
}

}  // namespace localserver
