#include "localserver/game/Mail.h"

#include "Droskans.h"
#include "dalcs/MailDALC.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/item/MaterialBook.h"
#include "model/mail/InboxMessageData.h"
#include "model/pet/PetData.h"
#include "runtime/display/Stage.h"
#include "runtime/net/WebRequest.h"
#include "tests/PlayTest.h"
#include "tests/server/Playground.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"
#include "ui/mail/MailWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/RowList.h"

namespace {

using localserver::Json;
using namespace EsConstants;

constexpr int DAY = 24 * 60 * 60;  // in seconds

Json item(int type, int id, int count) {
  return {{ITEM_TYPE, type}, {ITEM_ID, id}, {ITEM_QTY, count}};
}
Json gold(int amount) {
  return item(ItemRef::ITEM_TYPE_CURRENCY, CurrencyRef::CURRENCY_GOLD, amount);
}
constexpr int SEED = 1;  // a material

// Returns the values of a letter with items.
Json giftOf(const Json& items) {
  return {{MESSAGE_TYPE, InboxMessageData::MESSAGE_ITEMS},
          {MESSAGE_SUBJECT, "Gift"},
          {ITEM_LIST, items}};
}
const Json gift = giftOf({gold(700), item(ItemRef::ITEM_TYPE_MATERIAL, SEED, 5)});

struct Mail : PlayTest {
  void send(const Json& letter) { tellServer("mail veteran " + letter.dump()); }
  void openInbox() {
    game.click("Mail");
    game.expect("MailWindow");
    game.wait(600);
  }
  RowList& list() { return dynamic_cast<RowList&>(game.find("MailWindow/RowList")); }
};

// Clicks "Claim" twice while something goes wrong.
struct TroubledClaim : Mail {
  TroubledClaim() {
    game.login("veteran");
    send(gift);
    before = wealth();
    openInbox();
    game.click("viewNewBtn");
  }

  struct Wealth {
    int gold, seeds;
    bool operator==(const Wealth&) const = default;
  };
  static Wealth wealth() {
    return {player().gold(), player().getItemQty(MaterialBook::lookup(SEED))};
  }
  Wealth afterGift() const { return {before.gold + 700, before.seeds + 5}; }

  void claimTwice() {
    const Point button = game.aim("greenButton");
    game.click(button);
    game.click(button);
  }
  // Logs in again, and opens the letter.
  void reconnect() {
    tellServer("silence off");
    tellServer("lag 0");
    play({"restart", "login veteran"});
  }
  void expectStillClaimable() {
    EXPECT_EQ(wealth(), before);
    openInbox();
    play({"click InboxMessageTile/viewBtn", "click greenButton",
          "click RevampedItemListWindow/closeBtn"});
    EXPECT_EQ(wealth(), afterGift());
    expectDeletable();
  }
  void expectClaimed() {
    EXPECT_EQ(wealth(), afterGift());
    openInbox();
    play({"click InboxMessageTile/viewBtn", "expect SpecificInboxMessageWindow",
          "gone greenButton"});
    expectDeletable();
  }
  // Only letters without unclaimed items have a button to delete them.
  void expectDeletable() { play({"click redButton", "expect noMailTxt"}); }

