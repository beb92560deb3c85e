#include "ui/social/SocialUtil.h"

#include <nlohmann/json.hpp>

#include "model/achievements/AchievementBook.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/pet/PetBook.h"
#include "model/utility/Conversions.h"
#include "runtime/device/Device.h"
#include "runtime/net/WebRequest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/WebPage.h"
#include "ui/social/FacebookLogin.h"
#include "utility/UntrustedJson.h"

namespace {

constexpr double LOGIN_TIMEOUT = 180;  // seconds for the player to log in on a device

// Options for requests with the player's access token in the address.
WebOptions withToken() { return {.maxSize = 64 * 1024, .secure = true, .service = true}; }

SharingLibrary* library() {
  return AppInfo::isMobile() ? Device::current().sharing.get() : nullptr;
}

// Dispatches a SocialEvent at the end of each login.
struct Network : Dispatcher {
  std::string desktopToken;
  std::function<void()> pendingPost;

  void tell(int status) {
    endBonds();
    const auto post = std::exchange(pendingPost, {});
    if (post && status == SocialUtil::LOGIN_STATUS_OK) post();
    dispatch(SocialEvent(status));
  }

  void authenticate(SharingLibrary& library) {
    endBonds();
    library.on(SharingLibrary::LOGGED_IN, this, [this] { tell(SocialUtil::LOGIN_STATUS_OK); });
    const auto fail = [this] { tell(SocialUtil::LOGIN_STATUS_ERROR); };
    for (Name failure : {SharingLibrary::LOGGED_OUT, SharingLibrary::LOGIN_CANCELLED,
                         SharingLibrary::LOGIN_FAILED})
      library.on(failure, this, fail);
    Loop::later(LOGIN_TIMEOUT, this, fail);
    library.init(AppInfo::FB_APP_ID());
    library.authenticate("public_profile");
  }

  void showLoginWindow() {
    const auto window = make<FacebookLogin>();
    window->once(event::close, this, [this, window = window.get()] {
      desktopToken = window->accessToken();
      tell(desktopToken.empty() ? SocialUtil::LOGIN_STATUS_ERROR : SocialUtil::LOGIN_STATUS_OK);
    });
    DialogManager::showDialog(window);
  }
};

Network& network() { return Device::service<Network>(); }

bool isAboutPet(const SocialReference& post) {
  return post.event == SocialBook::SOCIAL_ACQUIRE_CURIO ||
         post.event == SocialBook::SOCIAL_EVOLVE_CURIO;
}

bool isAboutAchievement(const SocialReference& post) {
  return post.event == SocialBook::SOCIAL_ACHIEVEMENT_COMPLETE;
}

std::string fill(std::string pattern, const SocialReference& post, int referenceID,
                 const std::string& text) {
  const auto put = [&](std::string_view mark, const std::string& value) {
    if (const std::size_t at = pattern.find(mark); at != pattern.npos)
      pattern.replace(at, mark.size(), value);
  };
  const auto nameOf = [](const auto& record) { return record ? record->name() : std::string(); };
  put("{*PLAYERNAME*}", nameOf(Character::current()));
  if (isAboutPet(post)) put("{*CURIONAME*}", nameOf(PetBook::lookup(referenceID)));
  if (isAboutAchievement(post))
    put("{*ACHIEVEMENTNAME*}", nameOf(AchievementBook::lookup(referenceID)));
  if (post.event == SocialBook::SOCIAL_PVP_VICTORY) put("{*PVPOPPONENTNAME*}", text);
  if (post.event == SocialBook::SOCIAL_REFERRAL_CODE) put("{*REFERRALCODE*}", text);
  return pattern;
}

}  // namespace

void SocialUtil::facebookLogin(const Object* owner, Handler done) {
  network().once(SocialEvent::STATUS, owner, std::move(done));
  network().pendingPost = nullptr;
  if (!library() && !(AppInfo::isDesktop() && Device::current().openWebView))
    network().tell(LOGIN_STATUS_NOTSUPPORTED);
  else if (!facebookAccessToken().empty())
    network().tell(LOGIN_STATUS_LOGGEDIN);
  else if (library())
    network().authenticate(*library());
  else
    network().showLoginWindow();
}

void SocialUtil::facebookLogout() {
  if (facebookAccessToken().empty()) return;
  if (library()) return library()->logOut();
  WebRequest::get(
      AppInfo::FB_LOGOUT_URL(std::exchange(network().desktopToken, {})), nullptr,
      [](const WebReply&) {}, withToken());
}

std::string SocialUtil::facebookAccessToken() {
  return library() ? library()->accessToken() : network().desktopToken;
}

void SocialUtil::fetchBusinessToken(const std::string& accessToken, const Object* owner,
                                    std::function<void(const std::string& id)> done) {
  WebRequest::get(
      AppInfo::FB_GRAPH_BUSINESS_URL() + escapeAddress(accessToken), owner,
      [done = std::move(done)](const WebReply& reply) {
        done(reply.ok() ? UntrustedJson::parse(reply.body)["token_for_business"].text() : "");
      },
      withToken());
}

void SocialUtil::postToFacebookFeedRequest(const Record<SocialReference>& post, int referenceID,
                                           int fusionID, const std::string& text) {
  if (!post || !AppInfo::canFacebookShare()) return;
  const std::string title = fill(post->title, *post, referenceID, text);
  const std::string description = fill(post->description, *post, referenceID, text);
  const std::string picture = getIconURL(*post, referenceID, fusionID);
  if (library()) {
    const auto share = [=, link = AppInfo::FB_URL() + post->linkURL] {
      library()->showShareDialog(title, description, link, picture);
    };
    if (!facebookAccessToken().empty()) return share();
    network().pendingPost = share;
    network().authenticate(*library());
  } else if (HostPage* page = Device::current().page) {
    page->call("showFBFeed",
               {title, fill(post->caption, *post, referenceID, text), description, picture, ""});
  }
}

std::string SocialUtil::getIconURL(const SocialReference& post, int referenceID, int fusionID) {
  if (!post.iconURL.empty()) return post.iconURL;
  const Record<PetRef> pet = isAboutPet(post) ? PetBook::lookup(referenceID) : nullptr;
  if (const Record<PetTrainingRef> look = pet ? pet->getTrainingRef(fusionID) : nullptr)
    return AppInfo::WEB_URL() + look->display().thumbnail();
  if (const auto achievement =
          isAboutAchievement(post) ? AchievementBook::lookup(referenceID) : nullptr)
    return AppInfo::WEB_URL() + achievement->thumbnail();
  return Util::cacheBreak(AppInfo::getIconURL());
}

void SocialUtil::showLikePage() {
  if (library())
    library()->showPage(AppInfo::FB_APP_PAGE_ID());
  else
    showWebPage(AppInfo::FB_FAN_PAGE_URL());
}
