/*
 * Edits which permissions the three lower ranks have. The constructor copies the ranks out of the
 * guild data, the tabs choose which copy `current_` points to, and the check boxes write straight
 * into that copy. The player's edits reach the guild data only after a successful save. When the
 * guild changes, each copy is compared with the last known state of the guild, and copies that the
 * player hasn't edited take the new permissions.
 */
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

// Ties a permission to the placeholder that holds its check box and to the text beside it.
struct Permission {
  int id;
  const char *placeholder, *label;
};

// The constructor makes one check box for each entry, so a new permission needs an entry here and
// a placeholder of that name in the art.
constexpr Permission permissions[] = {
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
        saved_(guild),
        member_(Rank::RANK_MEMBER, guild.permissionsMember),
        soldier_(Rank::RANK_SOLDIER, guild.permissionsSoldier),
        officer_(Rank::RANK_OFFICER, guild.permissionsOfficer) {
    for (const Tab& tab : tabs_) {
      child<RevampedTab>(tab.button).setDisplayText(Rank::getRankName(tab.rank->rank()));
      Util::onClick(child(tab.button), this, [this, rank = tab.rank] { show(*rank); });
    }
    for (const Permission& permission : permissions) createCheckbox(permission);
    show(member_);
    Util::onClick(child("saveBtn"), this, [this] { save(); });
  }

 private:
  struct Tab {
    const char* button;
    Rank* rank;
  };

  void onGuildChange() override {
    const GuildData before = saved_;
    saved_ = *player().guildData();
    updateUnedited(member_, before.permissionsMember, saved_.permissionsMember);
    updateUnedited(soldier_, before.permissionsSoldier, saved_.permissionsSoldier);
    updateUnedited(officer_, before.permissionsOfficer, saved_.permissionsOfficer);
    show(*current_);
  }

  // Gives a rank its new permissions, unless the player has edited the ones it had before.
  static void updateUnedited(Rank& rank, const std::vector<int>& before,
                             const std::vector<int>& now) {
    // The order of the permissions doesn't count. With {1, 2} before, {2, 1} is unedited, while
    // {1} and {1, 2, 3} are edited and stay as they are. An edit that the player has undone counts
    // as unedited too.
    const bool isEdited = !std::ranges::is_permutation(rank.permissions(), before);
    if (!isEdited) rank = Rank(rank.rank(), now);
  }

  void createCheckbox(const Permission& permission) {
    const int id = permission.id;
    CheckBox& box = CheckBox::in(child(permission.placeholder), permission.label);
    boxes_[id] = &box;
    // The box changes whichever rank is shown at that moment, so one set of boxes serves all three
    // tabs.
    box.on(event::change, this, [this, id, &box] {
      if (box.checked())
        current_->addPermission(id);
      else
        current_->removePermission(id);
    });
  }

  void show(Rank& rank) {
    current_ = &rank;
    for (const Tab& tab : tabs_) child<RevampedTab>(tab.button).setSelected(tab.rank == current_);
    for (const auto& [id, box] : boxes_) box->setChecked(rank.hasPermission(id));
    showRankBadge(*this, rank.rank());
    child<TextField>("hintTxt").setText("What every " + Rank::getRankName(rank.rank()) +
                                        " can do. The Leader can do everything.");
  }

  // Sends all three ranks, not just the one shown, so that edits made on the other tabs are saved
  // as well.
  void save() {
    ask(GuildDALC::doSavePermissions(member_.permissions(), soldier_.permissions(),
                                     officer_.permissions()),
        this, &GuildPermissionsWindowContent::onSaved);
  }

  void onSaved() {
    GuildData& guild = *player().guildData();
    guild.permissionsMember = member_.permissions();
    guild.permissionsSoldier = soldier_.permissions();
    guild.permissionsOfficer = officer_.permissions();
    // The saved permissions become the new basis for comparison, so these ranks count as unedited
    // again.
    saved_ = guild;
    DialogManager::showSuccess(LangBook::lookupString("guild", "perms_saved"));
  }

  GuildData saved_;                  // the guild without the player's unsaved changes
  Rank member_, soldier_, officer_;  // copies that the player edits
  Rank* current_ = &member_;
  // The tabs point to the ranks inside this object, so it must not be copied or moved.
  const Tab tabs_[3] = {
      {"memberBtn", &member_}, {"soldierBtn", &soldier_}, {"officerBtn", &officer_}};
  std::map<int, CheckBox*> boxes_;  // keyed by permission
};

}  // namespace

GuildPermissionsWindow::GuildPermissionsWindow() : BasicWindow({.title = "Permissions"}) {
  setContent(make<GuildPermissionsWindowContent>(*player().guildData()));
}
