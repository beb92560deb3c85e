/*
 * Checks in-game mail from both ends. The fixtures built on Mail send letters to the account
 * "veteran", then click through the inbox and letter windows and compare the player's data, the
 * list or the open page with what the letter should have caused. MailServer leaves out the windows
 * and sends its requests to the server as a client. Faults and the passing of time are created on
 * the server by text commands such as silence, lag and clock, so a test has to end a silence
 * before it can log in again.
 */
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

// The buttons of a letter. The same button claims a gift or follows a link.
constexpr const char *CLAIM_BUTTON = "greenButton", *LINK_BUTTON = "greenButton",
                     *DELETE_BUTTON = "redButton";

// Returns the values of a letter with items.
Json giftOf(const Json& items) {
  return {{MESSAGE_TYPE, InboxMessageData::MESSAGE_ITEMS},
          {MESSAGE_SUBJECT, "Gift"},
          {ITEM_LIST, items}};
}
constexpr int GIFT_GOLD = 700, GIFT_SEEDS = 5;
const Json gift = giftOf({gold(GIFT_GOLD), item(ItemRef::ITEM_TYPE_MATERIAL, SEED, GIFT_SEEDS)});

struct Mail : SharedServer {
  // Takes any set of values, including incomplete or odd ones, because the letter travels as JSON
  // text in a command. sendItems builds a typed letter instead.
  void send(const Json& letter) { tellServer("mail veteran " + letter.dump()); }
  void sendItems(const std::vector<localserver::Item>& items) {
    const localserver::Letter letter{.sender = "The Arena", .subject = "Prize", .items = items};
    // The lambda refers to the local letter, so it has to run before this function returns.
    game.server().change(
        [&] { localserver::sendMail(game.server(), game.account("veteran"), letter); });
  }
  void sendOneOfEachKind() {
    using namespace localserver;
    constexpr int id = 1, count = 2;
    // Pets, equipment and chests come singly and the other kinds in twos. The currency is the one
    // entry that does not use id 1, since its id selects experience.
    sendItems({{PET, id, 1},
               {EQUIPMENT, id, 1},
               {GRABBAG, id, 1},
               {CONSUMABLE, id, count},
               {GEM, id, count},
               {SHARD, id, count},
               {MATERIAL, id, count},
               {CURRENCY, EXPERIENCE, count}});
  }
  // Sends gold, and a pet that is then removed from the game data.
  void sendGoldAndRemovedPet(int gold) {
    constexpr int removedPet = 999;
    // A reference, so that the assignment at the end replaces the data inside the server and not a
    // copy.
    localserver::StaticData& data = game.server().data;
    // The pet has to be known while the letter is sent. Its id in this text must match removedPet.
    data.put("PetBook.xml", "<x><pets><pet id='999'/></pets></x>");
    sendItems(
        {{localserver::PET, removedPet, 1}, {localserver::CURRENCY, localserver::GOLD, gold}});
    data = localserver::StaticData(game.server().settings.data);  // the original data
  }
  void openInbox() {
    game.click("Mail");
    game.expect("MailWindow");
    game.wait(600);
  }
  // Needs an unread letter. One that has been read is opened with the viewBtn of its tile, as
  // reopenLetter does.
  void openNewLetter() {
    game.click("Mail");
    game.click("viewNewBtn");
    game.expect("SpecificInboxMessageWindow");
  }
  // Only for claims that should succeed, because it expects the list of received items. Tests of
  // refused claims click the button themselves.
  void claim() {
    game.click("\"Claim\"");
    game.expect("RevampedItemListWindow");
  }
  // Looks the list up anew on each call, so no reference is kept after the window has closed. The
  // cast throws if the object is of another type.
  RowList& list() { return dynamic_cast<RowList&>(game.find("MailWindow/RowList")); }
};

// Opens a letter with a gift, which the player tries to claim while something goes wrong.
struct TroubledClaim : Mail {
  // The order matters: wealth() reads the logged-in player, and has to do so before anything is
  // claimed.
  TroubledClaim() {
    game.login("veteran");
    send(gift);
    beforeGift = wealth();
    openNewLetter();
  }

