#include "ui/zone/ZoneTile.h"

#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/assets/Asset.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/zone/RevampedZoneWindow.h"

namespace {

// The frames of DifficultyIcon. There is a frame for each open difficulty, starting at
// FIRST_OPEN_FRAME.
enum { COMPLETED_FRAME = 1, LOCKED_FRAME, FIRST_OPEN_FRAME };

const Zones& progress() { return *player().zones(); }

// True if the game doesn't contain the zone yet, at least not in this difficulty.
bool isComingSoon(const ZoneRef& zone, int difficulty) {
  if (zone.locked() || !zone.getDifficulty(difficulty)) return true;

  // A zone isn't available yet if the first zone that it requires is itself or a later one.
  const std::vector<int>& required = zone.requiredZones();
  return !required.empty() && required.front() >= zone.id();
}

}  // namespace

ZoneTile::ZoneTile(Record<ZoneRef> zone)
    : zone_(std::move(zone)), overlay_(AssetLoader::getAsset(zone_->getAsset())) {
  name = "zone" + std::to_string(zone_->id());
  Art::fill(*this, "ZoneTile");
  setPosition(zone_->xPos(), zone_->yPos());
  fillMarker();
  if (overlay_) addOverlay();
  whenLoaded(overlay_, this, [this] { child("loadingIcon").detach(); });

  // Only the hitbox receives clicks.
  for (int i = 0; i < count(); ++i) Util::disableInput(at(i));
  mouseEnabled = false;
  addHitbox();
  createTimerAndTile();
}

ZoneTile::~ZoneTile() { countdown_->stop(); }

// Shows the zone's name, and prepares the countdown to its next reset.
void ZoneTile::fillMarker() {
  Sprite& marker = child<Sprite>("marker");
  Util::setFittedText(marker.child<TextField>("nameTxt"), Util::upperCase(zone_->name()));

  TextField* resetTime = &marker.child<Sprite>("reset").child<TextField>("timerTxt");
  countdown_ = make<CountDownTimer>(resetTime, Util::prettyTimeFormat);
  countdown_->on(event::complete, this, [resetTime] { resetTime->setText("RESET READY"); });
}

// Adds the picture that covers the zone while it is locked.
void ZoneTile::addOverlay() {
  overlay_->name = "overlay";
  overlay_->setPosition(-x(), -y());  // the overlay uses the coordinates of the world
  insert(overlay_, 0);
}

void ZoneTile::addHitbox() {
  Sprite& hitbox = add(make<Sprite>());
  const Rect& area = zone_->hitbox();
  hitbox.name = "hitbox";
  hitbox.handCursor = true;
  hitbox.graphics().fill(0, 0);
  hitbox.graphics().rect(area.x, area.y, area.width, area.height);
  Util::onClick(hitbox, this, &ZoneTile::onClick);
  addFeedback(hitbox);
}

// Lets the marker react when the pointer is over the hitbox or presses it.
void ZoneTile::addFeedback(Sprite& hitbox) {
  DisplayObject* marker = &child("marker");
  Util::addPressFeedback(&hitbox, {.over = 40, .down = -20, .scale = 0.9}, marker);
  // A locked zone shows no feedback. These listeners run after those above, and undo their effect.
  const auto undoIfLocked = [this, marker] {
    if (unlocked_) return;
    Util::offsetColorTransform(marker, 0);
    marker->setSqueeze(1);
  };
  hitbox.on(event::over, this, undoIfLocked);
  hitbox.on(event::press, this, undoIfLocked);
}

void ZoneTile::createTimerAndTile() {
  difficulty_ = MenuScreen::current()->zoneDifficultySelect().selected();
  update();
}

void ZoneTile::update() {
  const Record<ZoneDifficultyRef> difficulty = zone_->getDifficulty(difficulty_);
  const bool completed = progress().zoneIsCompleted(difficulty);
  unlocked_ = progress().zoneIsUnlocked(difficulty);
  showMarker(completed);
  if (overlay_) {
    overlay_->setVisible(!unlocked_);
    overlay_->setAlpha(1);  // playUnlockTransition() may have faded it out
  }
  showResetTime();
}

