#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/FriendDALC.h"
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
};

}  // namespace

TEST_F(Account, NewPlayerMustChooseValidName) {
  play({"login newcomer keep"});
  play({"check", "click saveBtn"});
  dismiss("Please enter a name.");
  for (const auto& [name, message] :
       {std::pair("idiot", "Please choose another name."), {"rowan", "name"}}) {
    fill("nameTxt", name);
    game.click("saveBtn");
    dismiss(message);
    EXPECT_EQ(player().name(), "");
  }
  fill("nameTxt", "");
  play({"type Ha ley!", "key ENTER", "wait 300"});
  EXPECT_EQ(player().name(), "Haley");
}

TEST_F(Account, NameWindowCannotBeClosed) {
  play({"restart platform=7 userID=nobody7", "until playBtn", "wait 1500", "click playBtn",
        "until RevampedCharacterCustomizeWindow", "wait 800",
        "gone RevampedCharacterCustomizeWindow/closeBtn", "key F1", "wait 1500",
        "expect RevampedCharacterCustomizeWindow"});
}

TEST_F(Account, NewFormHasKeyboardFocus) {
  play({"click playBtn", "until CharacterLoginWindow", "wait 500", "type fern", "key ENTER",
        "wait 100", "type unheard", "key ENTER"});
  dismiss("Please enter a password");
  play({"gone RevampedDialogWindow", "click createBtn", "wait 500", "type hazel",
        "expect CharacterCreateWindow/emailTxt hazel",
        "click RevampedCharacterCreateWindow/closeBtn", "wait 1000",
        "expect CharacterLoginWindow/emailTxt fern", "click passwordTxt", "type wrong", "key ENTER",
        "click RevampedDialogWindow/closeBtn", "wait 1000", "type ivy",
        "expect CharacterLoginWindow/emailTxt ivy"});
}

TEST_F(Account, RenamingChecksNameAndCostsMoreAfterPurchase) {
  game.server().data.put("ServiceBook.xml", R"(<x><services>
      <service id="1" name="b" type="name_change" costCredits="70"/>
      <service id="2" name="a" type="name_change" costCredits="30"/></services></x>)");
  play({"login veteran", "click More", "click playerInfoBtn"});
  for (const auto& [name, message] : {std::pair("", "Please enter a name."),
                                      {"ROWAN", "This is already your name."},
                                      {"DEVon", "reserved for our team"},
                                      {"idiot", "Please choose another name."}}) {
    fill("nameTxt", name);
    game.click("saveNameBtn");
    dismiss(message);
  }
  const int diamonds = player().credits();
  const auto rename = [&](const std::string& name, const std::string& price) {
    fill("nameTxt", name);
    play({"click saveNameBtn", "expect RevampedDialogWindow costs " + price + " Diamonds",
          "click yesBtn", "wait 300"});
  };
  play({"server refuse 124"});
  rename("Devon", "30");
  dismiss("sold out");
  rename("Devon", "30");
  rename("Ash", "70");
  rename("Elm", "70");
  EXPECT_EQ(player().name(), "Elm");
  EXPECT_EQ(player().credits(), diamonds - 170);

  play({"click RevampedCharacterWindow/closeBtn", "server refuse 124", "click playerInfoBtn"});
  dismiss("sold out");
  game.expectGreyed("saveNameBtn");
}

