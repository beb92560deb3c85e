#include "ui/social/FacebookLogin.h"

#include <sstream>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "runtime/device/Device.h"
#include "runtime/display/Stage.h"
#include "ui/dialog/DialogManager.h"

namespace {

constexpr Point viewShare{0.6, 0.85};  // size of the web view relative to the screen

// Returns the access token in an address such as "…#state=1&access_token=abc".
std::string tokenIn(const std::string& location) {
  constexpr std::string_view key = "access_token=";
  const std::size_t fragment = location.find('#');
  if (fragment == std::string::npos) return "";

  std::string token;
  std::istringstream pairs(location.substr(fragment + 1));
  for (std::string pair; std::getline(pairs, pair, '&');)
    if (pair.starts_with(key)) token = pair.substr(key.size());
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
  DisplayObject& closeBtn = child("closeBtn");
  closeBtn.setPosition(width / 2 + rim + closeBtn.width() / 2, -height / 2);

  const double scale = Droskans::STAGE_SCALE();  // the web view measures in pixels
  view_->setViewPort({(screen.width - width) / 2 * scale, (screen.height - height) / 2 * scale,
                      width * scale, height * scale});
}

// Accepts a token only from the redirect page itself, not from other pages that mention its
// address.
void FacebookLogin::onLocation() {
  const std::string location = view_->location();
  const std::string page = location.substr(0, location.find_first_of("?#"));
  if (page != AppInfo::FB_REDIRECT_URL()) return;

  accessToken_ = tokenIn(location);
  remove();
}

void FacebookLogin::remove() {
  view_ = nullptr;
  GameSprite::remove();
}
