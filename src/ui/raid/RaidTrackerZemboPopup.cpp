/*
 * Runs the compact popup that a row of the tracker opens, for raids and spirit wells alike. The
 * constructor connects the buttons and calls update(), which runs again when the tile changes.
 * update() first renews what depends on the tier and then lets showRaid() or showWell() choose the
 * visible parts. Both pass their value to setHealth(), which needs the bar that showTier()
 * creates, so this order matters.
 */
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
    // Centres the popup in the space beside the tracker: on a screen 1196 wide, x is (1196 - 196)
    // / 2 = 500.
    setPosition((screen.width - GuildZoneRaidTracker::WIDTH) / 2, screen.height);
  });
  // The difficulty list doesn't exist yet. That is fine, because the handlers read it, like raid_,
  // at the time of the click.
  connectButtons();

  tile.on(event::change, this, &RaidTrackerZemboPopup::update);
  update();
  // The update before has hidden the parts that need the well's data. They appear when the tile
  // reports a change after loading.
  if (tile.isSpiritWell() && !tile.holdpointData()) tile.loadWell();

  showOnMap();
  // The popup isn't on the stage while it is being constructed, so the animation waits until it
  // is.
  once(event::toStage, this, [this] { Util::tweenIn(this, {.dy = Util::TWEEN_POSITION_OFFSET}); });
}

RaidTrackerZemboPopup::~RaidTrackerZemboPopup() = default;

void RaidTrackerZemboPopup::connectButtons() {
  Util::onClick(child<Sprite>("battle").child("attackBtn"), this,
                [this] { attackRaid(*this, *tile_, difficultyDrop_->selectedIndex()); });
  Util::onClick(child("summonBtn"), this, [this] { summonRaid(*tile_); });
  Util::onClick(child("rewardsBtn"), this,
                [this] { DialogManager::showDialog(make<GuildRaidRewardsPopup>(raid_, *tile_)); });
}

void RaidTrackerZemboPopup::showOnMap() {
  tile_->zonePage()->openDangerRoom();
  tile_->zonePage()->reveal(*tile_);
}

// Shows what depends on the raid's tier.
void RaidTrackerZemboPopup::showTier() {
  Util::setFittedText(child<TextField>("raidNameTxt"), raid_->name());
  // Converts minutes to seconds: 45 gives 2700.
  const double seconds = raid_->duration() * 60;
  child<TextField>("timeToDefeatTxt").setText("Time to Defeat: " + Util::prettyTimeFormat(seconds));

  createHealthBar();
  createDifficultyList();
}

void RaidTrackerZemboPopup::createHealthBar() {
  constexpr double empty = 0;
  Ref<Sprite> filling;  // null for the standard filling
  if (tile_->isSpiritWell()) filling = Art::create(CORRUPTION_BAR);
  // Begins empty, and the setHealth() that follows in the same update lets it rise to the current
  // value.
  bar_ = &RevampedGuildRaidHealthBar::in(child("healthbar"), raid_->health(), empty,
                                         {.innerImage = filling});
  bar_->setCustomColors(0xFF4A3D, 0xBE000A);
}

void RaidTrackerZemboPopup::createDifficultyList() {
  auto& choice = child<Sprite>("battle");
  const auto showBattle = [&choice](const RevampedGuildRaidBattleRef& battle) {
    choice.child<TextField>("batteryTxt").setText(decimal(battle.honorCost()));
    Util::setFittedText(choice.child<TextField>("damageTxt"),
                        "DMG=" + decimal(battle.raidHealthMod()));
  };
  // Starts with the difficulty last used on this tile, so the player's choice survives when a new
  // tier rebuilds the list.
  difficultyDrop_ =
      &showDifficulties(choice.child("placeholderDiffDrop"), *tile_, *raid_, showBattle);
}

void RaidTrackerZemboPopup::update() {
  const auto raid = tile_->liveRaidRef();
  // raid_ is empty at first, so the first update creates the bar and the list. Later ones leave
  // them alone unless the tier changes, and a countdown doesn't reset them each second.
  if (raid != raid_) {
    raid_ = raid;
    showTier();
  }
  tile_->showFigure(child<Sprite>("stand"), 0.3);

  if (tile_->isSpiritWell())
    showWell();
  else
    showRaid();
}

// Shows the running raid, or else what the next one will be like.
void RaidTrackerZemboPopup::showRaid() {
  const bool active = tile_->isActive();
  child("battle").setVisible(active);
  child("rewardsBtn").setVisible(active);
  child("summonBtn").setVisible(!active);
  child("perHourTxt").setVisible(false);

  // If the raid ends while this window is open, show its cooldown before the next raid.
  if (active)
    followsRaid_ = true;
  else if (!tile_->isOnCooldown())
    followsRaid_ = false;
  // During a cooldown followsRaid_ keeps its value. A raid that was seen running leaves it true,
  // so its cooldown is shown; when that ends, the flag turns false and the popup describes the
  // next raid with a full bar.
  child("timeLeftTxt").setVisible(followsRaid_);
  child("timeToDefeatTxt").setVisible(!followsRaid_);

  // True only while the raid is active or on cooldown, which showProgress() relies on, as it gets
  // the raid data without a check for null.
  if (followsRaid_)
    showProgress(*tile_->raidData());
  else
    setHealth(bar_->max());
}

void RaidTrackerZemboPopup::showProgress(const RevampedGuildRaidData& raid) {
  setHealth(raid.health());
  // The two countdowns share one text field, so the label tells which of them is running.
  const std::string time = raid.isActive() ? "REMAINING: " + timeLeftText(raid.duration())
                                           : "COOLDOWN: " + timeLeftText(raid.cooldown());
  child<TextField>("timeLeftTxt").setText(time);
}

void RaidTrackerZemboPopup::showWell() {
  for (const char* part : {"summonBtn", "rewardsBtn", "timeLeftTxt", "timeToDefeatTxt"})
    child(part).setVisible(false);

  const auto& well = tile_->holdpointData();
  const bool isLoaded = well.has_value();
  for (const char* part : {"battle", "perHourTxt", "healthbar", "raidHealthTxt"})
    child(part).setVisible(isLoaded);
  // The bar already exists but is hidden, and the next change of the tile comes back here to fill
  // it.
  if (!isLoaded) return;

  setHealth(well->corruption());
  child<TextField>("perHourTxt")
      .setText("CORRUPTION: +" + decimal(well->healthPerHour) + " PER HOUR");
}

// Keeps the bar and its text in step. The text shows the new value at once, such as 300/900, while
// the bar is still moving there.
void RaidTrackerZemboPopup::setHealth(double value) {
  bar_->tweenToValue(value);
  child<TextField>("raidHealthTxt").setText(decimal(value) + "/" + decimal(bar_->max()));
}
