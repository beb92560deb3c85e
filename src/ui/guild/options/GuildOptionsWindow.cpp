/*
 * Offers the guild's options and opens a separate window for each of them, except for leaving,
 * which is handled here. Buttons are enabled according to the player's rank and permissions, once
 * at the start and again when the guild changes. Leaving goes from a question to a request, and
 * once that succeeds, onLeft() clears the player's guild data and shows a message.
 */
#include "ui/guild/options/GuildOptionsWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/guild/GuildData.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemData.h"
#include "model/lang/LangBook.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildWindow.h"
#include "ui/guild/options/GuildApplicationsWindow.h"
#include "ui/guild/options/GuildLeaderChangeWindow.h"
#include "ui/guild/options/GuildPermissionsWindow.h"
#include "ui/guild/options/GuildRosterWindow.h"
#include "ui/guild/options/RevampedGuildRecruitmentWindow.h"
#include "ui/utility/Clicks.h"

namespace {

// Removes the player's whole stock of guild resources. If 40 are held, an item with a quantity of
// 40 is removed; if none are held, nothing happens.
void forfeitGuildResources() {
  const Record<ItemRef> resources = CurrencyBook::lookup(CurrencyRef::CURRENCY_GUILD_RESOURCES);
  const int held = player().getItemQty(resources);
  if (held > 0) player().removeItem(*make<ItemData>(resources, held));
}

void trackLeaving(const GuildData& guild) {
  GameAnalytics::track(GameAnalyticsEventIDs::LEAVE_GUILD, {{"guildID", guild.guildID},
                                                            {"hallLevel", guild.hallLevel},
                                                            {"playRank", playerGuildRank()}});
}

// Called when the server has removed the player from the guild at their own request.
void onLeft() {
  forfeitGuildResources();
  // Track before the guild data is cleared below, because the event needs the guild's id and hall
  // level. If the data is already null, nothing is tracked.
  if (const auto guild = player().guildData()) trackLeaving(*guild);
  player().setGuildData(nullptr, nullptr);

  DialogManager::showMessage(LangBook::lookupString("guild", "left_title"),
                             LangBook::lookupString("guild", "left_msg"));
}

class GuildOptionsWindowContent : public GuildWindow {
 public:
  GuildOptionsWindowContent() : GuildWindow("GuildOptionsWindowContent") {
    openOnClick<GuildApplicationsWindow>("applicationsBtn");
    openOnClick<GuildPermissionsWindow>("permissionsBtn");
    openOnClick<RevampedGuildRecruitmentWindow>("recruitmentBtn");
    openOnClick<GuildLeaderChangeWindow>("leaderBtn");
    // update() leaves this button alone, because the roster window checks the permissions for its
    // own buttons.
    openOnClick<GuildRosterWindow>("rosterBtn");
    Util::onClick(child("leaveBtn"), this, &GuildOptionsWindowContent::askToLeave);
    update();
  }

  void update() override {
    using Rank = GuildRankData;
    Util::enableButton(&child("applicationsBtn"), playerMay(Rank::PERMISSION_INVITATIONS));
    Util::enableButton(&child("permissionsBtn"), playerMay(Rank::PERMISSION_PERMISSIONS));
    Util::enableButton(&child("recruitmentBtn"), playerMay(Rank::PERMISSION_OPENRECRUITMENT));
    // Changing the leader depends on the rank itself, not on a permission that other ranks could
    // be given.
    Util::enableButton(&child("leaderBtn"), playerGuildRank() == Rank::RANK_LEADER);
  }

 private:
  void onGuildChange() override { update(); }

  // Makes the window at the time of the click, so that its content starts from the current guild
  // data.
  template <class Window>
  void openOnClick(const char* button) {
    Util::onClick(child(button), this,
                  [this] { DialogManager::showDialog(make<Window>(), &window()); });
  }

  void askToLeave() {
    DialogManager::ask(LangBook::lookupString("guild", "leave_title"),
                       LangBook::lookupString("guild", "leave_msg"), this, [this] { leave(); });
  }

  void leave() {
    // Call onLeft() in `apply`, which also runs if this window has closed in the meantime.
    const auto nothingElse = [] {};
    ask(GuildDALC::doGuildDisband(), this, nothingElse,
        {.apply = [] { onLeft(); }, .failed = [this] { window().remove(); }});
  }
};

}  // namespace

GuildOptionsWindow::GuildOptionsWindow()
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSmall, .title = "Options"}) {
  setContent(make<GuildOptionsWindowContent>());
}
