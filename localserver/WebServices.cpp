#include "localserver/WebServices.h"

#include <sstream>

#include "localserver/Server.h"
#include "localserver/game/Payments.h"
#include "runtime/core/Numbers.h"
#include "runtime/net/Hash.h"

namespace localserver {

const std::map<std::string, WebServices::Service> WebServices::services = {
    {"analytics", &WebServices::analytics}, {"social", &WebServices::social},
    {"support", &WebServices::support},     {"braintree", &WebServices::braintree},
    {"pages", &WebServices::pages},         {"ping", &WebServices::ping}};

WebAnswer WebServices::answer(const WebCall& call) {
  const std::string name = call.path.substr(0, call.path.find('/'));
  if (forced_.contains(name)) return forced_.at(name);
  if (!services.contains(name)) return {404, ""};
  WebAnswer answer{500, ""};  // sent if the service throws
  server_.change([&] { answer = (this->*services.at(name))(call); });
  return answer;
}

// The line is "SERVICE STATUS TEXT" for a fixed response, or "SERVICE ok" for the normal ones.
bool WebServices::control(const std::string& line) {
  std::istringstream words(line);
  std::string name, status, text;
  std::getline(words >> name >> status >> std::ws, text);
  if (!services.contains(name)) return false;

  if (status == "ok") {
    forced_.erase(name);
    return true;
  }

  constexpr int LOWEST_FINAL_STATUS = 200;  // lower ones announce another response
  if (toInt(status) < LOWEST_FINAL_STATUS) return false;
  forced_[name] = {toInt(status), text};
  return true;
}

WebAnswer WebServices::analytics(const WebCall& call) {
  constexpr std::size_t kept = 1000;
  const std::string game = "analytics/v2/" + server_.settings.analyticsGameKey;
  if (!isSigned(server_.settings.analyticsSecretKey, call.body, call.authorization))
    return {401, R"([{"error": "wrong signature"}])"};
  if (call.path == game + "/init") return {200, R"({"enabled": true})"};
  if (call.path != game + "/events") return {404, R"([{"error": "no such game"}])"};
  for (const Json& event : Json::parse(call.body)) analyticsEvents.push_back(event);
  while (analyticsEvents.size() > kept) analyticsEvents.pop_front();
  return {200, "{}"};
}

// Accepts any token of the form "token-of-NAME" for the user NAME.
WebAnswer WebServices::social(const WebCall& call) {
  constexpr std::string_view prefix = "token-of-";
  const std::string token = call.field("access_token");
  if (!token.starts_with(prefix)) return {400, R"({"error": "invalid token"})"};
  if (call.path != "social/v2.9/me") return {200, ""};
  return {200, Json{{"token_for_business", token.substr(prefix.size())}}.dump()};
}

// Returns the number of the new support ticket, or an error message for the player.
WebAnswer WebServices::support(const WebCall& call) {
  if (call.path != "support/support.php") return {404, ""};
  if (call.field("desc").find_first_not_of(" \r\n") == std::string::npos)
    return {200, "Please tell us what happened."};

  constexpr int kept = 1000, maxLength = 200'000;
  constexpr int firstNumber = 1001;  // of a ticket, as players see it
  const Json ticket = call.fields;
  if (ticket.dump().size() > maxLength)  // dump() throws if the text isn't valid UTF-8
    return {200, "Please tell us in fewer words."};

  Shelf& tickets = server_.accounts.shelf("tickets");
  const int id = tickets.add(ticket);  // starts at 1
  tickets.erase(id - kept);
  return {200, std::to_string(firstNumber + id - 1)};
}

WebAnswer WebServices::braintree(const WebCall& call) {
  return {takeWebPayment(server_, call.field("receipt"), call.field("signature")) ? 200 : 403, ""};
}

}  // namespace localserver
