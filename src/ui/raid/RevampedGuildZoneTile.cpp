/*
 * Draws one zone of the guild's map and keeps it in step with the server. Replies and pushes meet
 * in reloadRaidData(), which stores them in records_, may unlock the zone, and lets
 * populateWithRaidData() redraw the figure, bar, countdown and loot from those records. A won raid
 * is reported to the page, which then asks its tiles to check their locks. A one-second clock runs
 * during a raid or its cooldown, and a separate timer makes the figure attack. A click collects a
 * well's loot, opens the popup, or names the zones that a locked one requires.
 */
#include "ui/raid/RevampedGuildZoneTile.h"

#include "Droskans.h"
#include "dalcs/GuildRaidDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/error/ErrorCode.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetRef.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/item/ItemListWindow.h"
#include "ui/raid/GuildZonePopup.h"
#include "ui/raid/RevampedGuildZonePage.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"
#include "utility/Random.h"

using namespace EsConstants;

namespace {

// The picture that bobs above a spirit well when it contains loot.
class GuildHoldpointLootable : public GameSprite {
 public:
  explicit GuildHoldpointLootable(const RevampedGuildHoldpointData& well) {
    Art::fill(*this, "GuildHoldpointLootable");
    // The reward depends on the well's health. Without a reward or items, the placeholder stays as
    // it is.
    const EventRewardRef* loot = well.raidRef->rewards().getRewardRef(well.health);
    if (loot && !loot->items.empty())
      Util::showPicture(child("placeholder"), loot->items.front()->itemRef()->icon());
    bob(-5);
  }

 private:
  void bob(double to) {
    // Each swing starts the opposite one when it ends: to -5, then to 5, then to -5 again.
    animate(this, 1, {.y = to}, {.ease = ease::backOut, .done = [=, this] { bob(-to); }});
  }
};

// Returns a list in the form "A", "A, and B" or "A, B, and C".
std::string namesOf(const std::vector<int>& zones) {
  // Collects the names before joining them, so that an id without a zone can't put the "and" in
  // the wrong place.
  std::vector<std::string> names;
  for (int id : zones)
    if (const auto zone = GuildZoneBook::lookup(id)) names.push_back(zone->name());

  std::string list;
  for (std::size_t i = 0; i < names.size(); ++i) {
    const bool isLast = i + 1 == names.size();
    if (i > 0) list += isLast ? ", and " : ", ";
    list += names[i];
  }
  return list;
}

// Starts a figure's animation as soon as the figure has loaded.
void animateWhenLoaded(Asset* figure) {
  // The cast gives null both for a missing figure and for one without animations, so callers
  // needn't check.
  auto* moves = dynamic_cast<IAnimationControl*>(figure);
  if (!moves) return;
  whenLoaded(figure, figure,
             [moves] { moves->playAnimation(PetRef::ANIMATION_IDLE, {.randomFrame = true}); });
}

// Shows a single, random frame of a figure's animation as soon as the figure has loaded.
void freezeWhenLoaded(Asset* figure) {
  auto* moves = dynamic_cast<IAnimationControl*>(figure);
  if (!moves) return;
  whenLoaded(figure, figure, [moves] {
    // Playing first is what selects the random frame. The stop then holds it.
    moves->playAnimation(PetRef::ANIMATION_IDLE, {.randomFrame = true});
    moves->forceStopAnimation();
  });
}

void trackLoot(int gold, int credits) {
  GameAnalytics::track(GameAnalyticsEventIDs::COLLECT_SPIRIT_WELL,
                       {{"gold", gold}, {"credits", credits}});
}

void creditLoot(const ServerObject& reply) {
  // Read before creditReward() changes the balances. If gold goes from 100 to 150, 50 is tracked.
  const int gold = player().gold(), credits = player().credits();
  creditReward(reply);
  trackLoot(player().gold() - gold, player().credits() - credits);
}

}  // namespace

std::string timeLeftText(double milliseconds) {
  return Util::prettyTimeFormat(milliseconds / 1000);
}

