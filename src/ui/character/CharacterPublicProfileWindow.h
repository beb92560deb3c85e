#pragma once

#include "model/character/CharProfileData.h"
#include "ui/basicwindow/BasicWindow.h"

// Shows a player's public profile, with buttons to add them as a friend and to invite them to the
// guild. Use DialogManager::showPublicProfile to open it.
class CharacterPublicProfileWindow : public BasicWindow {
 public:
  // `extraButtons` are placed after the window's own two buttons. The caller handles their clicks.
  explicit CharacterPublicProfileWindow(CharProfileData profile, double gap = 50,
                                        const std::vector<Ref<StateButton>>& extraButtons = {});
  ~CharacterPublicProfileWindow() override;

  const CharProfileData& profileData() const { return profile_; }
  StateButton& addFriendBtn() const { return *friendBtn_; }
  StateButton& guildInviteBtn() const { return *inviteBtn_; }

 private:
  void createFriendButton();
  void createInviteButton();
  void addFriend();
  void removeFriend();
  void invite();

  const CharProfileData profile_;
  Ref<StateButton> friendBtn_, inviteBtn_;
};
