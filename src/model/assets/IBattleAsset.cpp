/*
 * Picks the background's folder by file type; an empty name gives an empty path.
 */
#include "model/assets/IBattleAsset.h"

#include "model/assets/AssetURL.h"

AssetPath IBattleAsset::getBattleBGAsset() const {
  return AssetPath::in({AssetURL::BATTLE_IMAGE, AssetURL::BATTLE_SWF}, battleBGAssetName(),
                       battleBGIsLocal());
}
