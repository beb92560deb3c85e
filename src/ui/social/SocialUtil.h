#pragma once

#include <string>

#include "model/social/SocialBook.h"
#include "runtime/core/Dispatcher.h"

// The result of a login to the social network.
class SocialEvent : public Event {
 public:
  static constexpr Name STATUS{"STATUS"};

  explicit SocialEvent(int status) : Event(STATUS), status(status) {}

  int status;  // one of SocialUtil's LOGIN_STATUS constants
};

// Provides access to the social network. Phones use a library, desktops a web view, and the web
// version uses the page around the game.
class SocialUtil {
 public:
  enum {
    LOGIN_STATUS_NOTSUPPORTED = -2,
    LOGIN_STATUS_ERROR,  // also used if the player cancelled the login
    LOGIN_STATUS_OK,
    LOGIN_STATUS_LOGGEDIN  // the player was already logged in
  };

  // Calls `done` once, possibly before this function returns. `done` may take a SocialEvent&.
  static void facebookLogin(const Object* owner, Handler done);
  static void facebookLogout();
  static std::string facebookAccessToken();  // empty if the player isn't logged in
  // Requests the id that the social network uses for the player in all our games. The id is empty
  // if the request fails.
  static void fetchBusinessToken(const std::string& accessToken, const Object* owner,
                                 std::function<void(const std::string& id)> done);

  // Shares a post. Does nothing if `post` is null or AppInfo::canFacebookShare() returns false.
  // `referenceID` is the id of a pet or an achievement, and `text` is the name of an opponent or a
  // referral code.
  static void postToFacebookFeedRequest(const Record<SocialReference>& post, int referenceID = 0,
                                        int fusionID = 0, const std::string& text = "");
  static std::string getIconURL(const SocialReference& post, int referenceID = 0, int fusionID = 0);
  static void showLikePage();
};
