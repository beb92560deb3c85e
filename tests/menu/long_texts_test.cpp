// Tests that windows have room for names and descriptions that are longer than ours.

#include <sstream>

#include "Droskans.h"
#include "dalcs/JobDALC.h"
#include "es/EsConstants.h"
#include "tests/SharedGame.h"
#include "tools/Sight.h"
#include "ui/menu/MenuScreen.h"

namespace {

void lengthen(localserver::Server& server, const std::string& file, const std::string& attribute,
              std::size_t length) {
  pugi::xml_document data;
  data.append_copy(server.data.root(file));
  for (const pugi::xpath_node& found : data.select_nodes(("//@" + attribute).c_str())) {
    std::string text = found.attribute().value();
    while (text.size() < length) text += " of the reeds";
    text.resize(length, '.');
    found.attribute() = text.c_str();
  }

  std::ostringstream changed;
  data.save(changed);
  server.data.put(file, changed.str());
}

// Lengthens all names in the data files to 30 letters, and makes all descriptions twice as long as
// the longest one.
void lengthenTexts(localserver::Server& server) {
  constexpr std::size_t name = 30;
  lengthen(server, "SkillBook.xml", "desc", 150);
  lengthen(server, "PetBook.xml", "desc", 120);
  lengthen(server, "PetBook.xml", "name", name);
  lengthen(server, "MaterialBook.xml", "name", name);
  lengthen(server, "AchievementBook.xml", "desc", 80);
  lengthen(server, "JobBook.xml", "desc", 100);
  lengthen(server, "JobBook.xml", "name", name);
  lengthen(server, "PetCollectionBook.xml", "desc", 100);
  lengthen(server, "PvPEventBook.xml", "desc", 130);
  lengthen(server, "DailyDungeonEventBook.xml", "desc", 130);
}

void expectTextsToFit(Driver& game) {
  game.wait(600);
  game.check();  // fails if a text is cut off
}

// All of these tests start on the home page of the same game.
class LongTexts : public SharedGame {
 protected:
  static void SetUpTestSuite() {
    SharedGame::game = std::make_unique<Driver>();
    lengthenTexts(SharedGame::game->server());
    SharedGame::game->login("veteran");
  }

  LongTexts() {
    MenuScreen::current()->setPage(Page::PAGE_HOME);
    game.wait(600);  // otherwise, the next click could count as the second of a double click
  }

  void openPetWindow() {
    game.click("Heroes");
    game.scroll("DroskansPopupPanel", "DroskTile\"Orchidra\"");
    game.click("DroskTile\"Orchidra\"");
  }

  Driver& game = *SharedGame::game;
};

TEST_F(LongTexts, FitOnEventsPage) {
  game.click("eventsBtn");

  expectTextsToFit(game);
}

TEST_F(LongTexts, FitInListOfQuests) {
  game.click("HomePageTaskBar");

  expectTextsToFit(game);
}

TEST_F(LongTexts, FitInListOfAchievements) {
  game.click("HomePageTaskBar");
  game.click("\"Achievements\"");

  expectTextsToFit(game);
}

TEST_F(LongTexts, FitInBannerOfQuest) {
  constexpr int anyQuest = 1;

  pushToAll(game.server(), JobDALC::JOB_SLIDEOUT, {{EsConstants::JOB_ID, anyQuest}});

  game.expect("QuestCompleteSlideOut");
  expectTextsToFit(game);
}

TEST_F(LongTexts, FitInPetCollections) {
  game.click("Heroes");
  game.click("bonusBtn");

  expectTextsToFit(game);
}

TEST_F(LongTexts, FitInPetWindow) {
  openPetWindow();

  expectTextsToFit(game);
}

TEST_F(LongTexts, FitInBubbleOfSkill) {
  openPetWindow();
  const Point skill = game.aim("SkillAbilityTile#1");

  game.click(skill);
  game.click(skill);  // a double click opens the bubble

  game.expect("SkillBubble");
  expectTextsToFit(game);
}

TEST_F(LongTexts, FitInListOfSkills) {
  openPetWindow();
  game.click("PetInfoWindow/skillsBtn");

  expectTextsToFit(game);
}

// A battle, in which the pets say the names of their skills.
class LongTextsInBattle : public testing::Test {
 protected:
  LongTextsInBattle() {
    lengthenTexts(game.server());
    game.login("veteran");
    game.server().control("fight veteran 1 0 2");  // isle, difficulty, node
    game.until("ability0");
  }

  // Returns the open speech bubble of an enemy, or null if there is none. Enemies stand in the
  // right half of the screen.
  static const DisplayObject* enemyBubble() {
    for (const DisplayObject* bubble : Sight::search(*Droskans::STAGE(), "SpeechBubble")) {
      const bool hasOpened = bubble->alpha() == 1 && bubble->scaleX() == 1;
      const bool belongsToEnemy = bubble->bounds(nullptr).x > SCREEN_WIDTH / 2;
      if (hasOpened && belongsToEnemy) return bubble;
    }
    return nullptr;
  }

  static constexpr int SCREEN_WIDTH = 800;
  Driver game;
};

TEST_F(LongTextsInBattle, FitBesideSkillsAndInSpeechBubbles) {
  constexpr double oneMinute = 60'000;
  expectTextsToFit(game);

  game.click("ability0");  // ends the player's turn, so an enemy speaks next

  ASSERT_TRUE(game.waitFor(oneMinute, [] { return enemyBubble() != nullptr; }));
  EXPECT_LE(enemyBubble()->bounds(nullptr).right(), SCREEN_WIDTH);
}

}  // namespace