  // Equality compares both members, so a gift of which only the gold or only the seeds arrive is
  // noticed.
  struct Wealth {
    int gold, seeds;
    bool operator==(const Wealth&) const = default;
  };
  static Wealth wealth() {
    return {player().gold(), player().getItemQty(MaterialBook::lookup(SEED))};
  }
  // With 1000 gold and 2 seeds before, this gives 1700 gold and 7 seeds. A gift paid twice would
  // give 2400 and 12, and fail the comparison.
  Wealth afterGift() const { return {beforeGift.gold + GIFT_GOLD, beforeGift.seeds + GIFT_SEEDS}; }

  // Finds the button once and clicks the same point twice. The second click therefore happens even
  // if the first one has already disabled, covered or removed the button.
  void doubleClickClaim() {
    const Point button = game.aim(CLAIM_BUTTON);
    game.click(button);
    game.click(button);
  }
  // Logs in again without the trouble, and opens the letter, which has been read.
  void reopenLetter() {
    // Ends whichever trouble the test has caused. This must come before the login, which needs
    // answers from the server.
    tellServer("silence off");
    tellServer("lag 0");
    game.restart();
    game.login("veteran");
    openInbox();
    game.click("InboxMessageTile/viewBtn");
    game.expect("SpecificInboxMessageWindow");
  }
  // Proves that nothing was paid yet and that the gift is not lost either, by claiming it now.
  void expectStillClaimable() {
    EXPECT_EQ(wealth(), beforeGift);
    claim();
    EXPECT_EQ(wealth(), afterGift());
  }
  // Expects the gift to be paid exactly once, and the letter to offer deletion instead of another
  // claim.
  void expectClaimed() {
    EXPECT_EQ(wealth(), afterGift());
    game.gone(CLAIM_BUTTON);
    game.expect(DELETE_BUTTON, "Delete");
  }

  Wealth beforeGift;
};

TEST_F(TroubledClaim, RejectedGiftCanBeClaimedLater) {
  refuseNext(game.server(), MailDALC::CLAIM_ITEMS, ErrorCode::ERROR_IN_CLAIMING_ITEM);
  game.click(CLAIM_BUTTON);
  game.wait(1000);
  EXPECT_EQ(wealth(), beforeGift);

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

// The server handles the claim but its answer is lost, so the client cannot know that it was paid.
// After the new login, the letter must be shown as claimed.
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
  // Closes the window while the claim is under way. The answer takes 400 and the wait below is
  // 1000, so it arrives when the letter's window no longer exists, and must still be added to the
  // player's wealth.
  DialogManager::clearDialogs();
  game.wait(1000);
  EXPECT_EQ(wealth(), afterGift());

  reopenLetter();
  expectClaimed();
}

TEST_F(Mail, ClaimShowsContentsOfChestsInsteadOfChests) {
  constexpr int silverChest = 3;
  game.login("veteran");
  // Json::array makes sure that this is a list with one item. Plain braces around a single value
  // can be taken for the value itself.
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

  // The letter is already open when its 30 days run out, so the button is still there and the
  // server has to refuse.
  tellServer("clock +" + std::to_string(31 * DAY));
  game.click("\"Claim\"");

  game.expect("RevampedDialogWindow", "it has expired");
}

TEST_F(Mail, EveryKindOfItemCanBeShownAndClaimed) {
  sendOneOfEachKind();
  game.login("veteran");
  openNewLetter();

  claim();

  game.check();  // everything is readable
  expectServerAgrees();
}

TEST_F(Mail, ClaimedPetWearsItsSkin) {
  constexpr int pet = 21, skin = 1;
  sendItems({{localserver::PET, pet, 1, skin}});
  game.login("veteran");
  openNewLetter();

  claim();

  // Relies on new pets being added at the end of the list.
  EXPECT_EQ(player().pets().back()->petID(), pet);
  EXPECT_EQ(player().pets().back()->skinID(), skin);
}

