#pragma once

#include <string>

#include "model/social/SocialBook.h"
#include "runtime/core/Dispatcher.h"

// How a log-in to the social network has ended.
class SocialEvent : public Event {
 public:
  static constexpr Name STATUS{"STATUS"};

  explicit SocialEvent(int status) : Event(STATUS), status(status) {}

  int status;  // one of SocialUtil's
};

// The social network, as each platform reaches it: through a library on devices, a web view on the
// desktop, the page on the web.
class SocialUtil {
 public:
  enum {
    LOGIN_STATUS_NOTSUPPORTED = -2,
    LOGIN_STATUS_ERROR,  // also for one that the player has cancelled
    LOGIN_STATUS_OK,
    LOGIN_STATUS_LOGGEDIN  // already before
  };

  // `done` runs once, maybe within the call, and may take a SocialEvent&.
  static void facebookLogin(const Object* owner, Handler done);
  static void facebookLogout();
  static std::string facebookAccessToken();  // empty without a log-in
  // Asks for the id under which the network knows the owner of a token in all of our games. Empty
  // when it does not tell.
  static void fetchBusinessToken(const std::string& accessToken, const Object* owner,
                                 std::function<void(const std::string& id)> done);

  // Shares a post, where AppInfo::canFacebookShare(); none shares nothing. The reference is the pet
  // or achievement that it tells about, the text an opponent's name or a referral code.
  static void postToFacebookFeedRequest(const Record<SocialReference>& post, int referenceID = 0,
                                        int fusionID = 0, const std::string& text = "");
  static std::string getIconURL(const SocialReference& post, int referenceID = 0, int fusionID = 0);
  static void showLikePage();
};
