#pragma once

#include <gmock/gmock.h>

#include "dalcs/CharacterDALC.h"
#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/job/Jobs.h"
#include "model/pet/PetData.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"

// The tutorial has two rails. The second continues the step numbers of the first.
constexpr int MAIN_STEPS = 15, ALL_STEPS = 20;
constexpr int TIMEOUT = 240;  // seconds allowed for each step

// Plays like a new player who follows the guide, and makes the first possible move in battles.
class Newcomer : public testing::Test {
 protected:
  Newcomer() { logIn(); }
  ~Newcomer() override { DataAccess::transport = ServerPlugin::send; }

  void logIn() {
    game.login("newcomer", {.keepWindows = true});
    player_ = game.server().sessions.back()->player;
  }

  // Returns the last step that the server has recorded as done.
  int step() {
    int furthest = 0;
    for (int rail : {0, 1}) {
      const auto& done = player_->state().at(EsConstants::TUTORIAL_ALL_RAILS)[rail].at(
          EsConstants::TUTORIAL_STEPS_COMPLETED);
      for (int i = 1; i < std::ssize(done); ++i)
        if (done[i]) furthest = rail * MAIN_STEPS + i;
    }
    return furthest;
  }

  bool press(const std::string& path) {
    if (!game.has(path)) return false;
    const auto at = Sight::reach(game.find(path));
    if (at) click(*at);
    return at.has_value();
  }

  void click(Point at) {
    game.click(at);
    if (!doubleClickGap) return;
    game.wait(doubleClickGap);
    game.click(at);
  }

  void move() {
    if (game.has("RevampedCharacterCustomizeWindow") && press("nameTxt")) {
      game.type("Fern");
      press("saveBtn");
    } else if (game.has("RevampedPreBattleSelectWindow") && game.has("OracleSmall")) {
      if (game.has("OracleHolder/target"))
        game.drag("roster/PetPortraitSmall", "slot1");
      else
        press("fightIcon");  // a filter hides the new pet, so fight without it
    } else if (game.has("OracleHolder/target")) {
      click(Sight::shownBox(game.find("OracleHolder/target")).center());
    } else {
      for (const char* way :
           {"OracleHolder", "DialogPopup", "JobCompletePopup", "nextBtn", "achievementNameText",
            "StarLevelUpPopup", "PetModifiersWindow/closeBtn", "SkillBubble",
            "RevampedDialogWindow/closeBtn", "RevampedDialogWindow/yesBtn", "LandingScreen/playBtn",
            "BattlePetSelectWindow/hitbox", "ability0"})
        if (press(way)) return;
      if (DialogManager::hasPopup() && press("closeBtn")) return;  // opened by a stray click
      if (step() == ALL_STEPS - 1) press("zone1/hitbox");  // an arrow on the map points here
    }
  }

  // Plays until the server has recorded this step or a later one. `meddle` is called before each
  // move.
  void playTo(int wanted, const std::function<void()>& meddle = {}) {
    for (int looks = 0, last = step(); step() < wanted; ++looks) {
      if (std::exchange(last, step()) != step()) looks = 0;
      if (looks > TIMEOUT) throw std::runtime_error(stuck());
      game.wait(1000);
      if (meddle) meddle();
      if (step() < wanted) move();
    }
  }

  void playUntil(const std::string& path) {
    for (int looks = 0; game.wait(1000), !game.has(path); ++looks) {
      if (looks > TIMEOUT) throw std::runtime_error(stuck());
      move();
    }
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
    EXPECT_EQ(player.gold(), player_->state().at(EsConstants::CHARACTER_GOLD));
    EXPECT_FALSE(game.has("OracleHolder"));
    EXPECT_THAT(game.unseenFlaws(), testing::IsEmpty());
  }

  void interrupt(bool restart) {
    if (restart) {
      game.restart(launch);
      logIn();
    } else {
      game.server().control("drop");
      game.click("\"Reconnect\"");
    }
  }

  void startOn(const char* platform) {
    for (const char* phone : {"1/phone-of-rowan", "1/rowan"})
      game.server().accounts.link(phone, "", game.account("newcomer"));
    launch = {{"platform", platform}, {"userID", "fern"}};
    interrupt(true);
  }

  void slowDown(double seconds) {
    static double delay;
    delay = seconds;
    DataAccess::transport = [](const ServerObject& request) {
      Loop::later(delay, Character::current(), [request] { ServerPlugin::send(request); });
    };
  }

  Driver game;
  Driver::Parameters launch;
  double doubleClickGap = 0;  // in milliseconds; 0 for single clicks
  const localserver::Player* player_;
};