// There are more items than fit into the window, so it has arrows to scroll them.
TEST_F(Mail, ItemsBesideScrollArrowsAreNotCutOff) {
  // The parentheses matter: they make six copies of the item, while braces would make a list of
  // the number 6 and one item.
  const Json sixItems(6, gold(1'500'000));
  send(giftOf(sixItems));
  game.login("veteran");
  openNewLetter();
  game.wait(600);

  const auto tiles = Sight::search(*Droskans::STAGE(), "MailItemLootTile");

  // Without tiles, the loop would check nothing and the test would pass.
  ASSERT_FALSE(tiles.empty());
  for (const DisplayObject* tile : tiles) {
    const double visibleWidth = Sight::shownBox(*tile).width;
    EXPECT_NEAR(visibleWidth, tile->bounds(nullptr).width, 1);
  }
}

TEST_F(Mail, RemovedPetDoesNotBlockOtherGifts) {
  sendGoldAndRemovedPet(700);
  game.login("veteran");
  // Read after the login, which provides the player's data, and before the claim.
  const int goldBefore = player().gold();
  openNewLetter();

  claim();

  EXPECT_EQ(player().gold(), goldBefore + 700);
}

// Returns the values of a letter with a button that leads to a page, a quest or a website.
Json letterWithLink(int type, const std::string& link) {
  return {{MESSAGE_TYPE, type}, {MESSAGE_GONOW_URL, link}};
}

TEST_F(Mail, LinkToRaidsRequiresGuild) {
  send(letterWithLink(InboxMessageData::MESSAGE_GO_NOW, "guild_zone"));
  // Must come before the login here, so that the player starts without a guild.
  tellServer("guild veteran none");
  game.login("veteran");
  openNewLetter();

  game.click(LINK_BUTTON);

  game.expect("RevampedDialogWindow", "in a guild");
  EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME);
}

TEST_F(Mail, LinkToRaidsOpensTheirPageAndClosesMail) {
  send(letterWithLink(InboxMessageData::MESSAGE_GO_NOW, "guild_zone"));
  game.login("veteran");
  openNewLetter();

  game.click(LINK_BUTTON);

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
    // A merge patch replaces or adds the given keys and leaves the others alone, so the odd letter
    // differs from the normal one only in the change.
    Json odd = normal;
    odd.merge_patch(change);
    tellServer("silence on");  // only the list below must arrive
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    // All three letters have the same id unless the change sets another, so the count relies on
    // the list not merging letters with equal ids.
    push(MailDALC::GET_MESSAGES, {{MESSAGES_LIST, {normal, odd, normal}}});

    const int shown = list().count();
    EXPECT_GE(shown, 2) << "the normal letters must always be shown";
    return shown == 3;
  }

  // Put only required keys here. The next test removes each of them in turn and expects the letter
  // to be hidden, so an optional key would make it fail.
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
  // The counterpart to the checks below: if the unchanged letter were hidden too, they would prove
  // nothing.
  EXPECT_TRUE(showsLetterWith(Json::object()));  // no change
  EXPECT_FALSE(showsLetterWith({{MESSAGE_IS_ACTIVE, false}}));
  // This date is later than the creation date but long past, so the letter is valid and merely
  // expired.
  EXPECT_FALSE(showsLetterWith({{MESSAGE_EXPIRE_DATE, "2020-01-02 00:00:00"}}));
}

// The letter may still contain a gift.
TEST_F(OddLetter, IsShownDespiteInvalidDatesOrUnknownItems) {
  constexpr int unknown = 9999;

  // Both values are strings, but not dates. A value of the wrong type, such as an object, hides
  // the letter instead.
  EXPECT_TRUE(showsLetterWith({{MESSAGE_EXPIRE_DATE, "some day"}, {MESSAGE_CREATE_DATE, "once"}}));
  EXPECT_TRUE(
      showsLetterWith(giftOf(Json::array({item(ItemRef::ITEM_TYPE_MATERIAL, unknown, 1)}))));
}

