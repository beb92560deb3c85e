#include <gmock/gmock.h>
#include <sstream>

#include "Droskans.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/PetDALC.h"
#include "es/BattleAction.h"
#include "model/audio/AudioManager.h"
#include "model/book/BaseBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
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

using namespace EsConstants;
using localserver::Json;

// A window with the text "1,250 gold" and the button "Sell".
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

// Shows a Sample in front of the title screen. All tests of a class share one game.
struct SampleOnTitleScreen : testing::Test {
  static void SetUpTestSuite() {
    game = std::make_unique<Driver>();
    game->wait(4000);  // the title screen appears
  }
  static void TearDownTestSuite() { game.reset(); }

  ~SampleOnTitleScreen() override { sample->remove(); }

  static void run(const std::string& command) { Script(*game).run(command); }

  static inline std::unique_ptr<Driver> game;
  const Ref<Sample> sample = showSample();
};

// Spoils the sample, and expects check() to name the flaw.
struct Check : SampleOnTitleScreen {
  static void SetUpTestSuite() {
    game = std::make_unique<Driver>();
    game->login("veteran");
  }

  Check() { EXPECT_THAT(game->flaws(), IsEmpty()); }

  static void expectFlaw(const char* name) {
    game->wait(100);  // errors in the next frame and replies from the server count, too
    EXPECT_THAT([] { game->check(); }, ThrowsMessage<std::runtime_error>(HasSubstr(name)));
  }
};

TEST_F(Check, FindsTextWithoutEnoughRoom) {
  sample->text.setText("a line that is wider than its field");
  expectFlaw("wider than");

  sample->text.setText("one\ntwo\nthree");
  expectFlaw("lines below");
}

TEST_F(Check, FindsTinyText) {
  sample->text.setScale(0.4);

  expectFlaw("too small");
}

// Buttons shrink a caption until it fits.
TEST_F(Check, FindsButtonWithTinyCaption) {
  Util::setButtonText(sample->button, std::string(30, 'e') + " and more");

  expectFlaw("too small");
}

TEST_F(Check, FindsUnfilledPlaceholder) {
  sample->text.setText("Level {0}");
  expectFlaw("unfilled mark");

  sample->text.setText("Hi %name%");
  expectFlaw("unfilled mark");
}

TEST_F(Check, FindsButtonOffTheScreen) {
  sample->button.setY(240);

  expectFlaw("off the screen");
}

TEST_F(Check, FindsMissingText) {
  LangBook::lookupString("general", "nonsense");

  expectFlaw("general/nonsense");
}

TEST_F(Check, FindsMissingPicture) {
  sample->add(make<ImageLoader>("none.png", ImageLoader::Options{.width = 40, .height = 40}));

  expectFlaw("none.png");
}

TEST_F(Check, FindsUnknownRequest) {
  constexpr int unknown = 999;

  ServerPlugin::send(ServerObject()
                         .setInteger(DALC_ID, ServerPlugin::CHARACTER_DALC)
                         .setInteger(ACTION_TYPE, unknown));

  expectFlaw("unknown request");
}

TEST_F(Check, FindsErrorInNextFrame) {
  Loop::nextFrame(sample, [this] { sample->child("nonsense"); });

  expectFlaw("no matching child");
}

TEST_F(Check, FindsWarningForStaff) {
  warnStaff("odd record");

  expectFlaw("odd record");
}

struct Commands : SampleOnTitleScreen {
  Commands() {
    sample->button.on(event::click, sample.get(), [this] { ++clicks; });
    game->wait(600);  // otherwise, the next click could count as the second of a double click
  }

  int clicks = 0;  // on the button "Sell"
};

TEST_F(Commands, ClickFindsButtonByItsText) {
  run("click \"sell\"");

  EXPECT_EQ(clicks, 1);
}

// The sample contains only one button.
TEST_F(Commands, ClickFindsButtonByItsNumber) {
  run("click Sample/StateButton#1");

  EXPECT_EQ(clicks, 1);
  EXPECT_ANY_THROW(run("click Sample/StateButton#2"));
}

TEST_F(Commands, ClickFindsWindowByTextInIt) {
  run("click Sample\"gold\"/StateButton");

  EXPECT_EQ(clicks, 1);
}

TEST_F(Commands, ClickFailsIfPlayerCouldNotClick) {
  EXPECT_ANY_THROW(run("click playBtn")) << "a button behind the window";

  Util::disableButton(&sample->button);
  EXPECT_ANY_THROW(run("click \"Sell\""));
}

TEST_F(Commands, GreyedFailsUnlessObjectIsDisabled) {
  EXPECT_ANY_THROW(run("greyed Sample/StateButton"));

  Util::disableButton(&sample->button);
  EXPECT_NO_THROW(run("greyed Sample/StateButton"));
}

TEST_F(Commands, ExpectFindsOnlyWholeWords) {
  EXPECT_NO_THROW(run("expect Sample 1,250"));
  EXPECT_ANY_THROW(run("expect Sample 250"));
  EXPECT_ANY_THROW(run("expect Sample old")) << "part of \"gold\"";
}

