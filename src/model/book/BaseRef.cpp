/*
 * Pairs each picture's path with loadLocal(), using virtual getters that subclasses can override.
 */
#include "model/book/BaseRef.h"

AssetPath BaseRef::getThumbnailAsset() const { return {thumbnail(), loadLocal()}; }

AssetPath BaseRef::getIconAsset() const { return {icon(), loadLocal()}; }
