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
  ask(CharacterDALC::doGetPublicProfileFromCharID(charID), &opener, [&opener](DALCEvent& reply) {
    if (!opener.stage()) return;  // a battle has started in the meantime
    DialogManager::showAbove(make<RevampedChatPlayerOptionsWindow>(
                                 CharProfileData::fromEsObject(reply.esob),
                                 Util::standardButton("StandardRedButton", "ignoreBtn", "Ignore")),
                             &opener);
  });
}

RevampedChatPlayerOptionsWindow::RevampedChatPlayerOptionsWindow(const CharProfileData& profile,
                                                                 const Ref<StateButton>& ignoreBtn)
    : CharacterPublicProfileWindow(profile, 30, {ignoreBtn}), ignoreBtn_(ignoreBtn) {
  Util::onClick(*ignoreBtn, this, &RevampedChatPlayerOptionsWindow::toggleIgnore);
  player().on(CharacterEvent::CHAT_CHANGE, this, [this] { update(); });
  if (player().admin() || player().moderator()) addAdminPanel();
  update();
}

void RevampedChatPlayerOptionsWindow::update() {
  const bool ignored = player().getChatData(profileData().charID);
  Util::setButtonText(*ignoreBtn_, ignored ? "Unignore" : "Ignore");
}

void RevampedChatPlayerOptionsWindow::toggleIgnore() {
  const int charID = profileData().charID;
  player().getChatData(charID) ? unignore(charID) : ignore(charID);
}

void RevampedChatPlayerOptionsWindow::addAdminPanel() {
  const Ref<Sprite> panel = Art::create("ChatAdminPanel");
  auto& id = panel->child<TextField>("idTxt");
  Util::setFittedText(id, "ID: " + profileData().playerID);
  id.setSelectable(true);

  std::vector<DropdownObject> durations, reasons;
  for (int seconds : VariableBook::chatMuteSeconds())
    durations.push_back({Util::timeFormatShort(seconds), seconds});
  for (const std::string& reason : VariableBook::chatMuteReasons())
    reasons.push_back({Util::upperCase(reason)});
  auto& duration = RevampedDropdown::in(panel->child("placeholderDuration"), "Duration", durations,
                                        {.isOldStyle = true, .layer = GameContainer::LAYER_CHAT});
  auto& reason = RevampedDropdown::in(panel->child("placeholderReason"), "Reason", reasons,
                                      {.isOldStyle = true, .layer = GameContainer::LAYER_CHAT});

  Util::onClick(panel->child("messageBtn"), this, [this] {
    DialogManager::showConversation(
        player().conversationWith(profileData().charID, profileData().name));
  });
  Util::onClick(panel->child("muteBtn"), this, [this, &duration, &reason] {
    mute(std::any_cast<int>(duration.selectedObject()->data), reason.selectedIndex());
  });
  content().add(panel);
  resize();
}

void RevampedChatPlayerOptionsWindow::mute(int seconds, int reason) {
  const std::string evidence = MenuPushes::of<ChatPushes>()->window()->worldChat().text();
  ask(ChatDALC::doMute(profileData().charID, seconds, reason, evidence), this, refreshMuteList,
      asModerator());
}
