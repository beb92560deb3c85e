#pragma once

#include <string>

#include "model/character/CharProfileData.h"
#include "ui/game/GameSprite.h"

// Two accounts belong to the player now; one of them goes on with the linked identity. The window
// that holds this one closes with the choice.
class CharacterSelectWindow : public GameSprite {
 public:
  // Shows the choice if the answer to a link names two accounts, and says whether. `chosen` runs
  // when it has closed.
  static bool offer(const ServerObject& answer, const std::string& linkID,
                    const std::string& linkToken, const Object* owner,
                    std::function<void()> chosen);

  // `user` is the account that is logged in, `link` the one that had the identity before.
  CharacterSelectWindow(const CharData& user, const CharData& link, const std::string& linkID,
                        const std::string& linkToken);

 private:
  void created() override;
  void addTile(const CharData& account, const char* place);
  void confirm(const CharData& account);
  void select(const CharData& account);

  const CharData user_, link_;
  const std::string linkID_, linkToken_;
};
