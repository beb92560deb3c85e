/*
 * Fills the panel beside the guild's map with a row per tile and offers the loot of the wells.
 * setTiles() stores the tiles and fillList() has the RowList create the rows. A row listens to its
 * own tile and redraws itself in update(), while the panel listens to the tiles just to learn
 * whether there is loot. layOut() creates the rows anew, so a row must be able to restore its
 * whole look from its tile.
 */
#include "ui/raid/GuildZoneRaidTracker.h"

#include "Droskans.h"
#include "dalcs/GuildRaidDALC.h"
#include "model/character/Reward.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/item/ItemListWindow.h"
#include "ui/raid/GuildZonePopup.h"
#include "ui/raid/RaidTrackerZemboPopup.h"
#include "ui/raid/RevampedGuildZoneTile.h"
#include "ui/utility/ButtonSparkle.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Heights of the two kinds of rows: two raids and three wells take 2 * 100 + 3 * 40 = 320.
constexpr double raidPitch = 100, wellPitch = 40;

// A row for a tile on the map. Opens the tile's compact popup when clicked.
class TrackerRow : public GameSprite {
 protected:
  TrackerRow(RevampedGuildZoneTile& tile, const char* symbol) : tile_(&tile) {
    Art::fill(*this, symbol);
    // A first name from the tile's base raid. Raid rows replace it in showTier() with the name of
    // the guild's tier.
    Util::setFittedText(child<TextField>("raidTxt"), Util::upperCase(tile.raidRef()->name()));
    Util::makeClickable(*this);
    Util::onClick(*this, this, [this] { onClick(); });
  }

  void created() override {
    tile_->on(event::change, this, [this] { update(); });
    // Can't be called in the constructor, because update() is overridden in the subclasses and
    // uses their bars, which don't exist until their constructors have run.
    update();
  }

  // Darkens a locked row, but not its text.
  void showLock(const char* picture) {
    // Sets the colour in both states, so that a row loses its darkness when its tile is unlocked
    // while the panel is open.
    for (const char* name : {"bg", picture, "healthbar"})
      Util::adjustColor(&child(name), tile_->isLocked() ? 0.85 : 0);
    child("lock").setVisible(tile_->isLocked());
  }

  const Ref<RevampedGuildZoneTile> tile_;

 private:
  void onClick() {
    if (tile_->isLocked()) {
      Util::click(tile_);  // explains how to unlock it
      return;
    }
    // Closes the popup of the row clicked before, so that two of them don't lie on top of each
    // other.
    Util::removeObject(DialogManager::getDialogByClass<RaidTrackerZemboPopup>());
    DialogManager::showDialog(make<RaidTrackerZemboPopup>(*tile_));
  }
};

// Row for a raid. raid_ remembers the tier on display and is empty at first, so the first update()
// calls showTier(). The bar can be created in the initializer list because the base class has
// already loaded the artwork and set tile_, which is all that health() reads.
class GuildZoneRaidTrackerRaidTile : public TrackerRow {
 public:
  explicit GuildZoneRaidTrackerRaidTile(RevampedGuildZoneTile& tile)
      : TrackerRow(tile, "GuildZoneRaidTrackerRaidTile"),
        bar_(RevampedGuildRaidHealthBar::in(child("healthbar"), tile.liveRaidRef()->health(),
                                            health())) {
    bar_.setCustomColors(0xFF4A3D, 0xBE000A);
  }

  void update() override {
    // Changes also arrive with each second of a countdown, so name, picture and maximum are only
    // renewed for another tier. This must happen before the bar moves, as its maximum may change.
    if (tile_->liveRaidRef() != raid_) showTier();

    bar_.tweenToValue(health());
    child<TextField>("healthTxt")
        .setText(Util::numberAbbreviation(health()) + "/" + Util::numberAbbreviation(bar_.max()));

    showState();
    showLock("placeholderAsset");
  }

 private:
  void showState() {
    const RevampedGuildRaidData* raid = tile_->raidData();
    // Raid data can outlast the fight, so both time and health must be left. With 120 seconds left
    // but a health of 0, the raid isn't active, and a cooldown above 0 makes the row show
    // "cooldown".
    const bool isActive = raid && raid->duration() > 0 && raid->health() > 0;
    const bool isOnCooldown = raid && raid->cooldown() > 0;
    // The lock takes precedence over whatever state the raid is in, and "available" is what
    // remains when no other case applies.
    if (tile_->isLocked())
      showStatus("locked", 0x9FB0D8);
    else if (isActive)
      showStatus("active", 0xFFD56B, timeLeftText(raid->duration()));
    else if (isOnCooldown)
      showStatus("cooldown", 0x7FD0FF, timeLeftText(raid->cooldown()));
    else
      showStatus("available", Util::LIGHT_GREEN);
  }

  void showTier() {
    raid_ = tile_->liveRaidRef();
    Util::setFittedText(child<TextField>("raidTxt"), Util::upperCase(raid_->name()));
    Util::showPicture(child("placeholderAsset"), raid_->bossImage());
    // The bar outlives a change of tier, so it needs the new maximum, which update() also prints
    // after the slash.
    bar_.setMaxValue(raid_->health());
  }

  double health() const {
    return tile_->raidData() ? tile_->raidData()->health() : tile_->raidRef()->health();
  }

  // Writes the timer even for states without a countdown, so that no old time stays behind.
  void showStatus(const std::string& status, Color color, const std::string& time = "") {
    auto& field = child<TextField>("statusTxt");
    field.setText("STATUS: " + status);
    field.setTextColor(color);
    child<TextField>("timerTxt").setText(time);
  }

