#pragma once

#include <optional>

#include "model/raid/GuildZoneBook.h"
#include "model/raid/RevampedGuildRaidData.h"
#include "ui/game/GameSprite.h"

class DALCEvent;
class GuildZonePopup;
class RevampedGuildRaidHealthBar;
class RevampedGuildZonePage;
class Timer;

// A raid boss or a spirit well on the guild's map. Holds the zone's current data for all screens
// that show it. Dispatches `event::change` when the data changes, and every second during a
// countdown.
class RevampedGuildZoneTile : public GameSprite {
 public:
  struct Records {
    Ref<RevampedGuildRaidData> raid = {};
    std::optional<RevampedGuildRaidCharData> contribution = {};
    std::optional<RevampedGuildHoldpointData> well = {};
    std::optional<RevampedGuildHoldpointCharData> collection = {};
  };

  RevampedGuildZoneTile(Record<RevampedGuildZoneRef> zone, RevampedGuildZonePage& page,
                        Records records);
  ~RevampedGuildZoneTile() override;

  // Returns null after the page has closed.
  RevampedGuildZonePage* zonePage() const;
  const Record<RevampedGuildZoneRef>& revampedZoneRef() const { return zone_; }
  // raidRef() returns the raid at its base tier. liveRaidRef() returns it at the guild's tier.
  const Record<RevampedGuildRaidRef>& raidRef() const { return zone_->raidRef(); }
  Record<RevampedGuildRaidRef> liveRaidRef() const;
  bool isSpiritWell() const { return raidRef()->type() == RevampedGuildRaidRef::TYPE_HOLD; }
  bool isLocked() const { return locked_; }
  // Shows the boss, or the spirit well in its current state. If the figure is already there, its
  // animation isn't restarted.
  void showFigure(Sprite& stand, double scale) const;

  // These functions return null or an empty value if there is no such data.
  const RevampedGuildRaidData* raidData() const { return records_.raid; }
  const auto& raidCharData() const { return records_.contribution; }
  const auto& holdpointData() const { return records_.well; }
  const auto& holdpointCharData() const { return records_.collection; }
  bool isActive() const { return raidData() && raidData()->isActive(); }
  bool isOnCooldown() const { return raidData() && raidData()->isOnCooldown(); }
  bool canLootHoldpoint() const { return records_.well && records_.well->canLoot; }

  int lastSelectedDifficulty() const;
  void setLastSelectedDifficulty(int index);

  // Updates the tile from a reply or push. Ignores the data of other zones.
  void reloadRaidData(const ServerObject& object);
  void populateWithRaidData();
  void checkUnlock();
  void setLootable(bool on);
  void loadWell();
  // Opens the zone's popup and returns it. If the zone is a spirit well with loot, collects the
  // loot and returns null instead.
  GuildZonePopup* makePopup();

 private:
  void loadRaid(const ServerObject& object);
  void setRaid(const Ref<RevampedGuildRaidData>& raid);
  void loadHoldpoint(const ServerObject& object);
  void followPointer();
  void showRaid();
  void showTimeLeft(double milliseconds, double offset);
  void showLoot();
  void tint();
  void brighten();
  void waitForAttack();
  void playAttack();
  void tick();
  void onClick();
  void collectLoot();
  void onLootCollected(DALCEvent& reply);
  void onLootRefused(DALCEvent& refusal);

  const Record<RevampedGuildZoneRef> zone_;
  const Weak<DisplayObject> page_;
  Records records_;
  bool locked_;
  Sprite* stand_;  // contains the figure
  RevampedGuildRaidHealthBar* bar_;
  Ref<GameSprite> loot_;
  Ref<Timer> clock_;
};

std::string timeLeftText(double milliseconds);
