/*
 * Builds the large window for one tile of the guild's map, in one variant for raids and one for
 * spirit wells. A subclass's created() calls build() at once if the tile has the needed data, and
 * otherwise after a server reply. build() lets generateContent() lay out the shared parts and then
 * adds its own. From then on, changes of the tile lead to update() and clicks on the play button
 * to onClick(). The difficulty list and the bar exist only after build(), so code that uses them
 * must not run earlier.
 */
#include "ui/raid/GuildZonePopup.h"

#include "dalcs/GuildRaidDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/guild/GuildData.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/guild/GuildWindow.h"
#include "ui/raid/GuildRaidRewardsPopup.h"
#include "ui/raid/RaidActions.h"
#include "ui/raid/RevampedGuildZoneTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Used for the frame's minimum size, the area shown while loading and the bounds of the finished
// content, so the three stay equal.
constexpr Rect contentBox{0, 0, 560, 280};

// Has fixed bounds, because cropped pictures would otherwise enlarge them.
class GuildZonePopupContent : public Sprite {
 public:
  GuildZonePopupContent() { Art::fill(*this, "GuildZonePopupContent"); }

 protected:
  Rect contentBounds() const override { return contentBox; }
};

// Scales a picture to fill the box, and crops the edges.
void fillBox(const Rect& box, DisplayObject& picture) {
  // The larger ratio wins, so that no side of the box stays uncovered. For a box of 560 x 280 and
  // a picture of 800 x 560, the scale is max(0.7, 0.5) = 0.7. The picture becomes 560 x 392, and
  // the clip of 800 x 400 in its own coordinates cuts that down to 560 x 280. Both sizes are
  // divisors, so the picture must have loaded.
  const double scale = std::max(box.width / picture.width(), box.height / picture.height());
  picture.setScale(scale);
  picture.setPosition(box.center());

  // The clip is in the coordinates of the picture, whose origin is its centre.
  picture.setClip(
      Rect{-box.width / 2 / scale, -box.height / 2 / scale, box.width / scale, box.height / scale});
}

// Replaces the placeholder with a picture.
void showScene(Sprite& placeholder, const std::string& path) {
  const Rect box = Util::vacate(placeholder);
  const Ref<Asset> scene = AssetLoader::getDisplayAsset(path, {.center = true});
  if (!scene) return;

  // Capture a reference to the scene, because nothing else keeps it while it is loading.
  const auto show = [&placeholder, box, scene] {
    const bool hasPicture = scene->width() > 0;  // false if the file couldn't be loaded
    // Without a picture the box stays empty and the rest of the window still works. Going on would
    // make fillBox() divide by zero.
    if (!hasPicture) return;
    fillBox(box, *scene);
    placeholder.add(scene);
  };
  whenLoaded(scene, &placeholder, show);
}

// Returns an empty area that is large enough for the loading message.
Ref<Sprite> emptyContent() {
  const auto room = make<Sprite>();
  // Draws an invisible rectangle, because a sprite without any drawing would have no size.
  room->graphics().fill(0, 0);
  room->graphics().rect(contentBox.x, contentBox.y, contentBox.width, contentBox.height);
  return room;
}

Ref<Sprite> lootEntry(const ItemData& item) {
  const Ref<Sprite> entry = Art::create("WellLootEntry");
  Util::showPicture(entry->child("placeholderIcon"), item.itemRef()->icon());
  entry->child<TextField>("qtyTxt").setText("+" + decimal(item.qty()));
  return entry;
}

class RevampedGuildRaidUpgradeWindow : public BasicWindow {
 public:
  RevampedGuildRaidUpgradeWindow() : BasicWindow({.title = "UPGRADE RAID"}) {
    minWidth = 300;
    minHeight = 80;
    setContent(make<Sprite>());
  }
};

// Window for a raid. raid_ begins as the tile's live raid and may be replaced by the guild's tier
// before build() reads it, so the name, boss, health and rewards all belong to the same tier.
class RevampedGuildZoneRaidPopup : public GuildZonePopup {
 public:
  explicit RevampedGuildZoneRaidPopup(RevampedGuildZoneTile& tile)
      : GuildZonePopup(tile, BasicWindowConstants::panelBlue), raid_(tile.liveRaidRef()) {}

