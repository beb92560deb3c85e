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

constexpr Rect contentBox{0, 0, 560, 280};

// Has fixed bounds, because cropped pictures would otherwise enlarge them.
class GuildZonePopupContent : public Sprite {
 public:
  GuildZonePopupContent() { Art::fill(*this, "GuildZonePopupContent"); }

 protected:
  Rect contentBounds() const override { return contentBox; }
};

// Scales a picture to fill the placeholder, and crops the edges.
void showScene(Sprite& placeholder, const std::string& path) {
  const Rect box = Util::vacate(placeholder);
  const Ref<Asset> scene = AssetLoader::getDisplayAsset(path, {.center = true});
  whenLoaded(scene, &placeholder, [&placeholder, box, scene] {
    if (!scene || scene->width() <= 0) return;
    scene->setScale(std::max(box.width / scene->width(), box.height / scene->height()));
    placeholder.add(scene).setPosition(box.center());
    const double scale = scene->scaleX();
    scene->setClip(Rect{-box.width / 2 / scale, -box.height / 2 / scale, box.width / scale,
                        box.height / scale});
  });
}

// Returns an empty area that is large enough for the loading message.
Ref<Sprite> emptyContent() {
  const auto room = make<Sprite>();
  room->graphics().fill(0, 0);
  room->graphics().rect(contentBox.x, contentBox.y, contentBox.width, contentBox.height);
  return room;
}

class RevampedGuildRaidUpgradeWindow : public BasicWindow {
 public:
  RevampedGuildRaidUpgradeWindow() : BasicWindow({.title = "UPGRADE RAID"}) {
    minWidth = 300;
    minHeight = 80;
    setContent(make<Sprite>());
  }
};

class RevampedGuildZoneRaidPopup : public GuildZonePopup {
 public:
  explicit RevampedGuildZoneRaidPopup(RevampedGuildZoneTile& tile)
      : GuildZonePopup(tile, BasicWindowConstants::panelBlue), raid_(tile.liveRaidRef()) {}

 protected:
  void created() override {
    if (tile_->isActive()) return build();
    ServerContent::of(content(),
                      [id = raid_->id()] { return GuildRaidDALC::doGetRaidUpgradeData(id); },
                      {this, &RevampedGuildZoneRaidPopup::onUpgradeData});
  }

 private:
  bool hasTiers() const { return tile_->revampedZoneRef()->upgrades().size() > 1; }

  void onUpgradeData(DALCEvent& reply) {
    if (hasTiers()) {
      const auto upgrade = RevampedGuildRaidUpgradeData::fromEsObject(reply.esob);
      if (const auto& guild = player().guildData()) guild->raidUpgrades[raid_->id()] = upgrade;
      if (const auto tier = GuildZoneBook::lookupUpgradeRef(raid_->id(), upgrade.tier))
        raid_ = tier->raidRef;
    }
    build();
  }

  void build() {
    generateContent(*raid_);
    Util::showPicture(content().child("placeholderBoss"), raid_->bossImage());
    bar_ = &RevampedGuildRaidHealthBar::in(
        content().child("placeholderBar"), raid_->health(),
        tile_->isActive() ? tile_->raidData()->health() : raid_->health(), {.showHealth = true});
    auto& summon = content().child<Sprite>("summon");
    summon.child<TextField>("bossHealthTxt").setText("Boss Health: " + decimal(raid_->health()));
    summon.child<TextField>("timeToDefeatTxt")
        .setText("Time to Defeat: " + Util::prettyTimeFormat(raid_->duration() * 60));

    const auto buttons = make<Sprite>();
    addButton(*buttons, "rewardsBtn", "REWARDS",
              [this] { return make<GuildRaidRewardsPopup>(raid_, *tile_); });
    if (hasTiers())
      addButton(*buttons, "upgradesBtn", "UPGRADES",
                [] { return make<RevampedGuildRaidUpgradeWindow>(); });
    setBottomContent(buttons);
    update();
  }

  void addButton(Sprite& row, const char* name, const char* caption,
                 const std::function<Ref<DisplayObject>()>& window) {
    const Ref<StateButton> button = Util::standardButton("StandardDarkBlueButton", name, caption);
    Util::onClick(*button, this, [=, this] { DialogManager::showDialog(window(), this); });
    Util::addToRow(row, button, 12);
  }

