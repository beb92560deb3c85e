/*
 * Loads the data files of the local server once and checks that they fit together: links lead to
 * existing records, pictures exist, and loading gives no warnings. The catalogues hide some
 * mistakes by dropping unknown links, so some tests compare the loaded records with the raw XML.
 * Lists of records have null entries, which the loops skip before using a record.
 */
#include <gmock/gmock.h>

#include "model/item/CraftBook.h"
#include "model/item/ItemBook.h"
#include "model/item/ServiceBook.h"
#include "tests/LocalData.h"

namespace {

// Checks the data files of the local server.
class ItemFiles : public testing::Test {
 protected:
  // Runs once before the first test of the suite. This is enough because the tests just read the
  // catalogues.
  static void SetUpTestSuite() {
    LocalData::loadItems();
    ServiceBook::init();
    CraftBook::init();
    // Copied right after loading, so that later changes to the shared list don't affect the
    // result.
    warnings = Project::WARNINGS;
  }

  // Returns the number of links in an item's attribute. The catalogue silently drops unknown links,
  // so it must contain as many.
  static std::size_t linksInFile(const char* file, const char* attribute, int id) {
    // Reads the XML again instead of asking the catalogue. An id that isn't in the file gives 0,
    // which fits only an item without links.
    for (const pugi::xml_node& item : XMLReader::elements(XMLBook::getXML(file), "items", "item"))
      if (XMLReader::integer(item, "id") == id) return XMLReader::texts(item, attribute).size();
    return 0;
  }

  // The tests of pets and of the shop check the pictures of these items.
  static bool isCheckedElsewhere(const ItemRef& item) {
    return item.itemType() == ItemRef::ITEM_TYPE_PET ||
           item.itemType() == ItemRef::ITEM_TYPE_STARTERPACK;
  }
  // The checks are made inside LocalData, so the trace adds the record's name to a failure;
  // otherwise it wouldn't show which record is wrong.
  static void expectPictures(const BaseRef& record) {
    SCOPED_TRACE(record.name());
    LocalData::expectPicture(record.thumbnail());
    LocalData::expectPicture(record.icon());
  }
  // A template, because each catalogue has its own record type; all of them can be passed as a
  // BaseRef.
  template <class Records>
  static void expectPicturesOfAll(const Records& records) {
    for (const auto& record : records)
      if (record) expectPictures(*record);
  }

  // Static, because the suite's setup has no fixture object and each test gets a new one.
  static inline std::vector<std::string> warnings;  // found while loading the files
};

TEST_F(ItemFiles, LoadWithoutWarnings) { EXPECT_THAT(warnings, testing::IsEmpty()); }

// Subtypes are checked separately from the items that use them. The items are used without a null
// check, so getAllItems must not contain gaps.
TEST_F(ItemFiles, PicturesExist) {
  expectPicturesOfAll(RarityBook::rarities());
  expectPicturesOfAll(PetTypeBook::types());
  expectPicturesOfAll(EquipmentSetBook::records());
  expectPicturesOfAll(ServiceBook::records());
  expectPicturesOfAll(ElementalBoostBook::records());
  expectPicturesOfAll(GemBook::subtypes());
  expectPicturesOfAll(EquipmentBook::subtypes());
  for (const Record<ItemRef>& item : ItemBook::getAllItems())
    if (!isCheckedElsewhere(*item)) expectPictures(*item);
}

// The reference is null if the rarity is missing or its link isn't in the book.
TEST_F(ItemFiles, AllItemsHaveRarity) {
  for (const Record<ItemRef>& item : ItemBook::getAllItems())
    EXPECT_TRUE(item->rarityRef()) << item->name();
}

// If a gem lists "red,blue" and blue doesn't exist, it has 1 subtype against 2 in the file.
TEST_F(ItemFiles, GemsHaveExistingSubtypes) {
  for (const Record<GemRef>& gem : GemBook::records()) {
    if (!gem) continue;
    EXPECT_EQ(gem->subtypes().size(), linksInFile("GemBook.xml", "subtypes", gem->id()))
        << gem->name();
  }
}

TEST_F(ItemFiles, EquipmentHasExistingSubtypeAndSockets) {
  for (const Record<EquipmentRef>& piece : EquipmentBook::records()) {
    if (!piece) continue;
    EXPECT_TRUE(piece->equipmentSubtype()) << piece->name();
    EXPECT_EQ(piece->slots().size(), linksInFile("EquipmentBook.xml", "slots", piece->id()))
        << piece->name();
  }
}

TEST_F(ItemFiles, EquipmentSetsHaveSixExistingPieces) {
  for (const Record<EquipmentSetRef>& set : EquipmentSetBook::records()) {
    if (!set) continue;
    EXPECT_EQ(set->equipment().size(), 6u) << set->name();
  }
}

// A skin holds just the id of its pet, so a wrong one shows up only when it is looked up.
TEST_F(ItemFiles, SkinsAreForExistingPets) {
  for (const Record<SkinRef>& skin : SkinBook::records()) {
    if (!skin) continue;
    EXPECT_TRUE(PetBook::lookup(skin->petId())) << skin->name();
  }
}

TEST_F(ItemFiles, ElementalBoostsAreForExistingElements) {
  for (const Record<ElementalBoostRef>& boost : ElementalBoostBook::records()) {
    if (!boost) continue;
    EXPECT_TRUE(PetTypeBook::getTypeRef(boost->type())) << boost->name();
  }
}

// No screen lets players use consumables, potions or skins.
TEST_F(ItemFiles, ContainNoItemsThatPlayersCannotUse) {
  // Matches attributes of any name on any element, but only if the whole value is one of these
  // words in lower case.
  const char* useless = "//@*[. = 'consumable' or . = 'timedmodifier' or . = 'skin']";

  // Goes through the folder itself, so files that no catalogue here loads are checked too.
  // Subfolders are not entered.
  for (const auto& file : std::filesystem::directory_iterator(LocalData::server / "data")) {
    if (file.path().extension() != ".xml") continue;
    pugi::xml_document document;
    // An unreadable file ends the test, while a useless item lets it go on and report the
    // remaining files.
    ASSERT_TRUE(document.load_file(file.path().c_str())) << file.path();
    EXPECT_TRUE(document.select_nodes(useless).empty()) << file.path();
  }
}

}  // namespace