 protected:
  void created() override {
    if (tile_->isActive()) {
      build();
      return;
    }

    // The next raid may have another tier.
    const auto requestTier = [id = raid_->id()] { return GuildRaidDALC::doGetRaidUpgradeData(id); };
    ServerContent::of(content(), requestTier, {this, &RevampedGuildZoneRaidPopup::onUpgradeData});
  }

 private:
  // A single entry means that there is nothing to choose: with one upgrade the reply's tier is
  // ignored and the UPGRADES button is left out, with two or more both are used.
  bool hasTiers() const { return tile_->revampedZoneRef()->upgrades().size() > 1; }

  void onUpgradeData(DALCEvent& reply) {
    if (hasTiers()) {
      const auto upgrade = RevampedGuildRaidUpgradeData::fromEsObject(reply.esob);
      const auto guild = player().guildData();
      // Without guild data only this storing is skipped, and the tier is still looked up for the
      // window. Both steps read the id before raid_ is replaced.
      if (guild) guild->raidUpgrades[raid_->id()] = upgrade;

      const auto tier = GuildZoneBook::lookupUpgradeRef(raid_->id(), upgrade.tier);
      // If the book has no such tier, raid_ keeps the live raid and the window is built with that.
      if (tier) raid_ = tier->raidRef;
    }
    build();
  }

  void build() {
    generateContent(*raid_);
    Util::showPicture(content().child("placeholderBoss"), raid_->bossImage());
    // A running raid shows what is left, such as 4000 of 10000. Otherwise the bar is full, as the
    // next raid will start.
    const double health = tile_->isActive() ? tile_->raidData()->health() : raid_->health();
    bar_ = &RevampedGuildRaidHealthBar::in(content().child("placeholderBar"), raid_->health(),
                                           health, {.showHealth = true});

    auto& summon = content().child<Sprite>("summon");
    summon.child<TextField>("bossHealthTxt").setText("Boss Health: " + decimal(raid_->health()));
    // The raid's duration is in minutes here, so 90 gives 5400 seconds. The duration in the tile's
    // raid data is passed to timeLeftText() without such a conversion.
    const double seconds = raid_->duration() * 60;
    summon.child<TextField>("timeToDefeatTxt")
        .setText("Time to Defeat: " + Util::prettyTimeFormat(seconds));

    addButtons();
    // Comes last, because it moves bar_ if the raid is active.
    update();
  }

  void addButtons() {
    const auto buttons = make<Sprite>();
    addButton(*buttons, "rewardsBtn", "REWARDS",
              [this] { return make<GuildRaidRewardsPopup>(raid_, *tile_); });
    if (hasTiers())
      addButton(*buttons, "upgradesBtn", "UPGRADES",
                [] { return make<RevampedGuildRaidUpgradeWindow>(); });
    setBottomContent(buttons);
  }

  // Adds a button that opens a window.
  void addButton(Sprite& row, const char* name, const char* caption,
                 const std::function<Ref<DisplayObject>()>& window) {
    const Ref<StateButton> button = Util::standardButton("StandardDarkBlueButton", name, caption);
    // The capture copies `window`, since the parameter is a reference to a function that may be
    // gone once addButton() returns. Each click calls it again and so creates a new window.
    Util::onClick(*button, this, [=, this] { DialogManager::showDialog(window(), this); });
    Util::addToRow(row, button, 12);
  }