  Record<RevampedGuildRaidRef> raid_;  // the raid at the guild's tier
  RevampedGuildRaidHealthBar& bar_;
};

// Row for a spirit well. It has no tiers, so its maximum is set once, from the tile's base raid.
class GuildZoneRaidTrackerHoldpointTile : public TrackerRow {
 public:
  explicit GuildZoneRaidTrackerHoldpointTile(RevampedGuildZoneTile& tile)
      : TrackerRow(tile, "GuildZoneRaidTrackerHoldpointTile"),
        bar_(RevampedGuildRaidHealthBar::in(child("healthbar"), tile.raidRef()->health(), 0,
                                            {.innerImage = Art::create(CORRUPTION_BAR)})) {}

  void update() override {
    // Until the well's data is there, the bar stays at 0 and the text as it is in the artwork. The
    // lock is shown regardless.
    if (const auto& well = tile_->holdpointData()) {
      // The bar takes corruption as an amount, the text below as a percentage.
      bar_.tweenToValue(well->corruption());
      child<TextField>("healthTxt").setText(decimal(well->corruptionPercent()) + "%");
    }
    showLock("crystal");
  }

 private:
  RevampedGuildRaidHealthBar& bar_;
};

}  // namespace

// Starts with the height that the artwork is made for, so that the first layOut() measures growth
// from there.
GuildZoneRaidTracker::GuildZoneRaidTracker() : height_(Droskans::DEFAULT_BOUNDS.height) {
  Art::fill(*this, "GuildZoneRaidTracker");
  Util::onClick(child("lootAllBtn"), this, &GuildZoneRaidTracker::lootAll);
  // layOut() resizes this list, so it must exist before the panel starts to follow the screen.
  list_ = &RowList::in(child("placeholderScroller"), {.pitch = wellPitch, .autoHideBar = true});
  Util::followScreen(this, [this] { layOut(); });
}

GuildZoneRaidTracker::~GuildZoneRaidTracker() = default;

void GuildZoneRaidTracker::setTiles(const std::vector<Ref<RevampedGuildZoneTile>>& tiles) {
  tiles_ = tiles;
  fillList();

  for (const Ref<RevampedGuildZoneTile>& tile : tiles_)
    tile->on(event::change, this, &GuildZoneRaidTracker::onTileChange);
  // Called directly, because onTileChange() would leave the button alone if the flag happened to
  // match already.
  offerLoot();
}

void GuildZoneRaidTracker::fillList() {
  // Both callbacks look up tiles_ by index when they are called, so a change of tiles_ must be
  // followed by a refill, as in setTiles().
  const auto makeRow = [this](int index) -> Ref<DisplayObject> {
    RevampedGuildZoneTile& tile = *tiles_[index];
    if (tile.isSpiritWell()) return make<GuildZoneRaidTrackerHoldpointTile>(tile);
    return make<GuildZoneRaidTrackerRaidTile>(tile);
  };
  const auto rowHeight = [this](int index) {
    return tiles_[index]->isSpiritWell() ? wellPitch : raidPitch;
  };
  list_->refill(std::ssize(tiles_), makeRow, rowHeight);
}

// Extends the panel to the bottom of the screen, so that tall screens show more rows.
void GuildZoneRaidTracker::layOut() {
  const Rect screen = Droskans::BOUNDS();
  // Measures only the change since the last layout, because the parts below are moved relative to
  // where they are. From 640 to 700 this gives 60, and a second call at 700 gives 0. Without
  // storing the new height, the panel would grow with each call.
  const double growth = screen.height - height_;
  height_ = screen.height;
  setX(screen.width);

  DisplayObject& plate = child("bg");
  plate.setHeight(plate.height() + growth);
  // A growth of 60 moves the centre down by 30, which keeps the top edge in place.
  plate.setY(plate.y() + growth / 2);  // its origin is its centre
  DisplayObject& lootAll = child("lootAllBtn");
  lootAll.setY(lootAll.y() + growth);

  list_->resize(list_->width(), list_->height() + growth);
  fillList();
  offerLoot();  // restarts the sparkle at the button's new position
}

// False for an empty list, which disables the button.
bool GuildZoneRaidTracker::hasLoot() const {
  return std::ranges::any_of(tiles_, [](const auto& tile) { return tile->canLootHoldpoint(); });
}

void GuildZoneRaidTracker::onTileChange() {
  // Otherwise the sparkle would start again each second during a countdown.
  if (hasLoot() != offersLoot_) offerLoot();
}

// Enables the button if there is loot, and lets it sparkle.
void GuildZoneRaidTracker::offerLoot() {
  offersLoot_ = hasLoot();

  DisplayObject* button = &child("lootAllBtn");
  Util::enableButton(button, offersLoot_);
  if (offersLoot_)
    Util::addButtonSparkleTo(button);
  else
    Util::removeButtonSparkleFrom(button);
}

void GuildZoneRaidTracker::lootAll() {
  // Crediting the reward uses nothing of the panel, while onLooted() needs it for the tiles and is
  // tied to it as the owner.
  ask(GuildRaidDALC::doGetAllHoldpointLoot(), this, &GuildZoneRaidTracker::onLooted,
      {.apply = [](DALCEvent& reply) { creditReward(reply.esob); }});
}

void GuildZoneRaidTracker::onLooted(DALCEvent& reply) {
  // The request covers all wells, so the flag is cleared on the whole list without checking which
  // tiles had loot.
  for (const Ref<RevampedGuildZoneTile>& tile : tiles_) tile->setLootable(false);
  DialogManager::showDialog(RevampedItemListWindow::collected(
      LangBook::lookupString("guild", "holdpoint_loot_title"), reply.esob));
}
