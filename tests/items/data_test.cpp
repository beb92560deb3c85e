#include <gmock/gmock.h>

#include "../LocalData.h"
#include "model/item/CraftBook.h"
#include "model/item/ItemBook.h"
#include "model/item/ServiceBook.h"

namespace {

// Returns the number of links in an item's attribute, including unknown links, which the catalogue
// silently drops.
std::size_t links(const char* file, const char* attribute, int id) {
  for (const pugi::xml_node& item : XMLReader::elements(XMLBook::getXML(file), "items", "item"))
    if (XMLReader::integer(item, "id") == id) return XMLReader::texts(item, attribute).size();
  return 0;
}

void expectPictures(const BaseRef& record) {
  SCOPED_TRACE(record.name());
  for (const std::string& path : {record.thumbnail(), record.icon()})
    LocalData::expectPicture(path);
}

template <class Records>
void expectAllPictures(const Records& records) {
  for (const auto& record : records)
    if (record) expectPictures(*record);
}

TEST(ItemFiles, ReferToExistingEntries) {
  LocalData::loadItems();
  ServiceBook::init();
  CraftBook::init();
  EXPECT_THAT(Project::WARNINGS, testing::IsEmpty());

  expectAllPictures(RarityBook::rarities());
  expectAllPictures(PetTypeBook::types());
  expectAllPictures(EquipmentSetBook::records());
  expectAllPictures(ServiceBook::records());
  expectAllPictures(ElementalBoostBook::records());
  expectAllPictures(GemBook::subtypes());
  expectAllPictures(EquipmentBook::subtypes());
  for (const Record<ItemRef>& item : ItemBook::getAllItems()) {
    EXPECT_TRUE(item->rarityRef()) << item->name();
    if (item->itemType() != ItemRef::ITEM_TYPE_PET) expectPictures(*item);
  }
  for (const Record<GemRef>& gem : GemBook::records())
    if (gem) {
      EXPECT_EQ(gem->subtypes().size(), links("GemBook.xml", "subtypes", gem->id())) << gem->name();
    }
  for (const Record<EquipmentRef>& piece : EquipmentBook::records())
    if (piece) {
      EXPECT_TRUE(piece->equipmentSubtype()) << piece->name();
      EXPECT_EQ(piece->slots().size(), links("EquipmentBook.xml", "slots", piece->id()))
          << piece->name();
    }
  for (const Record<EquipmentSetRef>& set : EquipmentSetBook::records())
    if (set) {
      EXPECT_EQ(set->equipment().size(), 6u) << set->name();
    }
  for (const Record<SkinRef>& skin : SkinBook::records())
    if (skin) {
      EXPECT_TRUE(PetBook::lookup(skin->petId())) << skin->name();
    }
  for (const Record<ElementalBoostRef>& boost : ElementalBoostBook::records())
    if (boost) {
      EXPECT_TRUE(PetTypeBook::getTypeRef(boost->type())) << boost->name();
    }
}

// No screen lets players use consumables, potions or skins.
TEST(ItemFiles, ContainNoItemsThatPlayersCannotUse) {
  for (const auto& file : std::filesystem::directory_iterator(LocalData::server / "data")) {
    if (file.path().extension() != ".xml") continue;
    pugi::xml_document document;
    ASSERT_TRUE(document.load_file(file.path().c_str())) << file.path();
    const char* useless = "//@*[. = 'consumable' or . = 'timedmodifier' or . = 'skin']";
    EXPECT_TRUE(document.select_nodes(useless).empty()) << file.path();
  }
}

}  // namespace
