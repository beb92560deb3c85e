// Tests the messages that the server sends on its own, and the windows that open after the login.

#include "Project.h"
#include "dalcs/AchievementDALC.h"
#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/FriendDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/JobDALC.h"
#include "dalcs/MailDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/PlayerSession.h"
#include "model/chat/ChatNotificationManager.h"
#include "model/chat/Conversation.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/item/CurrencyBook.h"
#include "model/item/MaterialBook.h"
#include "model/job/JobBook.h"
#include "model/job/Jobs.h"
#include "model/pet/PetTeam.h"
#include "model/starterPack/StarterPacks.h"
#include "model/utility/SaveState.h"
#include "runtime/net/WebRequest.h"
#include "tests/menu/MainScreen.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/game/GameNotification.h"
#include "ui/home/HomePageIcon.h"
#include "ui/home/RevampedGameRatingWindow.h"
#include "ui/job/JobPushes.h"
#include "ui/utility/Layout.h"
#include "ui/utility/TransitionScreen.h"

namespace {

using namespace EsConstants;
using localserver::Json;
using testing::IsEmpty;

// Feeds server messages into a logged-in game and compares the player's data, the ticker, the
// quest popups and the windows after login with what each message should cause. A table pairs each
// message with its data and, where possible, a check of its effect; one group of tests replays
// this table on the home page, during transitions, in battle, with errors and with fields left
// out. Later entries of the table build on what earlier ones changed. The other fixtures prepare
// the account or the server first, because much of the tested behaviour is decided during login,
// and then send single messages.
constexpr int fern = 9, moss = 8;  // ids of other players

// The player joins the guild "Owls".
Json guildMessage(int rank = GuildRankData::RANK_MEMBER) {
  const Json guild = {{GUILD_ID, 7},
                      {GUILD_NAME, "Owls"},
                      {GUILD_INITIALS, "OWL"},
                      {GUILD_LEADER, "Fern"},
                      {GUILD_RECRUITMENT_STARS, 0},
                      {GUILD_MAXMEMBERS, 20},
                      {GUILD_NUMMEMBERS, 2},
                      {GUILD_NUM_APPLICATIONS, 0},
                      {GUILD_MEMBERPERMISSIONS, Json::array()},
                      {GUILD_SOLDIERPERMISSIONS, Json::array()},
                      {GUILD_OFFICERPERMISSIONS, Json::array()},
                      {GUILD_ANNOUNCEMENTS, "Hoot"},
                      {GUILD_ANNOUNCEMENTS_POST_DATE, 5000}};
  // The last seen date 0 lies before the guild's post date 5000, so by its dates the announcement
  // starts out unread.
  const Json member = {{GUILD_ID, 7},
                       {GUILD_RANK, rank},
                       {GUILD_RESOURCES_DONATED, 0},
                       {GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE, 0},
                       {GUILD_TREASURY_LAST_COLLECT, 0}};
  // A guild change comes in two shapes. This one carries both the guild and the membership; the
  // other one holds just GUILD_RANK, which changes the rank or, with RANK_NONE, ends the
  // membership.
  return {{GUILD_DATAOBJ, guild}, {GUILD_PLAYER_OBJ, member}};
}

// A list that contains a single active quest.
Json quest(int id, int progress = 0) {
  return Json::array({{{JOB_ID, id},
                       {JOB_PROGRESS, progress},
                       {JOB_ISLOOTED, false},
                       {JOB_BEEN_SEEN, true},
                       {JOB_IS_ACTIVE, true},
                       {JOB_CREATE_DATE, "2024-01-01 08:00:00"}}});
}

// A list that contains five seeds.
Json fiveSeeds() {
  // The tests count these seeds through MaterialBook::lookup(1), so the id and the type here must
  // keep naming that same material.
  return Json::array({{{ITEM_ID, 1}, {ITEM_TYPE, ItemRef::ITEM_TYPE_MATERIAL}, {ITEM_QTY, 5}}});
}

// A message that the server sends on its own.
struct Push {
  DALCAction action;
  Json data;
  // A plain function pointer can't hold captured values, so each check reads the player afresh
  // when it is called. An entry that keeps the default merely shows that the message can be
  // handled.
  bool (*hasArrived)() = [] { return true; };  // checks the effect, if the player's record shows it
};

// Lets a failed check in a loop over many messages name the action and the data that caused it.
std::ostream& operator<<(std::ostream& out, const Push& push) {
  return out << Name(push.action).text() << " " << push.data;
}

// Returns one message of each kind. Send them in this order, because some update earlier data.
std::vector<Push> allPushes() {
  const Json tomorrow = "2027-01-02 03:04:05";
  // Log in before building this list, because one entry reads player().id(). FRIEND_ADDED creates
  // the record that the checks for login, logout and unread chat dereference, so it must precede
  // them, and FRIEND_REMOVED must follow them. The building likewise needs the guild from the
  // GUILD_CHANGE before it. Values differ from step to step, such as 77 gold from the quest and
  // then 99 from the achievement, so that an earlier message can't satisfy a later check.
  return {
      {ChatDALC::GLOBAL_MESSAGE,
       {{CHARACTER_ID, fern}, {CHARACTER_NAME, "Fern"}, {CHAT_MESSAGE, "hi"}}},
      {ChatDALC::PRIVATE_MESSAGE,
       {{CHARACTER_ID, fern},
        {CHARACTER_NAME, "Fern"},
        {CHAT_PLAYER_CHAR_ID, fern},
        {CHAT_PLAYER_NAME, "Fern"},
        {CHAT_MESSAGE, "hi"}},
       [] { return player().getConversation(fern) != nullptr; }},
      {GameDALC::NOTIFICATION,
       {{CHARACTER_ID, fern},
        {CHARACTER_NAME, "Fern"},
        {NOTIFICATION_TYPE, GameNotification::TYPE_FRIEND_LOGIN},
        {NOTIFICATION_DATA, ""}},
       [] {
         // The ticker shows its messages one after another, so this text appears at once only if
         // no other message is ahead of it.
         const GameNotification& ticker = *Droskans::PROJECT()->notification();
         return ticker.child<TextField>("messageTxt").text() == "Fern has logged in";
       }},
      {GameDALC::SILENT_NOTIFICATION, {{NOTIFICATION_TYPE, GuildDALC::GUILD_BOOST_UPDATED}}},

      {FriendDALC::RECEIVE_REQUEST,
       {{FRIEND_CHARID, moss}, {FRIEND_NAME, "Moss"}},
       [] { return player().requests().size() == 1; }},
      {FriendDALC::FRIEND_ADDED,
       {{FRIEND_CHARID, fern},
        {FRIEND_NAME, "Fern"},
        {CHARACTER_PLAYER_ID, "F"},
        {FRIEND_LEVEL, 3},
        {GUILD_ID, 0},
        {FRIEND_ONLINE, false}},
       [] { return player().getFriendData(fern) != nullptr; }},
      {FriendDALC::FRIEND_LOGIN,
       {{CHARACTER_ID, fern}},
       [] { return player().getFriendData(fern)->online(); }},
      {FriendDALC::FRIEND_LOGOUT,
       {{CHARACTER_ID, fern}},
       [] { return player().getFriendData(fern)->offline(); }},
      {FriendDALC::FRIENDS_ONLINE,
       {{FRIEND_CHARID, {4, fern}}},
       [] { return player().getFriendData(fern)->online(); }},
      {ChatDALC::ONE_TO_ONE_MESSAGE,
       {{CHARACTER_ID, fern}, {MESSAGE_RECIPIENT, player().id()}},
       [] { return ChatNotificationManager::hasUnread(*player().getFriendData(fern)); }},
      {FriendDALC::FRIEND_REMOVED,
       {{CHARACTER_ID, fern}},
       [] { return player().getFriendData(fern) == nullptr; }},

      {GuildDALC::GUILD_CHANGE, guildMessage(),
       [] { return player().guildData() && player().guildData()->name == "Owls"; }},
      {GuildDALC::GUILD_BUILDING_CHANGE,
       {{GUILD_BUILDING,
         {{GUILD_BUILDING_TYPE, 1}, {GUILD_BUILDING_LEVEL, 3}, {GUILD_BUILDING_RESOURCES, 40}}}},
       [] { return player().getGuildBuildingData(1)->level() == 3; }},
      {GuildDALC::GUILD_CHANGE,
       {{GUILD_RANK, GuildRankData::RANK_NONE}},
       [] { return player().guildData() == nullptr; }},

      {JobDALC::UPDATE_PROGRESS,
       {{CHARACTER_LAST_DAILY_JOB_UPDATE, tomorrow}, {JOBS_UPDATED, quest(21, 2)}},
       [] { return player().jobs()->getActiveJob(21)->progress == 2; }},
      {JobDALC::LOAD_START_JOBS,
       {{CHARACTER_LAST_DAILY_JOB_UPDATE, tomorrow},
        {CHARACTER_JOBS_COMPLETE, Json::array({1})},
        {CHARACTER_JOBS_ACTIVE, quest(2)}},
       [] { return player().jobs()->getActiveJob(2) != nullptr; }},
      {JobDALC::NEXT_JOB,
       {{CHARACTER_LAST_DAILY_JOB_UPDATE, tomorrow},
        {CHARACTER_JOBS_COMPLETE, Json::array({1})},
        {CHARACTER_JOBS_ACTIVE, quest(3)}},
       [] { return player().jobs()->getActiveJob(3) != nullptr; }},
      {JobDALC::GET_LOOT,
       {{CHARACTER_GOLD, 77},
        {CHARACTER_CREDITS, 88},
        {CHARACTER_JOBS_COMPLETE, {1, 4}},
        {CHARACTER_JOBS_ACTIVE, Json::array()},
        {TEAM_ID, 3},
        {TEAM_PET_UIDS, Json::array({1})}},
       [] {
         // Quest 4 is checked because the earlier messages list just quest 1 as complete, so this
         // result can't be left over from them.
         return player().gold() == 77 && player().credits() == 88 &&
                player().jobs()->isJobComplete(4) && player().getTeam(3)->petUIDs().at(0) == 1;
       }},
      {JobDALC::DAILY_JOB_RESET,
       {{CHARACTER_LAST_DAILY_JOB_UPDATE, "2027-01-03 00:00:00"},
        {CHARACTER_JOBS_COMPLETE, {1, 4}},
        {CHARACTER_JOBS_ACTIVE, quest(101)}},
       [] { return player().jobs()->getActiveJob(101) != nullptr; }},
      {JobDALC::JOB_SLIDEOUT, {{JOB_ID, 1}}},

      {AchievementDALC::GET_REWARD,
       {{ACHIEVEMENT_ID, 1},
        {ACHIEVEMENT_PROGRESS, 5},
        {ACHIEVEMENT_RANK, 1},
        {CHARACTER_GOLD, 99}},
       [] { return player().gold() == 99; }},
      {MailDALC::NEW_MESSAGE, Json::object(),
       [] { return MenuScreen::current()->mailBtn().homePageIcon().indicatorVisible(); }},
      {CharacterDALC::NEW_STARTERPACK,
       {{STARTER_PACK_ID, 40}, {STARTER_PACK_STATUS, 0}, {STARTER_PACK_ENDTIME, 4e9}},
       [] { return player().starterPacks()->getPack(40) != nullptr; }},
      {BundleDALC::UPDATE_BUNDLES, {{BUNDLE_OBJ, Json::array()}}},
  };
}

// The helpers don't log in. Each test has to do so before it calls allPushes().
class Pushes : public MainScreen {
 protected:
  // Checks the effect as soon as push returns. A failure doesn't stop the test, so the remaining
  // messages are still sent and reported.
  void expectToTakeEffect(const Push& message) {
    push(message.action, message.data);
    EXPECT_TRUE(message.hasArrived()) << message;
  }