  void update() override {
    const bool active = tile_->isActive();
    // Its visibility still dates from the previous update and thus records which action the button
    // had. It has to be compared with the new state before setVisible() overwrites it below.
    DisplayObject& summon = content().child("summon");
    // Ignore a click that was meant for the button's previous action.
    const bool buttonChanges = summon.visible() == active;
    if (stage() && buttonChanges) playBtn().letClicksThrough();

    summon.setVisible(!active);
    for (const char* name : {"battle", "placeholderBar", "timerTxt"})
      content().child(name).setVisible(active);
    Util::setButtonText(playBtn(), active ? "ATTACK" : "SUMMON");
    const double darkness = tile_->isOnCooldown() ? 0.5 : 0;
    // The button is darkened but stays clickable, so that onClick() can explain the cooldown with
    // an error message.
    Util::adjustColor(&playBtn(), darkness);

    if (active) {
      content()
          .child<TextField>("timerTxt")
          .setText("REMAINING: " + timeLeftText(tile_->raidData()->duration()));
      bar_->tweenToValue(tile_->raidData()->health());
    }
  }

  // Tries the cases in a fixed order. A raid that the player hasn't joined comes first, because it
  // would otherwise count as active and be attacked without joining. Summoning doesn't lead on to
  // a battle, which takes another click.
  void onClick() override {
    // damageContributed also serves as a marker: NOT_JOINED stands for a player who isn't taking
    // part yet.
    const auto& own = tile_->raidCharData();
    const bool mustJoin =
        tile_->raidData() && own && own->damageContributed == RevampedGuildRaidCharData::NOT_JOINED;
    if (mustJoin)
      joinRaid(*tile_, this, [this] { attackBoss(); });
    else if (tile_->isActive())
      attackBoss();
    else if (tile_->isOnCooldown())
      DialogManager::showErrorCode(ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);
    else
      summonRaid(*tile_);
  }

  // Tracks the attack once the team selection has opened, not when the battle starts. The player
  // can still close the selection.
  void attackBoss() {
    if (attack())
      GameAnalytics::track(GameAnalyticsEventIDs::ATTACK_RAID, {{"raidID", raid_->id()}});
  }

  Record<RevampedGuildRaidRef> raid_;  // the raid at the guild's tier
  // Null until build() creates the bar.
  RevampedGuildRaidHealthBar* bar_ = nullptr;
};

// Window for a spirit well. Its bar shows corruption, while rewards are graded by health; the two
// add up to the maximum health.
class RevampedGuildZoneHoldpointPopup : public GuildZonePopup {
 public:
  explicit RevampedGuildZoneHoldpointPopup(RevampedGuildZoneTile& tile)
      : GuildZonePopup(tile, BasicWindowConstants::panelPlain) {}

 protected:
  void created() override {
    if (tile_->holdpointData()) {
      build();
      return;
    }

    // For a spirit well, this request only returns its data.
    const auto requestWell = [id = tile_->raidRef()->id()] {
      return GuildRaidDALC::doSummonRaid(id);
    };
    // Holds the tile and not the window, so storing the reply doesn't depend on the window.
    // build() then reads the well from the tile.
    const auto storeWell = [tile = tile_](DALCEvent& reply) { tile->reloadRaidData(reply.esob); };
    ServerContent::of(content(), requestWell, [this] { build(); },
                      {.loading = false, .apply = storeWell});
  }

 private:
  void build() {
    const RevampedGuildRaidRef& well = *tile_->raidRef();
    generateContent(well);
    // Wells share the layout of raids but can't be summoned and have no countdown, so these parts
    // stay hidden for good.
    content().child("summon").setVisible(false);
    content().child("timerTxt").setVisible(false);
    Util::setButtonText(playBtn(), "ATTACK");
    bar_ = &RevampedGuildRaidHealthBar::in(content().child("placeholderBar"), well.health(), 0,
                                           {.showHealth = true,
                                            .healthName = "CORRUPTION",
                                            .innerImage = Art::create(CORRUPTION_BAR)});
    update();
  }

  void update() override {
    const auto& well = tile_->holdpointData();
    // The well's data may be absent. Then the bar is hidden and lootLine() returns only its label.
    content().child("placeholderBar").setVisible(well.has_value());
    if (well) bar_->setHealth(well->corruption());
    tile_->showFigure(content().child<Sprite>("stand"), 0.8);
    // A new line is built on each update, because a change of health can switch between items and
    // the hint.
    setBottomContent(lootLine());
  }

