#pragma once

class EquipmentData;
class ItemData;

// Criteria for sorting lists of items. The stats have the same values as in PetStats.
enum class ItemSortKey { attack = 1, magic, armor, resist, health, luck, uid, id, rarity, quality };

// Returns 0 if the key doesn't apply to this kind of item. The stats of a gem depend on `piece`,
// the equipment in which it is used.
double itemSortValue(const ItemData& item, ItemSortKey key, const EquipmentData* piece = nullptr);
