#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/FriendDALC.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/utility/SaveState.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "tests/SharedServer.h"
#include "tests/Times.h"
#include "ui/character/CharacterPublicProfileWindow.h"
#include "ui/character/LoginWindows.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/support/RevampedSupportFAQWindow.h"
#include "ui/support/RevampedSupportTicketWindow.h"

namespace {

using namespace EsConstants;

struct Account : SharedServer {
  void logOut() {
    game.key("F9");
    game.until("CharacterLoginWindow");
  }

  // Creates an account from the login form.
  void createAccount(const std::string& email) {
    game.click("createBtn");
    fill("CharacterCreateWindow/emailTxt", email);
    fill("CharacterCreateWindow/passwordTxt", "secret");
    fill("CharacterCreateWindow/passwordReTxt", "secret");
    fill("CharacterCreateWindow/adminPasswordTxt", game.server().settings.adminPassword);
    game.click("CharacterCreateWindow/createBtn");
    game.until("RevampedCharacterCustomizeWindow");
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
  ~Support() override { tellServer("web support ok"); }

  // Lets the website reply to all tickets with this status and text.
  void websiteReplies(const std::string& reply) { tellServer("web support " + reply); }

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
TEST_F(Account, BackKeyDoesNotCloseNameWindow) {
  game.restart({{"platform", std::to_string(AppInfo::PLATFORM_STEAM)}, {"userID", "nobody7"}});
  game.click("playBtn");
  game.until("RevampedCharacterCustomizeWindow");
  game.comeToRest();

  game.key("F1");  // the back key
  game.comeToRest();

  game.expect("RevampedCharacterCustomizeWindow");
  game.gone("RevampedCharacterCustomizeWindow/closeBtn");
}

// A player who tries to log in without a password, and sees a message about it.
struct MissingPassword : Account {
  MissingPassword() {
    game.click("playBtn");
    game.until("CharacterLoginWindow");
    game.wait(500);
    game.type("fern");
    game.key("ENTER");
    game.expect("RevampedDialogWindow", "Please enter a password");
  }
};

TEST_F(MissingPassword, MessageKeepsPlayerFromTypingIntoForm) {
  game.type("unheard");

  EXPECT_EQ(text("CharacterLoginWindow/emailTxt"), "fern");
}

TEST_F(MissingPassword, SecondEnterOpensNoOtherMessage) {
  game.key("ENTER");

  dismiss("Please enter a password");
  game.gone("RevampedDialogWindow");
}

TEST_F(Account, EmailOfNewAccountCanBeTypedAtOnce) {
  game.click("playBtn");
  game.until("CharacterLoginWindow");

  game.click("createBtn");
  game.wait(500);
  game.type("hazel");

  game.expect("CharacterCreateWindow/emailTxt", "hazel");
}

// A failed login clears the form and selects its first field.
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
  const std::pair<std::string, std::string> cases[] = {{"", "Please enter a name."},
                                                       {"ROWAN", "This is already your name."},
                                                       {"DEVon", "reserved for our team"},
                                                       {"idiot", "Please choose another name."}};
  game.click("More");
  game.click("playerInfoBtn");

  for (const auto& [name, message] : cases) {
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

// The price depends on the number of earlier names, which the window requests.
TEST_F(LoggedIn, RenamingIsDisabledWhilePriceIsUnknown) {
  game.click("More");
  refuseNext(game.server(), ErrorCode::EVENT_ERROR);

  game.click("playerInfoBtn");
  game.click("RevampedDialogWindow/closeBtn");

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

// The profile of a friend has a button to remove them. It closes when the server has done so.
TEST_F(LoggedIn, ProfileClosesAfterFriendWasRemoved) {
  const CharProfileData ivy{.charID = 77, .name = "Ivy"};
  DialogManager::showDialog(make<CharacterPublicProfileWindow>(ivy));
  game.expect("CharacterPublicProfileWindow");

  FriendDALC::raise(FriendDALCEvent::REMOVE_FRIEND);  // the server's reply

  game.gone("CharacterPublicProfileWindow");
}

TEST_F(Account, SupportTicketShowsCurrentName) {
  game.login("veteran");
  player().setName("Ash");

  DialogManager::showDialog(
      make<RevampedSupportTicketWindow>(SupportTicketWindowContent::TYPE_OTHER));

  game.expect("playerNameTxt", "Ash");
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

// If the keyring was locked when the previous player logged out, it still contains their password.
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
  saved.setJobsOpen(true);
  saved.setDisabledSlot(1, true);
  logOut();
  EXPECT_TRUE(saved.jobsOpen()) << "otherwise there is nothing to inherit";

  createAccount("fern@local.test");

  EXPECT_FALSE(saved.jobsOpen());
  EXPECT_TRUE(saved.disabledSlots().empty());
}

// The ticket is sent as a form, in which "&" and "=" separate the fields.
TEST_F(Support, TicketMayContainAnyCharacter) {
  sendTicket(SupportTicketWindowContent::TYPE_PURCHASE, "Жук & b=c");

  dismiss("Your ticket number is");
  EXPECT_EQ(latestTicket().at("desc"), "Жук & b=c");
}

TEST_F(Support, TicketMayBeLong) {
  const std::string longText(10'000, 'a');  // doesn't fit into the address of a page

  sendTicket(SupportTicketWindowContent::TYPE_PURCHASE, longText);

  dismiss("Your ticket number is");
  EXPECT_EQ(latestTicket().at("desc"), longText);
}

TEST_F(Support, TicketContainsItsType) {
  constexpr int TYPE = SupportTicketWindowContent::TYPE_PURCHASE;

  sendTicket(TYPE, "Help");

  dismiss("Your ticket number is");
  EXPECT_EQ(latestTicket().at("type"), std::to_string(TYPE));
}

// Players who can't log in need help, too.
TEST_F(Support, TicketNamesNobodyBeforeLogIn) {
  sendTicket(SupportTicketWindowContent::TYPE_PURCHASE, "Help");

  dismiss("Your ticket number is");
  const localserver::Json ticket = latestTicket();
  EXPECT_EQ(ticket.at("charID"), "-1");
  for (const char* field : {"playerID", "playerName", "email", "name", "transactionID"})
    EXPECT_EQ(ticket.at(field), "") << field;
}

// The website replies with the number of a ticket, or with -1 or nothing if tickets have no
// numbers.
TEST_F(Support, TicketMayHaveNoNumber) {
  for (const std::string text : {"-1", ""}) {
    websiteReplies("200 " + text);
    sendTicket(SupportTicketWindowContent::TYPE_OTHER, "Help");

    dismiss("We have your ticket.");
    game.gone("descTxt");
  }
}

TEST_F(Support, RejectedTicketStaysOpen) {
  websiteReplies("200 We are closed.");  // anything except a number is an error message

  sendTicket(SupportTicketWindowContent::TYPE_OTHER, "Help");

  dismiss("We are closed.");
  game.expect("descTxt", "Help");
}

TEST_F(Support, TicketStaysOpenWhileWebsiteIsBroken) {
  websiteReplies("503 17");  // an error, although the text looks like the number of a ticket

  sendTicket(SupportTicketWindowContent::TYPE_OTHER, "Help");

  dismiss("Failed to send");
  game.expect("descTxt", "Help");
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

// The window with the player's options. Changes are saved immediately.
struct Options : Account {
  Options() {
    game.login("veteran");
    game.click("More");
    game.click("optionsBtn");
  }

  const SaveState& saved = Droskans::SAVE_STATE();
};

// By default, the first two boxes are empty and the others are checked.
TEST_F(Options, SaveCheckboxes) {
  game.click("\"Reduced Animations\"");
  game.click("\"Reduced Broadcasts\"");
  game.click("\"Battle Messages\"");
  game.click("\"Persistent Chat\"");

  EXPECT_TRUE(saved.reducedAnimations());
  EXPECT_TRUE(saved.reducedNotifications());
  EXPECT_FALSE(saved.battleMessages());
  EXPECT_FALSE(saved.persistentChat());
}

TEST_F(Options, SaveGraphicsAndMusicVolume) {
  const int music = saved.musicVolume(), sound = saved.soundVolume();

  game.click("RevampedDropdown");
  game.click("\"HIGH\"");
  game.click("Slider\"Music\"/track");

  EXPECT_EQ(saved.graphics(), "best");  // means "High"
  EXPECT_NE(saved.musicVolume(), music);
  EXPECT_EQ(saved.soundVolume(), sound);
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
}

// Rowan plays on a phone whose games service belongs to Wren.
struct GamesServiceOfWren : GamesServiceOnPhone {
  GamesServiceOfWren() {
    tellServer("copy veteran newcomer rail1");  // skips the tutorial
    tellServer("set newcomer " + std::string(CHARACTER_NAME) + " \"Wren\"");
    const std::string phone = "1/rowan";  // platform and id in the games service
    game.server().accounts.link(phone, "", game.account("newcomer"));

    play({"device games fail"});
    loginOnPhone();
    play({"device games ok"});
  }
};

TEST_F(GamesServiceOfWren, LetsPlayerChooseBetweenTwoAccounts) {
  game.click("gamesBtn");
  game.expect("CharacterSelectTile\"Rowan\"");
  game.check();  // the texts fit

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
  const std::string empty;
  const std::string cutOff = "<faqs><topic name='Cut'><faq><question>Why";
  const std::string notText = "\xff\xfe{}";
  const std::string tooLong = "<x><topic>" + times(100'000, "<faq/>") + "</topic></x>";

  for (const std::string& spoilt : {empty, cutOff, notText, tooLong}) {
    openFaq(spoilt);
    dismiss(LangBook::lookupString("error", "faq_error"));
    game.gone("SupportFAQTopicTile");
    game.click("RevampedSupportFAQWindow/closeBtn");
  }
}

TEST_F(Support, FaqShowsAnswerWithLinkToSupport) {
  const std::string ticketType = std::to_string(SupportTicketWindowContent::TYPE_PURCHASE);
  openFaq(
      "<x><topic name='Pets'><faq><question>Why?</question>"
      "<answer>It is <b>their</b> way.</answer><form>" +
      ticketType + "</form></faq></topic></x>");

  game.click("\"Why?\"");
  game.expect("answerTxt", "It is their way.");
  game.click("linkTxt\"SUPPORT\"");

  game.expect("RevampedSupportTicketWindow", "Diamonds Purchase Support");
}

TEST_F(Support, UnknownTypeOfTicketIsReported) {
  constexpr int UNKNOWN = 7;

  openTicket(UNKNOWN);

  dismiss("Error opening support ticket for type: 7");
}

TEST_F(Support, QuestionsOfFaqAreEquallySpaced) {
  const std::string question = "<faq><question>Who?</question><answer/></faq>";
  openFaq("<x><topic name='People'>" + question + question + question + "</topic></x>");
  game.expect("SupportFAQTile#3");

  const double first = game.find("SupportFAQTile#1").y();
  const double second = game.find("SupportFAQTile#2").y();
  const double third = game.find("SupportFAQTile#3").y();
  EXPECT_EQ(second - first, third - second);
}

// In the veteran's record, the star level and all numbers of the first pet are INT_MAX. The game
// limits them, so that calculations don't overflow.
struct HugeNumbers : Account {
  HugeNumbers() {
    localserver::Json& record = game.account("veteran").state();
    localserver::Json& pet = record[CHARACTER_PETS].front();
    for (std::string_view key :
         {PET_LEVEL, PET_FUSION, PET_TRAINING, PET_RANK, PET_EXP, PET_ATTACK_BONUS})
      pet[key] = INT_MAX;
    record[STAR_LAST_LEVEL_CLAIMED] = INT_MAX;
    game.login("veteran");
  }

  static PetData& firstPet() { return *player().pets().front(); }
};

TEST_F(HugeNumbers, OfPetBecomeOneThousand) {
  EXPECT_EQ(firstPet().level(), 1000);
  EXPECT_EQ(firstPet().fusion(), 1000);
  EXPECT_EQ(firstPet().training(), 1000);
}

TEST_F(HugeNumbers, OfStarLevelsAreLimitedToTheirCount) {
  EXPECT_LE(player().lastStarLevelClaimed(), StarLevelBook::size());
}

TEST_F(HugeNumbers, FitIntoProfile) {
  const CharProfileData ivy{.charID = 77, .name = "Ivy", .topPets = {&firstPet()}};

  DialogManager::showDialog(make<CharacterPublicProfileWindow>(ivy));

  game.expect("PetPortrait#1");
  game.check();
}
