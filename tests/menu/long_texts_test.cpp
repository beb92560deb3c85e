// Tests that windows have room for names and descriptions that are longer than ours.

#include <sstream>

#include "Droskans.h"
#include "dalcs/JobDALC.h"
#include "es/EsConstants.h"
#include "tests/PlayTest.h"
#include "tools/Sight.h"

namespace {

// Lengthens all names in the data files to 30 letters, and makes all descriptions twice as long as
// the longest one. The command `check` fails if a text is cut off.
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
  play({"login veteran", "click eventsBtn", "wait 600", "check", "click backBtn"});

  play({"click HomePageTaskBar", "wait 600", "check"});
  play({"click \"Achievements\"", "wait 600", "check"});
  game.click("RevampedQuestWindow/closeBtn");

  push(JobDALC::JOB_SLIDEOUT, {{EsConstants::JOB_ID, 1}});
  play({"expect QuestCompleteSlideOut", "wait 600", "check"});
}

TEST_F(LongTexts, FitInPetWindows) {
  play({"login veteran", "click Heroes", "click bonusBtn", "wait 600", "check"});
  game.click("PetCollectionWindow/closeBtn");

  play({"scroll DroskansPopupPanel DroskTile\"Orchidra\"", "click DroskTile\"Orchidra\"",
        "wait 600", "check"});

  play({"double SkillAbilityTile#1", "expect SkillBubble", "wait 600", "check"});
  game.click(Point{5, 240});  // beside the bubble, which closes it

  play({"click PetInfoWindow/skillsBtn", "wait 600", "check"});
}

TEST_F(LongTexts, FitInBattles) {
  play({"login veteran", "server fight veteran 1 0 2", "until ability0", "wait 1000", "check"});
  game.click("ability0");

  // Wait until an enemy says the name of its skill. Enemies stand at the right edge of the screen.
  const DisplayObject* enemyBubble = nullptr;
  const auto findEnemyBubble = [&] {
    for (const DisplayObject* bubble : Sight::search(*Droskans::STAGE(), "SpeechBubble")) {
      const bool hasOpened = bubble->alpha() == 1 && bubble->scaleX() == 1;
      if (hasOpened && bubble->bounds(nullptr).x > 400) enemyBubble = bubble;
    }
    return enemyBubble != nullptr;
  };
  ASSERT_TRUE(game.waitFor(60'000, findEnemyBubble));

  EXPECT_LE(enemyBubble->bounds(nullptr).right(), 800);
}

}  // namespace
