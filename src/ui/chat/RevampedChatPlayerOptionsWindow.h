#pragma once

#include "ui/character/CharacterPublicProfileWindow.h"

// The profile of somebody in the chat, who can be ignored there. A moderator can whisper to them
// and mute them.
class RevampedChatPlayerOptionsWindow : public CharacterPublicProfileWindow {
 public:
  // Fetches the profile and opens it above the window that asks.
  static void createChatPlayerOptions(int charID, DisplayObject& opener);

  RevampedChatPlayerOptionsWindow(const CharProfileData& profile,
                                  const Ref<StateButton>& ignoreBtn);

 private:
  void update() override;
  void toggleIgnore();
  void addAdminPanel();
  void mute(int seconds, int reason);

  const Ref<StateButton> ignoreBtn_;
};