  Wealth before;
};

TEST_F(TroubledClaim, RejectedGiftCanBeClaimedLater) {
  refuseNext(game.server(), MailDALC::CLAIM_ITEMS, ErrorCode::ERROR_IN_CLAIMING_ITEM);
  claimTwice();
  game.wait(1000);
  EXPECT_EQ(wealth(), before);

  reconnect();
  expectStillClaimable();
}

TEST_F(TroubledClaim, LostRequestCanBeRepeated) {
  tellServer("silence on");
  claimTwice();
  game.wait(1000);

  reconnect();
  expectStillClaimable();
}

TEST_F(TroubledClaim, GiftIsPaidOnceIfConnectionDropsBeforeAnswer) {
  dropNextReply(game.server(), MailDALC::CLAIM_ITEMS);
  claimTwice();
  game.wait(1000);

  reconnect();
  expectClaimed();
}

TEST_F(TroubledClaim, GiftIsPaidOnceIfWindowClosesBeforeAnswer) {
  tellServer("lag 400");
  claimTwice();
  DialogManager::clearDialogs();
  game.wait(1000);
  EXPECT_EQ(wealth(), afterGift());

  reconnect();
  expectClaimed();
}

TEST_F(Mail, ClaimShowsItemsActuallyReceived) {
  constexpr int silverChest = 3, mossback = 1;
  game.login("veteran");
  send(giftOf({item(ItemRef::ITEM_TYPE_GRABBAG, silverChest, 2),
               item(ItemRef::ITEM_TYPE_SHARD, mossback, 15)}));

  play({"click Mail", "click viewNewBtn", "click \"Claim\""});

  // The chests have been opened.
  play({"expect RevampedItemListWindow 15 Mossback Badges", "gone ItemListTile\"Silver Chest\"",
        "expect ItemListTile#2"});
}

TEST_F(Mail, ExpiredClaimShowsError) {
  game.login("veteran");
  send(gift);
  play({"click Mail", "click viewNewBtn"});

  tellServer("clock +" + std::to_string(31 * DAY));
  game.click("\"Claim\"");

  game.expect("RevampedDialogWindow", "it has expired");
}

TEST_F(Mail, EveryKindOfItemCanBeShownAndClaimed) {
  using namespace localserver;
  constexpr int skin = 1;
  const Letter prize{.sender = "The Arena",
                     .subject = "Prize",
                     .text = "",
                     .items = {{PET, 35, 1},
                               {PET, 21, 1, skin},
                               {EQUIPMENT, 3, 1},
                               {GRABBAG, 1, 1},
                               {CONSUMABLE, 1, 2},
                               {GEM, 1, 1},
                               {SHARD, 1, 5},
                               {CURRENCY, EXPERIENCE, 10}}};
  game.server().change([&] { sendMail(game.server(), game.account("veteran"), prize); });
  game.login("veteran");
  const std::size_t equipment = player().equipment().size();

  play({"click Mail", "click viewNewBtn", "click greenButton", "expect RevampedItemListWindow",
        "wait 600", "check"});

  EXPECT_GT(player().equipment().size(), equipment);
  EXPECT_EQ(player().pets().back()->skinID(), skin);
  game.audit();
}

TEST_F(Mail, ScrollArrowsDoNotCoverAmounts) {
  send(giftOf(Json::array({gold(1'500'000), gold(1'500'000), gold(1'500'000), gold(1'500'000),
                           gold(1'500'000), gold(1'500'000)})));

  play({"login veteran", "click Mail", "click viewNewBtn", "wait 600"});

  for (const DisplayObject* tile : Sight::search(*Droskans::STAGE(), "MailItemLootTile"))
    EXPECT_NEAR(Sight::shownBox(*tile).width, tile->bounds(nullptr).width, 1);
}

TEST_F(Mail, ItemRemovedFromDataDoesNotBlockOtherGifts) {
  using namespace localserver;
  constexpr int removedPet = 999;
  game.login("veteran");
  const int before = player().gold();
  game.server().data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
  game.server().change([&] {
    sendMail(game.server(), game.account("veteran"),
             {.sender = "The Staff", .items = {{PET, removedPet, 1}, {CURRENCY, GOLD, 700}}});
  });
  game.server().data = StaticData(game.server().settings.data);  // without the pet

  play({"click Mail", "click viewNewBtn", "click \"Claim\"", "expect RevampedItemListWindow"});

  EXPECT_EQ(player().gold(), before + 700);
}

// Returns the values of a letter with a button that leads to a page, a quest or a website.
Json letterWithLink(int type, const std::string& link) {
  return {{MESSAGE_TYPE, type}, {MESSAGE_GONOW_URL, link}};
}

TEST_F(Mail, LinkToRaidsRequiresGuild) {
  send(letterWithLink(InboxMessageData::MESSAGE_GO_NOW, "guild_zone"));
  tellServer("guild veteran none");
  play({"login veteran", "click Mail", "click viewNewBtn", "click greenButton"});
  dismiss("in a guild");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);

  tellServer("guild veteran MossyPaws");
  play({"wait 100", "click greenButton", "expect RevampedGuildZonePage",
        "gone SpecificInboxMessageWindow"});
}

// Shows lists of three letters, of which the second one is odd.
struct OddLetter : Mail {
  OddLetter() {
    game.login("veteran");
    openInbox();
  }

  // Changes the second letter, and returns how many letters are shown. A value of null removes the
  // key.
  int countWith(const Json& change) {
    Json odd = normal;
    odd.merge_patch(change);
    tellServer("silence on");  // only the list below must arrive
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    push(MailDALC::GET_MESSAGES, {{MESSAGES_LIST, {normal, odd, normal}}});
    return list().count();
  }

  const Json normal = {{MESSAGE_ID, 1},
                       {MESSAGE_TYPE, InboxMessageData::MESSAGE_NONE},
                       {MESSAGE_IS_OPENED, false},
                       {MESSAGE_SENDER_NAME, "Fern"},
                       {MESSAGE_RECIPIENT, 2},
                       {MESSAGE_CREATE_DATE, "2020-01-01 00:00:00"},
                       {MESSAGE_EXPIRE_DATE, "2099-01-01 00:00:00"},
                       {MESSAGE_SUBJECT, "Whole"},
                       {MESSAGE_TEXT, ""},
                       {MESSAGE_REWARDS_CLAIMED, false},
                       {MESSAGE_IS_ACTIVE, true}};
};

