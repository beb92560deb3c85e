#pragma once

#include <string>

// Event tokens for the attribution service, read from the settings.
class AdjustActions {
 public:
  static std::string JOIN_GUILD() { return token("JoinGuild"); }
  static std::string FIRST_PVP() { return token("FirstPvp"); }
  static std::string REVENUE() { return token("Revenue"); }
  // Returns the token for reaching a node, or an empty string if the node isn't a milestone.
  static std::string getZoneNodeAdjustActions(int zone, int node);

 private:
  static std::string token(const std::string& name);
};

// Sends events to the attribution service of the device. Does nothing before init() is called.
class AdjustController {
 public:
  static constexpr const char* SAVE_PREFIX = "Adjust_";

  static void init();
  // Reports an event once per installation. Does nothing if the token is empty.
  static void trackEvent(const std::string& token);
  static void trackRevenue(double dollars);
};
