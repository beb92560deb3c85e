#pragma once

#include <optional>
#include <vector>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"

class StarterPackRef;

// An offer of a starter pack to the player.
struct StarterPackData {
  enum { PACK_OPEN, PACK_REDEEMED, PACK_CLOSED };

  int id = 0, status = PACK_OPEN;
  double endTime = 0;  // seconds since 1970
  bool isNew = false;

  static StarterPackData fromEsObject(const ServerObject& object);
};

class StarterPacks {
 public:
  static StarterPacks fromEsObject(const ServerObject& answer);

  // Nothing changes when the pack was offered before.
  void addPack(StarterPackData pack, bool isNew = false);
  StarterPackData* getPack(int id);
  // Of the open offers the one that ends last, or none.
  const StarterPackData* getNewestData() const;
  // Its pack; none when the player can't have it.
  Record<StarterPackRef> getNewestStarterPackRef() const;
  // The date at which it ends; none without a whole second left.
  std::optional<double> newestEndDate() const;
  // Each new offer once, then none.
  const StarterPackData* getNewPack();
  // Closes the offers whose time is over.
  void updatePacks();
  // Marks the pack that an answer names as bought.
  void updateFromEsob(const ServerObject& answer);

 private:
  std::vector<StarterPackData> packs_;
};
