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
#include "tests/tutorial/Steps.h"
#include "tools/Driver.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"

constexpr int TIMEOUT = 240;  // seconds allowed for each step

constexpr int SUMMONED_PET = 14;  // the pet that the player summons in the shop
inline const DALCAction SUMMON_REQUEST = CharacterDALC::TUTORIAL_GET_RAVADAZO;

enum Interruption { RESTART, LOST_CONNECTION };

// Plays like a new player who follows the guide, and makes the first possible move in battles.
class Newcomer : public testing::Test {
 protected:
  ~Newcomer() override { DataAccess::transport = ServerPlugin::send; }

  void logIn() {
    game.login("newcomer", {.keepWindows = true});
    player_ = game.server().sessions.back()->player;
  }

  // Logs in as a player who has won the first battles of the campaign, and has reached this step of
  // the second rail.
  void startAt(Step next, int victories = 3) {
    setProgress(next, victories);
    logIn();
  }

  // Changes the player's record on the server. The game receives it at the next login.
  void setProgress(Step next, int victories = 3) {
    auto completed = localserver::Json::array({false});  // index 0 is unused
    for (int step = MAIN_STEPS + 1; step < END; ++step) completed.push_back(step < next);
    localserver::Json& rails = account()[EsConstants::TUTORIAL_ALL_RAILS];
    rails[0] = game.account("veteran").state()[EsConstants::TUTORIAL_ALL_RAILS][0];
    rails[1][EsConstants::TUTORIAL_STEPS_COMPLETED] = completed;
    winFirstBattles(victories);
    if (next > SUMMON) givePet(SUMMONED_PET);
  }

  void winFirstBattles(int count) {
    std::vector<int> once(count + 1, 1);
    once[0] = 0;  // there is no node 0
    const localserver::Json firstZone = {
        {EsConstants::ZONE_ID, 1},          {EsConstants::ZONE_DIFFICULTY, 0},
        {EsConstants::ZONE_COMPLETES, 0},   {EsConstants::ZONE_NODE_COMPLETES, once},
        {EsConstants::ZONE_RESET_STAMP, 0}, {EsConstants::ZONE_STARS, once}};
    account()[EsConstants::CHARACTER_ZONES] = localserver::Json::array({firstZone});
  }

  void givePet(int id) { game.server().control("give newcomer pet " + std::to_string(id) + " 1"); }

  // Lets the server reject the summon, as if the player had already received the pet.
  void markSummonedPetAsGiven() { account()["_gift"] = true; }

  // Returns the player's record on the server.
  localserver::Json& account() { return game.account("newcomer").state(); }

  // Returns the last step that the server has recorded as done.
  int step() {
    const auto& rails = player_->state().at(EsConstants::TUTORIAL_ALL_RAILS);
    const int onSecondRail = lastCompleted(rails[1]);
    return onSecondRail > 0 ? MAIN_STEPS + onSecondRail : lastCompleted(rails[0]);
  }

  bool canClick(const std::string& path) {
    return game.has(path) && Sight::reach(game.find(path)).has_value();
  }

  // Clicks an object if the player can see and reach it. Returns whether it was clicked.
  bool press(const std::string& path) {
    if (!canClick(path)) return false;

    click(*Sight::reach(game.find(path)));
    return true;
  }

  void click(Point at) {
    game.click(at);
    if (doubleClickGap == 0) return;

    game.wait(doubleClickGap);
    game.click(at);
  }

  // Does what the guide asks for, or else closes a window or attacks.
  void followGuide() {
    const bool choosesTeam = game.has("RevampedPreBattleSelectWindow") && game.has("OracleSmall");
    if (game.has("RevampedCharacterCustomizeWindow") && press("nameTxt"))
      saveName();
    else if (choosesTeam)
      chooseTeam();
    else if (game.has("OracleHolder/target"))
      click(Sight::shownBox(game.find("OracleHolder/target")).center());
    else
      pressFirstButton();
  }

  void saveName() {
    game.type("Fern");
    press("saveBtn");
  }

