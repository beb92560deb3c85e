#pragma once

#include <optional>

#include "model/guild/GuildBuildingStoreItemData.h"
#include "ui/shop/RevampedShopTile.h"

// A slot in a guild's store. Shows its offer, or why it is locked or empty.
class GuildStoreShopTile : public RevampedShopTile {
 public:
  // `offer` is null if the slot is empty.
  GuildStoreShopTile(int slot, const GuildBuildingStoreItemData* offer);

  void loadAssets() override;
  // Must be called before loadAssets().
  void lockItemOnReputation(int level) { lock_ = "REQ Reputation Level " + std::to_string(level); }
  void lockItemOnBuilding(int level) { lock_ = "REQ Facility Level " + std::to_string(level); }

 protected:
  void onClick() override;

 private:
  void showUnavailable(const std::string& title, const std::string& reason);
  void markSoldOut();
  void coverInGrey();

  std::optional<GuildBuildingStoreItemData> offer_;
  std::string lock_;  // reason why the slot is locked, or an empty string
  bool shown_ = false;
};
