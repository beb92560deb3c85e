#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/FriendDALC.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/utility/SaveState.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "tests/SharedServer.h"
#include "ui/character/CharacterPublicProfileWindow.h"
#include "ui/character/LoginWindows.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/support/RevampedSupportFAQWindow.h"
#include "ui/support/RevampedSupportTicketWindow.h"

namespace {

using namespace EsConstants;

struct Account : SharedServer {
  void fill(const std::string& path, const std::string& text) {
    game.aim(path);
    field(path).setText(text);
  }

  void logOut() {
    game.key("F9");
    game.until("CharacterLoginWindow");
  }

  // Renames the player, who pays this many diamonds.
  void rename(const std::string& name, int price) {
    fill("nameTxt", name);
    game.click("saveNameBtn");
    game.expect("RevampedDialogWindow", "costs " + std::to_string(price) + " Diamonds");
    game.click("yesBtn");
    game.wait(300);
  }
};

// All tests of a class share one game, which isn't restarted. Each test begins without open
// windows.
class SharedAccount : public PlayTest {
 protected:
  static void TearDownTestSuite() { shared.reset(); }

  SharedAccount() : PlayTest(shared) {}
  ~SharedAccount() override {
    DialogManager::clearDialogs();
    game.wait(600);  // otherwise the next click could count as the second of a double click
  }

  void fill(const std::string& path, const std::string& text) {
    game.aim(path);
    field(path).setText(text);
  }

  void openTicket(int type = SupportTicketWindowContent::TYPE_OTHER) {
    DialogManager::showDialog(make<RevampedSupportTicketWindow>(type));
  }
  void sendTicket(int type, const std::string& description) {
    DialogManager::clearDialogs();
    openTicket(type);
    fill("descTxt", description);
    game.click("sendBtn");
  }

  // Opens the window for frequently asked questions, which loads them from this file.
  void openFaq(const std::string& file) {
    DialogManager::clearDialogs();
    game.server().content().put("/SupportFAQ.xml", file);
    DialogManager::showDialog(make<RevampedSupportFAQWindow>());
  }

  static inline std::shared_ptr<Driver> shared;
};

// Support tickets and frequently asked questions, which are also available before login.
struct Support : SharedAccount {
  static void SetUpTestSuite() {
    shared = std::make_shared<Driver>();
    shared->until("playBtn");
  }

  // Returns the fields of the ticket that the website has received last.
  localserver::Json latestTicket() {
    localserver::Json latest;
    for (const auto& [id, ticket] : game.server().accounts.shelf("tickets").all()) latest = ticket;
    return latest;
  }
};

// A player without a guild, who can't invite anybody to one.
struct LoggedIn : SharedAccount {
  static void SetUpTestSuite() {
    shared = std::make_shared<Driver>();
    shared->server().control("guild veteran none");
    shared->login("veteran");
  }
};

// A computer without a web browser.
struct NoBrowser {
  NoBrowser() { setenv("PATH", "/nowhere", 1); }
  ~NoBrowser() {
    setenv("PATH", path.c_str(), 1);
    standInBrowser = browser;
  }

  const std::string path = std::getenv("PATH");
  const std::function<void(const std::string&)> browser = std::exchange(standInBrowser, nullptr);
};

}  // namespace

TEST_F(Account, NewPlayerMustChooseValidName) {
  const char* nameOfVeteran = "rowan";
  const struct {
    std::string name, message;
  } cases[] = {{"", "Please enter a name."},
               {"idiot", "Please choose another name."},
               {nameOfVeteran, ErrorCode::getErrorMessage(ErrorCode::NAME_IN_USE)}};
  game.login("newcomer", {.keepWindows = true});
  game.check();

  for (const auto& [name, message] : cases) {
    fill("nameTxt", name);
    game.click("saveBtn");
    dismiss(message);
    EXPECT_EQ(player().name(), "");
  }
}

TEST_F(Account, NameFieldIgnoresSpacesAndPunctuation) {
  game.login("newcomer", {.keepWindows = true});

  game.click("nameTxt");
  game.type("Ha ley!");
  game.key("ENTER");
  game.wait(300);

  EXPECT_EQ(player().name(), "Haley");
}