RevampedGuildZoneTile::RevampedGuildZoneTile(Record<RevampedGuildZoneRef> zone,
                                             RevampedGuildZonePage& page, Records records)
    : zone_(std::move(zone)), page_(&page), records_(std::move(records)) {
  const bool hasRaid = raidData() != nullptr;
  // A zone that already has a raid counts as unlocked, whatever the completed raids say.
  locked_ = !hasRaid && zone_->isLocked(page.completedRaidIDs());

  Art::fill(*this, "RevampedGuildZoneTile");
  name = "zone" + std::to_string(zone_->id());
  setPosition(zone_->xPos(), zone_->yPos());
  Util::setFittedText(child<TextField>("nameTxt"), Util::upperCase(zone_->name()));

  stand_ = &child<Sprite>("stand");
  constexpr double max = 0, current = 0;  // until showRaid()
  bar_ = &RevampedGuildRaidHealthBar::in(child("placeholderBar"), max, current);
  // Sets the starting health directly. The call below then tweens the bar to the same value.
  if (hasRaid) bar_->setHealth(raidData()->health());
  populateWithRaidData();

  followPointer();
  // Refreshes the countdown when the tile comes onto the stage, instead of up to a second later.
  on(event::toStage, this, &RevampedGuildZoneTile::tick);
  // Every tile hears each push, and reloadRaidData() drops those meant for other zones.
  GuildRaidDALC::on(GuildRaidDALCEvent::RAID_CONTRIBUTE, this,
                    [this](DALCEvent& push) { reloadRaidData(push.esob); });
  waitForAttack();
}

RevampedGuildZoneTile::~RevampedGuildZoneTile() = default;

void RevampedGuildZoneTile::followPointer() {
  mouseChildren = false;
  handCursor = true;
  Util::onClick(*this, this, &RevampedGuildZoneTile::onClick);
  on(event::over, this, &RevampedGuildZoneTile::brighten);
  on(event::out, this, &RevampedGuildZoneTile::tint);
}

RevampedGuildZonePage* RevampedGuildZoneTile::zonePage() const {
  // The page removes its tiles when it closes, so a removed tile no longer hands out its page.
  return isRemoved() ? nullptr : static_cast<RevampedGuildZonePage*>(page_.get());
}

Record<RevampedGuildRaidRef> RevampedGuildZoneTile::liveRaidRef() const {
  return raidData() ? raidData()->tierRaidRef() : raidRef();
}

int RevampedGuildZoneTile::lastSelectedDifficulty() const {
  return Droskans::SAVE_STATE().getGuildZoneDifficulty(zone_->id());
}

void RevampedGuildZoneTile::setLastSelectedDifficulty(int index) {
  Droskans::SAVE_STATE().setGuildZoneDifficulty(zone_->id(), index);
}

void RevampedGuildZoneTile::reloadRaidData(const ServerObject& object) {
  constexpr int noZone = -1;
  const std::string_view key = isSpiritWell() ? GUILD_ZONE_HOLDPOINT_ID : GUILD_ZONE_RAID_ID;
  // A message without the key yields -1, which matches no tile, since the page numbers its zones
  // from 0.
  const bool isForThisZone = object.getInteger(key, noZone) == zone_->id();
  if (!zonePage() || !isForThisZone) return;
  // Checked after the zone, so that one failure is reported by the tile concerned and not by all
  // of them.
  if (object.has(ACTION_ERROR)) {
    DialogManager::showErrorCode(object.getInteger(ACTION_ERROR));
    return;
  }

  if (isSpiritWell())
    loadHoldpoint(object);
  else
    loadRaid(object);
  // Needs the new records. It redraws the tile itself if it unlocks it, but the call below is
  // still needed when the lock doesn't change.
  checkUnlock();
  populateWithRaidData();
}

void RevampedGuildZoneTile::loadRaid(const ServerObject& object) {
  // A message may carry the raid, the player's contribution or both. What it leaves out keeps its
  // old value.
  if (object.has(GUILD_ZONE_RAID_GUILDRAIDID)) {
    // This isn't null, because reloadRaidData() has checked that the raid belongs to this zone.
    const auto raid = RevampedGuildRaidData::fromEsObject(object);
    setRaid(raid);
  }
  if (object.has(GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED))
    records_.contribution = RevampedGuildRaidCharData::fromEsObject(object);
}

