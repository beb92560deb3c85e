#pragma once

class EquipmentData;
class ItemData;

// Criteria for sorting lists of items. The stats have the same values as in PetStats.
enum class ItemSortKey { attack = 1, magic, armor, resist, health, luck, uid, id, rarity, quality };

// Returns the value of an item for sorting, or 0 if the key doesn't apply to it. If the item is a
// gem, `piece` is the equipment that contains it.
double itemSortValue(const ItemData& item, ItemSortKey key, const EquipmentData* piece = nullptr);
