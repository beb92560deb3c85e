#include "ui/raid/RaidTrackerZemboPopup.h"

#include "Droskans.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/guild/GuildWindow.h"
#include "ui/raid/GuildRaidRewardsPopup.h"
#include "ui/raid/GuildZonePopup.h"
#include "ui/raid/GuildZoneRaidTracker.h"
#include "ui/raid/RaidActions.h"
#include "ui/raid/RevampedGuildZonePage.h"
#include "ui/raid/RevampedGuildZoneTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "utility/Format.h"

RaidTrackerZemboPopup::RaidTrackerZemboPopup(RevampedGuildZoneTile& tile) : tile_(&tile) {
  Art::fill(*this, "RaidTrackerZemboPopup");
  canDoBack = false;
  closeWithoutGuild(*this);
  Util::followScreen(this, [this] {
    const Rect screen = Droskans::BOUNDS();
    setPosition((screen.width - GuildZoneRaidTracker::WIDTH) / 2, screen.height);
  });

  Util::onClick(child<Sprite>("battle").child("attackBtn"), this,
                [this] { attackRaid(*this, *tile_, difficultyDrop_->selectedIndex()); });
  Util::onClick(child("summonBtn"), this, [this] { summonRaid(*tile_); });
  Util::onClick(child("rewardsBtn"), this,
                [this] { DialogManager::showDialog(make<GuildRaidRewardsPopup>(raid_, *tile_)); });

  tile.on(event::change, this, &RaidTrackerZemboPopup::update);
  update();
  if (tile.isSpiritWell() && !tile.holdpointData()) tile.loadWell();
  tile.zonePage()->openDangerRoom();
  tile.zonePage()->reveal(tile);
  once(event::toStage, this, [this] { Util::tweenIn(this, {.dy = Util::TWEEN_POSITION_OFFSET}); });
}

RaidTrackerZemboPopup::~RaidTrackerZemboPopup() = default;

void RaidTrackerZemboPopup::showTier() {
  Util::setFittedText(child<TextField>("raidNameTxt"), raid_->name());
  child<TextField>("timeToDefeatTxt")
      .setText("Time to Defeat: " + Util::prettyTimeFormat(raid_->duration() * 60));
  bar_ = &RevampedGuildRaidHealthBar::in(
      child("healthbar"), raid_->health(), 0,
      {.innerImage = tile_->isSpiritWell() ? Art::create(CORRUPTION_BAR) : nullptr});
  bar_->setCustomColors(0xFF4A3D, 0xBE000A);

  auto& choice = child<Sprite>("battle");
  difficultyDrop_ = &showDifficulties(
      choice.child("placeholderDiffDrop"), *tile_, *raid_, [&choice](const auto& battle) {
        choice.child<TextField>("batteryTxt").setText(decimal(battle.honorCost()));
        Util::setFittedText(choice.child<TextField>("damageTxt"),
                            "DMG=" + decimal(battle.raidHealthMod()));
      });
}

void RaidTrackerZemboPopup::update() {
  if (const auto raid = tile_->liveRaidRef(); std::exchange(raid_, raid) != raid) showTier();
  const bool well = tile_->isSpiritWell(), active = tile_->isActive();
  const bool known = !well || tile_->holdpointData();
  showsCountdown_ = active || (showsCountdown_ && tile_->isOnCooldown());
  const std::pair<const char*, bool> shown[] = {{"battle", active || tile_->holdpointData()},
                                                {"summonBtn", !well && !active},
                                                {"timeToDefeatTxt", !well && !showsCountdown_},
                                                {"rewardsBtn", active},
                                                {"timeLeftTxt", showsCountdown_},
                                                {"perHourTxt", well && known},
                                                {"healthbar", known},
                                                {"raidHealthTxt", known}};
  for (const auto& [name, visible] : shown) child(name).setVisible(visible);
  well ? showWell() : showRaid();
  tile_->showFigure(child<Sprite>("stand"), 0.3);
}

void RaidTrackerZemboPopup::showRaid() {
  if (!showsCountdown_) return setHealth(bar_->max());
  const RevampedGuildRaidData& raid = *tile_->raidData();
  setHealth(raid.health());
  child<TextField>("timeLeftTxt")
      .setText(raid.isActive() ? "REMAINING: " + timeLeftText(raid.duration())
                               : "COOLDOWN: " + timeLeftText(raid.cooldown()));
}

void RaidTrackerZemboPopup::showWell() {
  const auto& well = tile_->holdpointData();
  if (!well) return;
  setHealth(well->corruption());
  child<TextField>("perHourTxt")
      .setText("CORRUPTION: +" + decimal(well->healthPerHour) + " PER HOUR");
}

void RaidTrackerZemboPopup::setHealth(double value) {
  bar_->tweenToValue(value);
  child<TextField>("raidHealthTxt").setText(decimal(value) + "/" + decimal(bar_->max()));
}
