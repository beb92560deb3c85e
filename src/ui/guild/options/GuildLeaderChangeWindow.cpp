/*
 * Lists the other members and lets the player hand the lead to one of them after a confirmation.
 * The constructor requests the members, but the rows are built from the LOAD_MEMBERS event, so a
 * list that another window asked for refreshes them too. If the player is the only member, the
 * window closes and an error is shown instead.
 */
#include "ui/guild/options/GuildLeaderChangeWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildMemberTile.h"
#include "ui/guild/GuildWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "utility/UntrustedText.h"

namespace {

class GuildChangeTile : public GameSprite {
 public:
  explicit GuildChangeTile(const GuildMemberData& member) {
    Art::fill(*this, "GuildChangeTile");
    showRankAndName(*this, member);
  }
};

class GuildLeaderChangeContent : public GuildWindow {
 public:
  GuildLeaderChangeContent()
      : GuildWindow("GuildLeaderChangeWindow"),
        list_(RowList::in(child("placeholderList"), {.pitch = 46})) {
    // Other windows also request the list of members, so listen for all replies.
    GuildDALC::on(GuildDALCEvent::LOAD_MEMBERS, this, &GuildLeaderChangeContent::onMembers);
    // The success callback is empty, because onMembers() handles the reply. Without a list there
    // is nobody to choose from, so a failure closes the window.
    ask(GuildDALC::doLoadMembers(), this, [] {}, {.failed = [this] { window().close(); }});
  }

 private:
  void onMembers(DALCEvent& reply) {
    if (reply.error()) return;

    std::vector<GuildMemberData> members = GuildMemberData::listFromEsObject(reply.esob);
    // A single member can only be the player, so nobody is left to choose.
    if (members.size() == 1) {
      closeWithoutCandidates();
      return;
    }

    std::erase_if(members, [](const auto& member) { return member.charID == player().id(); });
    const int count = static_cast<int>(members.size());
    list_.renew(count, [this, members](int index) { return makeTile(members[index]); });
  }

  void closeWithoutCandidates() {
    window().close();
    // The window is closing, so this callback captures nothing from it.
    DialogManager::whenUndisturbed(
        nullptr, [] { DialogManager::showError(LangBook::lookupString("error", "guild_leader")); });
  }

  Ref<GuildChangeTile> makeTile(const GuildMemberData& member) {
    const auto tile = make<GuildChangeTile>(member);
    Util::onClick(tile->child("changeBtn"), this, [this, member] { confirm(member); });
    return tile;
  }

  void confirm(const GuildMemberData& member) {
    // Players choose their own names, so escape them: `a<b` has to appear as text, not as a tag.
    const std::string name = Util::escapeHTML(Util::shortName(member.name));
    DialogManager::ask(
        LangBook::lookupString("guild", "leader_change_title"),
        LangBook::lookupString("guild", "leader_change_msg", name), this,
        [this, id = member.charID] { makeLeader(id); }, &window());
  }

  void makeLeader(int id) {
    // The server only answers if it rejects the change. Otherwise it sends the new ranks in a push.
    ask(GuildDALC::doLeaderSwap(id), &player(), [] {}, {.loading = false});
    // The request is tied to the player instead of this content, so closing the window here
    // doesn't cut it off.
    window().close();
  }

  RowList& list_;
};

}  // namespace

GuildLeaderChangeWindow::GuildLeaderChangeWindow() : BasicWindow({.title = "NEW LEADER"}) {
  setContent(make<GuildLeaderChangeContent>());
}
