#pragma once

#include <string>

#include "ui/basicwindow/DrawnWindow.h"

class WebView;

// Shows the login page of the social network in a web view. Used on desktops.
class FacebookLogin : public DrawnWindow {
 public:
  FacebookLogin();
  ~FacebookLogin() override;

  // Returns an empty string if the player closed the window without logging in.
  const std::string& accessToken() const { return accessToken_; }
  void remove() override;

 private:
  void place();
  void onLocation();

  Ref<WebView> view_;
  std::string accessToken_;
};
