#pragma once

#include "dalcs/BattlefieldDALC.h"
#include "model/battlefield/BattlefieldData.h"

// Caches which guild controls each node and area of the battlefield. Refreshes lists that are older
// than two minutes, and dispatches an event when a new list arrives.
class BattlefieldStatusCache : public Dispatcher {
 public:
  static BattlefieldStatusCache& instance();

  // Requests the lists for the current battlefield if they are empty.
  void init();
  // Returns the cached list. If it is old, also requests a new one.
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