void ZoneTile::showMarker(bool completed) {
  int frame = LOCKED_FRAME;
  if (unlocked_) frame = FIRST_OPEN_FRAME + difficulty_;
  if (completed) frame = COMPLETED_FRAME;
  Sprite& marker = child<Sprite>("marker");
  marker.child<Clip>("icon").goStop(frame);
  marker.child("beacon").setVisible(unlocked_ && !completed);
  marker.child("lockedBanner").setVisible(!unlocked_);
  marker.child("completedBanner").setVisible(completed);
}

void ZoneTile::showResetTime() {
  const Record<ZoneDifficultyRef> difficulty = zone_->getDifficulty(difficulty_);
  const Ref<ZoneData> data = progress().getZoneData(zone_->id(), difficulty_);
  const bool canReset = difficulty && difficulty->canReset();
  const bool hasProgress = data && data->getIfResettable();
  const bool isShown = canReset && hasProgress;

  child<Sprite>("marker").child("reset").setVisible(isShown);
  countdown_->stop();
  if (isShown) countdown_->setCountDownTo(data->resetStamp());
}

void ZoneTile::onClick() {
  // A zone that has just been unlocked can't be opened until the map has revealed it.
  if (unlocked_)
    RevampedZoneWindow::open(zone_);
  else if (!progress().zoneIsUnlocked(zone_->getDifficulty(difficulty_)))
    DialogManager::showMessage(LangBook::lookupString("zone", "locked_title"), whyLocked());
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_SELECT_ZONE);
}

// Returns a message that says what the player has to complete first.
std::string ZoneTile::whyLocked() const {
  const std::string comingSoon = "Coming Soon!";
  if (isComingSoon(*zone_, difficulty_)) return comingSoon;

  const std::string& zone = zone_->name();
  if (difficulty_ != ZoneDifficultyRef::TYPE_STORY) {
    const std::string easierMode = ZoneDifficultyRef::getTypeName(difficulty_ - 1);
    const std::string mode = ZoneDifficultyRef::getTypeName(difficulty_);
    return LangBook::lookupString("zone", "locked_difficulty_msg", zone, easierMode, zone, mode);
  }

  const Record<ZoneRef> previous = previousZone();
  if (!previous) return comingSoon;
  return LangBook::lookupString("zone", "locked_story_msg", previous->name(), zone);
}

// Returns the zone before this one. If its id isn't in use, returns the first required zone that
// the player hasn't completed, or null.
Record<ZoneRef> ZoneTile::previousZone() const {
  if (Record<ZoneRef> zone = ZoneBook::lookup(zone_->id() - 1)) return zone;

  for (int id : zone_->requiredZones()) {
    if (progress().wasCompleted(id, ZoneDifficultyRef::TYPE_STORY)) continue;
    if (Record<ZoneRef> zone = ZoneBook::lookup(id)) return zone;
  }
  return nullptr;
}

void ZoneTile::playUnlockTransition() {
  constexpr double delay = 2;  // seconds until the map has scrolled to the zone
  constexpr double fade = 0.85;
  if (overlay_) animate(overlay_, fade, {.alpha = 0}, {.delay = delay, .ease = ease::backInOut});
  Loop::later(delay + fade, this, [this] { sparkle(); });
}

// Covers the marker with stars, and then shows the zone as unlocked.
void ZoneTile::sparkle() {
  const Ref<Asset> stars = AssetLoader::getCenteredAsset(zone_->getSparkleAsset());
  Util::disableInput(stars);
  add(stars);

  constexpr double duration = 0.9;
  Loop::later(duration, this, [this, stars] {
    stars->remove();
    update();
    Util::zoomIn(&child("marker"));
  });
}