void RevampedGuildZoneTile::setRaid(const Ref<RevampedGuildRaidData>& raid) {
  const auto& own = records_.contribution;
  // A contribution belongs to one raid. If the player's is for raid 7 and raid 8 arrives, it is
  // dropped; another update of raid 7 keeps it.
  const bool isNewRaid = own && own->guildRaidID != raid->guildRaidID();
  if (isNewRaid) records_.contribution.reset();

  records_.raid = raid;
  locked_ = false;
  const bool isWon = raid->health() <= 0;
  // This makes the page call checkUnlock() on its tiles, including this one, which returns at once
  // because locked_ is already false. Needs an open page.
  if (isWon) zonePage()->addCompletedRaid(zone_->id());
}

void RevampedGuildZoneTile::loadHoldpoint(const ServerObject& object) {
  if (!object.has(GUILD_ZONE_HOLDPOINT_GUILDHOLDPOINTID)) return;
  // Replaces the whole record, including canLoot, so it can override an earlier setLootable().
  records_.well = RevampedGuildHoldpointData::fromEsObject(object);
}

void RevampedGuildZoneTile::checkUnlock() {
  // Works in one direction: it can unlock a tile but doesn't lock one again.
  if (!locked_ || zone_->isLocked(zonePage()->completedRaidIDs())) return;

  locked_ = false;
  Util::destroyChildren(*stand_);  // a stopped figure can't be started again
  populateWithRaidData();
  Util::flash(this);
}

void RevampedGuildZoneTile::setLootable(bool on) {
  if (!records_.well) return;
  records_.well->canLoot = on;
  populateWithRaidData();
}

void RevampedGuildZoneTile::loadWell() {
  // The reply takes the same path as a push, including the checks for the zone and for errors.
  ask(GuildRaidDALC::doSummonRaid(zone_->id()), this,
      [this](DALCEvent& reply) { reloadRaidData(reply.esob); }, {.loading = false});
}

void RevampedGuildZoneTile::populateWithRaidData() {
  showFigure(*stand_, zone_->scale());
  showRaid();
  showLoot();
  child("lock").setVisible(locked_);
  tint();
  // Comes last, so that listeners find the tile fully updated.
  dispatch(event::change);
}

void RevampedGuildZoneTile::showFigure(Sprite& stand, double scale) const {
  const AssetPath look = records_.well
                             ? zone_->getSpiritWellAsset(records_.well->healthPercent(), locked_)
                             : zone_->getAsset();
  // The figure's name is its asset path. A well whose health or lock changes its path gets a new
  // figure, while an unchanged path keeps the running one.
  const bool isShown = stand.find(look.path) != nullptr;
  if (isShown) return;

  Util::destroyChildren(stand);
  const Ref<Asset> figure = AssetLoader::getFigure(look);
  // The stand stays empty here, so the next call tries to load the figure again.
  if (!figure) return;
  stand.add(figure).name = look.path;
  figure->setScale(scale);

  if (locked_)
    freezeWhenLoaded(figure);
  else
    animateWhenLoaded(figure);
}

// Shows the boss's health during a raid, and a countdown to the end of the raid or of its cooldown.
void RevampedGuildZoneTile::showRaid() {
  child("placeholderBar").setVisible(isActive());
  stand_->setAlpha(isOnCooldown() ? 0.5 : 1);
  const bool showsCountdown = isActive() || isOnCooldown();
  child("timeStrip").setVisible(showsCountdown);
  if (!showsCountdown) {
    // A null clock_ tells tick() that there is no countdown, and lets the next raid start a new
    // timer.
    if (clock_) clock_->stop();
    clock_ = nullptr;
    return;
  }

  // The maximum depends on the guild's tier, so it may differ from one raid to the next. It is set
  // before the bar moves to the current health.
  if (bar_->max() != liveRaidRef()->health()) bar_->setMaxValue(liveRaidRef()->health());
  bar_->tweenToValue(raidData()->health());

  constexpr double belowBar = 20, inPlaceOfBar = 0;
  if (isActive())
    showTimeLeft(raidData()->duration(), belowBar);
  else
    showTimeLeft(raidData()->cooldown(), inPlaceOfBar);
  // tick() calls this method every second, so without the check the timers would pile up.
  if (!clock_) clock_ = Timer::every(1000, this, [this] { tick(); });
}

// `offset` is the distance from the health bar's position.
void RevampedGuildZoneTile::showTimeLeft(double milliseconds, double offset) {
  auto& strip = child<Sprite>("timeStrip");
  // Measured from the bar and not from the strip itself, so repeated calls don't shift it.
  strip.setY(child("placeholderBar").y() + offset);
  strip.child<TextField>("timeTxt").setText(timeLeftText(milliseconds));
}

