#pragma once

#include <string>

// The tokens under which the attribution service knows the milestones. They are settings.
class AdjustActions {
 public:
  static std::string JOIN_GUILD() { return token("JoinGuild"); }
  static std::string FIRST_PVP() { return token("FirstPvp"); }
  static std::string REVENUE() { return token("Revenue"); }
  // Empty for a node that is no milestone.
  static std::string getZoneNodeAdjustActions(int zone, int node);

 private:
  static std::string token(const std::string& name);
};

// Reports to the attribution service of a device. Before init() it does nothing.
class AdjustController {
 public:
  static constexpr const char* SAVE_PREFIX = "Adjust_";

  static void init();
  // Once on this installation. An empty token is no event.
  static void trackEvent(const std::string& token);
  static void trackRevenue(double dollars);
};