TEST_F(OddLetter, MissingOrMalformedValueHidesOnlyThatLetter) {
  for (const auto& value : normal.items()) {
    EXPECT_EQ(countWith({{value.key(), nullptr}}), 2) << value.key();
    EXPECT_EQ(countWith({{value.key(), {{"an", "object"}}}}), 2) << value.key();
  }
}

TEST_F(OddLetter, WithdrawnAndExpiredLettersAreHidden) {
  EXPECT_EQ(countWith({{MESSAGE_IS_ACTIVE, false}}), 2);
  EXPECT_EQ(countWith({{MESSAGE_EXPIRE_DATE, "2020-01-02 00:00:00"}}), 2);

  // Letters with invalid dates or unknown items may contain a gift.
  EXPECT_EQ(countWith({{MESSAGE_EXPIRE_DATE, "some day"}, {MESSAGE_CREATE_DATE, "once"}}), 3);
  constexpr int unknown = 9999;
  EXPECT_EQ(countWith(giftOf(Json::array({item(ItemRef::ITEM_TYPE_MATERIAL, unknown, 1)}))), 3);
}

// Opens a letter whose sender, subject and text are the same.
struct HostileLetter : Mail {
  void expectOneLine(const std::string& path) {
    const TextField& line = field(path);
    EXPECT_LE(line.textWidth(), line.width()) << path;
    EXPECT_LE(line.textHeight(), 1.3 * line.height()) << path;
  }
  void expectReadable(const std::string& text) {
    send({{MESSAGE_SUBJECT, text}, {MESSAGE_SENDER_NAME, text}, {MESSAGE_TEXT, text}});
    openInbox();
    expectOneLine("InboxMessageTile#1/subjectTxt");
    expectOneLine("InboxMessageTile#1/fromTxt");

    game.click("viewNewBtn");
    game.aim("redButton");
    expectOneLine("SpecificInboxMessageWindow/subjectTxt");
    expectOneLine("SpecificInboxMessageWindow/fromTxt");
    EXPECT_LT(game.find("SpecificInboxMessageWindowContent").width(), 630);
    EXPECT_LT(game.find("SpecificInboxMessageWindowContent").height(), 360);
    game.screenshot();  // drawing it must not fail either

    play({"click redButton", "expect noMailTxt", "click MailWindow/closeBtn", "gone MailWindow"});
  }
};