// Updates the countdown from the server's clock. When the time is up, ends the raid without waiting
// for the server.
void RevampedGuildZoneTile::tick() {
  if (!clock_) return;

  // Time alone doesn't lose a raid. With no time left, a boss with 1200 health means a loss, but
  // one with 0 health was defeated.
  const bool isLost = isActive() && raidData()->duration() <= 0 && raidData()->health() > 0;
  if (isLost) {
    records_.raid->setIsActive(false);
    records_.raid->setCooldown(0);  // only a defeated boss needs a rest
  }
  showRaid();
  dispatch(event::change);
}

void RevampedGuildZoneTile::showLoot() {
  // Rebuilt on each update, so that the picture fits the well's current health and two of them
  // can't overlap.
  Util::removeObject(loot_);
  loot_ = nullptr;

  if (locked_ || !canLootHoldpoint()) return;
  loot_ = make<GuildHoldpointLootable>(*records_.well);
  child<Sprite>("lootSpot").add(loot_);
}

// Darkens a locked raid. A locked spirit well has its own picture instead.
void RevampedGuildZoneTile::tint() {
  const bool isDark = locked_ && !isSpiritWell();
  // This also runs when the pointer leaves, where it replaces the highlight of brighten().
  Util::adjustColor(stand_, isDark ? 0.85 : 0);
}

void RevampedGuildZoneTile::brighten() {
  constexpr Color white = 0xFFFFFF;
  if (!locked_) Util::adjustColor(stand_, 0.15, white);
}

// Lets the figure attack every few seconds.
void RevampedGuildZoneTile::waitForAttack() {
  Timer::once(Util::randomInt(5000, 7000), this, [this] {
    // Waits again even if playAttack() does nothing, so a locked or hidden figure can attack once
    // it is unlocked or back on the stage.
    waitForAttack();
    playAttack();
  });
}

void RevampedGuildZoneTile::playAttack() {
  // Looked up each time, because showFigure() may have replaced the figure since the last attack.
  auto* moves = Util::getChildByClass<IAnimationControl>(stand_);
  if (!moves || locked_ || !stage()) return;
  moves->stopAnimation();
  moves->playAnimation(PetRef::ANIMATION_ATTACK,
                       {.loop = false, .endLabel = PetRef::ANIMATION_IDLE});
}

void RevampedGuildZoneTile::onClick() {
  if (!locked_) {
    makePopup();
    return;
  }
  DialogManager::showMessage(
      LangBook::lookupString("guild", "spirit_well_locked_title"),
      LangBook::lookupString("guild", "spirit_well_locked_msg", namesOf(zone_->requiredZones())));
}

GuildZonePopup* RevampedGuildZoneTile::makePopup() {
  // A spirit well with loot doesn't open a popup until its loot has been collected.
  if (canLootHoldpoint()) {
    collectLoot();
    return nullptr;
  }
  const Ref<GuildZonePopup> popup = GuildZonePopup::of(*this);
  zonePage()->showRaidPopup(popup);
  return popup;
}

void RevampedGuildZoneTile::collectLoot() {
  // It also hides the loot picture. Another click during the request opens the popup, because
  // canLootHoldpoint() is now false.
  setLootable(false);  // prevents a second request
  ask(GuildRaidDALC::doGiveHoldpointLoot(zone_->id(), zone_->id()), this,
      &RevampedGuildZoneTile::onLootCollected,
      {.loading = false,
       .apply = [](DALCEvent& reply) { creditLoot(reply.esob); },
       .failed = Handler(this, &RevampedGuildZoneTile::onLootRefused)});
}

void RevampedGuildZoneTile::onLootCollected(DALCEvent& reply) {
  setLootable(false);  // a pending push may have set it again
  DialogManager::showDialog(RevampedItemListWindow::collected(zone_->name() + " Loot", reply.esob));
}

void RevampedGuildZoneTile::onLootRefused(DALCEvent& refusal) {
  trackLoot(0, 0);
  // A dead well has lost its loot. After another error the loot is shown again, so the player can
  // retry.
  const bool isGone = refusal.error() == ErrorCode::GUILD_HOLDPOINT_DEAD;
  setLootable(!isGone);
}
