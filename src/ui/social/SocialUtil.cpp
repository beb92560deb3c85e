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
  std::string desktopToken;           // empty if the player isn't logged in on this computer
  std::function<void()> pendingPost;  // called after the next successful login

  void tell(int status) {
    endBonds();  // stops waiting for the library
    const auto post = std::exchange(pendingPost, {});
    if (post && status == SocialUtil::LOGIN_STATUS_OK) post();
    dispatch(SocialEvent(status));
  }

  void authenticate(SharingLibrary& library) {
    endBonds();
    const auto succeed = [this] { tell(SocialUtil::LOGIN_STATUS_OK); };
    const auto fail = [this] { tell(SocialUtil::LOGIN_STATUS_ERROR); };
    library.on(SharingLibrary::LOGGED_IN, this, succeed);
    library.on(SharingLibrary::LOGGED_OUT, this, fail);
    library.on(SharingLibrary::LOGIN_CANCELLED, this, fail);
    library.on(SharingLibrary::LOGIN_FAILED, this, fail);
    Loop::later(LOGIN_TIMEOUT, this, fail);

    library.init(AppInfo::FB_APP_ID());
    library.authenticate("public_profile");
  }

  void showLoginWindow() {
    const auto window = make<FacebookLogin>();
    window->once(event::close, this, [this, window = window.get()] {
      desktopToken = window->accessToken();
      const bool failed = desktopToken.empty();
      tell(failed ? SocialUtil::LOGIN_STATUS_ERROR : SocialUtil::LOGIN_STATUS_OK);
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

// Returns the name of a record, or an empty string if it is null.
std::string nameOf(const auto& record) { return record ? record->name() : std::string(); }

// Replaces the first occurrence of a placeholder.
void replace(std::string& pattern, std::string_view placeholder, const std::string& value) {
  const std::size_t at = pattern.find(placeholder);
  if (at != std::string::npos) pattern.replace(at, placeholder.size(), value);
}

// Fills the placeholders of a post, which depend on its event. `referenceID` is a pet or an
// achievement. `text` is the name of an opponent or a referral code.
std::string fill(std::string pattern, const SocialReference& post, int referenceID,
                 const std::string& text) {
  replace(pattern, "{*PLAYERNAME*}", nameOf(Character::current()));
  if (isAboutPet(post)) replace(pattern, "{*CURIONAME*}", nameOf(PetBook::lookup(referenceID)));
  if (isAboutAchievement(post))
    replace(pattern, "{*ACHIEVEMENTNAME*}", nameOf(AchievementBook::lookup(referenceID)));
  if (post.event == SocialBook::SOCIAL_PVP_VICTORY) replace(pattern, "{*PVPOPPONENTNAME*}", text);
  if (post.event == SocialBook::SOCIAL_REFERRAL_CODE) replace(pattern, "{*REFERRALCODE*}", text);
  return pattern;
}

// Shares a post with the phone's library. Asks the player to log in first if necessary.
void share(SharingLibrary& library, std::function<void()> showDialog) {
  if (!SocialUtil::facebookAccessToken().empty()) return showDialog();

  network().pendingPost = std::move(showDialog);
  network().authenticate(library);
}

}  // namespace

void SocialUtil::facebookLogin(const Object* owner, Handler done) {
  Network& facebook = network();
  facebook.once(SocialEvent::STATUS, owner, std::move(done));
  facebook.pendingPost = nullptr;

  const bool hasWebView = AppInfo::isDesktop() && Device::current().openWebView;
  if (!library() && !hasWebView)
    facebook.tell(LOGIN_STATUS_NOTSUPPORTED);
  else if (!facebookAccessToken().empty())
    facebook.tell(LOGIN_STATUS_LOGGEDIN);
  else if (library())
    facebook.authenticate(*library());
  else
    facebook.showLoginWindow();
}

void SocialUtil::facebookLogout() {
  if (facebookAccessToken().empty()) return;
  if (library()) return library()->logOut();

  const std::string token = std::exchange(network().desktopToken, {});
  const auto ignoreReply = [](const WebReply&) {};
  WebRequest::get(AppInfo::FB_LOGOUT_URL(token), nullptr, ignoreReply, withToken());
}

std::string SocialUtil::facebookAccessToken() {
  return library() ? library()->accessToken() : network().desktopToken;
}

void SocialUtil::fetchBusinessToken(const std::string& accessToken, const Object* owner,
                                    std::function<void(const std::string& id)> done) {
  const auto readID = [done = std::move(done)](const WebReply& reply) {
    done(reply.ok() ? UntrustedJson::parse(reply.body)["token_for_business"].text() : "");
  };
  const std::string address = AppInfo::FB_GRAPH_BUSINESS_URL() + escapeAddress(accessToken);
  WebRequest::get(address, owner, readID, withToken());
}

void SocialUtil::postToFacebookFeedRequest(const Record<SocialReference>& post, int referenceID,
                                           int fusionID, const std::string& text) {
  if (!post || !AppInfo::canFacebookShare()) return;

  const std::string title = fill(post->title, *post, referenceID, text);
  const std::string description = fill(post->description, *post, referenceID, text);
  const std::string picture = getIconURL(*post, referenceID, fusionID);
  if (library()) {
    const std::string link = AppInfo::FB_URL() + post->linkURL;
    share(*library(), [title, description, link, picture] {
      library()->showShareDialog(title, description, link, picture);
    });
  } else if (HostPage* page = Device::current().page) {
    const std::string caption = fill(post->caption, *post, referenceID, text);
    const std::string unused;  // the page's function takes a fifth text
    page->call("showFBFeed", {title, caption, description, picture, unused});
  }
}

std::string SocialUtil::getIconURL(const SocialReference& post, int referenceID, int fusionID) {
  if (!post.iconURL.empty()) return post.iconURL;

  if (isAboutPet(post)) {
    const Record<PetRef> pet = PetBook::lookup(referenceID);
    // The look of the pet after this fusion.
    const Record<PetTrainingRef> look = pet ? pet->getTrainingRef(fusionID) : nullptr;
    if (look) return AppInfo::WEB_URL() + look->display().thumbnail();
  }
  if (isAboutAchievement(post)) {
    const auto achievement = AchievementBook::lookup(referenceID);
    if (achievement) return AppInfo::WEB_URL() + achievement->thumbnail();
  }
  return Util::cacheBreak(AppInfo::getIconURL());
}

void SocialUtil::showLikePage() {
  if (library())
    library()->showPage(AppInfo::FB_APP_PAGE_ID());
  else
    showWebPage(AppInfo::FB_FAN_PAGE_URL());
}
