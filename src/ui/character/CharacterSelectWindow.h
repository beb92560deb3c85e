#pragma once

#include <string>

#include "model/character/CharProfileData.h"
#include "ui/game/GameSprite.h"

// Lets the player choose between two accounts if the linked platform already has an account.
class CharacterSelectWindow : public GameSprite {
 public:
  // If `answer` contains two accounts, opens the window and returns true. Calls `chosen` when the
  // window closes.
  static bool offer(const ServerObject& answer, const std::string& linkID,
                    const std::string& linkToken, const Object* owner,
                    std::function<void()> chosen);

  // `user` is the current account, and `link` is the account of the linked platform.
  CharacterSelectWindow(const CharData& user, const CharData& link, const std::string& linkID,
                        const std::string& linkToken);

 private:
  void created() override;
  void addTile(const char* place, const CharData& account, const CharData& other);
  void confirm(const CharData& account, const CharData& other);
  void select(const CharData& account);

  const CharData user_, link_;
  const std::string linkID_, linkToken_;
};
