/*
 * Shows the list of ignored players and, for admins and moderators, the list of muted ones, and
 * sends the requests that change them. The ignore list is drawn from the player's local data and
 * redrawn when that data changes. The mute list is loaded from the server and must be requested
 * again after a change, which refreshMuteList does if its window is open. Requests about mutes
 * share the error handling of moderationOptions.
 */
#include "ui/chat/ChatLists.h"

#include "dalcs/ChatDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/PlayerSession.h"
#include "model/chat/ChatData.h"
#include "model/error/ErrorCode.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/chat/RevampedChatPlayerOptionsWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/friend/PlayerTile.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"
#include "utility/Format.h"
#include "utility/UntrustedText.h"

namespace {

// Shows a tile of this class for each player.
template <class Tile, class Player>
void showPlayers(RowList& list, const std::vector<Player>& players) {
  // The lambda owns a copy of the players, so the list can create tiles after the caller's vector
  // is gone.
  list.renew(int(players.size()), [players](int i) { return make<Tile>(players[i]); });
}

// Shows a muted player with the remaining time and the reason, and lets the moderator open that
// player's options or lift the mute.
class ChatMuteTile : public PlayerTile {
 public:
  explicit ChatMuteTile(const ChatMuteData& muted)
      : PlayerTile("ChatMuteTile", muted.charID, muted.name, muted.initials), muted_(muted) {
    Util::setFittedText(child<TextField>("timeTxt"), Util::timeFormatShort(muted.muteSeconds));
    Util::setFittedText(child<TextField>("reasonTxt"),
                        VariableBook::getChatMuteReason(muted.muteReason));
    // Moderators who are muted themselves can't open the options for their own character.
    Util::enableButton(&child("selectBtn"), muted.charID != player().id());
    Util::onClick(child("selectBtn"), this, [this] {
      // Uses the member copy, because the constructor's reference may no longer be valid when the
      // button is pressed.
      RevampedChatPlayerOptionsWindow::createChatPlayerOptions(muted_.charID, *this);
    });
    Util::onClick(child("removeBtn"), this, &ChatMuteTile::askToUnmute);
  }

 private:
  void askToUnmute() {
    const std::string name = Util::escapeHTML(Util::parseName(muted_.name, muted_.initials));
    DialogManager::ask(LangBook::lookupString("chat", "unmute_title"),
                       LangBook::lookupString("chat", "unmute_msg", name), this,
                       [this] { unmute(); });
  }
  void unmute() {
    // The tile doesn't remove itself. After a success, the whole list is loaded again.
    ask(ChatDALC::doUnmute(muted_.charID), this, refreshMuteList, moderationOptions());
  }

  const ChatMuteData muted_;
};

class RevampedChatMuteWindow : public BasicWindow {
 public:
  RevampedChatMuteWindow() : BasicWindow({.title = "Mute List"}) {
    RowList* list = &setPlayerList(*this, "ChatMuteWindow");
    list->setEmptyText("Nobody is muted. The isles are at peace!", "FriendlyPets");

    const auto show = [list](DALCEvent& reply) {
      showPlayers<ChatMuteTile>(*list, ChatMuteData::listFromEsObject(reply.esob));
    };
    // Takes the error handling used for the other mute requests and changes just the loading
    // setting.
    AskOptions options = moderationOptions();
    options.loading = false;
    serverContent_ = &ServerContent::of(content().child("placeholderTiles"), ChatDALC::doMuteList,
                                        show, std::move(options));
  }

  // Repeats the request made for the constructor's content, with the same callback and options.
  void refresh() { serverContent_->ask(); }

 private:
  ServerContent* serverContent_;
};

class ChatIgnoreTile : public PlayerTile {
 public:
  explicit ChatIgnoreTile(const ChatData& ignored)
      : PlayerTile("ChatIgnoreTile", ignored.charID, ignored.name, ignored.initials) {
    // Captures the id by value, since `ignored` is a reference that may not outlive the
    // constructor.
    Util::onClick(child("removeBtn"), this, [charID = ignored.charID] { unignore(charID); });
  }
};

class RevampedChatOptionsWindow : public BasicWindow {
 public:
  RevampedChatOptionsWindow() : BasicWindow({.title = "Ignore List"}) {
    list_ = &setPlayerList(*this, "ChatOptionsWindow");
    list_->setEmptyText(
        "You aren't ignoring anybody. Press a name in the chat to hide that player's messages.",
        "FriendlyPets");
    if (player().admin() || player().moderator()) addMuteList();
    // Pressing a tile's remove button changes the player's data, not this window. The listener
    // then rebuilds the list.
    player().on(CharacterEvent::CHAT_CHANGE, this, [this] { update(); });
    // The listener covers later changes, so the first fill is done here. `list_` must be set by
    // now.
    update();
  }

 private:
  void update() override { showPlayers<ChatIgnoreTile>(*list_, player().chatIgnores()); }

  // Called for admins and moderators only, so other players get no button for the mute list.
  void addMuteList() {
    const auto button = Util::standardButton("StandardBlueButton", "muteListBtn", "Mute List");
    Util::onClick(*button, this, [] {
      DialogManager::showOn(GameContainer::LAYER_CHAT, make<RevampedChatMuteWindow>());
    });
    setBottomContent(button);
  }

  RowList* list_;
};

}  // namespace

void showIgnoreList() {
  DialogManager::showOn(GameContainer::LAYER_CHAT, make<RevampedChatOptionsWindow>());
}

// The request belongs to the session and not to a window, so the result can still be stored after
// the chat is closed. The new entry is built from the server's reply.
void ignore(int charID) {
  ask(ChatDALC::doIgnore(charID), PlayerSession::owner(),
      [](DALCEvent& reply) { player().addChatData(ChatData::fromEsObject(reply.esob)); });
}

// Removes the local entry once the server has agreed, so a failed request leaves the player
// ignored.
void unignore(int charID) {
  ask(ChatDALC::doUnignore(charID), PlayerSession::owner(),
      [charID] { player().removeChatData(charID); });
}

// Does nothing if the mute list isn't open, so it can serve as a callback wherever a mute may have
// changed.
void refreshMuteList() {
  if (auto* window = DialogManager::getDialogByClass<RevampedChatMuteWindow>()) window->refresh();
}

// Replaces the usual error display with `showReason`, which has its own text for missing
// permissions and shows the error code otherwise.
AskOptions moderationOptions() {
  const auto showReason = [](DALCEvent& reply) {
    const int error = reply.error();
    // A failure with error 0 means that no answer arrived, so there is no reason to show.
    const bool hasAnswered = error != 0;
    if (!hasAnswered) return;  // the mute list offers to try again

    if (error == ErrorCode::GUILD_PERMISSIONS)
      DialogManager::showError(LangBook::lookupString("chat", "mute_denied"));
    else
      DialogManager::showErrorCode(error);
  };
  return {.showError = false, .failed = showReason};
}