  // Shows what the well gives per hour, or the corruption at which it starts to give something.
  Ref<Sprite> lootLine() const {
    const auto line = make<Sprite>();
    const Ref<Sprite> label = Art::create("WellLootLabel");
    TextField& text = label->child<TextField>("labelTxt");
    text.setText("PER HOUR:");
    line->add(label);
    const auto& well = tile_->holdpointData();
    if (!well) return line;

    const EventRewards& rewards = well->raidRef->rewards();
    // Null while the well's health is below the lowest tier, which leads to the hint instead of
    // items.
    const EventRewardRef* loot = rewards.getRewardRef(well->health);
    const EventRewardRef* first = rewards.getLowestTier();
    if (loot) {
      constexpr double gap = 14;
      for (const Ref<ItemData>& item : loot->items) Util::addToRow(*line, lootEntry(*item), gap);
    } else if (first) {
      // Converts the health needed for the lowest tier into corruption. With a maximum of 1000 and
      // a tier that starts at 300, the hint names 700.
      const double corruption = well->raidRef->health() - first->min;
      text.setText("Reduce Corruption to " + decimal(corruption) + " to collect rewards.");
    }
    return line;
  }

  void onClick() override { attack(); }

  RevampedGuildRaidHealthBar* bar_ = nullptr;
};

}  // namespace

Ref<GuildZonePopup> GuildZonePopup::of(RevampedGuildZoneTile& tile) {
  if (tile.isSpiritWell()) return make<RevampedGuildZoneHoldpointPopup>(tile);
  return make<RevampedGuildZoneRaidPopup>(tile);
}

// Shows an empty frame until the server has answered.
GuildZonePopup::GuildZonePopup(RevampedGuildZoneTile& tile, const char* panel)
    : BasicWindow({.backgroundPanelType = panel,
                   .title = tile.liveRaidRef()->name(),
                   .bottomContents = make<Sprite>(),
                   .showResources = true}),
      tile_(&tile) {
  closeWithoutGuild(*this);
  // The frame has its final size from the start.
  minWidth = contentBox.width;
  minHeight = contentBox.height;
  constexpr double spaceForCountdown = 13;  // in the top bar
  setY(y() + spaceForCountdown);

  // The real content follows in created(), because a base class constructor can't reach the
  // overrides of its subclass.
  setContent(emptyContent());
}

GuildZonePopup::~GuildZonePopup() = default;

// Replaces the empty area with the layout for this raid. setContent() has to come before playBtn()
// is used, since that looks for the button in the current content. build() calls this once per
// window; a second call would connect the button and the tile again.
void GuildZonePopup::generateContent(const RevampedGuildRaidRef& raid) {
  const auto view = make<GuildZonePopupContent>();
  setTitle(raid.name());
  setContent(view);
  showScene(view->child<Sprite>("placeholderScene"), raid.backgroundImage());

  auto& choice = view->child<Sprite>("battle");
  const auto showBattle = [&choice](const RevampedGuildRaidBattleRef& battle) {
    choice.child<TextField>("damageTxt").setText("DAMAGE: " + decimal(battle.raidHealthMod()));
    choice.child<TextField>("honorTxt").setText(decimal(battle.honorCost()));
  };
  difficultyDrop_ =
      &showDifficulties(choice.child("placeholderDiffDrop"), *tile_, raid, showBattle);

  Util::onClick(playBtn(), this, [this] { onClick(); });
  // The subclass creates its bar after this returns, so build() must finish that before the tile
  // reports its next change.
  tile_->on(event::change, this, [this] { update(); });
}

// Takes the same way as a player who picks a difficulty and clicks, so onClick() still decides
// whether to join, summon or attack.
void GuildZonePopup::play(int difficulty) {
  if (!difficultyDrop_) return;
  difficultyDrop_->setIndex(difficulty);
  Util::click(&playBtn());
}

// Needs the dropdown from generateContent(). The calls start from the play button's click handler,
// which is connected there too.
bool GuildZonePopup::attack() {
  return attackRaid(*this, *tile_, difficultyDrop_->selectedIndex());
}
