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

void loadVariables(const std::string& values) {
  XMLBook::addXML("VariableBook.xml", "<data><variables>" + values + "</variables></data>");
  VariableBook::init();
}

}  // namespace

TEST(XMLBook, KeepsOnlyFilesOfLastBatch) {
  EXPECT_FALSE(XMLBook::getXML("PetBook.xml"));
  ServerObject batch;
  batch.setObjects(EsConstants::XMLS, {file("A.xml", "<a n='1'/>"), file("B.xml", "<b/>"),
                                       file("A.xml", "<a n='\u00e4'/>")});
  XMLBook::fromEsObject(batch);
  EXPECT_STREQ(XMLBook::needXML("A.xml").attribute("n").value(), "\u00e4");
  batch.setObjects(EsConstants::XMLS, {});
  XMLBook::fromEsObject(batch);
  EXPECT_FALSE(XMLBook::getXML("A.xml"));
  EXPECT_THROW(XMLBook::needXML("A.xml"), std::runtime_error);
}

TEST(XMLBook, BrokenFileIsSkippedWithWarning) {
  EXPECT_ANY_THROW(XMLBook::fromEsObject(ServerObject()));
  ServerObject damaged = file("A.xml", "<a/>");
  ServerObject::Bytes bytes = damaged.getBytes(EsConstants::XML_DATA);
  bytes.resize(bytes.size() / 2);
  damaged.setBytes(EsConstants::XML_DATA, bytes);
  for (const ServerObject& broken : {damaged, file("A.xml", "<a><b></a>"), file("A.xml", "")}) {
    Project::WARNINGS.clear();
    XMLBook::fromEsObject(
        ServerObject().setObjects(EsConstants::XMLS, {broken, file("B.xml", "<b/>")}));
    EXPECT_FALSE(XMLBook::getXML("A.xml"));
    EXPECT_TRUE(XMLBook::getXML("B.xml"));
    EXPECT_EQ(Project::WARNINGS.size(), 1);
  }
  EXPECT_THROW(Util::uncompressString(Util::compressString(std::string(65 << 20, ' '))),
               std::runtime_error);
}

TEST(VariableBook, ConvertsValuesToTheirType) {
  loadVariables(
      "<energyMax> 60.9 </energyMax><waveDelay>0.5</waveDelay><chatEnabled>True</chatEnabled>"
      "<chatChannels>English, Deutsch</chatChannels><arenaRepickCost>0,50,100</arenaRepickCost>"
      "<battleSpeed>2</battleSpeed><ticketMax>5</ticketMax><bossTicketMax/>"
      "<attackSpeed>150.7</attackSpeed><season>winter</season>"
      "<chatAgeConfirm>Are you <b>13</b> &amp; older?</chatAgeConfirm>");
  EXPECT_EQ(VariableBook::energyMax(), 60);
  EXPECT_EQ(VariableBook::waveDelay(), 0.5);
  EXPECT_TRUE(VariableBook::chatEnabled());
  EXPECT_EQ(VariableBook::chatChannels(), (std::vector<std::string>{"English", " Deutsch"}));
  EXPECT_EQ(VariableBook::getArenaRepickCost(-1), 0);
  EXPECT_EQ(VariableBook::getArenaRepickCost(7), 100);
  EXPECT_EQ(VariableBook::battleSpeed(), 0.5);
  EXPECT_EQ(VariableBook::bossTicketMax(), 5);
  EXPECT_EQ(VariableBook::attackSpeed(), 150);
  EXPECT_EQ(VariableBook::season(), "winter");
  EXPECT_EQ(VariableBook::chatAgeConfirm(), "Are you <b>13</b> & older?");
}

TEST(VariableBook, MissingValuesGetDefaults) {
  loadVariables("<energyMax>60</energyMax>");
  loadVariables("<battleSpeed>0</battleSpeed>");
  EXPECT_EQ(VariableBook::energyMax(), 0);
  EXPECT_EQ(VariableBook::season(), "normal");
  EXPECT_EQ(VariableBook::battleSpeed(), 1);
  EXPECT_EQ(VariableBook::chatMuteReasons().size(), 1u);
  EXPECT_EQ(VariableBook::getChatMuteReason(0) + VariableBook::getChatMuteReason(1), "");
  EXPECT_EQ(VariableBook::getArenaRepickCost(3), 0);
}

TEST(DisplayData, OfferedEquipmentIsShownWithGoodQuality) {
  const auto element = [](const char* xml) {
    static pugi::xml_document document;
    document.load_string(xml);
    return document.first_child();
  };
  const auto sword =
      std::make_shared<const EquipmentRef>(element("<item id='1' maxQuality='61'/>"));
  const auto offered = make<ItemData>(sword);
  const auto shown = Util::getDisplayData(offered);
  ASSERT_TRUE(dynamic_cast<EquipmentData*>(shown.get()));
  EXPECT_EQ(dynamic_cast<EquipmentData&>(*shown).quality(), 48);
  EXPECT_EQ(Util::getDisplayData(shown), shown);

  const auto pet = std::make_shared<const PetRef>(element("<pet id='1' name='Mossback'/>"));
  EXPECT_TRUE(dynamic_cast<PetData*>(Util::getDisplayData(make<ItemData>(pet)).get()));
}
