#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/adjust/AdjustController.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "ui/game/GameNotification.h"
#include "ui/menu/MenuPushes.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;

namespace {

// Marks the guild's announcement as unread if it has changed.
void markNewAnnouncement(const GuildData& guild, GuildPlayerData& member) {
  const auto oldGuild = player().guildData();
  const bool isNew = oldGuild && guild.announcements != oldGuild->announcements;
  if (!isNew) return;

  constexpr double second = 1000;
  member.lastAnnouncementSeen = guild.announcementUpdate_DtTm - second;
}

class GuildPushes : public MenuPushes {
 public:
  explicit GuildPushes(MenuScreen& menu);

 private:
  void onRemovedFromGuild();
  void leaveGuildPages();
  static void announceChange(const GuildData* guild, const GuildPlayerData* member);
  void onGuildChange(Message message);
  void onGuildBuildingChange(Message message);
  void onSilentNotification(Message message);
};

GuildPushes::GuildPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<GuildDALC>(GuildDALCEvent::GUILD_CHANGE, &GuildPushes::onGuildChange);
  take<GuildDALC>(GuildDALCEvent::GUILD_BUILDING_CHANGE, &GuildPushes::onGuildBuildingChange);
  take<GameDALC>(GameDALCEvent::SILENT_NOTIFICATION, &GuildPushes::onSilentNotification);
}

void GuildPushes::onRemovedFromGuild() {
  player().setGuildData(nullptr, nullptr);

  // Don't leave the page until the battle has closed.
  if (menu_.battleScreen())
    menu_.once(BattleEvent::BATTLE_CLOSED_TRANSITION_COMPLETE, this, &GuildPushes::leaveGuildPages);
  else
    leaveGuildPages();
}

void GuildPushes::leaveGuildPages() {
  const int page = menu_.pageID();
  if (page == Page::PAGE_GUILD || page == Page::PAGE_GUILD_ZONE) menu_.giveUpPage();
}

// Shows a message if the player has joined or left a guild or has a new rank, compared with the
// player's record. Both arguments are null if the player isn't in a guild any more.
void GuildPushes::announceChange(const GuildData* guild, const GuildPlayerData* member) {
  const auto oldGuild = player().guildData();
  const auto oldMember = player().guildPlayerData();
  constexpr int noGuild = 0;  // in the record of a player who isn't in a guild
  const bool wasMember = oldMember && oldMember->guildID != noGuild;

  // The founder of a guild has already been stored as a member, and gets no message.
  const bool hasJoined = member && !wasMember;
  const bool hasLeft = !member && oldGuild;
  const bool hasNewRank = member && wasMember && member->rank != oldMember->rank;
  if (hasJoined) {
    GameAnalytics::track(GameAnalyticsEventIDs::JOIN_GUILD);
    AdjustController::trackEvent(AdjustActions::JOIN_GUILD());
    broadcast(player().id(), guild->name, GameNotification::TYPE_GUILD_ADDED);
  } else if (hasLeft) {
    broadcast(player().id(), oldGuild->name, GameNotification::TYPE_GUILD_REMOVED);
  } else if (hasNewRank) {
    broadcast(player().id(), GuildRankData::getRankName(member->rank),
              GameNotification::TYPE_GUILD_RANK_CHANGED);
  }
}

void GuildPushes::onGuildChange(Message message) {
  // A message that contains only a rank reports that the player has been removed. In all others,
  // the rank is part of the data about the member.
  const bool hasOnlyRank = message.has(GUILD_RANK);
  if (hasOnlyRank) {
    const bool isRemoved = message.getInteger(GUILD_RANK) == GuildRankData::RANK_NONE;
    if (isRemoved) onRemovedFromGuild();
    return;
  }

  auto guild = GuildData::fromEsObject(message);
  auto member = GuildPlayerData::fromEsObject(message);
  const bool isMember = guild && member && member->guildID != 0;
  if (!isMember) {
    guild = nullptr;
    member = nullptr;
  }

  if (isMember) markNewAnnouncement(*guild, *member);
  announceChange(guild.get(), member.get());
  player().setGuildData(guild, member);
}

void GuildPushes::onGuildBuildingChange(Message message) {
  GuildBuildingData::updateFromEsObject(message.getObject(GUILD_BUILDING));
}

void GuildPushes::onSilentNotification(Message message) {
  if (message.getInteger(NOTIFICATION_TYPE) == GuildDALC::GUILD_BOOST_UPDATED)
    menu_.doGetCurrentElementalBoosts();
}

const bool registered = MenuPushes::add<GuildPushes>();

}  // namespace
