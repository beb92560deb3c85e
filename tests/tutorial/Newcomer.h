#pragma once

#include <gmock/gmock.h>

#include "dalcs/CharacterDALC.h"
#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/job/Jobs.h"
#include "model/pet/PetData.h"
#include "model/tutorial/TutorialRailManager.h"
#include "tools/Driver.h"
#include "tools/Sight.h"

// The steps of both rails are counted in one line here.
constexpr int MAIN_STEPS = 15, ALL_STEPS = 20;
constexpr int PATIENCE = 240;  // seconds for each step

// A new player who does what the guide asks, and in a battle what comes first.
class Newcomer : public testing::Test {
 protected:
  Newcomer() { logIn(); }

  void logIn() {
    game.login("newcomer", true);
    player_ = game.server().sessions.back()->player;
  }

  // The furthest one that the server knows to be done.
  int step() {
    int furthest = 0;
    for (int rail : {0, 1}) {
      const auto& done = player_->state.at(EsConstants::TUTORIAL_ALL_RAILS)[rail].at(
          EsConstants::TUTORIAL_STEPS_COMPLETED);
      for (int i = 1; i < std::ssize(done); ++i)
        if (done[i]) furthest = rail * MAIN_STEPS + i;
    }
    return furthest;
  }

  bool press(const std::string& path) {
    if (!game.has(path)) return false;
    const auto at = Sight::reach(game.find(path));
    if (at) game.click(*at);
    return at.has_value();
  }

  void move() {
    if (game.has("RevampedCharacterCustomizeWindow") && press("nameTxt")) {
      game.type("Fern");
      press("saveBtn");
    } else if (game.has("RevampedPreBattleSelectWindow") && game.has("OracleLarge")) {
      game.drag("roster/PetPortraitSmall", "slot1");
    } else if (game.has("OracleHolder/target")) {
      game.click(Sight::shownBox(game.find("OracleHolder/target")).center());
    } else {
      for (const char* way :
           {"OracleHolder", "DialogPopup", "JobCompletePopup", "nextBtn", "achievementNameText",
            "StarLevelUpPopup", "PetModifiersWindow/closeBtn", "SkillBubble",
            "RevampedDialogWindow/closeBtn", "BattlePetSelectWindow/hitbox"})
        if (press(way)) return;
      press(step() == ALL_STEPS - 1 ? "zone1/hitbox" : "ability0");  // the map has its own arrow
    }
  }

  // Until the server has that step or a later one. `meddle` runs before each move.
  void playTo(int wanted, const std::function<void()>& meddle = {}) {
    for (int looks = 0, last = step(); step() < wanted; ++looks) {
      if (std::exchange(last, step()) != step()) looks = 0;
      if (looks > PATIENCE) throw std::runtime_error(stuck());
      game.wait(1000);
      if (meddle) meddle();
      if (step() < wanted) move();
    }
  }

  void refuseNext(const DALCAction& action) {
    game.server().control("refuse " + std::to_string(ErrorCode::BAD_CLIENT_DATA) + " 2 " +
                          std::to_string(action.code));
  }

  std::string stuck() {
    return "no way on after step " + std::to_string(step()) + "\n" + game.tree();
  }

  void expectFinished() {
    game.wait(1000);
    const Character& player = *Character::current();
    EXPECT_TRUE(player.railManager()->tutorialComplete());
    std::vector<int> pets;
    for (const auto& pet : player.pets()) pets.push_back(pet->petID());
    EXPECT_THAT(pets, testing::UnorderedElementsAre(1, 2, 3, 4, 14));
    EXPECT_THAT(player.jobs()->completeJobs(), testing::UnorderedElementsAre(1, 2, 3, 4));
    EXPECT_EQ(player.gold(), player_->state.at(EsConstants::CHARACTER_GOLD));
    EXPECT_FALSE(game.has("OracleHolder"));
    EXPECT_THAT(game.unseenFlaws(), testing::IsEmpty());
  }

  Driver game;
  const localserver::Player* player_;  // as the server has it
};
