#include "ui/social/FacebookLogin.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "ui/dialog/DialogManager.h"

namespace {

constexpr Point viewShare{0.6, 0.85};  // size of the web view relative to the screen

// Returns the access token in an address such as "…#state=1&access_token=abc".
std::string tokenIn(std::string_view location) {
  constexpr std::string_view key = "access_token=";
  std::string token;
  for (std::size_t at = location.find('#'); at != location.npos; at = location.find('&', at + 1)) {
    const std::string_view pair = location.substr(at + 1, location.find('&', at + 1) - at - 1);
    if (pair.starts_with(key)) token = pair.substr(key.size());
  }
  return token;
}

}  // namespace

FacebookLogin::FacebookLogin()
    : DrawnWindow("FacebookLogin"), view_(Device::current().openWebView()) {
  DialogManager::hideLoading();
  Droskans::STAGE()->on(event::resize, this, &FacebookLogin::place);
  place();
  view_->on(WebView::LOCATION_CHANGE, this, &FacebookLogin::onLocation);
  view_->load(AppInfo::FB_LOGIN_URL());
}

FacebookLogin::~FacebookLogin() = default;

void FacebookLogin::place() {
  constexpr double rim = 8;
  const Rect screen = Droskans::BOUNDS();
  const double width = screen.width * viewShare.x, height = screen.height * viewShare.y;
  DisplayObject& frame = child("frame");
  frame.setWidth(width + 2 * rim);
  frame.setHeight(height + 2 * rim);
  // The web view covers everything that the game draws, so put the button next to it.
  child("closeBtn").setPosition(width / 2 + rim + child("closeBtn").width() / 2, -height / 2);
  const double scale = Droskans::STAGE_SCALE();
  view_->setViewPort({(screen.width - width) / 2 * scale, (screen.height - height) / 2 * scale,
                      width * scale, height * scale});
}

// Accepts a token only from the redirect page itself, not from other pages that mention its
// address.
void FacebookLogin::onLocation() {
  const std::string location = view_->location();
  if (location.substr(0, location.find_first_of("?#")) != AppInfo::FB_REDIRECT_URL()) return;
  accessToken_ = tokenIn(location);
  remove();
}

void FacebookLogin::remove() {
  view_ = nullptr;
  GameSprite::remove();
}
