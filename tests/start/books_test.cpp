/*
 * Hands small in-memory data files to XMLBook, VariableBook and the item classes, and checks what
 * the game makes of them. The batch tests pass a ServerObject with compressed files to XMLBook,
 * while the variable tests register a VariableBook.xml and let VariableBook read it. Both keep
 * their contents in static state that outlives a test, so each test loads the data it relies on.
 * The last tests build items from XML nodes and check how they are displayed.
 */
#include <gtest/gtest.h>

#include "Project.h"
#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/item/DisplayData.h"
#include "model/pet/PetData.h"
#include "model/utility/Conversions.h"
#include "model/variable/VariableBook.h"
#include "model/xml/XMLBook.h"

namespace {

ServerObject file(const char* name, std::string_view text) {
  return ServerObject()
      .setString(EsConstants::XML_NAME, name)
      .setBytes(EsConstants::XML_DATA, Util::compressString(text));
}

// The document has to be registered first, because init takes no argument and reads what XMLBook
// holds. Another call replaces the earlier values.
void loadVariables(const std::string& values) {
  XMLBook::addXML("VariableBook.xml", "<data><variables>" + values + "</variables></data>");
  VariableBook::init();
}

}  // namespace

TEST(XMLBook, LaterFileReplacesEarlierOneOfSameName) {
  // The value in the second file isn't ASCII, so the test also shows that such text survives
  // compression and parsing.
  XMLBook::fromEsObject(ServerObject().setObjects(
      EsConstants::XMLS, {file("A.xml", "<a n='1'/>"), file("A.xml", "<a n='\u00e4'/>")}));

  EXPECT_STREQ(XMLBook::needXML("A.xml").attribute("n").value(), "\u00e4");
}

TEST(XMLBook, KeepsOnlyFilesOfLastBatch) {
  XMLBook::fromEsObject(ServerObject().setObjects(EsConstants::XMLS, {file("A.xml", "<a/>")}));
  ASSERT_TRUE(XMLBook::getXML("A.xml"));

  XMLBook::fromEsObject(ServerObject().setObjects(EsConstants::XMLS, {file("B.xml", "<b/>")}));

  EXPECT_FALSE(XMLBook::getXML("A.xml"));
  EXPECT_TRUE(XMLBook::getXML("B.xml"));
}

// Returns a file whose compressed text is cut off in the middle.
ServerObject truncatedFile() {
  ServerObject truncated = file("A.xml", "<a/>");
  ServerObject::Bytes bytes = truncated.getBytes(EsConstants::XML_DATA);
  // The cut is made in the compressed bytes, so this covers damage that exists before any XML is
  // parsed.
  bytes.resize(bytes.size() / 2);
  return truncated.setBytes(EsConstants::XML_DATA, bytes);
}

TEST(XMLBook, BrokenFileIsSkippedWithWarning) {
  for (const ServerObject& broken :
       {truncatedFile(), file("A.xml", "<a><b></a>"), file("A.xml", "")}) {
    // Warnings add up in a static list, so without this the second round would count two.
    Project::WARNINGS.clear();

    XMLBook::fromEsObject(
        ServerObject().setObjects(EsConstants::XMLS, {broken, file("B.xml", "<b/>")}));

    EXPECT_FALSE(XMLBook::getXML("A.xml"));
    EXPECT_TRUE(XMLBook::getXML("B.xml"));
    EXPECT_EQ(Project::WARNINGS.size(), 1);
  }
}

// A broken file is merely skipped, but an object without the list of files is an error.
TEST(XMLBook, RejectsBatchWithoutFiles) { EXPECT_ANY_THROW(XMLBook::fromEsObject(ServerObject())); }

TEST(VariableBook, FractionIsDroppedIfNumberMustBeWhole) {
  // 60.9 becomes 60 and not 61, whereas waveDelay may be a fraction and stays 0.5.
  loadVariables("<energyMax>60.9</energyMax><waveDelay>0.5</waveDelay>");

  EXPECT_EQ(VariableBook::energyMax(), 60);
  EXPECT_EQ(VariableBook::waveDelay(), 0.5);
}