// Opens a letter whose sender, subject and text are the same.
struct HostileLetter : Mail {
  void expectOneLine(const std::string& path) {
    const TextField& line = field(path);
    EXPECT_LE(line.textWidth(), line.width()) << path;
    // The tolerance allows for tall characters but not for a second line: a field 20 high accepts
    // text up to 26.
    EXPECT_LE(line.textHeight(), 1.3 * line.height()) << path;
  }
  void expectReadable(const std::string& text) {
    send({{MESSAGE_SUBJECT, text}, {MESSAGE_SENDER_NAME, text}, {MESSAGE_TEXT, text}});
    openInbox();
    expectOneLine("InboxMessageTile#1/subjectTxt");
    expectOneLine("InboxMessageTile#1/fromTxt");

    game.click("viewNewBtn");
    // The point is not used. The call checks that the button can still be reached beside such a
    // text.
    game.aim(DELETE_BUTTON);
    expectOneLine("SpecificInboxMessageWindow/subjectTxt");
    expectOneLine("SpecificInboxMessageWindow/fromTxt");
    EXPECT_LT(game.find("SpecificInboxMessageWindowContent").width(), 630);
    EXPECT_LT(game.find("SpecificInboxMessageWindowContent").height(), 360);
    game.screenshot();  // drawing it must not fail either

    // Leaves an empty inbox with its window closed, because the next text again expects its letter
    // to be the first tile.
    game.click(DELETE_BUTTON);
    game.expect("noMailTxt");
    game.click("MailWindow/closeBtn");
    game.gone("MailWindow");
  }
};

