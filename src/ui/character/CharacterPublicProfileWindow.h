#pragma once

#include "model/character/CharProfileData.h"
#include "ui/basicwindow/BasicWindow.h"

// What everybody may know about a player, with the buttons that make them a friend or invite them
// into the guild. DialogManager::showPublicProfile opens it.
class CharacterPublicProfileWindow : public BasicWindow {
 public:
  // Further buttons stand behind its own two; their clicks are the caller's.
  explicit CharacterPublicProfileWindow(CharProfileData profile, double gap = 50,
                                        const std::vector<Ref<StateButton>>& extraButtons = {});
  ~CharacterPublicProfileWindow() override;

  const CharProfileData& profileData() const { return profile_; }
  StateButton& addFriendBtn() const { return *friendBtn_; }
  StateButton& guildInviteBtn() const { return *inviteBtn_; }

 private:
  void addFriend();
  void removeFriend();
  void invite();

  const CharProfileData profile_;
  Ref<StateButton> friendBtn_, inviteBtn_;
};