// On this platform, new players only choose a name, because the platform already knows them.
TEST_F(Account, NameWindowCannotBeClosed) {
  game.restart({{"platform", std::to_string(AppInfo::PLATFORM_STEAM)}, {"userID", "nobody7"}});
  game.until("playBtn");
  game.wait(1500);
  game.click("playBtn");
  game.until("RevampedCharacterCustomizeWindow");
  game.wait(800);
  game.gone("RevampedCharacterCustomizeWindow/closeBtn");

  game.key("F1");  // the back key
  game.wait(1500);

  game.expect("RevampedCharacterCustomizeWindow");
}

TEST_F(Account, MessageTakesKeyboardFocusFromLoginForm) {
  game.click("playBtn");
  game.until("CharacterLoginWindow");
  game.wait(500);
  game.type("fern");
  game.key("ENTER");  // without a password
  game.wait(100);

  game.type("unheard");
  game.key("ENTER");

  dismiss("Please enter a password");
  game.gone("RevampedDialogWindow");  // the second Enter hasn't opened another message
  game.expect("CharacterLoginWindow/emailTxt", "fern");
}

TEST_F(Account, EmailOfNewAccountCanBeTypedAtOnce) {
  game.click("playBtn");
  game.until("CharacterLoginWindow");

  game.click("createBtn");
  game.wait(500);
  game.type("hazel");

  game.expect("CharacterCreateWindow/emailTxt", "hazel");
}

TEST_F(Account, EmailCanBeTypedAtOnceAfterFailedLogin) {
  game.click("playBtn");
  game.until("CharacterLoginWindow");
  fill("CharacterLoginWindow/emailTxt", "fern");
  game.click("passwordTxt");
  game.type("wrong");
  game.key("ENTER");

  game.click("RevampedDialogWindow/closeBtn");
  game.wait(1000);
  game.type("ivy");

  game.expect("CharacterLoginWindow/emailTxt", "ivy");
}

TEST_F(LoggedIn, RenamingRejectsUnsuitableNames) {
  game.click("More");
  game.click("playerInfoBtn");

  for (const auto& [name, message] : {std::pair("", "Please enter a name."),
                                      {"ROWAN", "This is already your name."},
                                      {"DEVon", "reserved for our team"},
                                      {"idiot", "Please choose another name."}}) {
    fill("nameTxt", name);
    game.click("saveNameBtn");
    dismiss(message);
  }
}

// The first new name has the lowest of the prices, and all later ones have the next price.
struct Renaming : Account {
  Renaming() {
    game.server().data.put("ServiceBook.xml", R"(<x><services>
      <service id="1" name="b" type="name_change" costCredits="70"/>
      <service id="2" name="a" type="name_change" costCredits="30"/></services></x>)");
  }
};

TEST_F(Renaming, IsCheapOnlyOnce) {
  game.login("veteran");
  game.click("More");
  game.click("playerInfoBtn");
  const int diamonds = player().credits();

  // A failed attempt costs nothing and doesn't count.
  refuseNext(game.server(), ErrorCode::BUNDLE_SOLDOUT);
  rename("Devon", 30);
  dismiss("sold out");

  rename("Devon", 30);
  rename("Ash", 70);
  rename("Elm", 70);

  EXPECT_EQ(player().name(), "Elm");
  EXPECT_EQ(player().credits(), diamonds - 30 - 70 - 70);
}

TEST_F(LoggedIn, RenamingIsDisabledWhilePriceIsUnknown) {
  game.click("More");

  // The price depends on the number of earlier names, which the window requests.
  refuseNext(game.server(), ErrorCode::BUNDLE_SOLDOUT);
  game.click("playerInfoBtn");
  dismiss("sold out");

  game.expectGreyed("saveNameBtn");
}

TEST_F(LoggedIn, OwnProfileOffersNeitherFriendshipNorInvitation) {
  DialogManager::showPublicProfile(player().id());

  game.expectGreyed("addFriendBtn");
  game.expectGreyed("guildInviteBtn");
  game.check();
}

