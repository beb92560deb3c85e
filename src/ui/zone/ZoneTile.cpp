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

}  // namespace

ZoneTile::ZoneTile(Record<ZoneRef> zone)
    : zone_(std::move(zone)), overlay_(AssetLoader::getAsset(zone_->getAsset())) {
  name = "zone" + std::to_string(zone_->id());
  Art::fill(*this, "ZoneTile");
  setPosition(zone_->xPos(), zone_->yPos());
  Sprite& marker = child<Sprite>("marker");
  Util::setFittedText(marker.child<TextField>("nameTxt"), Util::upperCase(zone_->name()));
  countdown_ = make<CountDownTimer>(&marker.child<Sprite>("reset").child<TextField>("timerTxt"),
                                    Util::prettyTimeFormat);
  countdown_->on(event::complete, this, [&marker] {
    marker.child<Sprite>("reset").child<TextField>("timerTxt").setText("RESET READY");
  });
  if (overlay_) {
    overlay_->name = "overlay";
    overlay_->setPosition(-x(), -y());  // the overlay uses the coordinates of the world
    insert(overlay_, 0);
  }
  whenLoaded(overlay_, this, [this] { child("loadingIcon").detach(); });
  for (int i = 0; i < count(); ++i) Util::disableInput(at(i));
  mouseEnabled = false;
  addHitbox();
  createTimerAndTile();
}

ZoneTile::~ZoneTile() { countdown_->stop(); }

void ZoneTile::addHitbox() {
  Sprite& hitbox = add(make<Sprite>());
  const Rect& area = zone_->hitbox();
  hitbox.name = "hitbox";
  hitbox.handCursor = true;
  hitbox.graphics().fill(0, 0);
  hitbox.graphics().rect(area.x, area.y, area.width, area.height);
  Util::addPressFeedback(&hitbox, {.over = 40, .down = -20, .scale = 0.9}, &child("marker"));
  for (Name feedback : {event::over, event::press}) {
    hitbox.on(feedback, this, [this] {
      if (unlocked_) return;
      Util::offsetColorTransform(&child("marker"), 0);
      child("marker").setSqueeze(1);
    });
  }
  Util::onClick(hitbox, this, &ZoneTile::onClick);
}

void ZoneTile::createTimerAndTile() {
  difficulty_ = MenuScreen::current()->zoneDifficultySelect().selected();
  update();
}

void ZoneTile::update() {
  const Record<ZoneDifficultyRef> difficulty = zone_->getDifficulty(difficulty_);
  const bool completed = progress().zoneIsCompleted(difficulty);
  unlocked_ = progress().zoneIsUnlocked(difficulty);
  Sprite& marker = child<Sprite>("marker");
  marker.child<Clip>("icon").goStop(completed   ? COMPLETED_FRAME
                                    : unlocked_ ? FIRST_OPEN_FRAME + difficulty_
                                                : LOCKED_FRAME);
  marker.child("beacon").setVisible(unlocked_ && !completed);
  marker.child("lockedBanner").setVisible(!unlocked_);
  marker.child("completedBanner").setVisible(completed);
  if (overlay_) {
    overlay_->setVisible(!unlocked_);
    overlay_->setAlpha(1);
  }
  showResetTime();
}

void ZoneTile::showResetTime() {
  const Record<ZoneDifficultyRef> difficulty = zone_->getDifficulty(difficulty_);
  const Ref<ZoneData> data = progress().getZoneData(zone_->id(), difficulty_);
  const bool resets = difficulty && difficulty->canReset() && data && data->getIfResettable();
  child<Sprite>("marker").child("reset").setVisible(resets);
  countdown_->stop();
  if (resets) countdown_->setCountDownTo(data->resetStamp());
}

void ZoneTile::onClick() {
  // A zone that has just been unlocked can't be opened until the map has revealed it.
  if (unlocked_)
    RevampedZoneWindow::open(zone_);
  else if (!progress().zoneIsUnlocked(zone_->getDifficulty(difficulty_)))
    DialogManager::showMessage(LangBook::lookupString("zone", "locked_title"), whyLocked());
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_SELECT_ZONE);
}

std::string ZoneTile::whyLocked() const {
  const std::vector<int>& required = zone_->requiredZones();
  if (zone_->locked() || !zone_->getDifficulty(difficulty_) ||
      (!required.empty() && required.front() >= zone_->id()))
    return "Coming Soon!";
  if (difficulty_ != ZoneDifficultyRef::TYPE_STORY) {
    return LangBook::lookupString("zone", "locked_difficulty_msg", zone_->name(),
                                  ZoneDifficultyRef::getTypeName(difficulty_ - 1), zone_->name(),
                                  ZoneDifficultyRef::getTypeName(difficulty_));
  }
  Record<ZoneRef> before = ZoneBook::lookup(zone_->id() - 1);
  for (int id : required)
    if (!before && !progress().wasCompleted(id, ZoneDifficultyRef::TYPE_STORY))
      before = ZoneBook::lookup(id);
  return before ? LangBook::lookupString("zone", "locked_story_msg", before->name(), zone_->name())
                : "Coming Soon!";
}

// Starts after a delay, because the map has to scroll to the zone first.
void ZoneTile::playUnlockTransition() {
  constexpr double wait = 2, fade = 0.85, sparkle = 0.9;
  if (overlay_) animate(overlay_, fade, {.alpha = 0}, {.delay = wait, .ease = ease::backInOut});
  Loop::later(wait + fade, this, [this] {
    const Ref<Asset> stars = AssetLoader::getCenteredAsset(zone_->getSparkleAsset());
    Util::disableInput(stars);
    add(stars);
    Loop::later(sparkle, this, [this, stars] {
      stars->remove();
      update();
      Util::zoomIn(&child("marker"));
    });
  });
}
