#pragma once

#include <string>

#include "ui/basicwindow/DrawnWindow.h"

class WebView;

// The social network's own log-in page in a web view, on the desktop.
class FacebookLogin : public DrawnWindow {
 public:
  FacebookLogin();
  ~FacebookLogin() override;

  // Empty when the window has closed without a log-in.
  const std::string& accessToken() const { return accessToken_; }
  void remove() override;

 private:
  void place();
  void onLocation();

  Ref<WebView> view_;
  std::string accessToken_;
};