TEST(VariableBook, ConvertsValuesToTheirType) {
  // Spaces around a number are ignored, and so is the case of "True". Markup within a text stays
  // as it is, while the entity &amp; turns into a plain "&".
  loadVariables(
      "<attackSpeed> 150 </attackSpeed>"
      "<chatEnabled>True</chatEnabled>"
      "<season>winter</season>"
      "<chatAgeConfirm>Are you <b>13</b> &amp; older?</chatAgeConfirm>");

  EXPECT_EQ(VariableBook::attackSpeed(), 150);
  EXPECT_TRUE(VariableBook::chatEnabled());
  EXPECT_EQ(VariableBook::season(), "winter");
  EXPECT_EQ(VariableBook::chatAgeConfirm(), "Are you <b>13</b> & older?");
}

TEST(VariableBook, SpacesInListsAreKept) {
  loadVariables("<chatChannels>English, Deutsch</chatChannels>");

  EXPECT_EQ(VariableBook::chatChannels(), (std::vector<std::string>{"English", " Deutsch"}));
}

TEST(VariableBook, RepickCostStaysWithinList) {
  // The list has the indexes 0 to 2, so -1 takes the first cost and 7 the last.
  loadVariables("<arenaRepickCost>0,50,100</arenaRepickCost>");
  EXPECT_EQ(VariableBook::getArenaRepickCost(-1), 0);
  EXPECT_EQ(VariableBook::getArenaRepickCost(7), 100);
}

TEST(VariableBook, BattleSpeedBecomesDurationFactor) {
  loadVariables("<battleSpeed>2</battleSpeed>");
  EXPECT_EQ(VariableBook::battleSpeed(), 1 / 2.0);
}

TEST(VariableBook, EmptyBossTicketLimitEqualsTicketLimit) {
  loadVariables("<ticketMax>5</ticketMax><bossTicketMax/>");
  EXPECT_EQ(VariableBook::bossTicketMax(), 5);
}

TEST(VariableBook, BattleSpeedOfZeroCountsAsNormalSpeed) {
  // The factor is the reciprocal of the speed, so zero needs a case of its own.
  loadVariables("<battleSpeed>0</battleSpeed>");
  EXPECT_EQ(VariableBook::battleSpeed(), 1);
}

TEST(VariableBook, MissingValuesGetDefaults) {
  loadVariables("<energyMax>60</energyMax>");

  // The first load sets energyMax to 60, so this one shows that init also resets values whose
  // elements are absent.
  loadVariables("");

  EXPECT_EQ(VariableBook::energyMax(), 0) << "the earlier value must be gone";
  EXPECT_EQ(VariableBook::season(), "normal");
  EXPECT_EQ(VariableBook::getChatMuteReason(3), "");
  EXPECT_EQ(VariableBook::getArenaRepickCost(3), 0);
}

TEST(DisplayData, OfferedEquipmentIsShownWithGoodQuality) {
  // A pugi node is only a handle into its document, so the document must live as long as the node
  // is used.
  pugi::xml_document document;
  document.load_string("<item id='1' maxQuality='61'/>");
  const auto sword = std::make_shared<const EquipmentRef>(document.first_child());

  const auto shown = Util::getDisplayData(make<ItemData>(sword));

  const auto* equipment = dynamic_cast<EquipmentData*>(shown.get());
  ASSERT_TRUE(equipment);
  EXPECT_EQ(equipment->quality(), 48);  // 80 % of 61, rounded down
}

TEST(DisplayData, OwnedEquipmentIsShownAsItIs) {
  pugi::xml_document document;
  document.load_string("<item id='1' maxQuality='61'/>");
  const auto sword = std::make_shared<const EquipmentRef>(document.first_child());
  const Ref<ItemData> owned = make<EquipmentData>(sword, 10, 1);

  // This item is already EquipmentData, so it comes back without the 80 % rule for offers.
  EXPECT_EQ(Util::getDisplayData(owned), owned);
}

TEST(DisplayData, OfferedPetIsShownAsPet) {
  pugi::xml_document document;
  document.load_string("<pet id='1' name='Mossback'/>");
  const auto pet = std::make_shared<const PetRef>(document.first_child());

  const auto shown = Util::getDisplayData(make<ItemData>(pet));

  EXPECT_TRUE(dynamic_cast<PetData*>(shown.get()));
}
