#pragma once

#include "dalcs/BattlefieldDALC.h"
#include "model/battlefield/BattlefieldData.h"

// Caches which guild controls each node and area of the battlefield. Requests lists again when they
// are two minutes old, and dispatches the event of the request when a new list has arrived.
class BattlefieldStatusCache : public Dispatcher {
 public:
  static BattlefieldStatusCache& instance();

  // Requests both lists for the current battlefield, unless they already have entries.
  void init();
  // Returns the cached list. If it is old, also requests new contents for it.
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