TEST_F(Account, ProfileEnablesOnlyPossibleActions) {
  tellServer("guild veteran none");
  game.login("veteran");
  play({"skip 130000"});
  DialogManager::showPublicProfile(player().id());
  play({"expect guildTxt -", "expect loginTxt 2 Minutes", "greyed addFriendBtn",
        "greyed guildInviteBtn", "wait 600", "check", "click PetPortrait#1"});
  EXPECT_FALSE(dynamic_cast<CharacterPublicProfileWindow*>(DialogManager::getLastDialog()));
  DialogManager::clearDialogs();

  CharProfileData other{.charID = 77, .name = "Ivy", .playerID = "K77", .guildName = "Owls"};
  other.pvpEventInfo = EventPlayerInfo{.rank = 1200, .points = 34567};
  DialogManager::showDialog(make<CharacterPublicProfileWindow>(other));
  play({"expect rankTxt 1,200", "expect pointsTxt 34,567", "expect guildTxt Owls",
        "greyed guildInviteBtn", "expect addFriendBtn Add Friend"});
  FriendDALC::raise(FriendDALCEvent::REMOVE_FRIEND);
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(Account, SupportTicketShowsCurrentNameAndKeepsLogInEmail) {
  game.login("veteran");
  player().setName("Ash");
  DialogManager::showDialog(
      make<RevampedSupportTicketWindow>(SupportTicketWindowContent::TYPE_OTHER));
  game.expect("playerNameTxt", "Ash");
  fill("emailTxt", "elsewhere@example.org");
  fill("descTxt", "Help");
  game.click("sendBtn");
  dismiss("number is 1001");
  EXPECT_EQ(Droskans::SAVE_STATE().email(), "veteran@local.test");
}

TEST_F(Account, LogOutForgetsLogInButKeepsDeviceSettings) {
  game.login("veteran");
  SaveState& saved = Droskans::SAVE_STATE();
  saved.setReplyAddress("robin@example.org");
  saved.setUserName("Robin");
  for (const auto set : {&SaveState::setAgeVerified, &SaveState::setTooYoungToChat,
                         &SaveState::setAutoPlay, &SaveState::setJobsOpen})
    (saved.*set)(true);
  saved.setChallengeDifficulty(2, 3);
  saved.setDisabledSlot(1, true);
  game.key("F9");
  game.until("CharacterLoginWindow");
  EXPECT_EQ(saved.email() + saved.replyAddress() + saved.userName() + saved.password(), "");

  saved.setPassword("pets");  // as if a locked keyring had kept the old password
  EXPECT_EQ(make<CharacterLoginWindow>()->child<TextField>("passwordTxt").text(), "");

  game.login("staff");
  EXPECT_FALSE(saved.ageVerified() || saved.tooYoungToChat());  // reset for the next player
  EXPECT_TRUE(saved.autoPlay());
  EXPECT_EQ(saved.getChallengeDifficulty(2), 3);

  // A new player doesn't inherit the settings of another account.
  game.key("F9");
  play({"until CharacterLoginWindow", "click createBtn"});
  for (const auto& [field, text] :
       {std::pair<std::string, std::string>("emailTxt", "fern@local.test"),
        {"passwordTxt", "secret"},
        {"passwordReTxt", "secret"},
        {"adminPasswordTxt", game.server().settings.adminPassword}})
    fill("CharacterCreateWindow/" + field, text);
  play({"click CharacterCreateWindow/createBtn", "until RevampedCharacterCustomizeWindow"});
  EXPECT_FALSE(saved.jobsOpen());
  EXPECT_TRUE(saved.autoPlay() && saved.disabledSlots().empty());
}

TEST_F(Account, SupportTicketSendsFieldsAndHandlesEveryReply) {
  game.until("playBtn");
  std::string text;
  for (int i = 0; i < 1500; ++i) text += "Ж";
  text += " & b=c";
  const auto send = [&](int type) {
    DialogManager::clearDialogs();
    DialogManager::showDialog(make<RevampedSupportTicketWindow>(type));
    fill("descTxt", text);
    game.click("sendBtn");
  };
  send(SupportTicketWindowContent::TYPE_PURCHASE);
  dismiss("number is 1001");
  localserver::Json posted = game.server().accounts.shelf("tickets").edit(1);
  posted.erase("v");  // this field only prevents caching
  EXPECT_EQ(posted.at("desc"), text);
  posted.erase("desc");
  EXPECT_EQ(posted, localserver::Json::parse(R"({"type": "2", "serverID": "-1", "charID": "-1",
                "playerID": "", "playerName": "", "email": "", "name": "", "transactionID": ""})"));

  const struct {
    const char *reply, *message;
    bool staysOpen;
  } cases[] = {{"200 -1", "We have your ticket.", false},
               {"200", "We have your ticket.", false},
               {"200 We are closed.", "We are closed.", true},
               {"503 17", "Failed to send", true}};
  for (const auto& each : cases) {
    play({std::string("server web support ") + each.reply});
    send(SupportTicketWindowContent::TYPE_OTHER);
    dismiss(each.message);
    game.wait(1000);
    EXPECT_EQ(game.has("descTxt"), each.staysOpen) << each.reply;
  }
  fill("emailTxt", "ivy@nowhere");
  game.click("sendBtn");
  dismiss("You must enter a valid email address.");

  play({"server web support ok"});
  const localserver::WebAnswer tooLong = game.server().web.answer(
      {.path = "support/support.php", .fields = {{"desc", std::string(200'000, 'a')}}});
  EXPECT_EQ(tooLong.status, 200) << "otherwise the game would report a connection error";
  EXPECT_TRUE(std::isnan(toNumber(tooLong.text)));
}

TEST_F(Account, SettingsAreSavedImmediately) {
  play({"login veteran", "click More", "click optionsBtn", "click \"Reduced Animations\"",
        "click \"Reduced Broadcasts\"", "click \"Battle Messages\"", "click \"Persistent Chat\"",
        "click RevampedDropdown", "click \"HIGH\"", "click Slider\"Music\"/track"});
  const SaveState& saved = Droskans::SAVE_STATE();
  EXPECT_TRUE(saved.reducedAnimations() && saved.reducedNotifications());
  EXPECT_FALSE(saved.battleMessages() || saved.persistentChat());
  EXPECT_EQ(saved.graphics(), "best");
  EXPECT_NE(saved.musicVolume(), 25);
  EXPECT_EQ(saved.soundVolume(), 25);
}

TEST_F(Account, GamesServiceCanBeLeftAndRejoinedFromMenu) {
  play({"restart platform=1", "login veteran"});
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
  const std::string path = std::getenv("PATH");
  const auto browser = std::exchange(standInBrowser, nullptr);
  setenv("PATH", "/nowhere", 1);
  for (const char* button : {"forumsBtn", "termsBtn"}) {
    game.click(button);
    game.wait(600);
    EXPECT_THAT(game.flaws(), testing::IsEmpty());
    dismiss("No web browser");
  }
  setenv("PATH", path.c_str(), 1);
  standInBrowser = browser;
}

TEST_F(Account, PlayerCanChooseBetweenTwoAccountsOnPhone) {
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

TEST_F(Account, FaqShowsItsFileOrError) {
  game.until("playBtn");
  const auto open = [&](const std::string& file) {
    DialogManager::clearDialogs();
    game.server().content().put("/SupportFAQ.xml", file);
    DialogManager::showDialog(make<RevampedSupportFAQWindow>());
  };
  std::string endless = "<x><topic>";
  for (int i = 0; i < 100'000; ++i) endless += "<faq/>";
  endless += "</topic></x>";
  for (const std::string& spoilt :
       {std::string(), std::string("<faqs><topic name='Cut'><faq><question>Why"),
        std::string("\xff\xfe{}"), endless}) {
    open(spoilt);
    dismiss(LangBook::lookupString("error", "faq_error"));
    play({"gone SupportFAQTopicTile", "click RevampedSupportFAQWindow/closeBtn"});
  }
  open(
      "<x><topic name='Pets'><faq><question>Why?</question><answer>It is <b>their</b> way."
      "</answer><form>7</form></faq></topic></x>");
  play({"click \"Why?\"", "expect answerTxt It is their way.", "click linkTxt\"SUPPORT\""});
  dismiss("Error opening support ticket for type: 7");

  // There is extra space between topics, but not between questions.
  const std::string faq = "<faq><question>Who?</question><answer/></faq>";
  open("<x><topic name='A'>" + faq + faq + faq + "</topic><topic name='B'>" + faq + "</topic></x>");
  play({"expect SupportFAQTile#4"});
  const auto top = [&](int tile) {
    return game.find("SupportFAQTile#" + std::to_string(tile)).y();
  };
  EXPECT_EQ(top(2) - top(1), top(3) - top(2));
}

TEST_F(Account, HugeNumbersInRecordAndProfileDoNotOverflow) {
  for (const char* place : {"cha12/35/pet1", "cha12/35/pet17", "cha12/35/pet25", "cha12/35/pet9",
                            "cha12/35/pet2", "cha12/35/pet11", "star4"})
    game.account("veteran").state()[localserver::Json::json_pointer(std::string("/") + place)] =
        INT_MAX;
  game.login("veteran");
  const Ref<PetData> pet = player().getPet(36);
  EXPECT_LE(
      std::max({pet->level(), pet->fusion(), pet->training(), player().lastStarLevelClaimed()}),
      1000);
  CharProfileData other{.charID = 77, .name = "Ivy", .playerID = "K77"};
  other.topPets = {pet};
  DialogManager::showDialog(make<CharacterPublicProfileWindow>(other));
  play({"click PetPortrait#1", "wait 1000"});
}
