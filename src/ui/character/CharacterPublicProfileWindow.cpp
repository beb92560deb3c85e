/*
 * Builds the profile window and registers a factory through which DialogManager can open it. The
 * content sprite fills in the texts and pets once from the profile, and the window adds a row of
 * buttons below. Clicks are passed on to the functions of PlayerActions, which send the requests.
 * A successful friend request or invitation disables its button, while the removal of a friend
 * closes the window through an event.
 */
#include "ui/character/CharacterPublicProfileWindow.h"

#include "Droskans.h"
#include "dalcs/FriendDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/pet/PetData.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/character/PlayerActions.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/pet/PetPortrait.h"
#include "ui/starLevel/LevelStar.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Dates.h"
#include "utility/Format.h"

namespace {

const AtStartup registration([] {
  DialogManager::openers().publicProfile = [](const CharProfileData& profile) {
    return make<CharacterPublicProfileWindow>(profile);
  };
});

class CharacterPublicProfileWindowContent : public GameSprite {
 public:
  explicit CharacterPublicProfileWindowContent(const CharProfileData& profile) {
    Art::fill(*this, "CharacterPublicProfileWindowContent");
    // The dates are in milliseconds: a difference of 90000 gives 90 seconds.
    const double secondsSinceLogin = (ServerPlugin::getDate() - profile.loginDate) / 1000;
    write("guildTxt", profile.guildName.empty() ? "-" : profile.guildName);
    write("loginTxt", Util::timeFormatShort(secondsSinceLogin));
    write("starsTxt", std::to_string(profile.zoneStars));
    showRank(profile);

    constexpr bool clickable = false;
    Util::showIn(child("placeholderStarLevel"), make<LevelStar>(clickable));
    showPets(profile.topPets);
  }

 private:
  void write(const char* field, const std::string& text) {
    Util::setFittedText(child<TextField>(field), text);
  }

  void showRank(const CharProfileData& profile) {
    const auto& pvp = profile.pvpEventInfo;
    // `pvp` may be empty, and a rank of 0 also counts as unranked. Both cases show a dash for the
    // rank and the points, even if the points are above 0.
    const bool ranked = pvp && pvp->rank > 0;
    write("rankTxt", ranked ? Util::numberFormat(pvp->rank) : "-");
    write("pointsTxt", ranked ? Util::numberFormat(pvp->points) : "-");
  }

  void showPets(const PetList& pets) {
    std::vector<Ref<DisplayObject>> portraits;
    // The list may hold empty entries. Skipping them lets the row centre just the pets that exist.
    for (const Ref<PetData>& pet : pets)
      if (pet) portraits.push_back(portraitOf(pet));

    RowList& row =
        RowList::in(child("placeholderPets"), {.pitch = 112, .horizontal = true, .centered = true});
    row.setEmptyText("No Pets to show yet.");
    row.setRows(std::move(portraits));
  }

  Ref<PetPortrait> portraitOf(const Ref<PetData>& pet) {
    const auto portrait = make<PetPortrait>(pet, PetPortraitOptions{.followUpdates = false});
    portrait->setClickable();
    // The layer is looked up at the click, because this sprite isn't in a window yet when its
    // constructor creates the portraits. The handler holds a Ref, so it doesn't depend on the
    // profile's list.
    portrait->on(event::click, this, [this, pet] {
      DialogManager::showItem(
          pet->petRef(), {.skin = pet->skinID(), .layer = Droskans::CONTAINER()->layerOf(this)});
    });
    return portrait;
  }
};

Ref<StateButton> button(const char* symbol, const char* name, const char* caption) {
  constexpr double width = 170;
  const Ref<StateButton> made = Util::standardButton(symbol, name, "");
  made->setWidth(width);
  Util::setButtonText(*made, caption);  // shrinks the caption to fit the new width
  return made;
}

}  // namespace

// The base class is initialized before profile_, so the title is read before the profile is moved.
// After that, only profile_ may be used.
CharacterPublicProfileWindow::CharacterPublicProfileWindow(
    CharProfileData profile, double gap, const std::vector<Ref<StateButton>>& extraButtons)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = profile.name}),
      profile_(std::move(profile)) {
  setContent(make<CharacterPublicProfileWindowContent>(profile_));
  // Both buttons must exist before the row is built from them.
  createFriendButton();
  createInviteButton();

  const auto row = make<Sprite>();
  Util::addToRow(*row, friendBtn_, gap);
  Util::addToRow(*row, inviteBtn_, gap);
  for (const Ref<StateButton>& extra : extraButtons) Util::addToRow(*row, extra, gap);
  setBottomContent(row);

  // The answer to removeFriend(). Other players can't cause this event.
  FriendDALC::on(FriendDALCEvent::REMOVE_FRIEND, this, [this] { remove(); });
}

void CharacterPublicProfileWindow::createFriendButton() {
  // Decided once, when the window is built. addFriend() only disables the button and a removal
  // closes the window, so the button doesn't have to change its role.
  const bool isFriend = player().getFriendData(profile_.charID);
  if (isFriend) {
    friendBtn_ = button("StandardRedButton", "addFriendBtn", "Remove Friend");
    Util::onClick(*friendBtn_, this, &CharacterPublicProfileWindow::removeFriend);
  } else {
    friendBtn_ = button("StandardBlueButton", "addFriendBtn", "Add Friend");
    Util::onClick(*friendBtn_, this, &CharacterPublicProfileWindow::addFriend);
  }

  const bool isOwnProfile = profile_.charID == player().id();
  Util::enableButton(friendBtn_, !isOwnProfile);
}

void CharacterPublicProfileWindow::createInviteButton() {
  inviteBtn_ = button("StandardBlueButton", "guildInviteBtn", "Guild Invite");
  Util::onClick(*inviteBtn_, this, &CharacterPublicProfileWindow::invite);

  const bool isOwnProfile = profile_.charID == player().id();
  const bool hasGuild = profile_.guildID > 0;
  const bool mayInvite = playerMay(GuildRankData::PERMISSION_INVITATIONS);
  // All three conditions must hold: a player with guildID 12 can't be invited, even by a member
  // who has the permission.
  Util::enableButton(inviteBtn_, !isOwnProfile && !hasGuild && mayInvite);
}

CharacterPublicProfileWindow::~CharacterPublicProfileWindow() = default;

void CharacterPublicProfileWindow::addFriend() {
  // The callback holds the button instead of the window, because the session owns the request and
  // the reply may arrive after the window has closed.
  sendFriendRequestByCharID(profile_.charID,
                            [button = friendBtn_] { Util::disableButton(button); });
}

void CharacterPublicProfileWindow::removeFriend() {
  // The window owns only the question. The request belongs to the session, and the REMOVE_FRIEND
  // event closes the window.
  askToRemoveFriend(profile_.charID, profile_.name, this);
}

void CharacterPublicProfileWindow::invite() {
  sendGuildInvite(profile_.playerID, [button = inviteBtn_] { Util::disableButton(button); });
}