const std::string HOSTILE_TEXTS[] = {std::string(60'000, 'W'),
                                     "<font size='120'>Big</font>",
                                     "a<br><br>b<p>c</p>\nd",
                                     "<a href='event:x'>" + std::string(90, 'm'),
                                     "&lt;b&gt; <b <<>> &#0; &bogus",
                                     "\u202eright to left \U0001F600 " + std::string(200, '.'),
                                     ""};

TEST_F(HostileLetter, StaysWithinItsFields) {
  game.login("veteran");

  for (const std::string& text : HOSTILE_TEXTS) {
    // Keeps failure messages short, as one of the texts has 60,000 characters.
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
  // The replacement refers to this fixture, so it must not outlive it.
  ~LetterWithLink() override { standInBrowser = browserBefore; }

  void follow(int type, const std::string& link) {
    SCOPED_TRACE(link);
    send(letterWithLink(type, link));
    MailWindow::refreshOpen(MailWindow::SCROLL_TO_TOP);
    game.click("viewNewBtn");
    game.click(LINK_BUTTON);
    // Works only if the letter stays open after its link was clicked. Deleting it also leaves the
    // next letter as the only one.
    game.click(DELETE_BUTTON);  // deletes the letter
    game.expect("noMailTxt");
  }

  std::vector<std::string> opened;  // addresses that the browser was asked to open
  // Installs the replacement and keeps the previous function in one step. It must be declared
  // after opened, which the replacement fills.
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
  // The numbers test the limits of reading an id: a negative one, one with a letter behind it, and
  // one too large for 32 bits.
  for (const char* link : {"Story", "-1", "1x", "99999999999999", ""}) {
    follow(InboxMessageData::MESSAGE_GO_NOW, link);
    EXPECT_EQ(MenuScreen::current()->pageID(), Page::PAGE_HOME) << link;
  }
}

// Scrolls to the last letter, which is the only unread one.
struct LongInbox : Mail {
  LongInbox() {
    send({{MESSAGE_IS_OPENED, false}});
    // Adds 11 read letters after the unread one, which thus ends up at index 11, the last of 12.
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

  game.click(DELETE_BUTTON);
  game.click("SpecificInboxMessageWindow/closeBtn");  // before the server has answered
  // Leaves time for several answers at a lag of 900, such as those to the deletion and to a new
  // request for the list.
  game.wait(4000);

  EXPECT_EQ(list().count(), LETTERS - 1);
  EXPECT_TRUE(list().atStart());
}

// Deletes a letter with three clicks on the same place. The list of letters is behind it.
struct RepeatedDelete : Mail {
  void openInboxWith(int count, const Json& letter) {
    for (int i = 0; i < count; ++i) send(letter);
    game.login("veteran");
    openInbox();
  }
  // The first click deletes the letter. The other two hit whatever then lies at that point, and
  // must not open or delete another letter. The pauses let each click take effect before the next.
  void clickDeleteThreeTimes() {
    game.click("viewNewBtn");
    const Point button = game.aim(DELETE_BUTTON);
    for (int click = 0; click < 3; ++click) {
      game.click(button);
      game.wait(1000);
    }
  }
};

TEST_F(RepeatedDelete, DeletesOnlyOneLetter) {
  openInboxWith(6, {{MESSAGE_TYPE, InboxMessageData::MESSAGE_NONE}});

  clickDeleteThreeTimes();

  EXPECT_EQ(list().count(), 6 - 1);
}

// The button is in another place if the letter also has a button for its link.
TEST_F(RepeatedDelete, DeletesOnlyOneLetterWithLink) {
  openInboxWith(6, letterWithLink(InboxMessageData::MESSAGE_GO_NOW, "story"));

  clickDeleteThreeTimes();

  EXPECT_EQ(list().count(), 6 - 1);
}

// The server's rules for mail.
struct MailServer : WithServer {
  // Sends the claim without any window, so that the server's own checks are tested. Another
  // request can be given to try the same letter id with it.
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
  // Reads the account on the server, not what a client believes to own.
  int goldOf(const std::string& player) { return account(player).state().at(CHARACTER_GOLD); }
  // Calculates in floating point, since days times 86,400 exceeds a 32-bit integer from 24,856
  // days on. The command thus gets a decimal number, such as 86400.000000 for one day.
  void letDaysPass(int days) { tellServer("clock +" + std::to_string(1.0 * days * DAY)); }

  static constexpr int REFUSED = ErrorCode::ERROR_IN_CLAIMING_ITEM, NO_ERROR = 0;
  static constexpr int FIRST_LETTER = 1;  // id of the first letter that a player gets
};

TEST_F(MailServer, PaysGiftOnceAndOnlyToItsOwner) {
  const Ref<Client> owner = logIn("veteran"), other = logIn("staff");
  const int before = goldOf("veteran");
  tellServer("mail veteran " + gift.dump());

  // The stranger has to try first. After the owner's claim, a refusal could also mean that the
  // gift was already paid.
  EXPECT_EQ(errorForClaim(*other, FIRST_LETTER), REFUSED);
  EXPECT_EQ(errorForClaim(*owner, FIRST_LETTER), NO_ERROR);
  EXPECT_EQ(errorForClaim(*owner, FIRST_LETTER), REFUSED);

  EXPECT_EQ(goldOf("veteran"), before + GIFT_GOLD);
}

TEST_F(MailServer, GiftCannotBeAcceptedLikeGuildInvitation) {
  const Ref<Client> player = logIn("veteran");
  tellServer("mail veteran " + gift.dump());

  EXPECT_EQ(errorForClaim(*player, FIRST_LETTER, MailDALC::GUILD_INVITE), REFUSED);
}

TEST_F(MailServer, LettersExpireAfterThirtyDays) {
  const Ref<Client> player = logIn("veteran");
  tellServer("mail veteran " + gift.dump());

  letDaysPass(29);
  EXPECT_EQ(countLetters(*player), 1u);

  // The clock moves on from where it was, so this makes 30 days in all, the first moment at which
  // the letter counts as expired.
  letDaysPass(1);
  EXPECT_EQ(errorForClaim(*player, FIRST_LETTER), REFUSED);
  EXPECT_EQ(countLetters(*player), 0u);
}

TEST_F(MailServer, WelcomeGiftIsSentOnceAndNeverExpires) {
  const Ref<Client> newcomer = logIn("newcomer");
  EXPECT_EQ(countLetters(*newcomer), 1u);

  // Almost 55 years, far beyond the 30 days of an ordinary letter.
  letDaysPass(20'000);

  EXPECT_EQ(countLetters(*newcomer), 1u);
  EXPECT_EQ(errorForClaim(*newcomer, FIRST_LETTER), NO_ERROR);
}

// Without such a date, the letter would expire after 30 days.
TEST_F(MailServer, LetterCanHaveItsOwnExpiryDate) {
  const Ref<Client> player = logIn("veteran");
  const Json letter = {{MESSAGE_EXPIRE_DATE, "2099-01-01 00:00:00"}};
  tellServer("mail veteran " + letter.dump());

  letDaysPass(31);

  EXPECT_EQ(countLetters(*player), 1u);
}

}  // namespace
