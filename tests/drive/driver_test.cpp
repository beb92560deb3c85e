#include <gmock/gmock.h>
#include <sstream>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "model/audio/AudioManager.h"
#include "model/book/BaseBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "runtime/art/Art.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "runtime/net/WebRequest.h"
#include "tools/Script.h"
#include "ui/assets/ImageLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

namespace {

struct Sample : GameSprite {
  TextField& text = add(make<TextField>(120, 20));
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

TEST(Check, FindsEachFlaw) {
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
      {"none.png",
       [](Sample& sample) {
         sample.add(make<ImageLoader>("none.png", ImageLoader::Options{.width = 40, .height = 40}));
       }},
      {"unknown request",
       [](Sample&) {
         ServerPlugin::send(ServerObject()
                                .setInteger(EsConstants::DALC_ID, ServerPlugin::CHARACTER_DALC)
                                .setInteger(EsConstants::ACTION_TYPE, 999));
       }},
      {"no matching child",
       [](Sample& sample) { Loop::nextFrame(&sample, [&] { sample.child("x"); }); }},
      {"odd record", [](Sample&) { warnStaff("odd record"); }},
  };
  Driver game;
  game.login("veteran");
  game.flaws();
  for (const auto& [flaw, spoil] : cases) {
    const auto sample = showSample();
    EXPECT_THAT(game.flaws(), IsEmpty()) << flaw;
    spoil(*sample);
    game.wait(100);
    EXPECT_THAT([&] { game.check(); }, ThrowsMessage<std::runtime_error>(HasSubstr(flaw)));
    sample->remove();
  }
}

TEST(Script, ShotReportsFlawsUnlessAllowed) {
  Driver game;
  game.wait(4000);
  Script script(game);
  showSample()->text.setText("Level {0}");
  script.run("shot spoilt");
  script.run("allow Level {0}");
  script.run("shot meant");
  EXPECT_THAT(script.flaws, ElementsAre(HasSubstr("spoilt: ")));
}

TEST(Script, CommandsFailWherePlayerWould) {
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
  for (const char* line :
       {"click playBtn", "click Sample/StateButton#2", "expect Sample 250", "expect Sample old",
        "gone Sample", "greyed Sample/StateButton", "gone playBtn now",
        "server has veteran cha5 99", "server set nobody cha5 1"})
    EXPECT_ANY_THROW(script.run(line)) << line;
  Util::disableButton(&sample->button);
  EXPECT_NO_THROW(script.run("greyed Sample/StateButton"));
  EXPECT_ANY_THROW(script.run("click \"Sell\""));
}

TEST(Script, OtherPlayerSendsRequestsFightsAndLeaves) {
  Driver game;
  Script script(game);
  const auto tell = [&](const std::string& line) { script.run("as veteran " + line); };
  tell(R"(ask 8 2 {"tea0": 1, "tea2": [$veteran/cha12/0/pet3, 0]})");
  EXPECT_ANY_THROW(tell(R"(heard 8 2 {"tea0": 2})"));
  EXPECT_ANY_THROW(tell("unheard 2 2"));
  tell(R"(heard 8 2 {"tea0": $/tea0, "act1": null})");
  EXPECT_ANY_THROW(tell("heard 8 2"));
  EXPECT_THAT([&] { tell("ask chat 2"); }, ThrowsMessage<std::runtime_error>(HasSubstr("chat is")));
  EXPECT_THAT([&] { tell("ask 8 2x"); }, ThrowsMessage<std::runtime_error>(HasSubstr("2x is not")));

  script.run("server refuse 7");
  EXPECT_ANY_THROW(tell(R"(ask 8 2 {"tea0": 1, "tea2": [1]})"));
  EXPECT_ANY_THROW(tell(R"(refused 7 8 2 {"tea0": 1, "tea2": [1]})"));
  script.run("server refuse 7");
  tell("ask 2 34");  // error reports are never rejected
  tell("refused 7 8 2");

  script.run("server fight veteran 1 0 3");
  tell("unheard battle 6");
  tell("ask battle 13");
  tell("heard battle 6");
  tell("leave");
  EXPECT_FALSE(game.account("veteran").session);
}

TEST(Line, LagDelaysMessagesAndDisconnectInOrder) {
  Driver game;
  game.login("veteran");
  const auto listener = make<Object>();
  const double start = Loop::now();
  std::vector<std::string> heard;
  const auto note = [&](const std::string& what) {
    heard.push_back(what + " " + std::to_string(std::lround((Loop::now() - start) / 100)));
  };
  ServerPlugin::engine().on(event::pluginMessage, listener.get(), [&](PluginMessageEvent& event) {
    note(event.parameters.getString("word"));
  });
  ServerPlugin::engine().on(event::connectionClosed, listener.get(), [&] { note("end"); });
  for (const char* line :
       {"server lag 500", R"(server push 18 1 {"word": "slow"})", "wait 100", "server lag 200",
        R"(server push 18 1 {"word": "quick"})", "wait 500", "server drop", "wait 1000"})
    Script(game).run(line);
  EXPECT_THAT(heard, ElementsAre("slow 5", "quick 5", "end 8"));
}

TEST(Driver, UnfinishedDownloadIsNotReportedInNextGame) {
  {
    Driver game;
    game.login("veteran");
    AudioManager::playSound(SoundRef::BATTLE_VICTORY);
    ASSERT_GT(WebRequest::running(), 0);
  }
  Driver next;
  next.wait(100);
  EXPECT_THAT(next.unseenFlaws(), IsEmpty());
}

TEST(Audit, ReportsDifferencesFromServer) {
  Driver game;
  game.login("veteran");
  player().setGold(7);
  player().pets().front()->setLevel(2);
  player().getTeam(PetTeam::TYPE_ATTACK)->clearSlot(3);
  EXPECT_THAT([&] { game.audit(); }, ThrowsMessage<std::runtime_error>(testing::AllOf(
                                         HasSubstr("/gold was 7"), HasSubstr("/pets/1/level was 2"),
                                         HasSubstr("/teams/0/3 was null"))));
  game.login("veteran");
  game.audit();
}

TEST(Audit, AcceptsIncompleteTeam) {
  Driver game;
  for (const char* line :
       {"server copy veteran newcomer rail1", "server set newcomer cha1 \"Fern\"", "login newcomer",
        "click eventsBtn", "click EventTile\"Gauntlet\"/enterBtn", "expect PetPortrait#3", "audit"})
    Script(game).run(line);
}

TEST(Monkey, FindsDeadEndsAndErrors) {
  Driver game;
  game.wait(4000);
  const auto sample = showSample();
  std::ostringstream steps;
  const auto play = [&] { game.monkey(1, 300, steps); };
  EXPECT_THAT(play, ThrowsMessage<std::runtime_error>(HasSubstr("no way out")));
  EXPECT_THAT(steps.str(), HasSubstr("click "));
  EXPECT_THAT([&] { game.monkey(1, 100, steps); },
              ThrowsMessage<std::runtime_error>(HasSubstr("next to nothing")));
  sample->button.on(event::click, sample.get(), [] { throw std::runtime_error("ouch"); });
  EXPECT_THAT(play, ThrowsMessage<std::runtime_error>(HasSubstr("ouch")));
  sample->button.detach();
  EXPECT_THAT(play, ThrowsMessage<std::runtime_error>(HasSubstr("nothing to click")));
}

}  // namespace
