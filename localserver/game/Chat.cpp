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
int staffRankOf(const Player& player) { return isAdmin(player) ? 2 : isModerator(player) ? 1 : 0; }

void enforceChatRate(Server& server, const Player& sender) {
  const double now = Loop::wallClock(), latest = now + BURST * LINE_INTERVAL;
  Json& rate = server.accounts.shelf(RATES).edit(sender.id);
  // This can be later than `latest` if the clock was set back.
  const double known = rate.value("calmAt", now);
  const double calmAt = (known > latest ? now : std::max(known, now)) + LINE_INTERVAL;
  if (calmAt > latest) throw Refusal{ErrorCode::SERVICE_COOLDOWN};
  rate["calmAt"] = calmAt;
}

// Returns the remaining seconds of a mute and the reason for it, or null if the player isn't muted.
Json muteOf(const Server& server, int id) {
  const Json* mute = server.accounts.shelf(MUTES).find(id);
  const double left = mute ? mute->at("end").get<double>() - Loop::wallClock() : 0;
  if (left <= 0) return nullptr;
  return {{CHARACTER_CHAT_MUTE_TIME, std::ceil(left / 1000)},
          {CHARACTER_CHAT_MUTE_REASON, mute->at(CHARACTER_CHAT_MUTE_REASON)}};
}

Json lineOf(Server& server, const Player& sender, const std::string& text) {
  Json line = whoIs(server, sender);
  line.update({{CHAT_MESSAGE, text},
               {CHARACTER_ADMIN, isAdmin(sender)},
               {CHARACTER_MODERATOR, isModerator(sender)}});
  return line;
}

Json sayToWorld(Session& session, const ServerObject& request) {
  const auto channelOf = [](const Player& player) {
    return player.state().at(CHARACTER_CHAT_CHANNEL);
  };
  return checkMessage(session, request, [&](const Json& line) {
    for (const Ref<Session>& each : session.server.sessions)
      if (each->player && channelOf(*each->player) == channelOf(*session.player))
        each->push(DALC, ChatDALC::GLOBAL_MESSAGE, line);

    // If the player is alone, let a resident answer.
    if (!session.player->session || session.server.sessions.size() > 1) return;
    const std::vector<Player*> all = residents(session.server);
    const Player& resident = *all[std::size_t(Loop::wallClock() / 1000) % all.size()];
    if (channelOf(resident) == channelOf(*session.player))
      OVERHEARD.add(session.server, resident, session.player->id);
  });
}

Json whisper(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player &sender = *session.player,
               &recipient = playerWithId(server, request.getInteger(CHARACTER_ID));
  const auto talkingTo = [&](const Player& partner, Json line) {
    line.update({{CHAT_PLAYER_CHAR_ID, partner.id},
                 {CHAT_PLAYER_NAME, whoIs(server, partner).at(CHARACTER_NAME)}});
    return line;
  };
  Json outcome = Json::object();
  const Json muted = checkMessage(session, request, [&](const Json& line) {
    if (&recipient == &sender)
      outcome[ACTION_ERROR] = ErrorCode::CANT_WHISPER_YOURSELF;
    else if (!isOnline(recipient))
      outcome[ACTION_ERROR] = ErrorCode::PLAYER_OFFLINE;
    else if (!recipient.session)
      WHISPERERS.add(server, recipient, sender.id);
    else
      push(recipient, DALC, ChatDALC::PRIVATE_MESSAGE, talkingTo(sender, line));
  });
  Json echo = talkingTo(recipient, lineOf(server, sender, request.getString(CHAT_MESSAGE)));
  echo.update(muted.is_null() ? outcome : muted);
  return echo;
}

std::string talkOf(int one, int other) {
  return std::to_string(std::min(one, other)) + "-" + std::to_string(std::max(one, other));
}

