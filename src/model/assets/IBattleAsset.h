#pragma once

#include <string>

#include "model/assets/AssetPath.h"

// What a battle can be fought for: it knows the background of the battle.
class IBattleAsset {
 public:
  virtual ~IBattleAsset() = default;

  AssetPath getBattleBGAsset() const;
  virtual std::string battleBGAssetName() const = 0;

 private:
  virtual bool battleBGIsLocal() const { return false; }  // it is among the installed files
};
