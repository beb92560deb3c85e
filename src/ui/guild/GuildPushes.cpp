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

class GuildPushes : public MenuPushes {
 public:
  explicit GuildPushes(MenuScreen& menu);

 private:
  void leaveGuildPages();
  void onGuildChange(Message message);
  void onGuildBuildingChange(Message message);
  void onSilentNotification(Message message);
};

GuildPushes::GuildPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<GuildDALC>(GuildDALCEvent::GUILD_CHANGE, &GuildPushes::onGuildChange);
  take<GuildDALC>(GuildDALCEvent::GUILD_BUILDING_CHANGE, &GuildPushes::onGuildBuildingChange);
  take<GameDALC>(GameDALCEvent::SILENT_NOTIFICATION, &GuildPushes::onSilentNotification);
}

void GuildPushes::leaveGuildPages() {
  if (menu_.pageID() == Page::PAGE_GUILD || menu_.pageID() == Page::PAGE_GUILD_ZONE)
    menu_.giveUpPage();
}

void GuildPushes::onGuildChange(Message message) {
  if (message.has(GUILD_RANK)) {
    if (message.getInteger(GUILD_RANK) != GuildRankData::RANK_NONE) return;
    player().setGuildData(nullptr, nullptr);
    // Don't leave the page until the battle has closed.
    if (!menu_.battleScreen()) return leaveGuildPages();
    menu_.once(BattleEvent::BATTLE_CLOSED_TRANSITION_COMPLETE, this, &GuildPushes::leaveGuildPages);
    return;
  }
  auto guild = GuildData::fromEsObject(message);
  auto member = GuildPlayerData::fromEsObject(message);
  if (!guild || !member || member->guildID == 0) guild = nullptr, member = nullptr;

  const auto oldGuild = player().guildData();
  // The founder of a guild has already been stored as a member.
  const auto oldMember = player().guildPlayerData();
  if (member && (!oldMember || oldMember->guildID == 0)) {
    GameAnalytics::track(GameAnalyticsEventIDs::JOIN_GUILD);
    AdjustController::trackEvent(AdjustActions::JOIN_GUILD());
    broadcast(player().id(), guild->name, GameNotification::TYPE_GUILD_ADDED);
  } else if (oldGuild && !member) {
    broadcast(player().id(), oldGuild->name, GameNotification::TYPE_GUILD_REMOVED);
  } else if (member && member->rank != oldMember->rank) {
    broadcast(player().id(), GuildRankData::getRankName(member->rank),
              GameNotification::TYPE_GUILD_RANK_CHANGED);
  }
  if (guild && oldGuild && guild->announcements != oldGuild->announcements)
    member->lastAnnouncementSeen = guild->announcementUpdate_DtTm - 1000;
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
