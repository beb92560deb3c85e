#pragma once

#include <optional>

#include "localserver/Server.h"

namespace localserver {

// Higher ranks have lower numbers.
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

// Key in a player's state for the time when they last collected gold from a treasury, in any guild.
constexpr const char* TREASURY_COLLECTED = "_lastTreasuryCollect";

// A reference to a stored guild. Its functions are const even if they change the guild's record.
// Don't keep it beyond the request.
class Guild {
 public:
  static std::optional<Guild> find(Server& server, int id);
  static std::optional<Guild> of(Server& server, const Player& player);
  // Returns the player's guild. Throws a Refusal if they have no guild or don't have the
  // permission.
  static Guild require(Session& session, Permission permission = ANY_MEMBER);
  static std::vector<Guild> all(Server& server);
  // Creates a guild. `keys` contains the fields that differ from their defaults.
  static Guild found(Server& server, Player& leader, const Json& keys);

  int id() const { return id_; }
  std::string name() const;
  std::string initials() const;

  // The guild's record, with the same keys as messages. Features keep their own data in keys that
  // start with "_".
  const Json& view() const;
  Json& state() const;

  std::vector<Player*> members() const;  // sorted by rank, then by date of joining
  Player& leader() const;
  int size() const;
  int maxMembers() const;
  bool isFull() const { return size() >= maxMembers(); }
  Rank rankOf(const Player& player) const;
  bool allows(const Player& player, Permission permission) const;
  // Returns how much the member has donated to this guild in total.
  int donated(const Player& member) const;
  void addDonated(const Player& member, int amount) const;

  // These don't notify the members. admit() throws a Refusal if the player already has a guild or
  // this guild is full. dismiss() chooses a new leader if necessary, and returns false if the last
  // member has left and the guild is deleted.
  void admit(Player& player, Rank rank = RECRUIT) const;
  bool dismiss(Player& member) const;
  void setRank(const Player& member, Rank rank) const;
  void markAnnouncementSeen(const Player& member) const;

  // Returns the ids of all applicants, the earliest first. The two functions below notify all
  // members who can answer applications.
  std::vector<int> applicants() const;
  void addApplicant(Player& player) const;
  void dropApplicant(Player& player) const;

  // Returns the guild in the format of GUILD_DATAOBJ.
  Json toJson() const;
  // Returns the member's data in the format of GUILD_PLAYER_OBJ.
  Json membershipOf(const Player& member) const;
  // Sends a message to every member who is logged in.
  void push(int dalc, Action action, const Json& data) const;
  // Sends all members the current state of the guild and of their membership.
  void pushChange() const;
  void pushChangeTo(const Player& member) const;

 private:
  Guild(Server& server, int id) : server_(&server), id_(id) {}

  const Json* entryOf(const Player& player) const;  // null if the player isn't a member
  Json& editEntry(const Player& member) const;
  void tellRecruiters() const;

  Server* server_;
  int id_;
};

int guildIdOf(const Player& player);  // 0 if the player has no guild
// Returns the id, name and initials of the player's guild, as fields for profiles and lists.
Json guildKeysOf(Server& server, const Player& player);
// True if the player has completed the first zone, which unlocks guilds.
bool isReadyForGuilds(const Player& player);

// Functions that are called when the members of a guild change.
struct GuildHook {
  // Also called for the founder.
  void (*joined)(Server& server, const Guild& guild, Player& player) = nullptr;
  // Also called after a kick.
  void (*left)(Server& server, const Guild& guild, Player& player) = nullptr;
  // Called just before the guild is deleted.
  void (*disbanded)(Server& server, const Guild& guild) = nullptr;
};
using GuildHooks = Table<GuildHook>;

// Returns the guilds whose invitations the player can still accept.
std::vector<int> invitationsOf(const Player& player);
// Accepts an invitation that was sent by mail. Throws a Refusal if the player can't join.
void acceptInvitation(Server& server, Player& player, int guildId);
// Makes an invitation invalid. Does nothing if there is none.
void dropInvitation(Player& player, int guildId);

}  // namespace localserver
