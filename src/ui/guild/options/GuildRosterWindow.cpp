#include "ui/guild/options/GuildRosterWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "ui/guild/GuildMemberTile.h"
#include "ui/guild/GuildWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"

namespace {

using Rank = GuildRankData;

class GuildRosterWindowContent : public GuildWindow {
 public:
  GuildRosterWindowContent()
      : GuildWindow("GuildRosterWindowContent"),
        list_(RowList::in(child("placeholderPanel"), {.pitch = GuildMemberTile::PITCH})) {
    Util::onClick(child("promoteBtn"), this, [this] { request(PROMOTE); });
    Util::onClick(child("demoteBtn"), this, [this] { request(DEMOTE); });
    Util::onClick(child("kickBtn"), this, [this] { request(KICK); });
    choose(0);
    GuildDALC::on(GuildDALCEvent::LOAD_MEMBERS, this, &GuildRosterWindowContent::follow);
    list_.setEmptyText("So far it is only you. Invite some friends!", "FriendlyPets");
    ServerContent::of(child("placeholderPanel"), GuildDALC::doLoadMembers,
                      {this, &GuildRosterWindowContent::follow});
  }

 private:
  void onGuildChange() override { choose(chosenID_); }

  using Change = GuildDALC::RankChange;
  using enum GuildDALC::RankChange;

  // Updates the list when another officer changes it. Members who are already listed keep their
  // position.
  void follow(DALCEvent& reply) {
    if (reply.error()) return;
    const std::vector<GuildMemberData> now = GuildMemberData::listFromEsObject(reply.esob);
    const auto find = [](auto& members, int id) {
      return std::ranges::find(members, id, &GuildMemberData::charID);
    };
    bool changed = std::erase_if(members_, [&](const GuildMemberData& member) {
      return find(now, member.charID) == now.end();
    });
    for (const GuildMemberData& message : now) {
      const auto member = find(members_, message.charID);
      if (message.charID == player().id()) continue;
      if (member == members_.end())
        members_.push_back(message);
      else if (std::exchange(*member, message) == message)
        continue;
      changed = true;
    }
    if (changed) showRows();
  }

  void showRows() {
    choose(chosenID_);
    list_.renew(members_, [this, members = members_](int index) {
      const auto tile = make<GuildMemberTile>(members[index], false);
      const int id = members[index].charID;
      tile->setSelected(id == chosenID_);
      tile->mouseChildren = false;
      tile->handCursor = true;
      Util::onClick(*tile, this, [this, id] { choose(id); });
      return tile;
    });
  }

  // Selects a member by id. Clears the selection if nobody in the list has this id.
  void choose(int id) {
    const auto found = std::ranges::find(members_, id, &GuildMemberData::charID);
    const bool anybody = found != members_.end();
    const GuildMemberData member = anybody ? *found : GuildMemberData();
    chosenID_ = anybody ? id : 0;
    for (int i = 0; i < list_.count(); ++i)
      if (auto* tile = dynamic_cast<GuildMemberTile*>(list_.row(i)))
        tile->setSelected(tile->memberData().charID == chosenID_);
    child("nobody").setVisible(!anybody);
    showRankBadge(*this, member.rank);
    Util::writeName(child<TextField>("chosenTxt"), anybody ? member.name : "Nobody yet");
    child<TextField>("rankNameTxt")
        .setText(anybody ? Rank::getRankName(member.rank) : "Choose a member.");
    updateBtns(member.rank);
  }

  void updateBtns(int rank) {
    const bool ranks = playerMay(Rank::PERMISSION_PROMOTIONS), led = rank > Rank::RANK_LEADER;
    Util::enableButton(&child("promoteBtn"), ranks && rank > Rank::RANK_OFFICER);
    Util::enableButton(&child("demoteBtn"), ranks && led && rank < Rank::RANK_MEMBER);
    Util::enableButton(&child("kickBtn"), led && playerMay(Rank::PERMISSION_KICK));
  }

  // Several requests may be pending at once, each for a different member.
  void request(Change change) {
    if (!chosenID_) return;
    const int id = chosenID_;
    // Clear the selection, so that a double click doesn't change the rank twice.
    choose(0);
    ask(GuildDALC::doChangeGuildRank(id, change), this, [=, this] { show(id, change); },
        {.loading = false, .failed = [=, this] {
           if (!chosenID_) choose(id);
         }});
  }

  void show(int id, Change change) {
    const auto member = std::ranges::find(members_, id, &GuildMemberData::charID);
    if (member == members_.end()) return;
    const int index = member - members_.begin();
    if (change == KICK)
      members_.erase(member);
    else
      member->rank += change == PROMOTE ? -1 : 1;
    showRows();
    if (DisplayObject* row = list_.row(index); row && change != KICK) Util::flash(row);
  }

  RowList& list_;
  std::vector<GuildMemberData> members_;  // all members except the player
  int chosenID_ = 0;
};

}  // namespace

GuildRosterWindow::GuildRosterWindow() : BasicWindow({.title = "Roster"}) {
  setContent(make<GuildRosterWindowContent>());
}
