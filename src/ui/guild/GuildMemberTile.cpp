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
  badge.setVisible(badge.frame() == rank);
}

void showRankAndName(Sprite& row, const GuildMemberData& member) {
  showRankBadge(row, member.rank);
  row.child<TextField>("rankTxt").setText(GuildRankData::rankTag(member.rank));
  Util::writeName(row.child<TextField>("nameTxt"), member.name);
}

GuildMemberTile::GuildMemberTile(GuildMemberData member, bool withViewButton)
    : member_(std::move(member)) {
  Art::fill(*this, "GuildMemberTile");
  showRankAndName(*this, member_);
  child<Clip>("online").goStop(member_.online ? 1 : 2);
  child<TextField>("loginTxt")
      .setText(Util::timeFormatShort((ServerPlugin::getDate() - member_.lastLogin) / 1000));
  const int reputation = GuildReputationBook::repRef()->getRepLevelForResources(member_.reputation);
  child<TextField>("repTxt").setText("LVL " + std::to_string(reputation));
  if (withViewButton)
    Util::onClick(child("viewBtn"), this,
                  [this] { DialogManager::showPublicProfile(member_.charID); });
  else
    child("viewBtn").detach();
}

void GuildMemberTile::setSelected(bool selected) {
  Util::offsetColorTransform(this, selected ? 60 : 0);
}
