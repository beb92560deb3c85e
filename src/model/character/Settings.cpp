#include "model/character/Settings.h"

#include "dalcs/CharacterDALC.h"
#include "model/character/CurrentPlayer.h"

namespace {

struct Settings {
  explicit Settings(const Character& player)
      : chat(player.globalChatEnabled()),
        channel(player.chatChannel()),
        requests(player.friendRequestsEnabled()),
        speed(player.battleSpeed()) {}

  void putInto(Character& player) const {
    player.setGlobalChatEnabled(chat);
    player.setChatChannel(channel);
    player.setFriendRequestsEnabled(requests);
    player.setBattleSpeed(speed);
  }

  bool chat;
  int channel;
  bool requests;
  double speed;
};

}  // namespace

// The server gets all settings at once: with this change also an earlier one, even if it has
// refused that. So they change as a whole here, too.
void changeSettings(const std::function<void(Character& player)>& change, const Object* owner,
                    std::function<void()> refused) {
  Character& own = player();
  const Settings before(own);
  change(own);
  const Settings after(own);
  before.putInto(own);
  const auto put = [after, &own]() -> std::function<void()> {
    const Settings before(own);
    after.putInto(own);
    return [before, &own] { before.putInto(own); };
  };
  changeNow(put, [&own] { return CharacterDALC::doSaveConfig(own); }, owner,
            {.failed = std::move(refused)});
}
