#pragma once

#include "dalcs/BattlefieldDALC.h"
#include "model/battlefield/BattlefieldData.h"

// Who holds the nodes and areas of the battlefield, asked for at most every two minutes. After a
// list is refreshed, the event of its request is raised here.
class BattlefieldStatusCache : public Dispatcher {
 public:
  static BattlefieldStatusCache& instance();

  // Fetches both lists of the battlefield that is on, unless they have entries already.
  void init();
  // The list as it is now; an old one is refreshed in place.
  const std::vector<BattlefieldNodeStatusData>& getNodeStatus(int battlefieldID);
  const std::vector<BattlefieldAreaStatusData>& getAreaStatus(int battlefieldID);
  void updateStatusesFromEsObject(const ServerObject& message);

 private:
  template <class T>
  struct Cached {
    std::string_view key;
    std::vector<T> list{};
    double updated = 0;

    bool isOld() const;
    void fill(const ServerObject& message);
  };

  template <class T>
  void refresh(Cached<T>& cached, const Request& request, Name event);

  Cached<BattlefieldNodeStatusData> nodes_{EsConstants::BATTLEFIELD_GUILD_NODE_STATUS};
  Cached<BattlefieldAreaStatusData> areas_{EsConstants::BATTLEFIELD_GUILD_AREA_STATUS};
};
