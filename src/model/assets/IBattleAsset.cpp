#include "model/assets/IBattleAsset.h"

#include "model/assets/AssetURL.h"
#include "ui/assets/AssetLoader.h"

Ref<Asset> IBattleAsset::loadBattleBG(const std::string& name, bool loadLocal) {
  return AssetLoader::getAsset({AssetURL::BATTLE_IMAGE, AssetURL::BATTLE_SWF}, name, true,
                               loadLocal);
}