Json sayToFriend(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player &sender = *session.player,
               &recipient = playerWithId(server, request.getInteger(CHARACTER_ID));
  if (!areFriends(server, sender, recipient)) throw Refusal{ErrorCode::NOT_CURRENTLY_FRIENDS};
  return checkMessage(session, request, [&](Json line) {
    line[MESSAGE_RECIPIENT] = recipient.id;
    for (const Player* each : {&sender, &recipient})
      push(*each, DALC, ChatDALC::ONE_TO_ONE_MESSAGE, line);
    if (staffRankOf(sender) > 0 || !IGNORED.has(server, recipient, sender.id))
      MISSED.add(server, recipient, sender.id);

    line[MESSAGE_CREATE_DATE] = dateText(Loop::wallClock()) + ".0";
    Json& lines =
        server.accounts.shelf(TALKS).edit(talkOf(sender.id, recipient.id))[ONE_ON_ONE_MSG_OBJECT];
    lines.push_back(line);
    if (lines.size() > KEPT_LINES) lines.erase(0);
  });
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

Json mute(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const Player& other = subordinate(session, request);
  const int seconds = request.getInteger(CHARACTER_CHAT_MUTE_TIME),
            reason = request.getInteger(CHARACTER_CHAT_MUTE_REASON);
  if (!std::ranges::count(variableList(server, "chatMuteSeconds"), seconds) || reason < 0 ||
      reason >= std::ssize(variableList(server, "chatMuteReasons")))
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  // Keep only the newest messages, and don't cut one in half.
  std::string evidence = request.getString(CHAT_LOG);
  if (evidence.size() > MAX_EVIDENCE_LENGTH)
    evidence.erase(0, evidence.find("<br>", evidence.size() - MAX_EVIDENCE_LENGTH));
  server.accounts.shelf(MUTES).edit(other.id) = {{"end", Loop::wallClock() + seconds * 1000.0},
                                                 {"by", session.player->id},
                                                 {CHARACTER_CHAT_MUTE_REASON, reason},
                                                 {CHAT_LOG, evidence}};
  return Json::object();
}

Json unmute(Session& session, const ServerObject& request) {
  session.server.accounts.shelf(MUTES).erase(subordinate(session, request).id);
  return Json::object();
}

Json listMuted(Session& session, const ServerObject&) {
  Server& server = session.server;
  if (staffRankOf(*session.player) == 0) throw Refusal{ErrorCode::GUILD_PERMISSIONS};
  Json reply = Json::object();
  for (const auto& [id, record] : server.accounts.shelf(MUTES).all()) {
    Json entry = muteOf(server, id);
    if (entry.is_null()) continue;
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

void addChat(Server& server, Player& player, Json& record) {
  record[CHARACTER_CHAT_IGNORES] = Json::array();
  for (int id : IGNORED.of(server, player))
    record[CHARACTER_CHAT_IGNORES].push_back(whoIs(server, playerWithId(server, id)));
  for (int id : MISSED.of(server, player)) record[CHARACTER_HAS_MISSED_MESSAGES].push_back(id);
  if (const Json* mute = server.accounts.shelf(MUTES).find(player.id))
    record[CHARACTER_CHAT_MUTE_TIME] = dateText(mute->at("end"));
}

const Hooks hooks{{.record = addChat}};

// Together, the residents write about one message a minute. More would distract the player, because
// each message scrolls across the screen.
void chatter(Server& server, Player& resident) {
  if (server.sessions.empty() || !feelsLikeIt(server, 10)) return;
  actAs(server, resident, DALC, ChatDALC::GLOBAL_MESSAGE,
        {{CHAT_MESSAGE, nextSaying(server, "world")}});
}

void answerLines(Server& server, Player& resident) {
  for (const auto& [writers, action] : {std::pair(MISSED, ChatDALC::ONE_TO_ONE_MESSAGE),
                                        std::pair(WHISPERERS, ChatDALC::PRIVATE_MESSAGE),
                                        std::pair(OVERHEARD, ChatDALC::GLOBAL_MESSAGE)}) {
    const std::vector<int> waiting = writers.of(server, resident);
    if (waiting.empty()) continue;
    writers.remove(server, resident, waiting[0]);
    const std::string name = whoIs(server, playerWithId(server, waiting[0])).at(CHARACTER_NAME);
    actAs(server, resident, DALC, action,
          {{CHARACTER_ID, waiting[0]}, {CHAT_MESSAGE, nextSaying(server, "answers", name)}});
  }
}

const Habits habits{{"chat", 210, chatter}, {"answer", 5, answerLines}};

}  // namespace

Json checkMessage(Session& session, const ServerObject& request,
                  const std::function<void(Json line)>& deliver) {
  const Player& sender = *session.player;
  const std::string& text = request.getString(CHAT_MESSAGE);
  if (text.size() > MAX_LINE_LENGTH) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  enforceChatRate(session.server, sender);
  Json muted = muteOf(session.server, sender.id);
  if (muted.is_null())
    deliver(lineOf(session.server, sender, text));
  else
    muted[ACTION_ERROR] = ErrorCode::CHAT_MUTE;
  return muted;
}

void deleteMessages(Server& server, const Player& one, const Player& other) {
  server.accounts.shelf(TALKS).erase(talkOf(one.id, other.id));
  MISSED.remove(server, one, other.id);
  MISSED.remove(server, other, one.id);
}

}  // namespace localserver
