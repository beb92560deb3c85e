#pragma once

#include <optional>
#include <vector>

#include "es/ServerObject.h"
#include "model/item/ItemRef.h"
#include "runtime/core/Dispatcher.h"

class ItemData;
using ItemList = std::vector<Ref<ItemData>>;

// An amount of one item, owned or on offer. It raises event::change when it changes.
class ItemData : public Dispatcher {
 public:
  explicit ItemData(Record<ItemRef> itemRef, int qty = 1, int skin = 0)
      : itemRef_(std::move(itemRef)), qty_(qty), skin_(skin) {}

  const Record<ItemRef>& itemRef() const { return itemRef_; }  // never none
  int itemID() const { return itemRef_->id(); }
  int itemType() const { return itemRef_->itemType(); }
  int qty() const { return qty_; }
  void setQty(int qty);
  int skin() const { return skin_; }  // 0 for none
  void setSkin(int skin);
  bool is(const ItemRef& item) const {
    return itemID() == item.id() && itemType() == item.itemType();
  }

  // From an item element of the static data; none, with a warning, when no catalogue has the item.
  static Ref<ItemData> fromXml(const pugi::xml_node& element);
  static ItemList fromXMLList(const XMLReader::Elements& elements);

  // From an item of a reply: a PetData or EquipmentData for pets and equipment. None for an object
  // that holds no item or one that no catalogue has.
  static Ref<ItemData> fromEsObject(const ServerObject& object);
  // None when the object has no list, which is not the same as an empty list.
  static std::optional<ItemList> listFromEsObject(const ServerObject& object);
  ServerObject& toEsObject(ServerObject& object) const;
  static ServerObject& listToEsObject(ServerObject& object, const ItemList& items);

  // One entry for each item, in order of first appearance. The first of its kind is changed
  // to hold the quantities of all, so never pass a catalogue's own list.
  static ItemList condenseItems(const ItemList& items);
  static bool containsItemType(const ItemList& items, int itemType);

 private:
  Record<ItemRef> itemRef_;
  int qty_, skin_;
};
