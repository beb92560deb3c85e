#include <sstream>

#include "Droskans.h"
#include "tests/PlayTest.h"
#include "tools/Sight.h"

namespace {

// Lengthens all names in the data files to 30 letters, and makes all descriptions twice as long as
// the longest one.
struct LongTexts : PlayTest {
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

  void lengthen(const std::string& file, const char* attribute, std::size_t length) {
    pugi::xml_document data;
    data.append_copy(game.server().data.root(file));
    for (const auto& found : data.select_nodes((std::string("//@") + attribute).c_str())) {
      std::string text = found.attribute().value();
      while (text.size() < length) text += " of the reeds";
      text.resize(length, '.');
      found.attribute() = text.c_str();
    }
    std::ostringstream text;
    data.save(text);
    game.server().data.put(file, text.str());
  }
};

TEST_F(LongTexts, FitInQuestLists) {
  play({"login veteran", "click HomePageTaskBar", "wait 600", "check", "click \"Achievements\"",
        "wait 600", "check", "click RevampedQuestWindow/closeBtn", R"(server push 9 9 {"job0": 1})",
        "expect QuestCompleteSlideOut", "wait 600", "check"});
}

TEST_F(LongTexts, FitInPetAndSkillWindows) {
  play({"login veteran", "click Heroes", "click bonusBtn", "wait 600", "check",
        "click PetCollectionWindow/closeBtn", "scroll DroskansPopupPanel DroskTile\"Orchidra\"",
        "click DroskTile\"Orchidra\"", "wait 600", "check", "double SkillAbilityTile#1",
        "expect SkillBubble", "wait 600", "check", "click 5 240", "click PetInfoWindow/skillsBtn",
        "wait 600", "check"});
}

TEST_F(LongTexts, FitInBattlesAndEvents) {
  play({"login veteran", "click eventsBtn", "wait 600", "check", "click backBtn",
        "server fight veteran 1 0 2", "until ability0", "wait 1000", "check", "click ability0"});
  // The speech bubble with a skill's name must stay on the screen, even for a pet at the edge.
  for (int enemies = 0; enemies < 1; game.wait(50))
    for (DisplayObject* bubble : Sight::search(*Droskans::STAGE(), "SpeechBubble"))
      if (bubble->alpha() == 1 && bubble->scaleX() == 1 && bubble->bounds(nullptr).x > 400) {
        EXPECT_LE(bubble->bounds(nullptr).right(), 800);
        ++enemies;
      }
}

}  // namespace
