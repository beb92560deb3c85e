#include "ui/guild/options/GuildPermissionsWindow.h"

#include <algorithm>

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "ui/basicwindow/Tabs.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildMemberTile.h"
#include "ui/guild/GuildWindow.h"
#include "ui/utility/CheckBox.h"
#include "ui/utility/Clicks.h"

namespace {

using Rank = GuildRankData;

constexpr struct {
  int id;
  const char *place, *label;
} permissions[] = {
    {Rank::PERMISSION_PROMOTIONS, "accessPromotionsCheckbox", "Promotions"},
    {Rank::PERMISSION_PERMISSIONS, "accessPermissionsCheckbox", "Permissions"},
    {Rank::PERMISSION_INVITATIONS, "accessInvitationsCheckbox", "Invitations"},
    {Rank::PERMISSION_EDIT_MESSAGE, "accessMessageEditCheckbox", "Edit Message"},
    {Rank::PERMISSION_RAID_SUMMON, "accessRaidSummonCheckbox", "Raid Summon"},
    {Rank::PERMISSION_OPENRECRUITMENT, "accessOpenRecruitmentCheckbox", "Open Recruitment"},
    {Rank::PERMISSION_KICK, "accessKickCheckbox", "Kick"},
    {Rank::PERMISSION_ELEMENTAL_SUMMON, "accessBoostCheckbox", "Elemental Summon"},
    {Rank::PERMISSION_RAID_UPGRADE, "accessUpgradeCheckbox", "Raid Upgrade"}};

// Edits copies of the ranks until the player saves them. Ranks that the player hasn't edited are
// updated when other members change them.
class GuildPermissionsWindowContent : public GuildWindow {
 public:
  explicit GuildPermissionsWindowContent(const GuildData& guild)
      : GuildWindow("GuildPermissionsWindowContent"),
        read_(guild),
        member_(Rank::RANK_MEMBER, guild.permissionsMember),
        soldier_(Rank::RANK_SOLDIER, guild.permissionsSoldier),
        officer_(Rank::RANK_OFFICER, guild.permissionsOfficer) {
    for (const auto& [name, rank] : tabs_) {
      child<RevampedTab>(name).setDisplayText(Rank::getRankName(rank->rank()));
      Util::onClick(child(name), this, [this, rank = rank] { show(*rank); });
    }
    createCheckboxes();
    show(member_);
    Util::onClick(child("saveBtn"), this, [this] { save(); });
  }

 private:
  void onGuildChange() override {
    const GuildData before = std::exchange(read_, *player().guildData());
    const auto follow = [&](Rank& rank, std::vector<int> GuildData::*list) {
      if (std::ranges::is_permutation(rank.permissions(), before.*list))
        rank = Rank(rank.rank(), read_.*list);
    };
    follow(member_, &GuildData::permissionsMember);
    follow(soldier_, &GuildData::permissionsSoldier);
    follow(officer_, &GuildData::permissionsOfficer);
    show(*current_);
  }

  void createCheckboxes() {
    for (const auto& permission : permissions) {
      CheckBox* box = boxes_[permission.id] =
          &CheckBox::in(child(permission.place), permission.label);
      box->on(event::change, this, [this, box, id = permission.id] {
        box->checked() ? current_->addPermission(id) : current_->removePermission(id);
      });
    }
  }

  void show(Rank& shown) {
    current_ = &shown;
    for (const auto& [name, rank] : tabs_) child<RevampedTab>(name).setSelected(rank == current_);
    for (const auto& [id, box] : boxes_) box->setChecked(shown.hasPermission(id));
    showRankBadge(*this, shown.rank());
    child<TextField>("hintTxt").setText("What every " + Rank::getRankName(shown.rank()) +
                                        " can do. The Leader can do everything.");
  }

  void save() {
    ask(GuildDALC::doSavePermissions(member_.permissions(), soldier_.permissions(),
                                     officer_.permissions()),
        this, [this] {
          GuildData& guild = *player().guildData();
          guild.permissionsMember = member_.permissions();
          guild.permissionsSoldier = soldier_.permissions();
          guild.permissionsOfficer = officer_.permissions();
          read_ = guild;
          DialogManager::showSuccess(LangBook::lookupString("guild", "perms_saved"));
        });
  }

  GuildData read_;
  Rank member_, soldier_, officer_;
  Rank* current_ = &member_;
  const std::pair<const char*, Rank*> tabs_[3] = {
      {"memberBtn", &member_}, {"soldierBtn", &soldier_}, {"officerBtn", &officer_}};
  std::map<int, CheckBox*> boxes_;  // keyed by permission
};

}  // namespace

GuildPermissionsWindow::GuildPermissionsWindow() : BasicWindow({.title = "Permissions"}) {
  setContent(make<GuildPermissionsWindowContent>(*player().guildData()));
}