TEST_F(HostileLetter, StaysWithinItsFields) {
  game.login("veteran");

  const std::string texts[] = {std::string(60'000, 'W'),
                               "<font size='120'>Big</font>",
                               "a<br><br>b<p>c</p>\nd",
                               "<a href='event:x'>" + std::string(90, 'm'),
                               "&lt;b&gt; <b <<>> &#0; &bogus",
                               "\u202eright to left \U0001F600 " + std::string(200, '.'),
                               ""};
  for (const std::string& text : texts) {
    SCOPED_TRACE(text.substr(0, 40));
    expectReadable(text);
  }
}

TEST_F(Mail, LinksOpenOnlyWebPagesAndKnownScreens) {
  std::vector<std::string> opened;
  const auto browser =
      std::exchange(standInBrowser, [&](const std::string& url) { opened.push_back(url); });
  game.login("veteran");
  openInbox();

  constexpr int website = InboxMessageData::MESSAGE_READ_MORE;
  constexpr int pageOrQuest = InboxMessageData::MESSAGE_GO_NOW;
  const std::pair<int, const char*> links[] = {{website, "file:///etc/passwd"},
                                               {website, "javascript:alert(1)"},
                                               {website, "--help"},
                                               {website, ""},
                                               {website, "https://example.test/news"},
                                               {pageOrQuest, "Story"},
                                               {pageOrQuest, "-1"},
                                               {pageOrQuest, "1x"},
                                               {pageOrQuest, "99999999999999"},
                                               {pageOrQuest, ""}};
  for (const auto& [type, link] : links) {
    SCOPED_TRACE(link);
    send(letterWithLink(type, link));
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    play({"click viewNewBtn", "click greenButton", "click redButton", "expect noMailTxt"});
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
  }

  standInBrowser = browser;
  EXPECT_THAT(opened, testing::ElementsAre("https://example.test/news"));
}

TEST_F(Mail, ReadingKeepsScrollPositionAndDeletingScrollsToTop) {
  for (int i = 0; i < 12; ++i) {
    const bool wasRead = i > 0;
    send({{MESSAGE_SUBJECT, "Letter " + std::to_string(i)}, {MESSAGE_IS_OPENED, wasRead}});
  }
  game.login("veteran");
  game.expect("Mail/badge");
  openInbox();

  list().scrollTo(11);  // the only unread letter is the oldest one
  play({"click viewNewBtn", "gone Mail/badge"});
  EXPECT_TRUE(list().atEnd());

  // Close the letter before the answer arrives.
  tellServer("lag 900");
  play({"click redButton", "click SpecificInboxMessageWindow/closeBtn", "wait 4000"});
  EXPECT_EQ(list().count(), 11);
  EXPECT_TRUE(list().atStart());
}

// Repeated clicks on the button must not hit the list behind it.
TEST_F(Mail, RepeatedDeleteClicksDeleteOnlyOneLetter) {
  const auto pressDeleteThreeTimes = [this] {
    game.click("viewNewBtn");
    const Point button = game.aim("redButton");
    for (int press = 0; press < 3; ++press) {
      game.click(button);
      game.wait(1000);
    }
  };
  for (int pair = 0; pair < 3; ++pair) {
    send(letterWithLink(InboxMessageData::MESSAGE_GO_NOW, "story"));  // has two buttons
    send({{MESSAGE_TYPE, InboxMessageData::MESSAGE_NONE}});           // has only DELETE
  }
  game.login("veteran");
  openInbox();

  pressDeleteThreeTimes();
  EXPECT_EQ(list().count(), 5);

  pressDeleteThreeTimes();
  EXPECT_EQ(list().count(), 4);
}

// The server's rules for mail.
struct MailServer : WithServer {
  static int errorForClaim(Client& player, int id,
                           const DALCAction& request = MailDALC::CLAIM_ITEMS) {
    return errorOf(player.ask(
        request.dalc, request.code,
        ServerObject().setLong(MESSAGE_ID, id).setBoolean(GUILD_APPLICATIONSRESPONSE, true)));
  }
  static std::size_t countLetters(Client& player) {
    player.catchUp();  // so that the answer comes first
    return player.ask(MailDALC::GET_MESSAGES).getObjects(MESSAGES_LIST).size();
  }
  void letDaysPass(int days) { tellServer("clock +" + std::to_string(1.0 * days * DAY)); }

  static constexpr int REFUSED = ErrorCode::ERROR_IN_CLAIMING_ITEM;
};

TEST_F(MailServer, PaysGiftOnceAndOnlyToItsOwner) {
  const Ref<Client> owner = logIn("veteran"), other = logIn("staff");
  const auto goldOfOwner = [this] {
    return account("veteran").state().at(CHARACTER_GOLD).get<int>();
  };
  const int before = goldOfOwner();
  tellServer("mail veteran " + gift.dump());

  EXPECT_EQ(errorForClaim(*other, 1), REFUSED);
  EXPECT_EQ(errorForClaim(*owner, 1, MailDALC::GUILD_INVITE), REFUSED);
  EXPECT_EQ(errorForClaim(*owner, 1), 0);
  EXPECT_EQ(errorForClaim(*owner, 1), REFUSED);

  EXPECT_EQ(goldOfOwner(), before + 700);
}

TEST_F(MailServer, LettersExpireAfterThirtyDays) {
  const Ref<Client> player = logIn("veteran");
  tellServer("mail veteran " + gift.dump());
  EXPECT_EQ(countLetters(*player), 1u);

  letDaysPass(30);

  EXPECT_EQ(errorForClaim(*player, 1), REFUSED);
  EXPECT_EQ(countLetters(*player), 0u);
}

TEST_F(MailServer, WelcomeGiftIsSentOnceAndNeverExpires) {
  const Ref<Client> newcomer = logIn("newcomer");
  EXPECT_EQ(countLetters(*newcomer), 1u);
  EXPECT_EQ(countLetters(*newcomer), 1u);

  letDaysPass(20'000);

  EXPECT_EQ(countLetters(*newcomer), 1u);
  EXPECT_EQ(errorForClaim(*newcomer, 1), 0);
}

TEST_F(MailServer, LetterCanHaveItsOwnExpiryDate) {
  const Ref<Client> newcomer = logIn("newcomer");
  const Json letter = {{MESSAGE_TYPE, InboxMessageData::MESSAGE_ITEMS},
                       {MESSAGE_EXPIRE_DATE, "2027-12-26 00:00:00"}};
  tellServer("mail newcomer " + letter.dump());

  letDaysPass(30);

  EXPECT_EQ(errorForClaim(*newcomer, 2), 0);
}

}  // namespace
