#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/FriendDALC.h"
#include "model/error/ErrorCode.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetData.h"
#include "model/utility/SaveState.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "tests/PlayTest.h"
#include "ui/character/CharacterPublicProfileWindow.h"
#include "ui/character/LoginWindows.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/support/RevampedSupportFAQWindow.h"
#include "ui/support/RevampedSupportTicketWindow.h"

namespace {

struct Account : PlayTest {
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

  void sendTicket(int type, const std::string& description) {
    DialogManager::clearDialogs();
    DialogManager::showDialog(make<RevampedSupportTicketWindow>(type));
    fill("descTxt", description);
    game.click("sendBtn");
  }

  // Opens the window for frequently asked questions, which loads them from this file.
  void openFaq(const std::string& file) {
    DialogManager::clearDialogs();
    game.server().content().put("/SupportFAQ.xml", file);
    DialogManager::showDialog(make<RevampedSupportFAQWindow>());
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
  game.login("newcomer", {.keepWindows = true});
  game.check();

  for (const auto& [name, message] : {std::pair("", "Please enter a name."),
                                      {"idiot", "Please choose another name."},
                                      {"rowan", "name"}}) {  // another player has this name
    fill("nameTxt", name);
    game.click("saveBtn");
    dismiss(message);
    EXPECT_EQ(player().name(), "");
  }

  fill("nameTxt", "");
  play({"type Ha ley!", "key ENTER", "wait 300"});
  EXPECT_EQ(player().name(), "Haley") << "the field should ignore spaces and punctuation";
}

TEST_F(Account, NameWindowCannotBeClosed) {
  play({"restart platform=7 userID=nobody7", "until playBtn", "wait 1500", "click playBtn",
        "until RevampedCharacterCustomizeWindow", "wait 800"});
  game.gone("RevampedCharacterCustomizeWindow/closeBtn");

  game.key("F1");  // the back key, which exists on this platform
  game.wait(1500);

  game.expect("RevampedCharacterCustomizeWindow");
}

TEST_F(Account, NewFormHasKeyboardFocus) {
  play({"click playBtn", "until CharacterLoginWindow", "wait 500", "type fern", "key ENTER",
        "wait 100", "type unheard", "key ENTER"});  // the error message has the focus
  dismiss("Please enter a password");
  game.gone("RevampedDialogWindow");

  play(
      {"click createBtn", "wait 500", "type hazel", "expect CharacterCreateWindow/emailTxt hazel"});

  play({"click RevampedCharacterCreateWindow/closeBtn", "wait 1000",
        "expect CharacterLoginWindow/emailTxt fern"});

  // After a failed login, the player can type another address at once.
  play({"click passwordTxt", "type wrong", "key ENTER", "click RevampedDialogWindow/closeBtn",
        "wait 1000", "type ivy", "expect CharacterLoginWindow/emailTxt ivy"});
}

TEST_F(Account, RenamingRejectsUnsuitableNames) {
  play({"login veteran", "click More", "click playerInfoBtn"});

  for (const auto& [name, message] : {std::pair("", "Please enter a name."),
                                      {"ROWAN", "This is already your name."},
                                      {"DEVon", "reserved for our team"},
                                      {"idiot", "Please choose another name."}}) {
    fill("nameTxt", name);
    game.click("saveNameBtn");
    dismiss(message);
  }
}

TEST_F(Account, OnlyFirstRenamingIsCheap) {
  game.server().data.put("ServiceBook.xml", R"(<x><services>
      <service id="1" name="b" type="name_change" costCredits="70"/>
      <service id="2" name="a" type="name_change" costCredits="30"/></services></x>)");
  play({"login veteran", "click More", "click playerInfoBtn"});
  const int diamonds = player().credits();

  refuseNext(game.server(), ErrorCode::BUNDLE_SOLDOUT);
  rename("Devon", 30);
  dismiss("sold out");
  rename("Devon", 30);  // the failed attempt doesn't count
  rename("Ash", 70);
  rename("Elm", 70);

  EXPECT_EQ(player().name(), "Elm");
  EXPECT_EQ(player().credits(), diamonds - 30 - 70 - 70);
}

TEST_F(Account, RenamingIsDisabledWhilePriceIsUnknown) {
  play({"login veteran", "click More"});

  // The price depends on the number of earlier names, which the window requests.
  refuseNext(game.server(), ErrorCode::BUNDLE_SOLDOUT);
  game.click("playerInfoBtn");
  dismiss("sold out");

  game.expectGreyed("saveNameBtn");
}

TEST_F(Account, OwnProfileOffersNeitherFriendshipNorInvitation) {
  tellServer("guild veteran none");
  game.login("veteran");
  game.skip(130'000);

  DialogManager::showPublicProfile(player().id());

  play({"expect guildTxt -", "expect loginTxt 2 Minutes", "greyed addFriendBtn",
        "greyed guildInviteBtn", "wait 600", "check"});
}

TEST_F(Account, ClickOnPetInProfileOpensPet) {
  game.login("veteran");
  DialogManager::showPublicProfile(player().id());
  game.expect("PetPortrait#1");
  game.wait(600);

  game.click("PetPortrait#1");

  const Object* opened = DialogManager::getLastDialog();
  EXPECT_FALSE(dynamic_cast<const CharacterPublicProfileWindow*>(opened));
}

TEST_F(Account, ProfileOfOtherPlayerClosesWhenFriendIsRemoved) {
  tellServer("guild veteran none");  // so the player can't invite anybody
  game.login("veteran");
  CharProfileData ivy{.charID = 77, .name = "Ivy", .playerID = "K77", .guildName = "Owls"};
  ivy.pvpEventInfo = EventPlayerInfo{.rank = 1200, .points = 34567};

  DialogManager::showDialog(make<CharacterPublicProfileWindow>(ivy));
  play({"expect rankTxt 1,200", "expect pointsTxt 34,567", "expect guildTxt Owls",
        "greyed guildInviteBtn", "expect addFriendBtn Add Friend"});

  FriendDALC::raise(FriendDALCEvent::REMOVE_FRIEND);
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Account, SupportTicketShowsCurrentName) {
  game.login("veteran");
  player().setName("Ash");

  DialogManager::showDialog(
      make<RevampedSupportTicketWindow>(SupportTicketWindowContent::TYPE_OTHER));

  game.expect("playerNameTxt", "Ash");
}

TEST_F(Account, ReplyAddressOfTicketDoesNotReplaceLogInEmail) {
  game.login("veteran");
  DialogManager::showDialog(
      make<RevampedSupportTicketWindow>(SupportTicketWindowContent::TYPE_OTHER));

  fill("emailTxt", "elsewhere@example.org");
  fill("descTxt", "Help");
  game.click("sendBtn");
  dismiss("number is 1001");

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

  saved.setPassword("pets");  // as if a locked keyring had kept the old password
  EXPECT_EQ(make<CharacterLoginWindow>()->child<TextField>("passwordTxt").text(), "");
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

TEST_F(Account, SupportTicketSendsAllFields) {
  game.until("playBtn");
  std::string description;
  for (int i = 0; i < 1500; ++i) description += "Ж";
  description += " & b=c";  // these characters separate the fields of a form

  sendTicket(SupportTicketWindowContent::TYPE_PURCHASE, description);
  dismiss("number is 1001");

  localserver::Json posted = game.server().accounts.shelf("tickets").edit(1);
  EXPECT_EQ(posted.at("desc"), description);
  posted.erase("desc");
  posted.erase("v");  // this field only prevents caching
  EXPECT_EQ(posted, localserver::Json::parse(R"({"type": "2", "serverID": "-1", "charID": "-1",
                "playerID": "", "playerName": "", "email": "", "name": "", "transactionID": ""})"));
}

TEST_F(Account, SupportTicketStaysOpenUntilWebsiteAcceptsIt) {
  game.until("playBtn");
  const struct {
    const char *reply, *message;
    bool staysOpen;
  } cases[] = {{"200 -1", "We have your ticket.", false},
               {"200", "We have your ticket.", false},
               {"200 We are closed.", "We are closed.", true},
               {"503 17", "Failed to send", true}};

  for (const auto& each : cases) {
    tellServer(std::string("web support ") + each.reply);
    sendTicket(SupportTicketWindowContent::TYPE_OTHER, "Help");
    dismiss(each.message);
    game.wait(1000);
    EXPECT_EQ(game.has("descTxt"), each.staysOpen) << each.reply;
  }
}

TEST_F(Account, SupportTicketNeedsValidEmail) {
  game.until("playBtn");
  DialogManager::showDialog(
      make<RevampedSupportTicketWindow>(SupportTicketWindowContent::TYPE_OTHER));

  fill("emailTxt", "ivy@nowhere");
  game.click("sendBtn");

  dismiss("You must enter a valid email address.");
}

TEST_F(Account, WebsiteExplainsWhyItRejectsLongTicket) {
  const localserver::WebAnswer answer = game.server().web.answer(
      {.path = "support/support.php", .fields = {{"desc", std::string(200'000, 'a')}}});

  EXPECT_EQ(answer.status, 200) << "otherwise the game would report a connection error";
  EXPECT_TRUE(std::isnan(toNumber(answer.text))) << "a number would mean success";
}

TEST_F(Account, SettingsAreSavedImmediately) {
  play({"login veteran", "click More", "click optionsBtn"});

  play({"click \"Reduced Animations\"", "click \"Reduced Broadcasts\"", "click \"Battle Messages\"",
        "click \"Persistent Chat\"", "click RevampedDropdown", "click \"HIGH\"",
        "click Slider\"Music\"/track"});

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

TEST_F(Account, GamesServiceCanBeLeftAndRejoinedFromMenu) {
  play({"restart platform=1", "login veteran"});  // an Android phone
  Droskans::SAVE_STATE().setReplyAddress("rowan@example.org");

  play({"click More", "expect notificationsBtn", "click gamesBtn\"LOGOUT\"", "click yesBtn",
        "until gone MoreInGameWindow", "wait 3000", "until MenuScreen"});
  EXPECT_EQ(Droskans::SAVE_STATE().replyAddress(), "");  // another player has logged in

  play({"click More", "device games fail", "click gamesBtn\"GOOGLE PLAY\""});
  dismiss("nothing has been linked");

  play({"device games ok", "click gamesBtn", "until gone MoreInGameWindow", "wait 3000",
        "until MenuScreen", "click More", "expect gamesBtn LOGOUT", "check"});
}

TEST_F(Account, MissingBrowserShowsAddressOfPage) {
  play({"login veteran", "click More"});
  const NoBrowser computer;

  for (const char* button : {"forumsBtn", "termsBtn"}) {
    game.click(button);
    game.wait(600);
    EXPECT_THAT(game.flaws(), testing::IsEmpty());
    dismiss("No web browser");
  }
}

TEST_F(Account, PlayerCanChooseBetweenTwoAccountsOnPhone) {
  // The phone's games service belongs to Wren, but the player logs in as Rowan.
  localserver::Accounts& accounts = game.server().accounts;
  play({"server copy veteran newcomer rail1", "server set newcomer cha1 \"Wren\""});
  accounts.link("1/rowan", "", *accounts.withLogin("newcomer@local.test"));
  play({"device games fail", "restart platform=1", "login veteran", "click More"});
  EXPECT_EQ(player().name(), "Rowan");

  play({"device games ok", "click gamesBtn", "until CharacterSelectWindow", "wait 3000",
        "expect CharacterSelectTile\"Rowan\"", "check", "click CharacterSelectTile\"Wren\"",
        "click yesBtn", "until gone MoreInGameWindow", "wait 3000", "until MenuScreen"});

  EXPECT_EQ(player().name(), "Wren");
}

TEST_F(Account, FaqRejectsSpoiltFile) {
  game.until("playBtn");
  std::string endless = "<x><topic>";
  for (int i = 0; i < 100'000; ++i) endless += "<faq/>";
  endless += "</topic></x>";
  const std::string empty, cutOff = "<faqs><topic name='Cut'><faq><question>Why",
                           notText = "\xff\xfe{}";

  for (const std::string& spoilt : {empty, cutOff, notText, endless}) {
    openFaq(spoilt);
    dismiss(LangBook::lookupString("error", "faq_error"));
    play({"gone SupportFAQTopicTile", "click RevampedSupportFAQWindow/closeBtn"});
  }
}

TEST_F(Account, FaqShowsAnswerWithLinkToSupport) {
  game.until("playBtn");
  openFaq(
      "<x><topic name='Pets'><faq><question>Why?</question><answer>It is <b>their</b> way."
      "</answer><form>7</form></faq></topic></x>");

  play({"click \"Why?\"", "expect answerTxt It is their way.", "click linkTxt\"SUPPORT\""});

  dismiss("Error opening support ticket for type: 7");  // there is no such type
}

TEST_F(Account, QuestionsOfFaqAreEquallySpaced) {
  game.until("playBtn");
  const std::string faq = "<faq><question>Who?</question><answer/></faq>";
  openFaq("<x><topic name='A'>" + faq + faq + faq + "</topic><topic name='B'>" + faq +
          "</topic></x>");
  game.expect("SupportFAQTile#4");

  const double first = game.find("SupportFAQTile#1").y();
  const double second = game.find("SupportFAQTile#2").y();
  const double third = game.find("SupportFAQTile#3").y();
  EXPECT_EQ(second - first, third - second);
}

TEST_F(Account, HugeNumbersInRecordAndProfileDoNotOverflow) {
  // The progress of pet 36, and the player's last claimed star level.
  for (const char* place : {"/cha12/35/pet1", "/cha12/35/pet17", "/cha12/35/pet25",
                            "/cha12/35/pet9", "/cha12/35/pet2", "/cha12/35/pet11", "/star4"})
    game.account("veteran").state()[localserver::Json::json_pointer(place)] = INT_MAX;

  game.login("veteran");

  constexpr int limit = 1000;
  const Ref<PetData> pet = player().getPet(36);
  EXPECT_LE(pet->level(), limit);
  EXPECT_LE(pet->fusion(), limit);
  EXPECT_LE(pet->training(), limit);
  EXPECT_LE(player().lastStarLevelClaimed(), limit);

  CharProfileData ivy{.charID = 77, .name = "Ivy", .playerID = "K77", .topPets = {pet}};
  DialogManager::showDialog(make<CharacterPublicProfileWindow>(ivy));
  play({"click PetPortrait#1", "wait 1000"});
}
