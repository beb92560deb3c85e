#pragma once

#include <deque>
#include <map>
#include <string>

#include "localserver/ContentHost.h"
#include "localserver/Wire.h"

namespace localserver {

class Server;

// What the game asks of the web besides its content, below /web/ of the content host: analytics,
// social (who a token belongs to), support, braintree (where payments are told), pages (for
// those that the game opens in a browser) and ping.
class WebServices {
 public:
  explicit WebServices(Server& server) : server_(server) {}

  WebAnswer answer(const WebCall& call);
  // Takes "SERVICE STATUS [TEXT]", which that service then answers to everything, or "SERVICE ok".
  // False for anything else.
  bool control(const std::string& line);

  std::deque<Json> analyticsEvents;  // the newest

 private:
  WebAnswer analytics(const WebCall& call);
  WebAnswer social(const WebCall& call);
  WebAnswer support(const WebCall& call);
  WebAnswer braintree(const WebCall& call);
  WebAnswer pages(const WebCall& call) {
    return {200, "A live game has its own " + call.path + " here."};
  }
  WebAnswer ping(const WebCall&) { return {200, "here"}; }

  using Service = WebAnswer (WebServices::*)(const WebCall&);
  static const std::map<std::string, Service> services;

  Server& server_;
  std::map<std::string, WebAnswer> forced_;
};

}  // namespace localserver