TEST_F(Commands, GoneFailsWhileObjectIsVisible) {
  EXPECT_NO_THROW(run("gone \"Buy\""));
  EXPECT_ANY_THROW(run("gone \"Sell\""));
}

TEST_F(Commands, FailIfWordsAreLeftOver) {
  EXPECT_NO_THROW(run("gone \"Buy\""));
  EXPECT_ANY_THROW(run("gone \"Buy\" now"));
}

TEST_F(Commands, ServerFailsIfServerDisagrees) {
  const std::string hasLevel = "server has veteran " + std::string(CHARACTER_LEVEL);
  EXPECT_NO_THROW(run(hasLevel + " 100"));
  EXPECT_ANY_THROW(run(hasLevel + " 99"));
  EXPECT_ANY_THROW(run("server give nobody material 3 20"));
}

// The "{0}" should have been replaced with a level, so it counts as a flaw.
TEST_F(Commands, ShotReportsFlawsUnlessAllowed) {
  Script script(*game);
  sample->text.setText("Level {0}");

  script.run("shot first");
  script.run("allow Level {0}");
  script.run("shot second");

  EXPECT_THAT(script.flaws, ElementsAre(HasSubstr("first: ")));
}

// The commands that begin with "as veteran". All tests share one game, which stays on the title
// screen.
struct OtherPlayer : testing::Test {
  static void SetUpTestSuite() { game = std::make_unique<Driver>(); }
  static void TearDownTestSuite() { game.reset(); }

  OtherPlayer() { run("forget"); }

  static void run(const std::string& command) { Script(*game).run("as veteran " + command); }

  // Runs a command. Returns false if it fails.
  static bool succeeds(const std::string& command) {
    try {
      run(command);
      return true;
    } catch (const std::runtime_error&) {
      return false;
    }
  }

  // Returns the name of a battle's message, as commands contain it.
  static std::string inBattle(int action) { return "battle " + std::to_string(action); }

  static void startBattle() {
    game->server().control("fight veteran 1 0 3");  // isle, difficulty, node
  }

  // Returns the codes of a request, as commands contain them.
  static std::string codes(const DALCAction& request) {
    return std::to_string(request.dalc) + " " + std::to_string(request.code);
  }

  static inline const std::string saveTeam = codes(PetDALC::SAVE_TEAM);
  // The request to save the veteran's first pet as team 1
  static inline const std::string saveValidTeam =
      saveTeam + R"( {"tea0": 1, "tea2": [$veteran/cha12/0/pet3, 0]})";

  static inline std::unique_ptr<Driver> game;
};

TEST_F(OtherPlayer, HearsEachAnswerOnce) {
  run("ask " + saveValidTeam);

  EXPECT_FALSE(succeeds("heard " + saveTeam + R"( {"tea0": 2})")) << "an answer for another team";
  EXPECT_TRUE(succeeds("heard " + saveTeam));
  EXPECT_FALSE(succeeds("heard " + saveTeam));
}

TEST_F(OtherPlayer, UnheardFailsIfAnswerHasArrived) {
  EXPECT_TRUE(succeeds("unheard " + saveTeam));
  run("ask " + saveValidTeam);
  EXPECT_FALSE(succeeds("unheard " + saveTeam));
}

// "$/tea0" is the team in the last answer, and null means that there is no error code.
TEST_F(OtherPlayer, ComparesAnswerWithValuesOfLastOne) {
  run("ask " + saveValidTeam);
  EXPECT_TRUE(succeeds("heard " + saveTeam + R"( {"tea0": $/tea0, "act1": null})"));
}

TEST_F(OtherPlayer, AskFailsIfServerRejectsRequest) {
  refuseNext(game->server(), PetDALC::SAVE_TEAM, ErrorCode::INVALID_PET);
  EXPECT_FALSE(succeeds("ask " + saveValidTeam));
}

TEST_F(OtherPlayer, RefusedFailsUnlessServerRejectsRequest) {
  const std::string refused = "refused " + std::to_string(ErrorCode::INVALID_PET) + " ";
  EXPECT_FALSE(succeeds(refused + saveValidTeam));

  refuseNext(game->server(), PetDALC::SAVE_TEAM, ErrorCode::INVALID_PET);
  EXPECT_TRUE(succeeds(refused + saveValidTeam));
}

// The game can report an error at any moment, which must not use up a planned rejection.
TEST_F(OtherPlayer, ErrorReportsAreNeverRejected) {
  refuseNext(game->server(), ErrorCode::INVALID_PET);  // whatever the next request is
  EXPECT_TRUE(succeeds("ask " + codes(CharacterDALC::SEND_ERROR_REPORT)));
  EXPECT_FALSE(succeeds("ask " + saveValidTeam));
}

TEST_F(OtherPlayer, MalformedCodeIsNamedInError) {
  EXPECT_THAT([&] { run("ask chat 2"); }, ThrowsMessage<std::runtime_error>(HasSubstr("chat is")));
  EXPECT_THAT([&] { run("ask 8 2x"); }, ThrowsMessage<std::runtime_error>(HasSubstr("2x is not")));
}

