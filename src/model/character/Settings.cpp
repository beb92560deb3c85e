/*
 * Applies a change to the player's settings at once, then asks the server to save them and rolls
 * back if it refuses. Snapshots from before and after the change hold what the rollback needs. It
 * happens only while the settings still equal the second one.
 */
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

  bool operator==(const Settings&) const = default;

  bool chat;
  int channel;
  bool requests;
  double speed;
};

}  // namespace

void changeSettings(const std::function<void(Character& player)>& change, const Object* owner,
                    const std::function<void()>& refused) {
  Character& own = player();
  const Settings before(own);
  change(own);
  // The server answers only to refuse. A newer change brings it this one as well.
  const auto undo = [=, &own, after = Settings(own), bond = Bond(owner)] {
    // Settings that differ by now come from a newer change, which restoring `before` would
    // overwrite. `refused` is skipped as well.
    if (Settings(own) != after) return;
    before.putInto(own);
    if (bond.alive()) refused();
  };
  ask(CharacterDALC::doSaveConfig(own), &own, [] {}, {.loading = false, .failed = undo});
}
