/*
 * Shows a page's name and emblem over a seasonal picture, with an invisible hitbox in front for
 * the clicks. The glow waits until the button is on the stage and its picture has loaded.
 * updateBackground() lays the banner of the current event over the picture and sets a countdown
 * that calls it again at the next change. The constructor doesn't make the first call, so until
 * then there is no banner and the countdown is idle. While the button is disabled, a grey copy
 * replaces `holder_`.
 */
#include "ui/page/PageButton.h"

#include "model/bundles/BundleChecker.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"
#include "model/home/HomePageBook.h"
#include "model/seasonal/Seasonal.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/Bitmap.h"
#include "runtime/display/Clip.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/assets/ImageLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/game/Page.h"
#include "ui/utility/Captions.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"
#include "ui/utility/Slot.h"

namespace {

constexpr double highlightedBrightness = 60;  // offset of the colours
constexpr double bannerFade = 2;              // seconds

// Returns the path of the seasonal picture for a page, or an empty string if it has none.
std::string pictureOf(int page) {
  static const std::map<int, const char*> assets = {{Page::PAGE_EVENTS, Seasonal::ASSET_EVENT},
                                                    {Page::PAGE_QUEST, Seasonal::ASSET_STORY},
                                                    {Page::PAGE_GUILD, Seasonal::ASSET_GUILD},
                                                    {Page::PAGE_SHOP, Seasonal::ASSET_MARKET}};
  if (!assets.contains(page)) return "";
  return Seasonal::getAssetURL(VariableBook::season(), assets.at(page));
}

// Applications count only for a player who may answer them. Without a guild or member data there
// is no news.
bool guildHasNews() {
  const auto guild = player().guildData();
  const auto member = player().guildPlayerData();
  if (!guild || !member) return false;

  const bool hasNewAnnouncement = guild->announcementUpdate_DtTm > member->lastAnnouncementSeen;
  const bool canAnswerApplication =
      guild->numApplications > 0 && playerMay(GuildRankData::PERMISSION_INVITATIONS);
  return hasNewAnnouncement || canAnswerApplication || member->canCollectFromTreasury();
}

}  // namespace

PageButton::PageButton(int page)
    : page_(page),
      holder_(Art::fill(*this, "PageButton").child<Sprite>("holder")),
      countdown_(make<CountDownTimer>()) {
  const char* pageName = Page::getPageName(page);
  if (!pageName) throw std::invalid_argument("That page has no button.");

  holder_.child<TextField>("nameTxt").setText(Util::upperCase(pageName));
  updateLabel();
  addHitbox();
  loadPicture();
  // The badge is checked here and after the picture has loaded, because checkBadge() does nothing
  // until both have happened. Whichever comes last sets the glow.
  on(event::toStage, this, &PageButton::checkBadge);
  // Wait another second, so that the event has certainly ended or started.
  countdown_->on(event::complete, this,
                 [this] { Loop::later(1, this, [this] { updateBackground(); }); });
}

PageButton::~PageButton() { countdown_->stop(); }

// Adds an invisible rectangle that receives the clicks on the whole button.
void PageButton::addHitbox() {
  mouseEnabled = false;
  Util::disableInput(&holder_);

  Sprite& hitbox = add(make<Sprite>());
  hitbox.name = "hitbox";
  hitbox.handCursor = true;
  // Measured once, before the picture is requested, so a loaded picture doesn't change the
  // clickable area.
  const Rect area = holder_.bounds();
  hitbox.graphics().fill(0, 0);
  hitbox.graphics().rect(area.x, area.y, area.width, area.height);

  Util::addPressFeedback(&hitbox, {.over = highlightedBrightness, .scale = 0.98}, this);
  // The feedback also removes the highlight of a selected button, so restore it.
  hitbox.on(event::out, this, [this] { setSelected(selected_); });
}

void PageButton::loadPicture() {
  const ImageLoader* picture =
      Util::showPicture(holder_.child("placeholderBackground"), pictureOf(page_));
  whenLoaded(picture ? picture->imageAsset() : nullptr, this, [this] {
    // Must be set before the check, because onStage() reads it.
    pictureShown_ = true;
    checkBadge();
  });
}