  // Sends one message per top-level field, each lacking just that field; nested fields stay
  // complete. FRIEND_ADDED with its six fields leads to six messages, and NEW_MESSAGE, whose data
  // is empty, to none. The field is erased from a copy, so the loop over the original stays valid.
  void sendWithoutEachField(const Push& message) {
    for (const auto& field : message.data.items()) {
      Json incomplete = message.data;
      incomplete.erase(field.key());
      push(message.action, incomplete);
    }
  }

  // Shows a transition that ends by itself.
  static void startTransition() {
    Droskans::CONTAINER()->addToLayer(make<TransitionScreen>(), GameContainer::LAYER_TRANSITION);
  }

  // Closing one window can make room for the next, so this repeats until no dialog is left. The
  // short wait gives a following window time to open before the loop looks again.
  void closeAllWindows() {
    while (DialogManager::getLastDialog()) {
      DialogManager::clearDialogs();
      game.wait(100);
    }
  }

  // Returns everything that the pushes change.
  Json whatPlayerSees() {
    // A single Json value lets a test compare the state before and after in one step. The player
    // must be in a guild, because the name is read without a check for null.
    return {{"gold", player().gold()},
            {"friends", player().friends().size()},
            {"friend requests", player().requests().size()},
            {"guild", player().guildData()->name},
            {"quests", player().jobs()->activeJobs().size()},
            {"completed quests", player().jobs()->completeJobs().size()},
            {"new mail", game.has("Mail/badge")},
            {"news", game.has("GameNotification")}};
  }
};

TEST_F(Pushes, TakeEffectOnHomePage) {
  game.login("veteran");

  // The list that allPushes() returns lives until the loop ends, so the references to its messages
  // stay valid.
  for (const Push& message : allPushes()) expectToTakeEffect(message);

  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(Pushes, TakeEffectDuringTransition) {
  game.login("veteran");

  for (const Push& message : allPushes()) {
    // Each message gets a transition of its own, since one that was started before the loop could
    // end before the last message is sent.
    startTransition();
    expectToTakeEffect(message);
  }

  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(Pushes, TakeEffectDuringBattle) {
  game.login("veteran");
  startBattle();
  game.until("BattleScreen");

  for (const Push& message : allPushes()) expectToTakeEffect(message);

  // No message may throw the player out of the battle.
  EXPECT_TRUE(game.has("BattleScreen"));
  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(Pushes, ChangeNothingIfTheyContainAnError) {
  game.login("veteran");
  const Json before = whatPlayerSees();

  // The reference isn't const because the loop adds an error to the message. This changes nothing
  // for other tests, as each call of allPushes() builds a new list.
  for (Push& message : allPushes()) {
    push(message.action, {{ACTION_ERROR, ErrorCode::LOGIN_ERROR}});
    message.data[ACTION_ERROR] = ErrorCode::LOGIN_ERROR;
    // The second message has an error next to complete, valid data. A handler that read the data
    // without looking for the error first would pass with the bare error above, but change the
    // player here.
    push(message.action, message.data);
  }

  EXPECT_EQ(whatPlayerSees(), before);
  EXPECT_THAT(game.unseenFlaws(), IsEmpty());
}

TEST_F(Pushes, WithMissingFieldsBreakNothing) {
  game.login("veteran");

  for (const Push& message : allPushes()) {
    sendWithoutEachField(message);
    // The complete message follows its damaged versions and must still work. It also restores what
    // later entries need, such as the friend record.
    expectToTakeEffect(message);
  }

  // Windows that the messages have opened could cover the button. Reaching the map afterwards
  // shows that the menu still responds.
  closeAllWindows();
  game.click("storyBtn");
  game.until("ZonePage");
}

// These messages contain only the items, not the quest or the achievement that was completed.
TEST_F(Pushes, WithMissingFieldsLoseNoReward) {
  game.login("veteran");
  const Record<ItemRef> seed = MaterialBook::lookup(1);
  // The test compares with the stock at login, so it doesn't depend on how many seeds the account
  // owns. With 3 seeds, the two messages must lead to 8 and then 13.
  const int before = player().getItemQty(seed);

  push(JobDALC::GET_LOOT, {{ITEM_LIST, fiveSeeds()}});
  EXPECT_EQ(player().getItemQty(seed), before + 5);

  push(AchievementDALC::GET_REWARD, {{ITEM_LIST, fiveSeeds()}});
  EXPECT_EQ(player().getItemQty(seed), before + 5 + 5);
}

// Completes quests, which the server reports together with their rewards.
class CompletedQuests : public MainScreen {
 protected:
  // These ids must exist in the quest catalogue and keep their kinds: the popup for quest 1 waits
  // for a transition, the one for quest 4 opens at once, and 101 is a daily task.
  enum { BATTLE_QUEST = 1, QUEST = 4, NEXT_QUEST = 5, DAILY_TASK = 101 };

  // The message replaces whole lists: no quest stays active, and the given ones are all that count
  // as completed.
  void complete(const std::vector<int>& quests, const Json& rewards = Json::array()) {
    push(JobDALC::GET_LOOT, {{CHARACTER_JOBS_ACTIVE, Json::array()},
                             {CHARACTER_JOBS_COMPLETE, quests},
                             {ITEM_LIST, rewards}});
  }

  // Looks inside the popup for an element that bears the name of the material from fiveSeeds().
  bool showSeeds() { return game.has("JobCompletePopup/" + MaterialBook::lookup(1)->name()); }

  // Sends the event that marks the end of a transition instead of playing one, then leaves a
  // second for a postponed popup to open.
  void endTransition() {
    Droskans::CONTAINER()->dispatch(event::transitionEnd);
    game.wait(1000);
  }
};

TEST_F(CompletedQuests, AreShownAfterBattle) {
  // The account must start without completed quests, or those in the message might not count as
  // newly completed. This has to happen before the login loads the account.
  setValue("veteran", CHARACTER_JOBS_COMPLETE, Json::array());
  game.login("veteran");
  startBattle();
  game.until("ability0");

  complete({QUEST, NEXT_QUEST});
  // The wait gives a popup that wrongly opens in battle the time to appear; without it, the next
  // check could pass too early.
  game.wait(1000);
  EXPECT_FALSE(game.has("JobCompletePopup"));

  finishBattle();
  game.until("JobCompletePopup#2");  // there is one for each quest
}

TEST_F(CompletedQuests, DoNotCoverStartOfBattle) {
  setValue("veteran", CHARACTER_JOBS_COMPLETE, Json::array());
  game.login("veteran");

  startBattle();
  // Here the message arrives while the battle is still being opened, so the popup has to be held
  // back even before the abilities are on the screen.
  complete({QUEST});

  game.until("ability0");
  EXPECT_FALSE(game.has("JobCompletePopup"));
}

TEST_F(CompletedQuests, AreShownAtOnceOutsideOfBattles) {
  game.login("newcomer");

  complete({QUEST});

  // There is no wait before this check, so the popup must open while the message is being handled.
  EXPECT_EQ(text("JobCompletePopup/jobNameText"), JobBook::lookup(QUEST)->name());
}

// The player has just won a battle, so the transition to the map must come first.
TEST_F(CompletedQuests, AreShownLaterIfTheyAskForBattle) {
  game.login("newcomer");

  complete({BATTLE_QUEST});
  EXPECT_FALSE(game.has("JobCompletePopup"));

  endTransition();
  EXPECT_EQ(text("JobCompletePopup/jobNameText"), JobBook::lookup(BATTLE_QUEST)->name());
}

// Daily tasks have a banner instead, for which the server sends another message.
TEST_F(CompletedQuests, AreNotShownIfTheyAreDailyTasks) {
  game.login("newcomer");

  complete({DAILY_TASK});
  // This is the event that releases a postponed popup, so its absence afterwards means that there
  // is none, not that it is late.
  endTransition();

  EXPECT_FALSE(game.has("JobCompletePopup"));
}

TEST_F(CompletedQuests, ShowReceivedItems) {
  game.login("newcomer");

  // With a single quest, the received items can belong to no other, so the popup shows them.
  complete({QUEST}, fiveSeeds());

  EXPECT_TRUE(showSeeds());
}

// The server doesn't say which of several quests had which reward, so the game shows what the
// catalogue lists for each quest.
TEST_F(CompletedQuests, ShowListedRewardsIfThereAreSeveralQuests) {
  game.login("newcomer");

  complete({QUEST, BATTLE_QUEST}, fiveSeeds());

  EXPECT_TRUE(game.has("JobCompletePopup"));
  // This holds only as long as the catalogue lists no seeds for the quest in the popup.
  EXPECT_FALSE(showSeeds());
}

// The game remembers what the player has bought today.
TEST_F(CompletedQuests, ForgetBoughtSummonsOnlyAtDailyReset) {
  game.login("newcomer");
  player().jobs()->boughtSummons = true;

  // This message replaces the quest lists just as the daily reset below does, so the flag must
  // depend on the action and not on the lists.
  complete({QUEST});
  EXPECT_TRUE(player().jobs()->boughtSummons);

  push(JobDALC::DAILY_JOB_RESET,
       {{CHARACTER_JOBS_ACTIVE, Json::array()}, {CHARACTER_JOBS_COMPLETE, Json::array()}});
  EXPECT_FALSE(player().jobs()->boughtSummons);
}

TEST_F(CompletedQuests, SlideInBrieflyIfServerAsksForBanner) {
  constexpr int anyQuest = 1;
  game.login("veteran");
  push(JobDALC::JOB_SLIDEOUT, {{JOB_ID, anyQuest}});
  // The banner starts completely to the left of the screen: with a width of 300, x is -300. It
  // must reach 0 within 1.1 seconds and be gone 2.1 seconds later.
  const double outside = -game.find("QuestCompleteSlideOut").width();
  EXPECT_EQ(game.find("QuestCompleteSlideOut").x(), outside);

  game.wait(1100);
  EXPECT_EQ(game.find("QuestCompleteSlideOut").x(), 0);

  game.wait(2100);
  EXPECT_FALSE(game.has("QuestCompleteSlideOut"));
}

// The line at the top of the screen that shows short messages.
class Ticker : public MainScreen {
 protected:
  static GameNotification& ticker() { return *Droskans::PROJECT()->notification(); }
  std::string shownText() { return text("GameNotification/messageTxt"); }

  // Returns the paths of all texts on the screen that the ticker covers.
  static std::vector<std::string> coveredTexts() {
    std::vector<std::string> covered;
    // The strip is measured rather than the whole ticker, whose text can be much wider than the
    // part that is shown.
    const Rect strip = Sight::shownBox(ticker().child("strip"));
    Sight::eachVisible(*Droskans::STAGE(), [&](DisplayObject& object) {
      const auto* field = dynamic_cast<TextField*>(&object);
      const bool hasText = field && !field->text().empty();
      // The ticker's own text would always count as covered, so it is left out, as are texts that
      // can't be reached on the screen, for example because a window lies over them.
      if (!hasText || ticker().contains(field) || !Sight::reach(object)) return;

      // The box of a text field includes blank space around the letters, which the strip may
      // overlap. The margin is scaled to match the box on the screen: a text height of 20 at a
      // stage scale of 2 gives 0.15 * 20 * 2 = 6, and the box shrinks by that.
      const double emptyMargin = 0.15 * field->textHeight() * Droskans::STAGE_SCALE();
      const Rect letters = Sight::shownBox(object).grown(-emptyMargin);
      if (letters.intersects(strip)) covered.push_back(Sight::pathOf(object));
    });
    return covered;
  }
};

TEST_F(Ticker, ShowsMarkupInNameAsText) {
  game.login("veteran");

  // The name arrives with its angle brackets escaped. They must appear as plain characters and not
  // make the name bold.
  ticker().addToQueue(fern, "&lt;b&gt;Fern", GameNotification::TYPE_FRIEND_LOGIN);

  EXPECT_EQ(shownText(), "<b>Fern has logged in");
}

// Otherwise, players could add a line that seems to come from somebody else.
TEST_F(Ticker, IgnoresLineBreakInName) {
  game.login("veteran");

  ticker().addToQueue(fern, "Fern<br>Admin", GameNotification::TYPE_FRIEND_LOGIN);

  EXPECT_EQ(shownText(), "Fern Admin has logged in");
}

TEST_F(Ticker, ShowsMessagesOneAfterAnother) {
  // This must outlast one message but not two: after the first wait, the second message still has
  // to be on the screen.
  constexpr double longEnough = 15'000;  // milliseconds, for a message of this length
  game.login("veteran");
  ticker().addToQueue(fern, "Fern", GameNotification::TYPE_FRIEND_LOGIN);
  // The score is sent as bare digits; the ticker adds the separator for thousands.
  ticker().addToQueue(fern, "Fern", GameNotification::TYPE_PVE_EVENT_HIGHEST, "12345");
  EXPECT_EQ(shownText(), "Fern has logged in");

  game.wait(longEnough);
  EXPECT_EQ(shownText(), "Fern now has the highest Gauntlet run with 12,345 points!");

  game.wait(longEnough);
  EXPECT_FALSE(ticker().visible());
}

TEST_F(Ticker, DoesNotAnnounceUnknownItem) {
  const char* unknownItem = "9999,2";  // id and type
  game.login("veteran");

  ticker().addToQueue(fern, "Fern", GameNotification::TYPE_ITEM_OBTAIN, unknownItem);

  EXPECT_FALSE(ticker().visible());
}

TEST_F(Ticker, StaysHiddenIfPlayerWantsNoBroadcasts) {
  game.login("veteran");

  Droskans::SAVE_STATE().setReducedNotifications(true);
  ticker().addToQueue(fern, "Fern", GameNotification::TYPE_FRIEND_LOGIN);
  EXPECT_FALSE(ticker().visible());

  // The same message appears once the setting is off again, which proves that nothing else had
  // hidden it.
  Droskans::SAVE_STATE().setReducedNotifications(false);
  ticker().addToQueue(fern, "Fern", GameNotification::TYPE_FRIEND_LOGIN);
  EXPECT_TRUE(ticker().visible());
}

// A message that is wider than the screen, and is shown for a minute.
class LongTickerMessage : public Ticker {
 protected:
  // The message is already running when a test begins, so each test has to finish its checks
  // within that minute.
  LongTickerMessage() {
    game.login("veteran");
    // The parentheses matter: they ask for 2000 copies of the letter, while braces would be read
    // as a list of characters.
    const std::string message(2000, 'W');
    ticker().addToQueue(0, "", GameNotification::TYPE_GLOBAL_MESSAGE, message);
  }

  // The wait lets a newly opened page settle. The ticker must be visible, or the search for
  // covered texts would prove nothing.
  void expectNoCoveredText() {
    game.wait(1000);
    EXPECT_TRUE(ticker().visible());
    EXPECT_THAT(coveredTexts(), IsEmpty());
  }
};

TEST_F(LongTickerMessage, CoversNoTextOnPages) {
  for (int page : {Page::PAGE_HOME, Page::PAGE_SHOP, Page::PAGE_EVENTS, Page::PAGE_GUILD}) {
    // Names the page in a failure, as all pages share the same check.
    SCOPED_TRACE(page);
    menu().setPage(page);
    expectNoCoveredText();
  }
}

TEST_F(LongTickerMessage, CoversNoTextInRosterAndProfile) {
  game.click("Heroes");
  expectNoCoveredText();

  game.click("DroskTile\"Aurorix\"");
  expectNoCoveredText();
}

TEST_F(LongTickerMessage, CoversNoTextInInventory) {
  game.click("Heroes");
  game.click("inventoryBtn");

  expectNoCoveredText();
}

TEST_F(LongTickerMessage, CoversNoTextInListOfQuests) {
  game.click("HomePageQuestButton/button");

  expectNoCoveredText();
}

TEST_F(LongTickerMessage, CoversNoTextInBattle) {
  startBattle();
  game.until("ability0");

  expectNoCoveredText();
}

TEST_F(LongTickerMessage, LetsClicksThrough) {
  // Makes sure that the ticker is there; a missing one would let clicks through as well.
  game.expect("GameNotification");

  const auto clickablePoint = Sight::reach(ticker());
  EXPECT_FALSE(clickablePoint);
}

// Lets a player without a guild join one.
class JoinedGuild : public Ticker {
 protected:
  JoinedGuild() {
    // A bare page takes the place of the real guild page, so the tests can open it without its
    // contents.
    openers().pages[Page::PAGE_GUILD] = [] {
      return make<Page>(Page::PAGE_GUILD, PageOptions{.windowed = false});
    };
    // The account has to lose its guild before the login. Otherwise, the message below would be a
    // change for a member and not the start of a membership.
    tellServer("guild veteran none");
    game.login("veteran");
    push(GuildDALC::GUILD_CHANGE, guildMessage());
  }

  // Equal dates count as read: 0 against 5000 is unread, 5000 against 5000 is not.
  static bool hasUnreadAnnouncement() {
    const double lastSeen = player().guildPlayerData()->lastAnnouncementSeen;
    return lastSeen < player().guildData()->announcementUpdate_DtTm;
  }
};

TEST_F(JoinedGuild, IsAnnounced) {
  EXPECT_EQ(shownText(), "You are now a member of the League Owls!");
}

TEST_F(JoinedGuild, AnnouncesNewRank) {
  push(GuildDALC::GUILD_CHANGE, guildMessage(GuildRankData::RANK_OFFICER));

  // The news of joining may still occupy the ticker, so the test waits for the rank to get its
  // turn.
  game.until("GameNotification", "Your League rank is now");
}

// The dates in this message say that the player has read the announcement, but its text is new.
TEST_F(JoinedGuild, MarksNewAnnouncementAsUnread) {
  Json message = guildMessage();
  message[GUILD_DATAOBJ][GUILD_ANNOUNCEMENTS] = "Raid at dusk";
  message[GUILD_DATAOBJ][GUILD_ANNOUNCEMENTS_POST_DATE] = 5000;
  message[GUILD_PLAYER_OBJ][GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE] = 5000;

  push(GuildDALC::GUILD_CHANGE, message);

  // By the dates in the message, 5000 < 5000 is false. The result can be true only if the game
  // reacts to the changed text and adjusts a date itself.
  EXPECT_TRUE(hasUnreadAnnouncement());
}

TEST_F(JoinedGuild, LeadsHomeWhenPlayerHasToLeave) {
  game.click("guildBtn");

  // A rank that keeps the player in the guild must not close the page, although this message
  // contains no guild either.
  push(GuildDALC::GUILD_CHANGE, {{GUILD_RANK, GuildRankData::RANK_SOLDIER}});
  EXPECT_EQ(menu().pageID(), Page::PAGE_GUILD);

  push(GuildDALC::GUILD_CHANGE, {{GUILD_RANK, GuildRankData::RANK_NONE}});
  EXPECT_EQ(menu().pageID(), Page::PAGE_HOME);
}

TEST_F(Pushes, DoNotKeepLoadingWindowOpenForever) {
  game.login("veteran");
  DialogManager::showLoading();  // the session ends if there is no answer for a minute

  game.skip(30'000);
  push(ChatDALC::GLOBAL_MESSAGE, {{CHAT_MESSAGE, "hi"}});
  // By now 61 seconds have passed since the loading window opened, but just 31 since the chat
  // message. If that message counted as an answer, the session would still be running.
  game.skip(31'000);

  game.expect("RevampedDialogWindow", "disconnected");
}

// Checks that nothing of a player remains in memory.
class EndedSession : public MainScreen {
 protected:
  // Does nothing itself. It exists so that the test can observe when the game lets go of it.
  struct Processor : EventProcessor {
    void enterEvent(const Occurrence&, int) override {}
    void showEventLeaderboard(const Occurrence&, const EventPlayerInfo&) override {}
  };

  EndedSession() {
    game.login("veteran");
    const auto created = make<Processor>();
    // The member is a weak reference, and the owning one ends with this constructor. From then on,
    // the processor lives only as long as the game holds it.
    processor = created;
    EventDALC::setEventProcessor(created);
    session.emplace(PlayerSession::owner());
  }

  void expectNothingToRemain() {
    EXPECT_FALSE(processor);
    EXPECT_FALSE(session->alive());
    EXPECT_FALSE(MenuPushes::of<JobPushes>());
  }

  Weak<EventProcessor> processor;
  // Optional because there is no session to bind to until the constructor has logged in.
  std::optional<Bond> session;
};

TEST_F(EndedSession, LeavesNothingAfterLogout) {
  game.key("F9");
  game.until("CharacterLoginWindow");

  expectNothingToRemain();
}

TEST_F(EndedSession, LeavesNothingAfterLostConnection) {
  // The game must have cleaned up by the time it tells the player about the lost connection.
  tellServer("drop");
  game.until("RevampedDialogWindow");

  expectNothingToRemain();
}

// The windows that open after a login: the daily reward, and then unfinished purchases. Counts how
// often the game looks for such purchases.
class FirstWindows : public MainScreen {
 protected:
  FirstWindows() {
    openers().dailyRewards = [](const ItemList&) { return standIn("dailyReward"); };
    openers().restorePurchases = [this] {
      ++purchaseChecks;
      return nullptr;
    };
  }

  void loginWithDailyReward() {
    // An old date makes the next reward due. It must be set before the login, when the game asks
    // for it.
    setValue("veteran", CHARACTER_DAILY_TIME, longAgo);
    game.login("veteran", {.keepWindows = true});
  }

  // Returns the date of the last daily reward that the server has given to the player.
  Json& lastRewardDate() { return game.account("veteran").state()[CHARACTER_DAILY_TIME]; }

  // Gives the player another daily reward. The game requests it after the next transition to the
  // main screen.
  void receiveDailyReward() {
    // The reference leads into the server's own record, so this changes the account directly,
    // without a message to the game.
    lastRewardDate() = longAgo;
    menu().onTransitionComplete();
    game.wait(2000);
    // A changed date proves that the server has given the reward. If this fails, it ends just this
    // helper, not the calling test.
    ASSERT_NE(lastRewardDate(), longAgo);
  }

  void skipFirstHalfOfTutorial(const std::string& account) {
    Json& firstHalf = game.account(account).state()[TUTORIAL_ALL_RAILS][0];
    firstHalf[TUTORIAL_IS_COMPLETED] = true;
  }

  static constexpr const char* longAgo = "2024-01-01 08:00:00";
  int purchaseChecks = 0;
};

TEST_F(FirstWindows, CheckPurchasesAfterDailyRewardHasClosed) {
  loginWithDailyReward();
  game.until("dailyReward");
  EXPECT_EQ(purchaseChecks, 0);

  Util::removeObject(&game.find("dailyReward"));
  game.wait(100);
  EXPECT_EQ(purchaseChecks, 1);
}

TEST_F(FirstWindows, CheckPurchasesEvenWithoutDailyReward) {
  game.login("veteran");  // who has already had today's reward

  EXPECT_EQ(purchaseChecks, 1);
}

TEST_F(FirstWindows, CheckPurchasesEvenIfDailyRewardIsRejected) {
  // The refusal has to be prepared before the login, because the game requests the reward during
  // it.
  refuseNext(game.server(), CharacterDALC::DAILY_REWARD, ErrorCode::ERROR_CLAIMING_DAILY_REWARD);

  loginWithDailyReward();
  game.wait(1000);

  EXPECT_EQ(purchaseChecks, 1);
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(FirstWindows, ShowNewDailyRewardOnlyAfterBattle) {
  game.login("veteran");
  startBattle();
  game.until("BattleScreen");

  receiveDailyReward();
  // The helper has confirmed that the server gave the reward, so the window must be postponed here
  // and not lost.
  EXPECT_FALSE(game.has("dailyReward"));

  finishBattle();
  game.until("dailyReward");
}

TEST_F(FirstWindows, StayAwayDuringTutorial) {
  skipFirstHalfOfTutorial("newcomer");  // the second half begins on the map

  game.login("newcomer", {.keepWindows = true});
  game.wait(2000);

  EXPECT_TRUE(game.has("ZonePage"));
  EXPECT_FALSE(game.has("dailyReward"));
  EXPECT_EQ(purchaseChecks, 0);
}

// The game receives a calendar without rewards. This class has a server of its own, because the
// test changes a data file there.
class EmptyCalendar : public FirstWindows {
 protected:
  EmptyCalendar() { tellServer("spoil DailyBook.xml <x/>"); }
};

TEST_F(EmptyCalendar, LosesNoDailyReward) {
  loginWithDailyReward();
  game.wait(1000);
  ASSERT_NE(lastRewardDate(), longAgo) << "the server hasn't given a reward";

  // The server has booked the reward even though the calendar lists none, so the audit must find
  // it in the game as well.
  EXPECT_NO_THROW(game.audit()) << "the reward is missing in the game";
}

// At midnight, the calendar opens again with the next reward. Players can only close it by claiming
// that reward.
TEST_F(MainScreen, DailyRewardCanBeClaimedAtMidnight) {
  // The clock starts 20 seconds before midnight, so the wait for the claim button below runs into
  // the new day.
  tellServer("clock 2026-12-27 23:59:40");
  game.login("veteran");
  game.click("More");
  game.click("dailyRewardsBtn");
  game.until("currentClaimBtn");

  game.click("currentClaimBtn");
  game.click("RevampedItemListWindow/closeBtn");

  game.gone("DailyRewardsWindow");
}

// The game asks for a rating when an account is some days old.
class RatingRequest : public MainScreen {
 protected:
  RatingRequest() { setValue("veteran", CHARACTER_CREATE_TIME, "2024-01-01 08:00:00"); }

  void loginOn(int platform) {
    // The platform is a start parameter, so choosing it takes a restart and a new login.
    game.restart({{"platform", std::to_string(platform)}});
    game.login("veteran", {.keepWindows = true});
    game.wait(2000);
  }
};

TEST_F(RatingRequest, AppearsOnPhones) {
  loginOn(AppInfo::PLATFORM_ANDROID);

  EXPECT_TRUE(game.has("RevampedGameRatingWindow"));
  game.check();
}

TEST_F(RatingRequest, DoesNotAppearOnWebsite) {
  loginOn(AppInfo::PLATFORM_LOCAL);

  EXPECT_FALSE(game.has("RevampedGameRatingWindow"));
}

TEST_F(RatingRequest, AppearsOnlyOnce) {
  loginOn(AppInfo::PLATFORM_ANDROID);

  // This restarts the game, so the earlier request must be remembered beyond a single run.
  loginOn(AppInfo::PLATFORM_ANDROID);

  EXPECT_FALSE(game.has("RevampedGameRatingWindow"));
}

// The window that asks for a rating. Records the address that opens in the browser.
class RatingWindow : public MainScreen {
 protected:
  RatingWindow() {
    loginOnPhone();
    // Installs the recorder and keeps the previous handler in one step, so that the destructor can
    // put it back.
    browser = std::exchange(standInBrowser, [this](const std::string& url) { opened = url; });
  }
  // The recorder points to this fixture, so it must not stay installed once the fixture is gone.
  ~RatingWindow() override { standInBrowser = browser; }

  void rate(const char* star) {
    DialogManager::showDialog(make<RevampedGameRatingWindow>());
    game.click(star);
  }

  std::function<void(const std::string& url)> browser;
  std::string opened;
};

TEST_F(RatingWindow, SendsOnlySatisfiedPlayersToAppStore) {
  // The limit lies between three and four stars: three lead to the support page, four to the
  // store.
  rate("star3");
  EXPECT_EQ(opened, AppInfo::SUPPORT_URL());

  rate("star4");
  EXPECT_EQ(opened, AppInfo::ANDROID_APP_URL());
  EXPECT_FALSE(DialogManager::hasPopup());
  EXPECT_TRUE(Droskans::SAVE_STATE().rated());
}

}  // namespace
