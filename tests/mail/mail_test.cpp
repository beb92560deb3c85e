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
#include "tests/SharedServer.h"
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
constexpr int GIFT_GOLD = 700, GIFT_SEEDS = 5;
const Json gift = giftOf({gold(GIFT_GOLD), item(ItemRef::ITEM_TYPE_MATERIAL, SEED, GIFT_SEEDS)});

struct Mail : SharedServer {
  void send(const Json& letter) { tellServer("mail veteran " + letter.dump()); }
  void openInbox() {
    game.click("Mail");
    game.expect("MailWindow");
    game.wait(600);
  }
  void openNewLetter() {
    game.click("Mail");
    game.click("viewNewBtn");
    game.expect("SpecificInboxMessageWindow");
  }
  void claim() {
    game.click("\"Claim\"");
    game.expect("RevampedItemListWindow");
  }
  RowList& list() { return dynamic_cast<RowList&>(game.find("MailWindow/RowList")); }
};

// Opens a letter with a gift, which the player tries to claim while something goes wrong.
struct TroubledClaim : Mail {
  TroubledClaim() {
    game.login("veteran");
    send(gift);
    before = wealth();
    openNewLetter();
  }

  struct Wealth {
    int gold, seeds;
    bool operator==(const Wealth&) const = default;
  };
  static Wealth wealth() {
    return {player().gold(), player().getItemQty(MaterialBook::lookup(SEED))};
  }
  Wealth afterGift() const { return {before.gold + GIFT_GOLD, before.seeds + GIFT_SEEDS}; }

  void doubleClickClaim() {
    const Point button = game.aim("greenButton");
    game.click(button);
    game.click(button);
  }
  // Logs in again without the trouble, and opens the letter, which has been read.
  void reopenLetter() {
    tellServer("silence off");
    tellServer("lag 0");
    game.restart();
    game.login("veteran");
    openInbox();
    game.click("InboxMessageTile/viewBtn");
    game.expect("SpecificInboxMessageWindow");
  }
  void expectStillClaimable() {
    EXPECT_EQ(wealth(), before);
    claim();
    EXPECT_EQ(wealth(), afterGift());
  }
  void expectClaimed() {
    EXPECT_EQ(wealth(), afterGift());
    game.gone("greenButton");
    game.expect("redButton", "Delete");
  }

  Wealth before;
};

TEST_F(TroubledClaim, RejectedGiftCanBeClaimedLater) {
  refuseNext(game.server(), MailDALC::CLAIM_ITEMS, ErrorCode::ERROR_IN_CLAIMING_ITEM);
  game.click("greenButton");
  game.wait(1000);
  EXPECT_EQ(wealth(), before);

  reopenLetter();
  expectStillClaimable();
}

TEST_F(TroubledClaim, LostRequestCanBeRepeated) {
  tellServer("silence on");  // the server ignores all requests
  doubleClickClaim();
  game.wait(1000);

  reopenLetter();
  expectStillClaimable();
}

TEST_F(TroubledClaim, GiftIsPaidOnceIfConnectionDropsBeforeAnswer) {
  dropNextReply(game.server(), MailDALC::CLAIM_ITEMS);
  doubleClickClaim();
  game.wait(1000);

  reopenLetter();
  expectClaimed();
}

TEST_F(TroubledClaim, GiftIsPaidOnceIfWindowClosesBeforeAnswer) {
  tellServer("lag 400");
  doubleClickClaim();
  DialogManager::clearDialogs();
  game.wait(1000);
  EXPECT_EQ(wealth(), afterGift());

  reopenLetter();
  expectClaimed();
}

TEST_F(Mail, ClaimShowsContentsOfChestsInsteadOfChests) {
  constexpr int silverChest = 3;
  game.login("veteran");
  send(giftOf(Json::array({item(ItemRef::ITEM_TYPE_GRABBAG, silverChest, 1)})));
  openNewLetter();

  claim();

  game.expect("ItemListTile");
  game.gone("ItemListTile\"Silver Chest\"");
}

TEST_F(Mail, ExpiredClaimShowsError) {
  game.login("veteran");
  send(gift);
  openNewLetter();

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

  openNewLetter();
  claim();
  game.wait(600);
  game.check();  // everything is readable

  EXPECT_GT(player().equipment().size(), equipment);
  EXPECT_EQ(player().pets().back()->skinID(), skin);
  game.audit();
}

