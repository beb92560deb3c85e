#include "model/assets/IBattleAsset.h"

#include "model/assets/AssetURL.h"

AssetPath IBattleAsset::loadBattleBG(const std::string& name, bool loadLocal) {
  return AssetPath::in({AssetURL::BATTLE_IMAGE, AssetURL::BATTLE_SWF}, name, loadLocal);
}
