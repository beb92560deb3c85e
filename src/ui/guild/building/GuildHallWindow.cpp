#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildCrest.h"
#include "ui/guild/GuildMemberTile.h"
#include "ui/guild/GuildProgressBars.h"
#include "ui/guild/building/GuildBuilding.h"
#include "ui/guild/building/GuildBuildingWindow.h"
#include "ui/guild/options/GuildOptionsWindow.h"
#include "ui/guild/options/GuildSendInviteWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/Reading.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"

namespace {

// It shows every list of members that arrives, whoever has asked for it.
class GuildMembersPanel : public GameSprite {
 public:
  GuildMembersPanel() {
    Art::fill(*this, "GuildMembersPanel");
    list_ = &RowList::in(child("placeholderPanel"), {.pitch = GuildMemberTile::PITCH});
    showCounts();
    GuildDALC::on(GuildDALCEvent::LOAD_MEMBERS, this, &GuildMembersPanel::onMembers);
    reading_ = &Reading::of(child("placeholderPanel"), GuildDALC::doLoadMembers, [] {});
    // No push tells of what the player does in the windows above the hall.
    for (const DALCAction& deed :
         {GuildDALCEvent::RESPOND_APPLICATION, GuildDALCEvent::CHANGE_RANK})
      GuildDALC::on(deed, this, [this](DALCEvent& reply) {
        if (!reply.error()) reading_->ask();
      });
  }

 private:
  void showCounts() {
    const GuildData& guild = *player().guildData();
    child<TextField>("membersTxt")
        .setText("MEMBERS: " + std::to_string(guild.numMembers) + " / " +
                 std::to_string(guild.maxMembers));
  }

  void onMembers(DALCEvent& reply) {
    if (!player().guildData() || !reply.esob.has(EsConstants::GUILD_MEMBERSOBJ)) return;
    if (reading_) reading_->settle();
    const std::vector<GuildMemberData> members = GuildMemberData::listFromEsObject(reply.esob);
    list_->refill(std::ssize(members),
                  [members](int index) { return make<GuildMemberTile>(members[index]); });
    showCounts();
  }

  RowList* list_;
  Reading* reading_ = nullptr;
};

class GuildHallWindowContent : public GameSprite {
 public:
  explicit GuildHallWindowContent(const GuildData& guild) {
    Art::fill(*this, "GuildHallWindowContent");
    Util::writeName(child<TextField>("guildNameText"),
                    guild.name + " (" + std::to_string(guild.guildID) + ")");
    Util::showIn(child("placeholderCrest"), make<GuildCrest>(guild.guildID, guild.initials));
    Util::showNew<GuildMembersPanel>(child("placeholderMembers"));
    child<GuildReputationProgressBar>("reputationProgressBar")
        .setGuildPlayerData(player().guildPlayerData());
    Util::onClick(child("optionsBtn"), this,
                  [] { DialogManager::showDialog(make<GuildOptionsWindow>()); });
    Util::onClick(child("inviteBtn"), this,
                  [] { DialogManager::showDialog(make<GuildSendInviteWindow>()); });
    Util::enableButton(&child("inviteBtn"), playerMay(GuildRankData::PERMISSION_INVITATIONS));
  }
};

class GuildHallWindow : public GuildBuildingWindow {
 public:
  explicit GuildHallWindow(GuildBuilding& hall)
      : GuildBuildingWindow(LangBook::lookupString("title", "guild_hall"), hall) {
    setContent(make<GuildHallWindowContent>(*player().guildData()));
  }

 private:
  void handleGuildChangeEvent() override {
    if (mouseEnabled) GuildOptionsWindow::renewWindows();  // unless it is sliding out
  }
};

const bool entered = (
    GuildBuilding::windows()[GuildBuildingRef::GUILD_BUILDING_HALL] =
        [](GuildBuilding& hall) { return make<GuildHallWindow>(hall); },
    true);

}  // namespace
