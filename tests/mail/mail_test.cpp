#include "localserver/game/Mail.h"

#include "Droskans.h"
#include "dalcs/MailDALC.h"
#include "model/error/ErrorCode.h"
#include "model/item/MaterialBook.h"
#include "model/pet/PetData.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "tests/PlayTest.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"
#include "ui/mail/MailWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/RowList.h"

namespace {

using localserver::Json;
using namespace EsConstants;

// A letter with 700 gold and five seeds.
const Json gift = Json::parse(R"({"mes14": 1, "mes01": "Gift", "ite4": [
    {"ite2": 3, "ite1": 1, "ite3": 700}, {"ite2": 2, "ite1": 1, "ite3": 5}]})");

struct Mail : PlayTest {
  void send(const Json& keys) { tellServer("mail veteran " + keys.dump()); }
  void openInbox() {
    game.click("Mail");
    game.expect("MailWindow");
    game.wait(600);
  }
  RowList& list() { return dynamic_cast<RowList&>(game.find("MailWindow/RowList")); }
  static std::pair<int, int> wealth() {
    return {player().gold(), player().getItemQty(MaterialBook::lookup(1))};
  }
  void reconnect() {
    game.restart();
    game.login("veteran");
  }
};

TEST_F(Mail, ClaimPaysOnceDespiteConnectionProblems) {
  game.login("veteran");
  const struct {
    const char* trouble;
    bool paid, connected;
  } cases[] = {{"refuse 116 18 5", false, true},
               {"silence on", false, false},
               {"cut 18 5", true, false},
               {"lag 400", true, true}};
  for (const auto& [trouble, paid, connected] : cases) {
    SCOPED_TRACE(trouble);
    const auto before = wealth();
    const std::pair after(before.first + 700, before.second + 5);
    send(gift);
    openInbox();
    game.click("viewNewBtn");
    const Point claim = game.aim("greenButton");
    play({std::string("server ") + trouble});
    game.click(claim);
    game.click(claim);
    if (paid && connected) DialogManager::clearDialogs();  // before the answer arrives
    game.wait(1000);
    if (connected) EXPECT_EQ(wealth(), paid ? after : before);

    play({"server silence off", "server lag 0"});
    reconnect();
    EXPECT_EQ(wealth(), paid ? after : before);
    openInbox();
    game.click("InboxMessageTile/viewBtn");
    game.expect("SpecificInboxMessageWindow");
    EXPECT_EQ(game.has("greenButton"), !paid);
    if (!paid) play({"click greenButton", "click RevampedItemListWindow/closeBtn"});
    play({"click redButton", "expect noMailTxt", "click MailWindow/closeBtn", "gone MailWindow"});
    EXPECT_EQ(wealth(), after);
  }
}

TEST_F(Mail, ClaimShowsItemsActuallyReceived) {
  game.login("veteran");
  send(Json::parse(R"({"mes14": 1, "mes01": "Prize", "ite4": [
      {"ite2": 6, "ite1": 3, "ite3": 2}, {"ite2": 14, "ite1": 1, "ite3": 15}]})"));
  play({"click Mail", "click viewNewBtn", "click \"Claim\"",
        "expect RevampedItemListWindow 15 Mossback Badges", "gone ItemListTile\"Silver Chest\"",
        "expect ItemListTile#2"});
}

TEST_F(Mail, ExpiredClaimShowsError) {
  game.login("veteran");
  send(gift);
  play({"click Mail", "click viewNewBtn", "server clock +" + std::to_string(31 * 86400),
        "click \"Claim\"", "expect RevampedDialogWindow it has expired"});
}

