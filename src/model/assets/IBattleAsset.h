#pragma once

#include <string>

#include "runtime/core/Object.h"

class Asset;

// What a battle can be fought for: it knows the background of the battle.
class IBattleAsset {
 public:
  virtual ~IBattleAsset() = default;

  virtual Ref<Asset> getBattleBGAsset() const = 0;  // a new one each time
  virtual std::string battleBGAssetName() const = 0;

 protected:
  // The background of this name, with its middle on the origin.
  static Ref<Asset> loadBattleBG(const std::string& name, bool loadLocal);
};
