#pragma once

class EquipmentData;
class ItemData;

// What lists of items can be sorted by. The stats have the numbers of PetStats.
enum class ItemSortKey { attack = 1, magic, armor, resist, health, luck, uid, id, rarity, quality };

// 0 for a key that says nothing about the kind of item. A gem counts with what it gives in the
// piece, if one is named.
double itemSortValue(const ItemData& item, ItemSortKey key, const EquipmentData* piece = nullptr);
