#pragma once

#include "ui/character/CharacterPublicProfileWindow.h"

// The profile of a player in the chat, with a button to ignore them. Moderators can also whisper to
// the player and mute them.
class RevampedChatPlayerOptionsWindow : public CharacterPublicProfileWindow {
 public:
  // Requests a player's profile and opens it above the window that contains `opener`.
  static void createChatPlayerOptions(int charID, DisplayObject& opener);

  RevampedChatPlayerOptionsWindow(const CharProfileData& profile,
                                  const Ref<StateButton>& ignoreBtn);

 private:
  void update() override;
  void toggleIgnore();
  void addAdminPanel();
  void addMuting(const Sprite& panel);
  void mute(int seconds, int reason);

  const Ref<StateButton> ignoreBtn_;
};
