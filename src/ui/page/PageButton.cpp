#include "ui/page/PageButton.h"

#include "model/audio/AudioManager.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/Character.h"
#include "model/guild/GuildData.h"
#include "model/home/HomePageBook.h"
#include "model/lang/LangBook.h"
#include "model/seasonal/Seasonal.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/Bitmap.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/assets/ImageLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Pictures.h"
#include "ui/utility/Slot.h"

namespace {

constexpr double lit = 60, bannerFade = 2;

Sprite& fill(PageButton& button) {
  Art::fill(button, "PageButton");
  return button.child<Sprite>("holder");
}

std::string pictureOf(int page) {
  static const std::map<int, const char*> assets = {{Page::PAGE_EVENTS, Seasonal::ASSET_EVENT},
                                                    {Page::PAGE_QUEST, Seasonal::ASSET_STORY},
                                                    {Page::PAGE_GUILD, Seasonal::ASSET_GUILD},
                                                    {Page::PAGE_SHOP, Seasonal::ASSET_MARKET}};
  return assets.contains(page) ? Seasonal::getAssetURL(VariableBook::season(), assets.at(page))
                               : "";
}

bool guildHasNews() {
  const auto guild = Character::current()->guildData();
  const auto member = Character::current()->guildPlayerData();
  if (!guild || !member) return false;
  return member->canCollectFromTreasury() ||
         guild->announcementUpdate_DtTm > member->lastAnnouncementSeen ||
         (guild->numApplications > 0 &&
          guild->hasPermission(member->rank, GuildRankData::PERMISSION_INVITATIONS));
}

}  // namespace

PageButton::PageButton(int page)
    : page_(page), holder_(fill(*this)), countdown_(make<CountDownTimer>()) {
  if (!Page::getPageName(page)) throw std::invalid_argument("That page has no button.");
  holder_.child<TextField>("nameTxt").setText(Util::upperCase(Page::getPageName(page)));
  Util::showPicture(holder_.child("placeholderBackground"), pictureOf(page));
  handCursor = true;
  mouseChildren = false;
  Util::addPressFeedback(this, {.over = lit, .scale = 0.98});
  on(event::click, this, &PageButton::onClick);
  on(event::toStage, this, &PageButton::checkBadge);
  countdown_->on(event::complete, this,
                 [this] { Loop::later(1, this, [this] { updateBackground(); }); });
}

PageButton::~PageButton() { countdown_->stop(); }

void PageButton::onClick() {
  AudioManager::playClick();
  if (disabled())
    DialogManager::showError(LangBook::lookupString("error", "page_disabled"));
  else
    MenuScreen::current()->setPage(page_);
}

void PageButton::setSelected(bool on) { Util::offsetColorTransform(&holder_, on ? lit : 0); }

void PageButton::checkBadge() {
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
  if (!banner_ && !url.empty()) {
    const DisplayObject& box = holder_.child("placeholderBackground");
    banner_ = make<ImageLoader>(url, box.width(), box.height());
    banner_->setAlpha(0);
    holder_.insert(banner_, holder_.indexOf(&box) + 1);
    animate(banner_, bannerFade, {.alpha = 1});
  }
  countdown_->stop();
  if (const PageButtonEventRef* now = banners->getCurrentEvent())
    countdown_->setCountDownTo(now->endDate());
  else if (const PageButtonEventRef* next = banners->getNextEvent())
    countdown_->setCountDownTo(next->startDate());
}

void PageButton::disable() {
  if (disabled()) return;
  GameSprite::disable();
  mouseEnabled = true;
  const Ref<Bitmap> picture = Util::getBitmap(holder_);
  picture->pixels()->greyscale();
  grey_ = &add(picture);
  holder_.setVisible(false);
  setAlpha(0.6);
}

void PageButton::enable() {
  if (!disabled()) return;
  GameSprite::enable();
  mouseChildren = false;
  std::exchange(grey_, nullptr)->detach();
  holder_.setVisible(true);
  setAlpha(1);
}
