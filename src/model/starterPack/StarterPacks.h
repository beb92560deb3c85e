#pragma once

#include <optional>
#include <vector>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"

class StarterPackRef;

// A starter pack that was offered to the player.
struct StarterPackData {
  enum { PACK_OPEN, PACK_REDEEMED, PACK_CLOSED };

  int id = 0, status = PACK_OPEN;
  double endTime = 0;  // seconds since 1970
  bool isNew = false;  // true until getNewPack() has returned it

  static StarterPackData fromEsObject(const ServerObject& object);
};

class StarterPacks {
 public:
  static StarterPacks fromEsObject(const ServerObject& answer);

  // Does nothing if the pack has been offered before.
  void addPack(const StarterPackData& pack);
  StarterPackData* getPack(int id);
  // Returns the open offer that ends last, or null.
  const StarterPackData* getNewestData() const;
  // Returns the pack of the newest offer, or null if it isn't available to the player.
  Record<StarterPackRef> getNewestStarterPackRef() const;
  // Returns the end of the newest offer, or std::nullopt if less than a second is left.
  std::optional<double> newestEndDate() const;
  // Returns a new offer, which then no longer counts as new. Null if there is none.
  const StarterPackData* getNewPack();
  // Closes offers that have expired.
  void updatePacks();
  // Marks the pack in the answer as bought.
  void updateFromEsob(const ServerObject& answer);

 private:
  std::vector<StarterPackData> packs_;
};