TEST_F(LoggedIn, OwnProfileShowsTimeSinceLogin) {
  game.skip(130'000);

  DialogManager::showPublicProfile(player().id());

  game.expect("loginTxt", "Minutes");
}

TEST_F(LoggedIn, ClickOnPetInProfileOpensPet) {
  DialogManager::showPublicProfile(player().id());

  game.click("PetPortrait#1");

  game.expect("PetInfoWindow");
}

TEST_F(LoggedIn, ProfileShowsGuildAndEventOfOtherPlayer) {
  CharProfileData ivy{.charID = 77, .name = "Ivy", .playerID = "K77", .guildName = "Owls"};
  ivy.pvpEventInfo = EventPlayerInfo{.rank = 1200, .points = 34567};

  DialogManager::showDialog(make<CharacterPublicProfileWindow>(ivy));

  game.expect("guildTxt", "Owls");
  game.expect("rankTxt", "1,200");
  game.expect("pointsTxt", "34,567");
  game.expect("addFriendBtn", "Add Friend");
  game.expectGreyed("guildInviteBtn");
}

TEST_F(LoggedIn, ProfileClosesWhenPlayerHasRemovedFriend) {
  const CharProfileData ivy{.charID = 77, .name = "Ivy"};
  DialogManager::showDialog(make<CharacterPublicProfileWindow>(ivy));
  ASSERT_TRUE(DialogManager::hasPopup());

  FriendDALC::raise(FriendDALCEvent::REMOVE_FRIEND);

  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(LoggedIn, SupportTicketShowsCurrentName) {
  const std::string oldName = player().name();
  player().setName("Ash");

  openTicket();

  game.expect("playerNameTxt", "Ash");
  player().setName(oldName);
}

TEST_F(LoggedIn, ReplyAddressOfTicketDoesNotReplaceLogInEmail) {
  openTicket();

  fill("emailTxt", "elsewhere@example.org");
  fill("descTxt", "Help");
  game.click("sendBtn");
  dismiss("Your ticket number is");

  EXPECT_EQ(Droskans::SAVE_STATE().replyAddress(), "elsewhere@example.org");
  EXPECT_EQ(Droskans::SAVE_STATE().email(), "veteran@local.test");
}

TEST_F(Account, LogOutForgetsLogIn) {
  game.login("veteran");
  SaveState& saved = Droskans::SAVE_STATE();
  saved.setReplyAddress("robin@example.org");
  saved.setUserName("Robin");

  logOut();

  EXPECT_EQ(saved.email(), "");
  EXPECT_EQ(saved.password(), "");
  EXPECT_EQ(saved.replyAddress(), "");
  EXPECT_EQ(saved.userName(), "");
}

// It may be the password of a previous player, if the keyring was locked when they logged out.
TEST_F(Account, LoginFormIgnoresPasswordWithoutEmail) {
  game.until("playBtn");
  ASSERT_EQ(Droskans::SAVE_STATE().email(), "");
  Droskans::SAVE_STATE().setPassword("pets");

  game.click("playBtn");
  game.until("CharacterLoginWindow");

  EXPECT_EQ(text("CharacterLoginWindow/passwordTxt"), "");
}

TEST_F(Account, NextPlayerKeepsSettingsOfDeviceButNotAge) {
  game.login("veteran");
  SaveState& saved = Droskans::SAVE_STATE();
  saved.setAgeVerified(true);
  saved.setTooYoungToChat(true);
  saved.setAutoPlay(true);
  saved.setChallengeDifficulty(2, 3);

  logOut();
  game.login("staff");

  EXPECT_FALSE(saved.ageVerified());
  EXPECT_FALSE(saved.tooYoungToChat());
  EXPECT_TRUE(saved.autoPlay());
  EXPECT_EQ(saved.getChallengeDifficulty(2), 3);
}

TEST_F(Account, NewAccountDoesNotInheritSettingsOfPreviousPlayer) {
  game.login("veteran");
  SaveState& saved = Droskans::SAVE_STATE();
  saved.setAutoPlay(true);
  saved.setJobsOpen(true);
  saved.setDisabledSlot(1, true);
  logOut();
  ASSERT_TRUE(saved.jobsOpen()) << "otherwise there is nothing to inherit";
  ASSERT_FALSE(saved.disabledSlots().empty());

  game.click("createBtn");
  fill("CharacterCreateWindow/emailTxt", "fern@local.test");
  fill("CharacterCreateWindow/passwordTxt", "secret");
  fill("CharacterCreateWindow/passwordReTxt", "secret");
  fill("CharacterCreateWindow/adminPasswordTxt", game.server().settings.adminPassword);
  game.click("CharacterCreateWindow/createBtn");
  game.until("RevampedCharacterCustomizeWindow");

  EXPECT_FALSE(saved.jobsOpen());
  EXPECT_TRUE(saved.disabledSlots().empty());
  EXPECT_TRUE(saved.autoPlay());  // a setting of the device
}

TEST_F(Support, TicketSendsAllFields) {
  std::string description;
  for (int i = 0; i < 1500; ++i) description += "Ж";
  description += " & b=c";  // these characters separate the fields of a form

  sendTicket(SupportTicketWindowContent::TYPE_PURCHASE, description);
  dismiss("Your ticket number is");

  localserver::Json posted = latestTicket();
  EXPECT_EQ(posted.at("desc"), description);
  posted.erase("desc");
  posted.erase("v");  // this field only prevents caching
  EXPECT_EQ(posted, localserver::Json::parse(R"({"type": "2", "serverID": "-1", "charID": "-1",
                "playerID": "", "playerName": "", "email": "", "name": "", "transactionID": ""})"));
}

// The website accepts a ticket by replying with its number, or with -1 or nothing if tickets have
// no numbers. Any other text is an error message.
TEST_F(Support, TicketStaysOpenUntilWebsiteAcceptsIt) {
  const struct {
    const char *reply, *message;
    bool staysOpen;
  } cases[] = {{"200 -1", "We have your ticket.", false},
               {"200", "We have your ticket.", false},
               {"200 We are closed.", "We are closed.", true},
               {"503 17", "Failed to send", true}};  // an error, whatever the text says

  for (const auto& each : cases) {
    tellServer(std::string("web support ") + each.reply);
    sendTicket(SupportTicketWindowContent::TYPE_OTHER, "Help");
    dismiss(each.message);
    game.wait(1000);
    EXPECT_EQ(game.has("descTxt"), each.staysOpen) << each.reply;
  }
  tellServer("web support ok");
}

TEST_F(Support, TicketNeedsValidEmail) {
  openTicket();

  fill("emailTxt", "ivy@nowhere");
  game.click("sendBtn");

  dismiss("You must enter a valid email address.");
}

TEST_F(Support, WebsiteExplainsWhyItRejectsLongTicket) {
  const localserver::WebAnswer answer = game.server().web.answer(
      {.path = "support/support.php", .fields = {{"desc", std::string(200'000, 'a')}}});

  EXPECT_EQ(answer.status, 200) << "otherwise the game would report a connection error";
  EXPECT_TRUE(std::isnan(toNumber(answer.text))) << "a number would mean success";
}

TEST_F(Account, SettingsAreSavedImmediately) {
  game.login("veteran");
  game.click("More");
  game.click("optionsBtn");

  game.click("\"Reduced Animations\"");
  game.click("\"Reduced Broadcasts\"");
  game.click("\"Battle Messages\"");
  game.click("\"Persistent Chat\"");
  game.click("RevampedDropdown");
  game.click("\"HIGH\"");
  game.click("Slider\"Music\"/track");

  const SaveState& saved = Droskans::SAVE_STATE();
  constexpr int defaultVolume = 25;
  EXPECT_TRUE(saved.reducedAnimations());
  EXPECT_TRUE(saved.reducedNotifications());
  EXPECT_FALSE(saved.battleMessages());
  EXPECT_FALSE(saved.persistentChat());
  EXPECT_EQ(saved.graphics(), "best");
  EXPECT_NE(saved.musicVolume(), defaultVolume);
  EXPECT_EQ(saved.soundVolume(), defaultVolume);
}

// On Android phones, the account in the games service decides who plays. So the game logs in again
// whenever that account changes.
struct GamesServiceOnPhone : PlayTest {
  void loginOnPhone() { play({"restart platform=1", "login veteran", "click More"}); }

  void waitForNewLogin() {
    game.untilGone("MoreInGameWindow");
    game.wait(3000);
    game.until("MenuScreen");
  }
};

TEST_F(GamesServiceOnPhone, CanBeLeftFromMenu) {
  loginOnPhone();
  Droskans::SAVE_STATE().setReplyAddress("rowan@example.org");

  game.click("gamesBtn\"LOGOUT\"");
  game.click("yesBtn");
  waitForNewLogin();

  game.click("More");
  game.expect("gamesBtn", "GOOGLE PLAY");
  EXPECT_EQ(Droskans::SAVE_STATE().replyAddress(), "") << "it may belong to the previous player";
}

TEST_F(GamesServiceOnPhone, CanBeJoinedFromMenuAfterFailure) {
  play({"device games fail"});
  loginOnPhone();

  game.click("gamesBtn\"GOOGLE PLAY\"");
  dismiss("nothing has been linked");

  play({"device games ok"});
  game.click("gamesBtn");
  waitForNewLogin();
  game.click("More");
  game.expect("gamesBtn", "LOGOUT");  // the player has joined
  game.check();
}

// The phone's games service belongs to Wren, but the player has logged in as Rowan.
TEST_F(GamesServiceOnPhone, LetsPlayerChooseBetweenTwoAccounts) {
  localserver::Accounts& accounts = game.server().accounts;
  tellServer("copy veteran newcomer rail1");  // skips the tutorial
  tellServer("set newcomer " + std::string(CHARACTER_NAME) + " \"Wren\"");
  const std::string phone = "1/rowan";  // platform and id in the games service
  accounts.link(phone, "", *accounts.withLogin("newcomer@local.test"));
  play({"device games fail"});
  loginOnPhone();
  EXPECT_EQ(player().name(), "Rowan");

  play({"device games ok"});
  game.click("gamesBtn");
  game.until("CharacterSelectWindow");
  game.wait(3000);
  game.expect("CharacterSelectTile\"Rowan\"");
  game.check();
  game.click("CharacterSelectTile\"Wren\"");
  game.click("yesBtn");
  waitForNewLogin();

  EXPECT_EQ(player().name(), "Wren");
}

TEST_F(LoggedIn, PageIsShownAsAddressWithoutBrowser) {
  const NoBrowser computer;
  game.click("More");

  game.click("forumsBtn");

  dismiss(AppInfo::FORUM_URL());
}

TEST_F(Support, FaqRejectsSpoiltFile) {
  std::string tooManyQuestions = "<x><topic>";
  for (int i = 0; i < 100'000; ++i) tooManyQuestions += "<faq/>";
  tooManyQuestions += "</topic></x>";
  const std::string empty, cutOff = "<faqs><topic name='Cut'><faq><question>Why",
                           notText = "\xff\xfe{}";

  for (const std::string& spoilt : {empty, cutOff, notText, tooManyQuestions}) {
    openFaq(spoilt);
    dismiss(LangBook::lookupString("error", "faq_error"));
    game.gone("SupportFAQTopicTile");
    game.click("RevampedSupportFAQWindow/closeBtn");
  }
}

TEST_F(Support, FaqShowsAnswerWithLinkToSupport) {
  openFaq(
      "<x><topic name='Pets'><faq><question>Why?</question><answer>It is <b>their</b> way."
      "</answer><form>7</form></faq></topic></x>");

  game.click("\"Why?\"");
  game.expect("answerTxt", "It is their way.");
  game.click("linkTxt\"SUPPORT\"");

  dismiss("Error opening support ticket for type: 7");  // there is no such type
}

TEST_F(Support, QuestionsOfFaqAreEquallySpaced) {
  const std::string faq = "<faq><question>Who?</question><answer/></faq>";
  openFaq("<x><topic name='A'>" + faq + faq + faq + "</topic><topic name='B'>" + faq +
          "</topic></x>");
  game.expect("SupportFAQTile#4");

  const double first = game.find("SupportFAQTile#1").y();
  const double second = game.find("SupportFAQTile#2").y();
  const double third = game.find("SupportFAQTile#3").y();
  EXPECT_EQ(second - first, third - second);
}

// The game limits numbers from the server, so that calculations with them don't overflow.
TEST_F(Account, HugeNumbersInRecordAreLimited) {
  constexpr int petID = 36, limit = 1000;
  localserver::Json& record = game.account("veteran").state();
  localserver::Json& storedPet = record[CHARACTER_PETS][petID - 1];
  for (std::string_view key :
       {PET_LEVEL, PET_FUSION, PET_TRAINING, PET_RANK, PET_EXP, PET_ATTACK_BONUS})
    storedPet[key] = INT_MAX;
  record[STAR_LAST_LEVEL_CLAIMED] = INT_MAX;

  game.login("veteran");

  const Ref<PetData> pet = player().getPet(petID);
  EXPECT_LE(pet->level(), limit);
  EXPECT_LE(pet->fusion(), limit);
  EXPECT_LE(pet->training(), limit);
  EXPECT_LE(player().lastStarLevelClaimed(), limit);

  // A profile with this pet can be shown, too.
  const CharProfileData ivy{.charID = 77, .name = "Ivy", .topPets = {pet}};
  DialogManager::showDialog(make<CharacterPublicProfileWindow>(ivy));
  game.expect("PetPortrait#1");
  game.check();
}