// Arrows appear beside items that don't fit into the window. A tile that they covered would be
// shown narrower than it is.
TEST_F(Mail, ScrollArrowsDoNotCoverAmounts) {
  send(giftOf(Json(6, gold(1'500'000))));
  game.login("veteran");
  openNewLetter();
  game.wait(600);

  const auto tiles = Sight::search(*Droskans::STAGE(), "MailItemLootTile");

  ASSERT_FALSE(tiles.empty());
  for (const DisplayObject* tile : tiles)
    EXPECT_NEAR(Sight::shownBox(*tile).width, tile->bounds(nullptr).width, 1);
}

// The letter contains gold and a pet that has been removed from the game data since.
TEST_F(Mail, ItemRemovedFromDataDoesNotBlockOtherGifts) {
  using namespace localserver;
  constexpr int removedPet = 999;
  const Letter letter{.sender = "The Staff",
                      .items = {{PET, removedPet, 1}, {CURRENCY, GOLD, 700}}};
  Server& server = game.server();
  server.data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
  server.change([&] { sendMail(server, game.account("veteran"), letter); });
  server.data = StaticData(server.settings.data);  // the original data, without the pet
  game.login("veteran");
  const int before = player().gold();
  openNewLetter();

  claim();

  EXPECT_EQ(player().gold(), before + 700);
}

// Returns the values of a letter with a button that leads to a page, a quest or a website.
Json letterWithLink(int type, const std::string& link) {
  return {{MESSAGE_TYPE, type}, {MESSAGE_GONOW_URL, link}};
}

TEST_F(Mail, LinkToRaidsRequiresGuild) {
  send(letterWithLink(InboxMessageData::MESSAGE_GO_NOW, "guild_zone"));
  tellServer("guild veteran none");
  game.login("veteran");
  openNewLetter();

  game.click("greenButton");

  dismiss("in a guild");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
}

TEST_F(Mail, LinkToRaidsOpensTheirPageAndClosesMail) {
  send(letterWithLink(InboxMessageData::MESSAGE_GO_NOW, "guild_zone"));
  game.login("veteran");
  openNewLetter();

  game.click("greenButton");

  game.expect("RevampedGuildZonePage");
  game.gone("SpecificInboxMessageWindow");
}

// Shows lists of three letters, of which the second one is odd.
struct OddLetter : Mail {
  OddLetter() {
    game.login("veteran");
    openInbox();
  }

  // Says whether the second letter is shown after these changes. A value of null removes the key.
  bool showsLetterWith(const Json& change) {
    Json odd = normal;
    odd.merge_patch(change);
    tellServer("silence on");  // only the list below must arrive
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    push(MailDALC::GET_MESSAGES, {{MESSAGES_LIST, {normal, odd, normal}}});

    const int shown = list().count();
    EXPECT_GE(shown, 2) << "the normal letters must always be shown";
    return shown == 3;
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
    EXPECT_FALSE(showsLetterWith({{value.key(), nullptr}})) << value.key();
    EXPECT_FALSE(showsLetterWith({{value.key(), {{"an", "object"}}}})) << value.key();
  }
}

TEST_F(OddLetter, IsHiddenIfWithdrawnOrExpired) {
  EXPECT_TRUE(showsLetterWith(Json::object()));  // no change
  EXPECT_FALSE(showsLetterWith({{MESSAGE_IS_ACTIVE, false}}));
  EXPECT_FALSE(showsLetterWith({{MESSAGE_EXPIRE_DATE, "2020-01-02 00:00:00"}}));
}