  void update() override {
    const bool active = tile_->isActive();
    if (stage() && content().child("summon").visible() == active) playBtn().letClicksThrough();
    for (const char* name : {"battle", "placeholderBar", "timerTxt"})
      content().child(name).setVisible(active);
    content().child("summon").setVisible(!active);
    Util::setButtonText(playBtn(), active ? "ATTACK" : "SUMMON");
    Util::adjustColor(&playBtn(), tile_->isOnCooldown() ? 0.5 : 0);
    if (!active) return;
    content()
        .child<TextField>("timerTxt")
        .setText("REMAINING: " + timeLeftText(tile_->raidData()->duration()));
    bar_->tweenToValue(tile_->raidData()->health());
  }

  void onClick() override {
    const auto& own = tile_->raidCharData();
    if (tile_->raidData() && own && own->damageContributed == own->NOT_JOINED)
      joinRaid(*tile_, this, [this] { attackBoss(); });
    else if (tile_->isActive())
      attackBoss();
    else if (tile_->isOnCooldown())
      DialogManager::showErrorCode(ErrorCode::GUILD_ZONE_RAID_ON_COOLDOWN);
    else
      summonRaid(*tile_);
  }

  void attackBoss() {
    if (attack())
      GameAnalytics::track(GameAnalyticsEventIDs::ATTACK_RAID, {{"raidID", raid_->id()}});
  }

  Record<RevampedGuildRaidRef> raid_;  // the raid at the guild's tier
  RevampedGuildRaidHealthBar* bar_ = nullptr;
};

class RevampedGuildZoneHoldpointPopup : public GuildZonePopup {
 public:
  explicit RevampedGuildZoneHoldpointPopup(RevampedGuildZoneTile& tile)
      : GuildZonePopup(tile, BasicWindowConstants::panelPlain) {}

 protected:
  void created() override {
    if (tile_->holdpointData()) return build();
    const auto takeWell = [tile = tile_](DALCEvent& reply) { tile->reloadRaidData(reply.esob); };
    ServerContent::of(
        content(), [id = tile_->raidRef()->id()] { return GuildRaidDALC::doSummonRaid(id); },
        [this] { build(); }, {.loading = false, .apply = takeWell});
  }

 private:
  void build() {
    const RevampedGuildRaidRef& well = *tile_->raidRef();
    generateContent(well);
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
    content().child("placeholderBar").setVisible(well.has_value());
    if (well) bar_->setHealth(well->corruption());
    tile_->showFigure(content().child<Sprite>("stand"), 0.8);
    setBottomContent(lootLine());
  }

  Ref<Sprite> lootLine() const {
    const auto& well = tile_->holdpointData();
    const EventRewardRef* loot =
        well ? well->raidRef->rewards().getRewardRef(well->health) : nullptr;
    const EventRewardRef* first =
        well && !loot ? well->raidRef->rewards().getLowestTier() : nullptr;
    const auto line = make<Sprite>();
    const Ref<Sprite> label = Art::create("WellLootLabel");
    label->child<TextField>("labelTxt")
        .setText(first ? "Reduce Corruption to " + decimal(well->raidRef->health() - first->min) +
                             " to collect rewards."
                       : "PER HOUR:");
    line->add(label);
    for (const Ref<ItemData>& item : loot ? loot->items : ItemList{}) {
      const Ref<Sprite> entry = Art::create("WellLootEntry");
      Util::showPicture(entry->child("placeholderIcon"), item->itemRef()->icon());
      entry->child<TextField>("qtyTxt").setText("+" + decimal(item->qty()));
      Util::addToRow(*line, entry, 14);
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
  minWidth = contentBox.width;
  minHeight = contentBox.height;
  setY(y() + 13);  // keeps clear of the countdown in the top bar
  setContent(emptyContent());
}

GuildZonePopup::~GuildZonePopup() = default;

void GuildZonePopup::generateContent(const RevampedGuildRaidRef& raid) {
  const auto view = make<GuildZonePopupContent>();
  setTitle(raid.name());
  setContent(view);
  showScene(view->child<Sprite>("placeholderScene"), raid.backgroundImage());
  auto& choice = view->child<Sprite>("battle");
  difficultyDrop_ = &showDifficulties(
      choice.child("placeholderDiffDrop"), *tile_, raid, [&choice](const auto& battle) {
        choice.child<TextField>("damageTxt").setText("DAMAGE: " + decimal(battle.raidHealthMod()));
        choice.child<TextField>("honorTxt").setText(decimal(battle.honorCost()));
      });
  Util::onClick(playBtn(), this, [this] { onClick(); });
  tile_->on(event::change, this, [this] { update(); });
}

void GuildZonePopup::play(int difficulty) {
  if (!difficultyDrop_) return;
  difficultyDrop_->setIndex(difficulty);
  Util::click(&playBtn());
}

bool GuildZonePopup::attack() {
  return attackRaid(*this, *tile_, difficultyDrop_->selectedIndex());
}
