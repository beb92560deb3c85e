/*
 * Shows the guild's name, crest, reputation and members in a building window. A membership or
 * guild data change reaches the content through the window's hook; the content refreshes itself
 * and then has the member panel ask the server for a new list. The reply comes back as a GuildDALC
 * event, from which the panel rebuilds its rows. The player must be in a guild when the window is
 * created, because the constructors dereference guildData().
 */
#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildCrest.h"
#include "ui/guild/GuildMemberTile.h"
#include "ui/guild/GuildProgressBars.h"
#include "ui/guild/building/GuildBuildingWindow.h"
#include "ui/guild/options/GuildOptionsWindow.h"
#include "ui/guild/options/GuildSendInviteWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"

namespace {

// Lists the guild's members. Updates whenever the server sends a new list.
class GuildMembersPanel : public GameSprite {
 public:
  GuildMembersPanel() {
    Art::fill(*this, "GuildMembersPanel");
    list_ = &RowList::in(child("placeholderPanel"), {.pitch = GuildMemberTile::PITCH});
    update();
    GuildDALC::on(GuildDALCEvent::LOAD_MEMBERS, this, &GuildMembersPanel::onMembers);
    serverContent_ =
        &ServerContent::forListener(child("placeholderPanel"), GuildDALC::doLoadMembers);
  }

  // Requests the list again in the background.
  void load() {
    serverContent_->options = {.loading = false, .showError = false};
    serverContent_->ask();
  }

  // Dereferences guildData(), so callers must first make sure that the player is in a guild.
  void update() override {
    const GuildData& guild = *player().guildData();
    child<TextField>("membersTxt")
        .setText("MEMBERS: " + std::to_string(guild.numMembers) + " / " +
                 std::to_string(guild.maxMembers));
  }

 private:
  void onMembers(DALCEvent& reply) {
    // A reply may arrive after the player has left the guild, and update() below would then
    // dereference null. A reply without a member list leaves the current rows alone.
    if (!player().guildData() || !reply.esob.has(EsConstants::GUILD_MEMBERSOBJ)) return;

    const std::vector<GuildMemberData> members = GuildMemberData::listFromEsObject(reply.esob);
    // The callback holds its own copy of the members, so it stays valid after this method returns.
    list_->renew(members, [members](int index) { return make<GuildMemberTile>(members[index]); });
    serverContent_->settle();
    update();
  }

  RowList* list_;
  ServerContent* serverContent_;
};

class GuildHallWindowContent : public GameSprite {
 public:
  explicit GuildHallWindowContent(const GuildData& guild) {
    Art::fill(*this, "GuildHallWindowContent");
    Util::writeName(child<TextField>("guildNameText"),
                    guild.name + " (" + std::to_string(guild.guildID) + ")");
    Util::showIn(child("placeholderCrest"), make<GuildCrest>(guild.guildID, guild.initials));
    // Must be set before update() runs at the end of this constructor, as that also updates the
    // panel.
    members_ = &Util::showNew<GuildMembersPanel>(child("placeholderMembers"));

    Util::onClick(child("optionsBtn"), this,
                  [] { DialogManager::showDialog(make<GuildOptionsWindow>()); });
    Util::onClick(child("inviteBtn"), this,
                  [] { DialogManager::showDialog(make<GuildSendInviteWindow>()); });
    update();
  }

  void update() override {
    child<GuildReputationProgressBar>("reputationProgressBar")
        .setGuildPlayerData(player().guildPlayerData());
    Util::enableButton(&child("inviteBtn"), playerMay(GuildRankData::PERMISSION_INVITATIONS));
    members_->update();
  }

  // Runs only while the player is in a guild, since the base window closes itself otherwise. That
  // makes the dereference in the panel's update() valid.
  void onGuildChange() {
    update();
    members_->load();
  }

 private:
  GuildMembersPanel* members_;
};

class GuildHallWindow : public GuildBuildingWindow {
 public:
  explicit GuildHallWindow(GuildBuilding& hall)
      : GuildBuildingWindow(LangBook::lookupString("title", "guild_hall"), hall) {
    setContent(content_);
  }

 private:
  void handleGuildChangeEvent() override { content_->onGuildChange(); }

  // Initialized after the base class but before the constructor's body, so setContent() receives
  // finished content.
  const Ref<GuildHallWindowContent> content_ = make<GuildHallWindowContent>(*player().guildData());
};

}  // namespace

void openGuildHall(GuildBuilding& hall) { DialogManager::showDialog(make<GuildHallWindow>(hall)); }