// The letter may still contain a gift.
TEST_F(OddLetter, IsShownDespiteInvalidDatesOrUnknownItems) {
  constexpr int unknown = 9999;

  EXPECT_TRUE(showsLetterWith({{MESSAGE_EXPIRE_DATE, "some day"}, {MESSAGE_CREATE_DATE, "once"}}));
  EXPECT_TRUE(
      showsLetterWith(giftOf(Json::array({item(ItemRef::ITEM_TYPE_MATERIAL, unknown, 1)}))));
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

    game.click("redButton");
    game.expect("noMailTxt");
    game.click("MailWindow/closeBtn");
    game.gone("MailWindow");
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

// Opens letters with a link, and clicks the button that leads to it.
struct LetterWithLink : Mail {
  LetterWithLink() {
    game.login("veteran");
    openInbox();
  }
  ~LetterWithLink() override { standInBrowser = browserBefore; }

  void follow(int type, const std::string& link) {
    SCOPED_TRACE(link);
    send(letterWithLink(type, link));
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    game.click("viewNewBtn");
    game.click("greenButton");
    game.click("redButton");  // deletes the letter
    game.expect("noMailTxt");
  }

  std::vector<std::string> opened;  // addresses that the browser was asked to open
  const decltype(standInBrowser) browserBefore =
      std::exchange(standInBrowser, [this](const std::string& url) { opened.push_back(url); });
};

TEST_F(LetterWithLink, OpensOnlyWebPagesInBrowser) {
  for (const char* link :
       {"file:///etc/passwd", "javascript:alert(1)", "--help", "", "https://example.test/news"})
    follow(InboxMessageData::MESSAGE_READ_MORE, link);

  EXPECT_THAT(opened, testing::ElementsAre("https://example.test/news"));
}

// Such links contain the name of a page or the id of a quest.
TEST_F(LetterWithLink, DoesNothingIfPageOrQuestIsUnknown) {
  for (const char* link : {"Story", "-1", "1x", "99999999999999", ""}) {
    follow(InboxMessageData::MESSAGE_GO_NOW, link);
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME) << link;
  }
}

// Scrolls to the last letter, which is the only unread one.
struct LongInbox : Mail {
  LongInbox() {
    send({{MESSAGE_IS_OPENED, false}});
    for (int i = 1; i < LETTERS; ++i) send({{MESSAGE_IS_OPENED, true}});  // newer ones come first
    game.login("veteran");
    openInbox();
    list().scrollTo(LETTERS - 1);
  }

  static constexpr int LETTERS = 12;
};

TEST_F(LongInbox, KeepsScrollPositionAfterReading) {
  game.expect("Mail/badge");

  game.click("viewNewBtn");
  game.gone("Mail/badge");

  EXPECT_TRUE(list().atEnd());
}

TEST_F(LongInbox, ScrollsToTopAfterDeletingEvenIfLetterIsClosedEarly) {
  game.click("viewNewBtn");
  tellServer("lag 900");

  game.click("redButton");
  game.click("SpecificInboxMessageWindow/closeBtn");  // before the server has answered
  game.wait(4000);

  EXPECT_EQ(list().count(), LETTERS - 1);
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
    player.catchUp();  // so that the answer comes before other messages
    return errorOf(player.ask(
        request.dalc, request.code,
        ServerObject().setLong(MESSAGE_ID, id).setBoolean(GUILD_APPLICATIONSRESPONSE, true)));
  }
  static std::size_t countLetters(Client& player) {
    player.catchUp();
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
  EXPECT_EQ(errorForClaim(*owner, 1), 0);
  EXPECT_EQ(errorForClaim(*owner, 1), REFUSED);

  EXPECT_EQ(goldOfOwner(), before + GIFT_GOLD);
}

TEST_F(MailServer, GiftCannotBeAcceptedLikeGuildInvitation) {
  const Ref<Client> player = logIn("veteran");
  tellServer("mail veteran " + gift.dump());

  EXPECT_EQ(errorForClaim(*player, 1, MailDALC::GUILD_INVITE), REFUSED);
}

TEST_F(MailServer, LettersExpireAfterThirtyDays) {
  const Ref<Client> player = logIn("veteran");
  tellServer("mail veteran " + gift.dump());

  letDaysPass(29);
  EXPECT_EQ(countLetters(*player), 1u);

  letDaysPass(1);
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

// Without such a date, the letter would expire after 30 days. The server's clock starts on
// 26 December 2026.
TEST_F(MailServer, LetterCanHaveItsOwnExpiryDate) {
  const Ref<Client> newcomer = logIn("newcomer");
  const Json letter = {{MESSAGE_TYPE, InboxMessageData::MESSAGE_ITEMS},
                       {MESSAGE_EXPIRE_DATE, "2027-12-26 00:00:00"}};
  tellServer("mail newcomer " + letter.dump());

  letDaysPass(30);

  EXPECT_EQ(errorForClaim(*newcomer, 1), 0);
}

}  // namespace
