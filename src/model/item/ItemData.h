#pragma once

#include <optional>
#include <vector>

#include "es/ServerObject.h"
#include "model/item/ItemRef.h"
#include "runtime/core/Dispatcher.h"

class ItemData;
using ItemList = std::vector<Ref<ItemData>>;

// A quantity of an item that a player owns or can get. Dispatches event::change when it changes.
class ItemData : public Dispatcher {
 public:
  explicit ItemData(Record<ItemRef> itemRef, int qty = 1, int skin = 0)
      : itemRef_(std::move(itemRef)), qty_(qty), skin_(skin) {}

  const Record<ItemRef>& itemRef() const { return itemRef_; }  // never null
  int itemID() const { return itemRef_->id(); }
  int itemType() const { return itemRef_->itemType(); }
  int qty() const { return qty_; }
  void setQty(int qty);
  int skin() const { return skin_; }  // 0 if there is none
  void setSkin(int skin);
  bool is(const ItemRef& item) const {
    return itemID() == item.id() && itemType() == item.itemType();
  }

  // Reads an item from the static data. Returns null and warns staff if it isn't in any catalogue.
  static Ref<ItemData> fromXml(const pugi::xml_node& element);
  static ItemList fromXMLList(const XMLReader::Elements& elements);

  // Reads an item from a server reply. Returns pets and equipment as PetData and EquipmentData, and
  // null if the item is missing or unknown.
  static Ref<ItemData> fromEsObject(const ServerObject& object);
  // Returns nullopt if the object doesn't contain a list. The list itself may be empty.
  static std::optional<ItemList> listFromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;
  static ServerObject& listToEsObject(ServerObject& object, const ItemList& items);

  // Merges entries for the same item. Don't pass a catalogue's own list, because this changes the
  // quantities of its items.
  static ItemList condenseItems(const ItemList& items);
  static bool containsItemType(const ItemList& items, int itemType);

 private:
  Record<ItemRef> itemRef_;
  int qty_, skin_;
};
