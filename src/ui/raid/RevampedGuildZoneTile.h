#pragma once

#include <optional>

#include "model/raid/GuildZoneBook.h"
#include "model/raid/RevampedGuildRaidData.h"
#include "ui/game/GameSprite.h"

class GuildZonePopup;
class RevampedGuildRaidHealthBar;
class RevampedGuildZonePage;
class Timer;

// A raid's boss or a spirit well on the guild's map. It holds the zone's live records for all the
// screens that show them, and raises `change` when they differ and with each second of a countdown.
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

  // None once the page is gone.
  RevampedGuildZonePage* zonePage() const;
  const Record<RevampedGuildZoneRef>& revampedZoneRef() const { return zone_; }
  // The base tier, and the one that the guild plays.
  const Record<RevampedGuildRaidRef>& raidRef() const { return zone_->raidRef(); }
  Record<RevampedGuildRaidRef> liveRaidRef() const;
  bool isSpiritWell() const { return raidRef()->type() == RevampedGuildRaidRef::TYPE_HOLD; }
  bool isLocked() const { return locked_; }
  // Puts up the boss, or the well as it looks now. One that stands there already goes on moving.
  void showFigure(Sprite& stand, double scale) const;

  // Each may be none.
  const RevampedGuildRaidData* raidData() const { return records_.raid; }
  const auto& raidCharData() const { return records_.contribution; }
  const auto& holdpointData() const { return records_.well; }
  const auto& holdpointCharData() const { return records_.collection; }
  bool isActive() const { return raidData() && raidData()->isActive(); }
  bool isOnCooldown() const { return raidData() && raidData()->isOnCooldown(); }
  bool canLootHoldpoint() const { return records_.well && records_.well->canLoot; }

  int lastSelectedDifficulty() const;
  void setLastSelectedDifficulty(int index);

  // Takes the records of a reply or push, if that is about this zone.
  void reloadRaidData(const ServerObject& object);
  void populateWithRaidData();
  void checkUnlock();
  // Whether the player may collect from the well.
  void setLootable(bool on);
  void loadWell();  // its record, when there was none yet
  // Opens the zone's popup and gives it; none for a well whose loot is collected instead.
  GuildZonePopup* makePopup();

 private:
  void takeRaid(const ServerObject& object);
  void loadHoldpoint(const ServerObject& object);
  void showRaid();
  void showLoot();
  void tint(bool hovered = false);
  void waitForAttack();
  void tick();
  void onClick();
  void collectLoot();

  const Record<RevampedGuildZoneRef> zone_;
  const Weak<DisplayObject> page_;
  Records records_;
  bool locked_;
  Sprite& stand_;  // holds the figure
  RevampedGuildRaidHealthBar& bar_;
  Ref<GameSprite> loot_;
  Ref<Timer> clock_;
};

// What is left of a time, as all of the zone's countdowns read.
std::string timeLeftText(double milliseconds);
