/*
 * Checks the tools that play the game without a person: the driver's search for flaws, the script
 * commands and the random player. The tests share one small window, which they show in a running
 * game and then spoil or press. What a tool finds reaches the test as the message of an exception
 * or as an entry in a list of flaws. Each test creates its Driver before it shows the window.
 */
#include <gmock/gmock.h>
#include <sstream>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "model/book/BaseBook.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "tools/Script.h"
#include "ui/assets/ImageLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

namespace {

// A window with a text and a button that does nothing.
struct Sample : GameSprite {
  TextField& text = add(make<TextField>(120, 20));
  // Art::create gives a more general type and static_cast doesn't check it, so this name has to
  // stand for a StateButton.
  StateButton& button = static_cast<StateButton&>(add(Art::create("StandardBlueButton")));

  Sample() {
    standAtCenter();
    addBG();
    text.setText("1,250 gold");
    button.setY(80);
    Util::setButtonText(button, "Sell");
  }
};

Ref<Sample> showSample() {
  const auto sample = make<Sample>();
  DialogManager::showDialog(sample);
  return sample;
}

TEST(Check, FindsWhatIsSpoilt) {
  const struct {
    const char* flaw;
    void (*spoil)(Sample& sample);
  } cases[] = {
      {"wider than", [](Sample& sample) { sample.text.setText(std::string(30, 'W')); }},
      {"lines below", [](Sample& sample) { sample.text.setText("one\ntwo\nthree"); }},
      {"too small",
       [](Sample& sample) {
         Util::setButtonText(sample.button, std::string(30, 'e') + " and more");
       }},
      {"too small", [](Sample& sample) { sample.text.setScale(0.4); }},
      {"unfilled mark", [](Sample& sample) { sample.text.setText("Level {0}"); }},
      {"unfilled mark", [](Sample& sample) { sample.text.setText("Hi %name%"); }},
      {"off the screen", [](Sample& sample) { sample.button.setY(240); }},
      {"general/nonsense", [](Sample&) { LangBook::lookupString("general", "nonsense"); }},
      {"none.png", [](Sample& sample) { sample.add(make<ImageLoader>("none.png", 40, 40)); }},
      {"nothing answers",
       [](Sample&) {
         // The number has to stay an action that nothing answers, or this case finds no flaw.
         ServerPlugin::send(ServerObject()
                                .setInteger(EsConstants::DALC_ID, ServerPlugin::CHARACTER_DALC)
                                .setInteger(EsConstants::ACTION_TYPE, 999));
       }},
      {"no fitting child",
       [](Sample& sample) { Loop::nextFrame(&sample, [&] { sample.child("x"); }); }},
      {"odd record", [](Sample&) { warnStaff("odd record"); }},
  };
  Driver game;
  game.login("veteran");
  // Called for its effect alone: the first case below needs an empty list to start from.
  game.flaws();
  for (const auto& [flaw, spoil] : cases) {
    const auto sample = showSample();
    // Neighbouring cases can expect the same words, so a flaw left over from one could let the
    // next pass unearned.
    EXPECT_THAT(game.flaws(), IsEmpty()) << flaw;
    spoil(*sample);
    // Gives the callback for the next frame and the request to the server time to fail.
    game.wait(100);
    EXPECT_THAT([&] { game.check(); }, ThrowsMessage<std::runtime_error>(HasSubstr(flaw)));
    sample->remove();
  }
}

TEST(Script, AShotKeepsItsFlawsUnlessTheyAreAllowed) {
  Driver game;
  game.wait(4000);
  Script script(game);
  showSample()->text.setText("Level {0}");
  script.run("shot spoilt");
  script.run("allow Level {0}");
  // The mark is still on the window at this shot, so a single entry in the list shows that the
  // allowed text is passed over while the earlier flaw stays.
  script.run("shot meant");
  EXPECT_THAT(script.flaws, ElementsAre(HasSubstr("spoilt: ")));
}

TEST(Script, CommandsFailWhereAPlayerWould) {
  Driver game;
  game.wait(4000);
  const auto sample = showSample();
  int clicks = 0;
  sample->button.on(event::click, sample.get(), [&] { ++clicks; });
  Script script(game);
  for (const char* line : {"click \"sell\"", "click Sample\"gold\"/StateButton#1",
                           "expect Sample 1,250", "gone \"Buy\"", "server has veteran cha5 100"})
    EXPECT_NO_THROW(script.run(line)) << line;
  EXPECT_EQ(clicks, 2);
  // Part of a word or number isn't enough: 250 occurs in "1,250 gold" and old in gold, yet both
  // fail. Values on the server are compared exactly, so 99 fails where 100 passed.
  for (const char* line :
       {"click playBtn", "click Sample/StateButton#2", "expect Sample 250", "expect Sample old",
        "gone Sample", "greyed \"Sell\"", "gone playBtn now", "server has veteran cha5 99",
        "server set nobody cha5 1"})
    EXPECT_ANY_THROW(script.run(line)) << line;
  Util::disableButton(&sample->button);
  EXPECT_NO_THROW(script.run("greyed \"Sell\""));
  EXPECT_ANY_THROW(script.run("click \"Sell\""));
}

TEST(Monkey, FindsDeadEndsAndErrors) {
  Driver game;
  game.wait(4000);
  const auto sample = showSample();
  std::ostringstream steps;
  // The arguments stay the same, so the window decides how a run ends: its button does nothing,
  // then throws, then is gone.
  const auto play = [&] { game.monkey(1, 300, steps); };
  EXPECT_THAT(play, ThrowsMessage<std::runtime_error>(HasSubstr("nothing leads on")));
  EXPECT_THAT(steps.str(), HasSubstr("click "));
  sample->button.on(event::click, sample.get(), [] { throw std::runtime_error("ouch"); });
  EXPECT_THAT(play, ThrowsMessage<std::runtime_error>(HasSubstr("ouch")));
  sample->button.detach();
  EXPECT_THAT(play, ThrowsMessage<std::runtime_error>(HasSubstr("nothing to press")));
}

}  // namespace
