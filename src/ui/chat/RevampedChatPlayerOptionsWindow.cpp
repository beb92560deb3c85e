/*
 * Requests a player's profile and shows it with an Ignore button, to which admins and moderators
 * get a panel for whispering and muting. The window is built only when the reply arrives. A click
 * on Ignore changes the player's list but not the button; the caption follows through update()
 * when CHAT_CHANGE is dispatched. Muting reads both dropdowns at the moment of the click and sends
 * the world chat's log along.
 */
#include "ui/chat/RevampedChatPlayerOptionsWindow.h"

#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/chat/ChatData.h"
#include "model/chat/Conversation.h"
#include "model/pet/PetData.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/chat/ChatBox.h"
#include "ui/chat/ChatLists.h"
#include "ui/chat/ChatPushes.h"
#include "ui/chat/RevampedChatWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Clicks.h"
#include "utility/Format.h"

void RevampedChatPlayerOptionsWindow::createChatPlayerOptions(int charID, DisplayObject& opener) {
  const auto open = [&opener](DALCEvent& reply) {
    if (!opener.stage()) return;  // it was closed in the meantime, for example by a battle

    // Made before the window, because the base class takes the button in its constructor, while
    // this class keeps a reference to the same button to change its caption.
    const auto ignoreBtn = Util::standardButton("StandardRedButton", "ignoreBtn", "Ignore");
    const auto window =
        make<RevampedChatPlayerOptionsWindow>(CharProfileData::fromEsObject(reply.esob), ignoreBtn);
    DialogManager::showAbove(window, &opener);
  };
  // The callback refers to the opener, so the opener is also passed as the owner of the request.
  ask(CharacterDALC::doGetPublicProfileFromCharID(charID), &opener, open);
}

RevampedChatPlayerOptionsWindow::RevampedChatPlayerOptionsWindow(const CharProfileData& profile,
                                                                 const Ref<StateButton>& ignoreBtn)
    : CharacterPublicProfileWindow(profile, 30, {ignoreBtn}), ignoreBtn_(ignoreBtn) {
  Util::onClick(*ignoreBtn, this, &RevampedChatPlayerOptionsWindow::toggleIgnore);
  player().on(CharacterEvent::CHAT_CHANGE, this, [this] { update(); });
  if (player().admin() || player().moderator()) addAdminPanel();
  // A virtual call from the base constructor wouldn't reach this class's update(), so the first
  // caption is set here, once ignoreBtn_ exists.
  update();
}

void RevampedChatPlayerOptionsWindow::update() {
  const bool ignored = player().getChatData(profileData().charID);
  Util::setButtonText(*ignoreBtn_, ignored ? "Unignore" : "Ignore");
}

void RevampedChatPlayerOptionsWindow::toggleIgnore() {
  const int charID = profileData().charID;
  if (player().getChatData(charID))
    unignore(charID);
  else
    ignore(charID);
}

void RevampedChatPlayerOptionsWindow::addAdminPanel() {
  const Ref<Sprite> panel = Art::create("ChatAdminPanel");
  auto& id = panel->child<TextField>("idTxt");
  Util::setFittedText(id, "ID: " + profileData().playerID);
  id.setSelectable(true);

  Util::onClick(panel->child("messageBtn"), this, [this] {
    DialogManager::showConversation(
        player().conversationWith(profileData().charID, profileData().name));
  });
  addMuting(*panel);
  content().add(panel);
  resize();
}

// Adds the dropdowns for the duration and the reason, and the button to mute the player.
void RevampedChatPlayerOptionsWindow::addMuting(const Sprite& panel) {
  const std::vector<int> muteSeconds = VariableBook::chatMuteSeconds();
  std::vector<DropdownObject> durations, reasons;
  for (int seconds : muteSeconds) durations.push_back({Util::timeFormatShort(seconds)});
  for (const std::string& reason : VariableBook::chatMuteReasons())
    reasons.push_back({Util::upperCase(reason)});

  const DropdownOptions inChat{.isOldStyle = true, .layer = GameContainer::LAYER_CHAT};
  auto& duration =
      RevampedDropdown::in(panel.child("placeholderDuration"), "Duration", durations, inChat);
  auto& reason = RevampedDropdown::in(panel.child("placeholderReason"), "Reason", reasons, inChat);
  // The durations were added in the order of muteSeconds, so the selected index also finds the
  // seconds: with {60, 3600}, index 1 gives 3600. The list is captured by value because the click
  // comes after this method has returned. The reason is sent as its index, not as its text.
  Util::onClick(panel.child("muteBtn"), this, [this, muteSeconds, &duration, &reason] {
    mute(muteSeconds.at(duration.selectedIndex()), reason.selectedIndex());
  });
}

void RevampedChatPlayerOptionsWindow::mute(int seconds, int reason) {
  // Takes the world chat's log even if another tab is selected. The chat window must exist by now,
  // since window() is null until it is first opened.
  const std::string evidence = MenuPushes::of<ChatPushes>()->window()->worldChat().text();
  ask(ChatDALC::doMute(profileData().charID, seconds, reason, evidence), this, refreshMuteList,
      moderationOptions());
}