void PageButton::updateLabel() {
  Clip& emblem = holder_.child<Clip>("picture");
  // Stops the clip first, so that a page without a label shows a still emblem.
  emblem.stop();
  if (const char* label = Page::getPageLabel(page_)) emblem.goStop(label);
}

void PageButton::setSelected(bool on) {
  // Remembered so that the hitbox can restore the highlight when the pointer leaves.
  selected_ = on;
  Util::offsetColorTransform(this, on ? highlightedBrightness : 0);
}

void PageButton::checkBadge() {
  if (!onStage()) return;

  const bool hasGuildNews = page_ == Page::PAGE_GUILD && guildHasNews();
  const bool hasFreeBag = page_ == Page::PAGE_SHOP && BundleChecker::isFreeBagAvailable();
  // Also called with false, so the glow disappears once the news has been seen or the bag
  // collected.
  Util::setGlow(this, hasGuildNews || hasFreeBag);
}

void PageButton::updateBackground() {
  const Record<PageButtonRef> banners = HomePageBook::lookupButton(page_);
  if (!banners) return;

  const std::string url = banners->getCurrentBackgroundURL();
  const std::string shownUrl = banner_ ? banner_->url() : "";
  // Consecutive events with the same picture cause no fade. A change from one picture to another
  // fades both at once, and an empty address only fades out the old one.
  if (url != shownUrl) {
    if (banner_) fadeOutBanner();
    if (!url.empty()) fadeInBanner(url);
  }

  // Update the background again when an event ends or starts.
  countdown_->stop();
  // For an event from 10:00 to 12:00, a call at 9:00 counts down to 10:00, and the call after the
  // start counts down to 12:00. With neither a current nor a next event, the countdown stays
  // stopped.
  if (const PageButtonEventRef* now = banners->getCurrentEvent())
    countdown_->setCountDownTo(now->endDate());
  else if (const PageButtonEventRef* next = banners->getNextEvent())
    countdown_->setCountDownTo(next->startDate());
}

void PageButton::fadeOutBanner() {
  ImageLoader* banner = banner_;  // its parent keeps it until it is removed
  // Cleared at once rather than after the fade, so that the field is free for the next banner and
  // a later update doesn't take the old one for the current one.
  banner_ = nullptr;
  animate(banner, bannerFade, {.alpha = 0}, {.done = [banner] { banner->remove(); }});
}

void PageButton::fadeInBanner(const std::string& url) {
  const DisplayObject& box = holder_.child("placeholderBackground");
  banner_ =
      make<ImageLoader>(url, ImageLoader::Options{.width = box.width(), .height = box.height()});
  banner_->setAlpha(0);
  // Placed directly above the placeholder, so everything in front of that stays in front of the
  // banner. An outgoing banner moves up one place and fades out over the new one.
  holder_.insert(banner_, holder_.indexOf(&box) + 1);
  // The fade starts after loading, as it would otherwise run while there is nothing to see.
  whenLoaded(banner_->imageAsset(), banner_,
             [banner = banner_.get()] { animate(banner, bannerFade, {.alpha = 1}); });
}

void PageButton::disable() {
  // A second call would insert another copy and lose track of the first, which enable() has to
  // remove.
  if (disabled()) return;

  GameSprite::disable();
  mouseChildren = true;  // a click explains why the page is closed

  // Show a grey copy of the button instead.
  const Ref<Bitmap> copy = Util::getBitmap(holder_);
  copy->pixels()->greyscale();
  // Inserted just below the hitbox, which therefore still receives the clicks.
  insert(copy, indexOf(&hitbox()));
  grey_ = copy;
  holder_.setVisible(false);
  setAlpha(0.6);
}

void PageButton::enable() {
  // `grey_` exists only while the button is disabled, so the lines below depend on this check.
  if (!disabled()) return;

  GameSprite::enable();
  mouseEnabled = false;  // only the hitbox receives clicks
  grey_->detach();
  grey_ = nullptr;
  holder_.setVisible(true);
  setAlpha(1);
}
