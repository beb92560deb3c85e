#pragma once

#include <string>

#include "model/assets/AssetPath.h"

// What a battle can be fought for: it knows the background of the battle.
class IBattleAsset {
 public:
  virtual ~IBattleAsset() = default;

  virtual AssetPath getBattleBGAsset() const = 0;
  virtual std::string battleBGAssetName() const = 0;

 protected:
  // The background of this name.
  static AssetPath loadBattleBG(const std::string& name, bool loadLocal);
};