TEST_F(OtherPlayer, HearsEndOfBattleAfterConceding) {
  startBattle();

  run("ask " + inBattle(BattleAction::CONCEDE));

  EXPECT_TRUE(succeeds("heard " + inBattle(BattleAction::COMPLETE)));
}

TEST_F(OtherPlayer, LeavesServer) {
  run("leave");
  EXPECT_FALSE(game->account("veteran").session);
}

// Notes the chat messages that the game receives, and the end of its connection.
struct SlowConnection : testing::Test {
  SlowConnection() {
    game.login("veteran");
    ServerConnection& connection = ServerPlugin::engine();
    connection.on(event::pluginMessage, listener.get(), [this](PluginMessageEvent& event) {
      arrived.push_back(event.parameters.getString(CHAT_MESSAGE));
    });
    connection.on(event::connectionClosed, listener.get(),
                  [this] { arrived.push_back("connection closed"); });
  }

  // Sends a chat message to the game, which arrives after `lag` milliseconds.
  void send(const char* text, double lag) {
    game.line().lag = lag;
    pushToAll(game.server(), ChatDALC::GLOBAL_MESSAGE,
              {{CHARACTER_ID, 5}, {CHARACTER_NAME, "Ann"}, {CHAT_MESSAGE, text}});
    game.wait(50);  // the message leaves the server
  }

  void disconnect() { game.server().control("drop"); }

  Driver game;
  const Ref<Object> listener = make<Object>();
  std::vector<std::string> arrived;
};

TEST_F(SlowConnection, KeepsOrderOfMessages) {
  constexpr double oneSecond = 1000;
  send("slow", oneSecond);
  send("fast", 0);
  disconnect();

  game.wait(2 * oneSecond);

  EXPECT_THAT(arrived, ElementsAre("slow", "fast", "connection closed"));
}

TEST(Driver, UnfinishedDownloadIsNotReportedInNextGame) {
  {
    Driver game;
    game.login("veteran");
    AudioManager::playSound(SoundRef::BATTLE_VICTORY);  // downloads the sound first
    ASSERT_GT(WebRequest::running(), 0);
  }
  Driver next;
  next.wait(100);
  EXPECT_THAT(next.unseenFlaws(), IsEmpty());
}

std::string errorOfAudit(Driver& game) {
  try {
    game.audit();
    return "";
  } catch (const std::runtime_error& error) {
    return error.what();
  }
}

// Pets and teams are listed by their ids.
TEST(Audit, ReportsDifferencesFromServer) {
  Driver game;
  game.login("veteran");
  player().setGold(7);
  player().pets().front()->setLevel(2);                  // pet 1
  player().getTeam(PetTeam::TYPE_ATTACK)->clearSlot(3);  // team 0

  const std::string error = errorOfAudit(game);

  EXPECT_THAT(error, HasSubstr("/gold was 7"));
  EXPECT_THAT(error, HasSubstr("/pets/1/level was 2"));
  EXPECT_THAT(error, HasSubstr("/teams/0/3 was null"));
}

void skipTutorial(Driver& game) {
  Json& newcomer = game.account("newcomer").state();
  newcomer[TUTORIAL_ALL_RAILS] = game.account("veteran").state()[TUTORIAL_ALL_RAILS];
  newcomer[CHARACTER_NAME] = "Fern";  // otherwise, the game asks for a name
}

// The newcomer has three pets, which aren't enough for a whole team in the gauntlet. After a login,
// such a team ends with an empty slot.
TEST(Audit, AcceptsIncompleteTeam) {
  Driver game;
  skipTutorial(game);
  game.login("newcomer");

  game.click("eventsBtn");
  game.click("EventTile\"Gauntlet\"/enterBtn");
  game.expect("PetPortrait#3");  // the team has arrived

  EXPECT_NO_THROW(game.audit());
}

struct Monkey : SampleOnTitleScreen {
  // Returns the error that stops a random game with this number of steps.
  std::string errorAfter(int steps) {
    try {
      game->monkey(1, steps, log);
    } catch (const std::runtime_error& error) {
      return error.what();
    }
    return "";
  }

  std::ostringstream log;
};

TEST_F(Monkey, FailsAfterManyStepsOnSameScreen) {
  EXPECT_THAT(errorAfter(300), HasSubstr("no way out"));
  EXPECT_THAT(log.str(), HasSubstr("click "));
}

// Too few steps to notice that there is no way out, but enough to expect more than one button.
TEST_F(Monkey, FailsIfItHardlyFindsAnythingToClick) {
  EXPECT_THAT(errorAfter(100), HasSubstr("next to nothing"));
}

TEST_F(Monkey, FailsIfClickCausesError) {
  sample->button.on(event::click, sample.get(), [] { throw std::runtime_error("ouch"); });
  EXPECT_THAT(errorAfter(300), HasSubstr("ouch"));
}

TEST_F(Monkey, FailsIfThereIsNothingToClick) {
  sample->button.detach();
  EXPECT_THAT(errorAfter(300), HasSubstr("nothing to click"));
}

}  // namespace
