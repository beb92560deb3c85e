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

constexpr double lit = 60, bannerFade = 2;

std::string pictureOf(int page) {
  static const std::map<int, const char*> assets = {{Page::PAGE_EVENTS, Seasonal::ASSET_EVENT},
                                                    {Page::PAGE_QUEST, Seasonal::ASSET_STORY},
                                                    {Page::PAGE_GUILD, Seasonal::ASSET_GUILD},
                                                    {Page::PAGE_SHOP, Seasonal::ASSET_MARKET}};
  return assets.contains(page) ? Seasonal::getAssetURL(VariableBook::season(), assets.at(page))
                               : "";
}

bool guildHasNews() {
  const auto guild = player().guildData();
  const auto member = player().guildPlayerData();
  if (!guild || !member) return false;
  return member->canCollectFromTreasury() ||
         guild->announcementUpdate_DtTm > member->lastAnnouncementSeen ||
         (guild->numApplications > 0 && playerMay(GuildRankData::PERMISSION_INVITATIONS));
}

}  // namespace

PageButton::PageButton(int page)
    : page_(page),
      holder_(Art::fill(*this, "PageButton").child<Sprite>("holder")),
      countdown_(make<CountDownTimer>()) {
  if (!Page::getPageName(page)) throw std::invalid_argument("That page has no button.");
  holder_.child<TextField>("nameTxt").setText(Util::upperCase(Page::getPageName(page)));
  mouseEnabled = false;
  Util::disableInput(&holder_);
  const Rect area = holder_.bounds();
  add(make<Sprite>()).name = "hitbox";
  hitbox().handCursor = true;
  hitbox().graphics().fill(0, 0);
  hitbox().graphics().rect(area.x, area.y, area.width, area.height);
  Util::addPressFeedback(&hitbox(), {.over = lit, .scale = 0.98}, this);
  hitbox().on(event::out, this, [this] { setSelected(selected_); });
  updateLabel();

  const ImageLoader* picture =
      Util::showPicture(holder_.child("placeholderBackground"), pictureOf(page));
  whenLoaded(picture ? picture->imageAsset() : nullptr, this, [this] {
    pictureShown_ = true;
    checkBadge();
  });
  on(event::toStage, this, &PageButton::checkBadge);
  countdown_->on(event::complete, this,
                 [this] { Loop::later(1, this, [this] { updateBackground(); }); });
}

PageButton::~PageButton() { countdown_->stop(); }

void PageButton::updateLabel() {
  Clip& emblem = holder_.child<Clip>("picture");
  const char* label = Page::getPageLabel(page_);
  if (!label || !emblem.goStop(label)) emblem.stop();
}

void PageButton::setSelected(bool on) {
  selected_ = on;
  Util::offsetColorTransform(this, on ? lit : 0);
}

void PageButton::checkBadge() {
  if (!onStage()) return;
  Util::setGlow(this, (page_ == Page::PAGE_GUILD && guildHasNews()) ||
                          (page_ == Page::PAGE_SHOP && BundleChecker::isFreeBagAvailable()));
}

void PageButton::updateBackground() {
  const Record<PageButtonRef> banners = HomePageBook::lookupButton(page_);
  if (!banners) return;
  const std::string url = banners->getCurrentBackgroundURL();
  if (banner_ && banner_->url() != url) {
    ImageLoader* old = std::exchange(banner_, nullptr);
    animate(old, bannerFade, {.alpha = 0}, {.done = [old] { old->remove(); }});
  }
  if (!banner_ && !url.empty()) fadeInBanner(url);
  countdown_->stop();
  if (const PageButtonEventRef* now = banners->getCurrentEvent())
    countdown_->setCountDownTo(now->endDate());
  else if (const PageButtonEventRef* next = banners->getNextEvent())
    countdown_->setCountDownTo(next->startDate());
}

void PageButton::fadeInBanner(const std::string& url) {
  const DisplayObject& box = holder_.child("placeholderBackground");
  banner_ =
      make<ImageLoader>(url, ImageLoader::Options{.width = box.width(), .height = box.height()});
  banner_->setAlpha(0);
  holder_.insert(banner_, holder_.indexOf(&box) + 1);
  whenLoaded(banner_->imageAsset(), banner_,
             [banner = banner_.get()] { animate(banner, bannerFade, {.alpha = 1}); });
}

void PageButton::disable() {
  if (disabled()) return;
  GameSprite::disable();
  mouseChildren = true;
  const Ref<Bitmap> picture = Util::getBitmap(holder_);
  picture->pixels()->greyscale();
  grey_ = picture;
  insert(picture, indexOf(&hitbox()));
  holder_.setVisible(false);
  setAlpha(0.6);
}

void PageButton::enable() {
  if (!disabled()) return;
  GameSprite::enable();
  mouseEnabled = false;
  std::exchange(grey_, nullptr)->detach();
  holder_.setVisible(true);
  setAlpha(1);
}
