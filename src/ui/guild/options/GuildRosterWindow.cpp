/*
 * Keeps a list of the other members and lets the player promote, demote or kick the selected one.
 * `members_` holds the data and `chosenID_` the selection, and choose() brings the tiles, the
 * badge and the buttons in line with them. Lists from the server are merged in by follow(), while
 * the player's own changes are applied by show() once the server has accepted them. Both rebuild
 * the tiles through showRows().
 */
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
    // The list is still empty, so this shows the texts and buttons for no selection until a member
    // is chosen.
    choose(0);
    GuildDALC::on(GuildDALCEvent::LOAD_MEMBERS, this, &GuildRosterWindowContent::follow);
    list_.setEmptyText("So far it is only you. Invite some friends!", "FriendlyPets");
    ServerContent::of(child("placeholderPanel"), GuildDALC::doLoadMembers,
                      {this, &GuildRosterWindowContent::follow});
  }

 private:
  using Members = std::vector<GuildMemberData>;
  using Change = GuildDALC::RankChange;
  using enum GuildDALC::RankChange;

  // Choosing the same member again refreshes the buttons, because the player's own permissions may
  // have changed.
  void onGuildChange() override { choose(chosenID_); }

  static Members::const_iterator find(const Members& members, int id) {
    return std::ranges::find(members, id, &GuildMemberData::charID);
  }
  static Members::iterator find(Members& members, int id) {
    return std::ranges::find(members, id, &GuildMemberData::charID);
  }

  // Updates the list when another officer changes it. Members who are already listed keep their
  // position.
  void follow(DALCEvent& reply) {
    if (reply.error()) return;

    const Members before = members_;
    const Members current = GuildMemberData::listFromEsObject(reply.esob);
    // Drop the members who are gone from the new list; the loop below updates the others and adds
    // new ones at the end. If the rows are 5, 8, 9 and the reply has 9, 7, 5, the result is 5, 9,
    // 7.
    std::erase_if(members_, [&current](const GuildMemberData& member) {
      return find(current, member.charID) == current.end();
    });
    for (const GuildMemberData& member : current)
      if (member.charID != player().id()) addOrReplace(member);

    // A reply without changes leaves the tiles alone, for example if the same list gets here both
    // through the event and through ServerContent.
    if (members_ != before) showRows();
  }

  void addOrReplace(const GuildMemberData& member) {
    const auto listed = find(members_, member.charID);
    if (listed == members_.end())
      members_.push_back(member);
    else
      *listed = member;
  }

  void showRows() {
    // Choose first, because makeTile() compares with `chosenID_`, and the chosen member may have
    // left the list.
    choose(chosenID_);
    list_.renew(members_,
                [this, members = members_](int index) { return makeTile(members[index]); });
  }

  Ref<GuildMemberTile> makeTile(const GuildMemberData& member) {
    const auto tile = make<GuildMemberTile>(member);
    tile->removeViewButton();
    tile->setSelected(member.charID == chosenID_);
    // The parts of the tile don't take clicks themselves, so the whole tile acts as one button.
    tile->mouseChildren = false;
    tile->handCursor = true;
    Util::onClick(*tile, this, [this, id = member.charID] { choose(id); });
    return tile;
  }

  // Selects a member by id. Clears the selection if nobody in the list has this id.
  void choose(int id) {
    const auto chosen = find(members_, id);
    const bool isChosen = chosen != members_.end();
    chosenID_ = isChosen ? id : 0;
    markChosenTile();

    child("nobody").setVisible(!isChosen);
    if (isChosen)
      describeChosen(chosen->name, Rank::getRankName(chosen->rank));
    else
      describeChosen("Nobody yet", "Choose a member.");

    const int rank = isChosen ? chosen->rank : Rank::RANK_NONE;
    showRankBadge(*this, rank);
    updateBtns(rank);
  }

  void markChosenTile() {
    for (int i = 0; i < list_.count(); ++i) {
      // The cast gives null for an empty row or one that isn't a member tile, and such rows are
      // skipped.
      auto* tile = dynamic_cast<GuildMemberTile*>(list_.row(i));
      if (tile) tile->setSelected(tile->memberData().charID == chosenID_);
    }
  }

  void describeChosen(const std::string& name, const std::string& rank) {
    Util::writeName(child<TextField>("chosenTxt"), name);
    child<TextField>("rankNameTxt").setText(rank);
  }

  // Enables the buttons that can be used on a member of this rank. A lower number means a higher
  // rank.
  void updateBtns(int rank) {
    const bool isBelowLeader = rank > Rank::RANK_LEADER;
    // Officers can't be promoted here, because handing over the lead has a window of its own.
    const bool canBePromoted = rank > Rank::RANK_OFFICER;
    const bool canBeDemoted = isBelowLeader && rank < Rank::RANK_MEMBER;

    const bool mayChangeRanks = playerMay(Rank::PERMISSION_PROMOTIONS);
    Util::enableButton(&child("promoteBtn"), mayChangeRanks && canBePromoted);
    Util::enableButton(&child("demoteBtn"), mayChangeRanks && canBeDemoted);
    Util::enableButton(&child("kickBtn"), playerMay(Rank::PERMISSION_KICK) && isBelowLeader);
  }

  // Several requests may be pending at once, each for a different member.
  void request(Change change) {
    if (!chosenID_) return;

    // Clear the selection, so that a double click doesn't change the rank twice.
    const int id = chosenID_;
    choose(0);

    // Restores the selection after a failure, unless the player has chosen someone else in the
    // meantime.
    const auto chooseAgain = [this, id] {
      if (!chosenID_) choose(id);
    };
    ask(GuildDALC::doChangeGuildRank(id, change), this, [=, this] { show(id, change); },
        {.loading = false, .failed = chooseAgain});
  }

  // Shows the result of a successful request.
  void show(int id, Change change) {
    // Look the member up again, because the list may have changed while the request was pending.
    const auto member = find(members_, id);
    if (member == members_.end()) return;

    if (change == KICK) {
      members_.erase(member);
      showRows();
      return;
    }

    // A lower number means a higher rank.
    member->rank += change == PROMOTE ? -1 : 1;
    // Rows have the same order as `members_`, so the member's position there is also the index of
    // the row.
    const auto index = static_cast<int>(member - members_.begin());
    showRows();
    if (DisplayObject* row = list_.row(index)) Util::flash(row);
  }

  RowList& list_;
  Members members_;   // all members except the player
  int chosenID_ = 0;  // 0 if nobody is selected
};

}  // namespace

GuildRosterWindow::GuildRosterWindow() : BasicWindow({.title = "Roster"}) {
  setContent(make<GuildRosterWindowContent>());
}