TEST_F(Mail, ServerPaysOnlyOwnerOnceBeforeExpiry) {
  const auto claim = [&](const char* who, int id, int action = MailDALC::CLAIM_ITEMS.code) {
    return errorOf(game.as(who).ask(
        ServerPlugin::MAIL_DALC, action,
        ServerObject().setLong(MESSAGE_ID, id).setBoolean(GUILD_APPLICATIONSRESPONSE, true)));
  };
  const auto gold = [&] { return game.account("veteran").state().at(CHARACTER_GOLD).get<int>(); };
  const auto count = [&](const char* who) {
    return game.as(who)
        .ask(ServerPlugin::MAIL_DALC, MailDALC::GET_MESSAGES.code)
        .getObjects(MESSAGES_LIST)
        .size();
  };
  const int before = gold(), refused = ErrorCode::ERROR_IN_CLAIMING_ITEM;
  EXPECT_EQ(count("veteran"), 0u);
  send(gift);
  send(gift);
  EXPECT_EQ(claim("staff", 1), refused);
  EXPECT_EQ(claim("veteran", 1, MailDALC::GUILD_INVITE.code), refused);
  EXPECT_EQ(claim("veteran", 1), 0);
  EXPECT_EQ(claim("veteran", 1), refused);
  EXPECT_EQ(gold(), before + 700);

  EXPECT_EQ(count("newcomer"), 1u);  // the welcome letter
  EXPECT_EQ(count("newcomer"), 1u);
  tellServer(R"(mail newcomer {"mes14": 1, "mes10": "2027-12-26 00:00:00"})");
  EXPECT_EQ(claim("newcomer", 2), 0);
  EXPECT_EQ(count("newcomer"), 2u);
  tellServer("clock +" + std::to_string(30 * 86400));
  EXPECT_EQ(claim("veteran", 2), refused);
  EXPECT_EQ(count("veteran"), 0u);
  tellServer("clock +" + std::to_string(20'000.0 * 86400));
  EXPECT_EQ(count("newcomer"), 1u);  // unclaimed gifts don't expire
  EXPECT_EQ(claim("newcomer", 1), 0);
}

TEST_F(Mail, EveryKindOfItemCanBeShownAndClaimed) {
  using namespace localserver;
  const Letter prize{.sender = "The Arena",
                     .subject = "Prize",
                     .text = "",
                     .items = {{PET, 35, 1},
                               {PET, 21, 1, 1},
                               {EQUIPMENT, 3, 1},
                               {GRABBAG, 1, 1},
                               {CONSUMABLE, 1, 2},
                               {GEM, 1, 1},
                               {SHARD, 1, 5},
                               {CURRENCY, EXPERIENCE, 10}}};
  game.server().change([&] { sendMail(game.server(), game.account("veteran"), prize); });
  game.login("veteran");
  const std::size_t pieces = player().equipment().size();
  play({"click Mail", "click viewNewBtn", "click greenButton", "expect RevampedItemListWindow",
        "wait 600", "check"});
  EXPECT_GT(player().equipment().size(), pieces);
  EXPECT_EQ(player().pets().back()->skinID(), 1);  // the skin shown in the letter
  play({"audit"});
}

TEST_F(Mail, ScrollArrowsDoNotCoverAmounts) {
  Json letter = gift;
  letter["ite4"][0]["ite3"] = 1500000;
  for (int more = 0; more < 4; ++more) letter["ite4"].push_back(letter["ite4"][0]);
  send(letter);
  play({"login veteran", "click Mail", "click viewNewBtn", "wait 600"});
  for (const DisplayObject* tile : Sight::search(*Droskans::STAGE(), "MailItemLootTile"))
    EXPECT_NEAR(Sight::shownBox(*tile).width, tile->bounds(nullptr).width, 1);
}

TEST_F(Mail, ItemRemovedFromDataDoesNotBlockOtherGifts) {
  using namespace localserver;
  game.login("veteran");
  const int before = player().gold();
  game.server().data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
  game.server().change([&] {
    sendMail(game.server(), game.account("veteran"),
             {.sender = "The Staff", .items = {{PET, 999, 1}, {CURRENCY, GOLD, 700}}});
  });
  game.server().data = StaticData(game.server().settings.data);
  play({"click Mail", "click viewNewBtn", "click \"Claim\"", "expect RevampedItemListWindow"});
  EXPECT_EQ(player().gold(), before + 700);
}

TEST_F(Mail, LinkToRaidsRequiresGuild) {
  send({{"mes14", 3}, {"mes16", "guild_zone"}});
  play({"server guild veteran none", "login veteran", "click Mail", "click viewNewBtn",
        "click greenButton"});
  dismiss("in a guild");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
  play({"server guild veteran MossyPaws", "wait 100", "click greenButton",
        "expect RevampedGuildZonePage", "gone SpecificInboxMessageWindow"});
}

TEST_F(Mail, MalformedMessageDoesNotHideOthers) {
  game.login("veteran");
  openInbox();
  Json whole = Json::parse(R"({"mes05": 1, "mes14": 0, "mes08": false, "mes12": "Fern", "mes02": 2,
      "mes06": "2020-01-01 00:00:00", "mes10": "2099-01-01 00:00:00", "mes01": "Whole", "mes03": "",
      "mes09": false, "mes11": true})");
  const auto listed = [&](const Json& change) {
    Json odd = whole;
    odd.merge_patch(change);
    tellServer("silence on");
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    tellServer("push 18 2 " + Json{{MESSAGES_LIST, {whole, odd, whole}}}.dump());
    game.wait(100);
    return list().count();
  };
  for (const auto& entry : whole.items()) {
    EXPECT_EQ(listed({{entry.key(), nullptr}}), 2) << entry.key();
    EXPECT_EQ(listed({{entry.key(), {{"a", 1}}}}), 2) << entry.key();
  }
  EXPECT_EQ(listed({{"mes11", false}}), 2);
  EXPECT_EQ(listed({{"mes10", "2020-01-02 00:00:00"}}), 2);
  EXPECT_EQ(listed({{"mes10", "some day"}, {"mes06", "once"}}), 3);
  EXPECT_EQ(listed({{"mes14", 1}, {"ite4", {{{"ite1", 9999}, {"ite2", 2}, {"ite3", 1}}}}}), 3);
}

TEST_F(Mail, HostileTextsStayWithinTheirFields) {
  const std::string texts[] = {std::string(60'000, 'W'),
                               "<font size='120'>Big</font>",
                               "a<br><br>b<p>c</p>\nd",
                               "<a href='event:x'>" + std::string(90, 'm'),
                               "&lt;b&gt; <b <<>> &#0; &bogus",
                               "\u202eright to left \U0001F600 " + std::string(200, '.'),
                               ""};
  game.login("veteran");
  for (const std::string& text : texts) {
    SCOPED_TRACE(text.substr(0, 40));
    send({{"mes01", text}, {"mes12", text}, {"mes03", text}});
    openInbox();
    const auto expectOneLine = [&](const std::string& path) {
      const TextField& line = field(path);
      EXPECT_LE(line.textWidth(), line.width()) << path;
      EXPECT_LE(line.textHeight(), 1.3 * line.height()) << path;
    };
    for (const char* name : {"subjectTxt", "fromTxt"})
      expectOneLine(std::string("InboxMessageTile#1/") + name);
    game.click("viewNewBtn");
    game.aim("redButton");
    for (const char* name : {"subjectTxt", "fromTxt"})
      expectOneLine(std::string("SpecificInboxMessageWindow/") + name);
    EXPECT_LT(game.find("SpecificInboxMessageWindowContent").width(), 630);
    EXPECT_LT(game.find("SpecificInboxMessageWindowContent").height(), 360);
    game.screenshot();
    play({"click redButton", "expect noMailTxt", "click MailWindow/closeBtn", "gone MailWindow"});
  }
}

TEST_F(Mail, LinksOpenOnlyWebPagesAndKnownScreens) {
  std::vector<std::string> opened;
  const auto browser =
      std::exchange(standInBrowser, [&](const std::string& url) { opened.push_back(url); });
  game.login("veteran");
  const std::pair<int, const char*> links[] = {{4, "file:///etc/passwd"},
                                               {4, "javascript:alert(1)"},
                                               {4, "--help"},
                                               {4, ""},
                                               {4, "https://example.test/news"},
                                               {3, "Story"},
                                               {3, "-1"},
                                               {3, "1x"},
                                               {3, "99999999999999"},
                                               {3, ""}};
  for (const auto& [type, link] : links) {
    SCOPED_TRACE(link);
    send({{"mes14", type}, {"mes16", link}});
    if (game.has("MailWindow"))
      MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    else
      openInbox();
    play({"click viewNewBtn", "click greenButton", "click redButton", "expect noMailTxt"});
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
  }
  standInBrowser = browser;
  EXPECT_THAT(opened, testing::ElementsAre("https://example.test/news"));
}

TEST_F(Mail, ReadingKeepsScrollPositionAndDeletingScrollsToTop) {
  for (int i = 0; i < 12; ++i) send({{"mes01", "Letter " + std::to_string(i)}, {"mes08", i > 0}});
  game.login("veteran");
  game.expect("Mail/badge");
  openInbox();
  list().scrollTo(11);
  play({"click viewNewBtn", "gone Mail/badge"});
  EXPECT_TRUE(list().atEnd());

  // The window is closed before the answer arrives.
  play({"server lag 900", "click redButton", "click SpecificInboxMessageWindow/closeBtn",
        "wait 4000"});
  EXPECT_EQ(list().count(), 11);
  EXPECT_TRUE(list().atStart());
}

// Repeated clicks on the button must not hit the list behind it.
TEST_F(Mail, RepeatedDeleteClicksDeleteOnlyOneMessage) {
  for (int i = 0; i < 6; ++i)
    send({{"mes01", "A letter"}, {"mes14", i % 2 ? 0 : 3}, {"mes16", "story"}});
  game.login("veteran");
  openInbox();
  for (int left : {5, 4}) {  // one letter has only DELETE, the other has two buttons
    game.click("viewNewBtn");
    const Point here = game.aim("redButton");
    for (int press = 0; press < 3; ++press) {
      game.click(here);
      game.wait(1000);
    }
    EXPECT_EQ(list().count(), left);
  }
}

}  // namespace
