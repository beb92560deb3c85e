#pragma once

#include <optional>

#include "model/guild/GuildBuildingStoreItemData.h"
#include "ui/shop/RevampedShopTile.h"

// One slot of a guild's store: an offer, or why there is none.
class GuildStoreShopTile : public RevampedShopTile {
 public:
  // An empty slot has no offer.
  GuildStoreShopTile(int slot, const GuildBuildingStoreItemData* offer);

  void loadAssets() override;
  // Before the tile is loaded.
  void lockItemOnReputation(int level) { lock_ = "REQ Reputation Level " + std::to_string(level); }
  void lockItemOnBuilding(int level) { lock_ = "REQ Facility Level " + std::to_string(level); }

 protected:
  void onClick() override;

 private:
  void showUnavailable(const std::string& title, const std::string& reason);
  void markSoldOut();
  void hideChildren();

  std::optional<GuildBuildingStoreItemData> offer_;
  std::string lock_;  // empty for an open slot
  bool shown_ = false;
};