  void chooseTeam() {
    if (game.has("OracleHolder/target"))
      game.drag("roster/PetPortraitSmall", "slot1");
    else
      press("fightIcon");  // a filter hides the new pet, so fight without it
  }

  void pressFirstButton() {
    for (const char* button :
         {"OracleHolder", "DialogPopup", "JobCompletePopup", "nextBtn", "achievementNameText",
          "StarLevelUpPopup", "PetModifiersWindow/closeBtn", "SkillBubble",
          "RevampedDialogWindow/closeBtn", "RevampedDialogWindow/yesBtn", "LandingScreen/playBtn",
          "BattlePetSelectWindow/hitbox", "ability0"})
      if (press(button)) return;

    if (DialogManager::hasPopup() && press("closeBtn")) return;  // opened by a stray click
    if (step() == WAY_BACK_TO_MAP) press("zone1/hitbox");        // an arrow on the map points here
  }

  // Logs in if necessary, and plays until this step is the next one. `meddle` is called before each
  // move.
  void playTo(int next, const std::function<void()>& meddle = {}) {
    if (!player_) logIn();
    const int wanted = next - 1;
    int lastStep = step();
    int secondsOnStep = 0;
    while (step() < wanted) {
      if (step() != lastStep) secondsOnStep = 0;
      lastStep = step();
      if (secondsOnStep > TIMEOUT) throw std::runtime_error(stuck());

      game.wait(1000);
      ++secondsOnStep;
      if (meddle) meddle();
      if (step() < wanted) followGuide();
    }
  }

  // Logs in if necessary, and plays until an object appears.
  void playUntil(const std::string& path) {
    playUntil([&] { return game.has(path); });
  }
  void playUntilGone(const std::string& path) {
    playUntil([&] { return !game.has(path); });
  }
  void playUntil(const std::function<bool()>& isReached) {
    if (!player_) logIn();
    game.wait(1000);
    for (int seconds = 0; !isReached(); ++seconds) {
      if (seconds > TIMEOUT) throw std::runtime_error(stuck());
      followGuide();
      game.wait(1000);
    }
  }

  std::string stuck() {
    return "no way on after step " + std::to_string(step()) + "\n" + game.tree();
  }

  // Checks that the player has finished the tutorial with everything that it gives.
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

  // Starts the first battle of the campaign, whatever is on the screen.
  void startFirstBattle() { game.server().control("fight newcomer 1 0 1"); }
  void winBattle() { game.clickUntil("ability0", "RevampedVictoryWindow"); }

  void interrupt(Interruption interruption) {
    if (interruption == RESTART) {
      game.restart(launch);
      logIn();
    } else {
      game.server().control("drop");
      game.click("\"Reconnect\"");
    }
  }

  // Restarts the game on a platform where the player is already signed in.
  void startOn(const char* platform) {
    for (const char* phone : {"1/phone-of-rowan", "1/rowan"})
      game.server().accounts.link(phone, "", game.account("newcomer"));
    launch = {{"platform", platform}, {"userID", "fern"}};
    interrupt(RESTART);
  }

  // Delays all requests to the server.
  void delayRequests(double milliseconds) {
    static double delay;  // in seconds; static because the transport is a plain function
    delay = milliseconds / 1000;
    DataAccess::transport = [](const ServerObject& request) {
      Loop::later(delay, Character::current(), [request] { ServerPlugin::send(request); });
    };
  }

  Driver game;
  Driver::Parameters launch;
  double doubleClickGap = 0;                     // in milliseconds; 0 for single clicks
  const localserver::Player* player_ = nullptr;  // null before the first login

 private:
  // Returns the last completed step of a rail, or 0.
  static int lastCompleted(const localserver::Json& rail) {
    const auto& completed = rail.at(EsConstants::TUTORIAL_STEPS_COMPLETED);
    int last = 0;
    for (int step = 1; step < std::ssize(completed); ++step)
      if (completed[step]) last = step;
    return last;
  }
};
