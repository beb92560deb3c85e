#pragma once

#include <map>

#include "model/book/BaseBook.h"

// The reputation levels of guild members, which depend on the total resources they have donated.
class GuildReputationRef {
 public:
  explicit GuildReputationRef(const XMLReader::Elements& reputations = {});

  int maxLevel() const { return thresholds_.rbegin()->first; }
  int getRepLevelForResources(double resources) const;
  double getResourcesNeededForLevel(int level) const;  // NaN for an unknown level

 private:
  std::map<int, double> thresholds_{{1, 0}};
};

class GuildReputationBook {
 public:
  static void init();
  static const Record<GuildReputationRef>& repRef() { return reputation_; }

 private:
  static inline Record<GuildReputationRef> reputation_ =
      std::make_shared<const GuildReputationRef>();
};
