#pragma once

#include <optional>

#include "localserver/Server.h"

namespace localserver {

// The lower the number, the higher the rank.
enum Rank { NO_RANK, LEADER, OFFICER, SOLDIER, RECRUIT };

enum Permission {
  ANY_MEMBER,
  MAY_PROMOTE,
  MAY_EDIT_PERMISSIONS,
  MAY_INVITE,
  MAY_ANNOUNCE,
  MAY_SUMMON_RAID,
  MAY_SET_RECRUITMENT,
  MAY_KICK,
  MAY_SUMMON_ELEMENTAL,
  MAY_UPGRADE_RAID,
  PERMISSION_COUNT
};

// A key of the player's state, not of the guild's: changing guilds must not fill the treasury anew.
constexpr const char* TREASURY_COLLECTED = "_lastTreasuryCollect";

// Stands for a stored guild, for the length of one request.
class Guild {
 public:
  static std::optional<Guild> find(Server& server, int id);
  static std::optional<Guild> of(Server& server, const Player& player);
  // The guild of the player who asks. Refused without one, or without the permission.
  static Guild require(Session& session, Permission permission = ANY_MEMBER);
  static std::vector<Guild> all(Server& server);
  // From the keys that differ from those of any new guild.
  static Guild found(Server& server, Player& leader, const Json& keys);

  int id() const { return id_; }
  std::string name() const;
  std::string initials() const;

  // The record, under the keys of the wire. A feature keeps its part under a key of its own that
  // begins with "_", and that goes with the guild. GUILD_HALL_LEVEL decides the room for members.
  const Json& view() const;
  Json& state() const;

  std::vector<Player*> members() const;  // by rank, then in the order of joining
  Player& leader() const;
  int size() const;
  int room() const;  // for how many members in all
  Rank rankOf(const Player& player) const;
  bool allows(const Player& player, Permission permission) const;
  // What the member has given to this guild in all.
  int donated(const Player& member) const;
  void addDonated(const Player& member, int amount) const;

  // These four tell none of its members. admit() is refused when the player has a guild or this one
  // is full. When the leader goes the next in rank takes over, people before residents, and the
  // last one takes the guild along: dismiss() gives whether it still stands.
  void admit(Player& player, Rank rank = RECRUIT) const;
  bool dismiss(Player& member) const;
  void setRank(const Player& member, Rank rank) const;
  void markAnnouncementSeen(const Player& member) const;

  // Those who wait for an answer, the earliest first. Who may answer them is told of each that
  // comes or goes: their building is lit while there are any.
  std::vector<int> applicants() const;
  void addApplicant(Player& player) const;
  void dropApplicant(Player& player) const;

  // The guild as messages hold it under GUILD_DATAOBJ.
  Json toJson() const;
  // A member's own part in it, as under GUILD_PLAYER_OBJ.
  Json membershipOf(const Player& member) const;
  // To every member who is logged in.
  void push(int dalc, Action action, const Json& data) const;
  // Sends them the guild and their own part in it.
  void pushChange() const;
  void pushChangeTo(const Player& member) const;

 private:
  Guild(Server& server, int id) : server_(&server), id_(id) {}

  const Json* entryOf(const Player& player) const;  // or none
  Json& editEntry(const Player& member) const;
  void tellRecruiters() const;

  Server* server_;
  int id_;
};

int guildIdOf(const Player& player);  // 0 for none
// GUILD_ID, and for a member GUILD_NAME and GUILD_INITIALS: what profiles and lists tell.
Json guildKeysOf(Server& server, const Player& player);
// Whether the player has won the first zone, before which there are no guilds.
bool isReadyForGuilds(const Player& player);

// What a feature does when a guild's members change.
struct GuildHook {
  void (*joined)(Server& server, const Guild& guild, Player& player) = nullptr;  // or founded
  void (*left)(Server& server, const Guild& guild, Player& player) = nullptr;    // or was kicked
  void (*disbanded)(Server& server, const Guild& guild) = nullptr;  // just before it is gone
};
using GuildHooks = Table<GuildHook>;

// The guilds whose invitation the player can still answer.
std::vector<int> invitationsOf(const Player& player);
// The answer to an invitation that came by mail. Refused when the player can't join.
void answerInvitation(Server& server, Player& player, int guildId, bool accept);

}  // namespace localserver
