#pragma once

#include <map>

#include "model/book/BaseBook.h"

// The reputation that members have by the resources they have donated in all.
class GuildReputationRef {
 public:
  explicit GuildReputationRef(const XMLReader::Elements& reputations = {});

  int maxLevel() const { return thresholds_.rbegin()->first; }
  int getRepLevelForResources(double resources) const;
  double getResourcesNeededForLevel(int level) const;  // not-a-number for a level that isn't there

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
