#pragma once

class EquipmentData;
class ItemData;

// Criteria for sorting lists of items. The stats have the same values as in PetStats.
enum class ItemSortKey { attack = 1, magic, armor, resist, health, luck, uid, id, rarity, quality };

// Returns 0 if the key doesn't apply to this kind of item. For gems, `piece` is the equipment in
// which the gem is used, because its stats depend on that.
double itemSortValue(const ItemData& item, ItemSortKey key, const EquipmentData* piece = nullptr);
