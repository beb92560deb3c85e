#pragma once

#include <string>

#include "model/assets/AssetPath.h"

// Interface for records that provide the background of a battle.
class IBattleAsset {
 public:
  virtual ~IBattleAsset() = default;

  AssetPath getBattleBGAsset() const;
  virtual std::string battleBGAssetName() const = 0;

 private:
  virtual bool battleBGIsLocal() const { return false; }  // true if installed with the game
};
