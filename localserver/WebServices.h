#pragma once

#include <deque>
#include <map>
#include <string>

#include "localserver/ContentHost.h"
#include "localserver/Wire.h"

namespace localserver {

class Server;

// The web services below /web/ on the content host: analytics, social (checks access tokens),
// support, braintree (receives reports of payments), pages (opened in the player's browser) and
// ping.
class WebServices {
 public:
  explicit WebServices(Server& server) : server_(server) {}

  WebAnswer answer(const WebCall& call);
  // "SERVICE STATUS [TEXT]" sets a fixed response for a service, and "SERVICE ok" returns to the
  // normal one. Returns false if the line is invalid.
  bool control(const std::string& line);

  std::deque<Json> analyticsEvents;  // only the newest are kept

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
