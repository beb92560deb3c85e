// Tests that windows have room for names and descriptions that are longer than ours.

#include <sstream>

#include "Droskans.h"
#include "dalcs/JobDALC.h"
#include "es/EsConstants.h"
#include "tests/PlayTest.h"
#include "tools/Sight.h"

namespace {

// Lengthens all names in the data files to 30 letters, and makes all descriptions twice as long as
// the longest one.
class LongTexts : public PlayTest {
 protected:
  LongTexts() {
    constexpr std::size_t name = 30;
    lengthen("SkillBook.xml", "desc", 150);
    lengthen("PetBook.xml", "desc", 120);
    lengthen("PetBook.xml", "name", name);
    lengthen("MaterialBook.xml", "name", name);
    lengthen("AchievementBook.xml", "desc", 80);
    lengthen("JobBook.xml", "desc", 100);
    lengthen("JobBook.xml", "name", name);
    lengthen("PetCollectionBook.xml", "desc", 100);
    lengthen("PvPEventBook.xml", "desc", 130);
    lengthen("DailyDungeonEventBook.xml", "desc", 130);
  }

  void expectTextsToFit() {
    game.wait(600);
    game.check();  // fails if a text is cut off
  }

  void lengthen(const std::string& file, const std::string& attribute, std::size_t length) {
    pugi::xml_document data;
    data.append_copy(game.server().data.root(file));
    for (const pugi::xpath_node& found : data.select_nodes(("//@" + attribute).c_str())) {
      std::string text = found.attribute().value();
      while (text.size() < length) text += " of the reeds";
      text.resize(length, '.');
      found.attribute() = text.c_str();
    }

    std::ostringstream changed;
    data.save(changed);
    game.server().data.put(file, changed.str());
  }
};

TEST_F(LongTexts, FitInEventsAndQuests) {
  game.login("veteran");

  game.click("eventsBtn");
  expectTextsToFit();
  game.click("backBtn");

  game.click("HomePageTaskBar");
  expectTextsToFit();
  game.click("\"Achievements\"");
  expectTextsToFit();
  game.click("RevampedQuestWindow/closeBtn");

  push(JobDALC::JOB_SLIDEOUT, {{EsConstants::JOB_ID, 1}});
  game.expect("QuestCompleteSlideOut");
  expectTextsToFit();
}

TEST_F(LongTexts, FitInPetWindows) {
  game.login("veteran");
  game.click("Heroes");

  game.click("bonusBtn");
  expectTextsToFit();
  game.click("PetCollectionWindow/closeBtn");

  game.scroll("DroskansPopupPanel", "DroskTile\"Orchidra\"");
  game.click("DroskTile\"Orchidra\"");
  expectTextsToFit();

  play({"double SkillAbilityTile#1"});
  game.expect("SkillBubble");
  expectTextsToFit();
  game.click(Point{5, 240});  // beside the bubble, which closes it

  game.click("PetInfoWindow/skillsBtn");
  expectTextsToFit();
}

// Returns the speech bubble of an enemy, or null if there is none. Enemies stand in the right half
// of the screen.
const DisplayObject* openEnemyBubble() {
  for (const DisplayObject* bubble : Sight::search(*Droskans::STAGE(), "SpeechBubble")) {
    const bool hasOpened = bubble->alpha() == 1 && bubble->scaleX() == 1;
    const bool belongsToEnemy = bubble->bounds(nullptr).x > 400;
    if (hasOpened && belongsToEnemy) return bubble;
  }
  return nullptr;
}

TEST_F(LongTexts, FitInBattles) {
  game.login("veteran");
  tellServer("fight veteran 1 0 2");
  game.until("ability0");
  expectTextsToFit();
  game.click("ability0");

  // Wait until an enemy says the name of its skill.
  ASSERT_TRUE(game.waitFor(60'000, [] { return openEnemyBubble() != nullptr; }));

  EXPECT_LE(openEnemyBubble()->bounds(nullptr).right(), 800);
}

}  // namespace
