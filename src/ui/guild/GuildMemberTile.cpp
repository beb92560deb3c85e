/*
 * Fills one row of a guild's member list with rank, name, online state, last login and reputation.
 * The two free functions work on any sprite whose children have the same names, so other rows can
 * share them.
 */
#include "ui/guild/GuildMemberTile.h"

#include "model/guild/GuildReputationBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/OneLine.h"
#include "utility/Format.h"

void showRankBadge(Sprite& holder, int rank) {
  Clip& badge = holder.child<Clip>("rankBadge");
  badge.goStop(rank);

  // A rank without a badge, such as RANK_NONE, leaves the clip at another frame.
  const bool hasBadge = badge.frame() == rank;
  badge.setVisible(hasBadge);
}

void showRankAndName(Sprite& row, const GuildMemberData& member) {
  showRankBadge(row, member.rank);
  row.child<TextField>("rankTxt").setText(GuildRankData::rankTag(member.rank));
  Util::writeName(row.child<TextField>("nameTxt"), member.name);
}

// The argument has been moved from, so the body reads member_, which also serves later clicks on
// the button.
GuildMemberTile::GuildMemberTile(GuildMemberData member) : member_(std::move(member)) {
  Art::fill(*this, "GuildMemberTile");
  showRankAndName(*this, member_);

  constexpr int onlineFrame = 1, offlineFrame = 2;
  child<Clip>("online").goStop(member_.online ? onlineFrame : offlineFrame);
  // Both times are in milliseconds: a difference of 90000 gives 90 seconds.
  const double secondsSinceLogin = (ServerPlugin::getDate() - member_.lastLogin) / 1000;
  child<TextField>("loginTxt").setText(Util::timeFormatShort(secondsSinceLogin));

  const int reputation = GuildReputationBook::repRef()->getRepLevelForResources(member_.reputation);
  child<TextField>("repTxt").setText("LVL " + std::to_string(reputation));

  Util::onClick(child("viewBtn"), this,
                [this] { DialogManager::showPublicProfile(member_.charID); });
}

// Call this at most once, since the button is looked up among the children and is gone afterwards.
void GuildMemberTile::removeViewButton() { child("viewBtn").detach(); }

void GuildMemberTile::setSelected(bool selected) {
  constexpr double highlight = 60;
  Util::offsetColorTransform(this, selected ? highlight : 0);
}
