/*
 * Checks how answers of the server become inbox messages and leaderboard rows. The tests start
 * from an object with usable default fields, change or remove the field in question, and pass it
 * to a list reader or straight to the constructor of InboxMessageData. The list readers drop an
 * entry that they can't use and keep the others, so tests of broken entries compare sizes. In the
 * mail tests, a counter of reported errors tells entries dropped with a report from those dropped
 * silently.
 */
#include <cmath>
#include <cstdlib>
#include <gmock/gmock.h>

#include "../Load.h"
#include "es/EsConstants.h"
#include "model/item/CurrencyBook.h"
#include "model/leaderboard/LeaderboardData.h"
#include "model/mail/InboxMessageData.h"
#include "runtime/core/Errors.h"
#include "tests/TimeZone.h"
#include "utility/Dates.h"

using namespace EsConstants;
using testing::IsEmpty;

namespace {

// Both dates show 18:00, but the second has an offset, so they are different moments. A test
// overrides a default by chaining another setter onto the result.
ServerObject mail(std::int64_t id, int type = InboxMessageData::MESSAGE_NONE) {
  return ServerObject()
      .setLong(MESSAGE_ID, id)
      .setInteger(MESSAGE_TYPE, type)
      .setBoolean(MESSAGE_IS_OPENED, false)
      .setBoolean(MESSAGE_REWARDS_CLAIMED, false)
      .setBoolean(MESSAGE_IS_ACTIVE, true)
      .setInteger(MESSAGE_RECIPIENT, 7)
      .setString(MESSAGE_SENDER_NAME, "Maple")
      .setString(MESSAGE_CREATE_DATE, "2024-05-31 18:00:00")
      .setString(MESSAGE_EXPIRE_DATE, "2024-05-31 18:00:00 +0200")
      .setString(MESSAGE_SUBJECT, "")
      .setString(MESSAGE_TEXT, "");
}

class MailRecords : public testing::Test {
 protected:
  MailRecords() {
    // The handler keeps a pointer to this fixture, so the destructor has to remove it. Otherwise,
    // a later error would increment a counter that no longer exists.
    catchErrors([this](const std::exception&) { ++errors; });
  }
  ~MailRecords() override { catchErrors(nullptr); }

  static auto readInbox(const std::vector<ServerObject>& messages) {
    return InboxMessageData::listFromEsObject(ServerObject().setObjects(MESSAGES_LIST, messages));
  }

  int errors = 0;
};

// A broken message must not hide the others, because they may contain gifts.
TEST_F(MailRecords, SkipOnlyBrokenMessages) {
  ServerObject broken = mail(2);
  // The broken message stands between two good ones, which shows that reading goes on after the
  // failure.
  broken.remove(MESSAGE_TYPE);

  const auto inbox = readInbox({mail(1), broken, mail(3)});

  // Must stop the test if the size is wrong, because inbox[1] would then be out of bounds.
  ASSERT_EQ(inbox.size(), 2u);
  EXPECT_EQ(inbox[0]->messageID, 1);
  EXPECT_EQ(inbox[1]->messageID, 3);
  EXPECT_EQ(errors, 1);
}

TEST_F(MailRecords, SkipEmptyMessagesWithoutError) {
  // Has no fields at all. It is dropped like a broken message, but isn't reported as an error.
  const ServerObject empty;

  EXPECT_EQ(readInbox({mail(1), empty}).size(), 1u);
  EXPECT_EQ(errors, 0);
}

TEST_F(MailRecords, MayHaveHugeIds) {
  // 2^40 needs more than 32 bits. If the id were cut to 32 bits on its way, it would arrive as 0.
  constexpr std::int64_t huge = 1LL << 40;

  EXPECT_EQ(readInbox({mail(huge)}).at(0)->messageID, huge);
}

TEST_F(MailRecords, AnswerWithoutListIsEmptyInbox) {
  // The key MESSAGES_LIST is absent here, which isn't the same as a list without entries.
  EXPECT_THAT(InboxMessageData::listFromEsObject({}), IsEmpty());
}

// The link of a message leads to a page of the game or to a website.
class MailLinks : public MailRecords {
 protected:
  static InboxMessageData readMail(int type) {
    // The link is the same for each type, so the type alone decides which of the two fields
    // receives it.
    return InboxMessageData(mail(1, type).setString(MESSAGE_GONOW_URL, "shop"));
  }
};

TEST_F(MailLinks, LeadToPageOfGame) {
  const InboxMessageData message = readMail(InboxMessageData::MESSAGE_GO_NOW);

  EXPECT_EQ(message.goNowLocation, "shop");
  EXPECT_EQ(message.readMoreUrl, "");
}

TEST_F(MailLinks, LeadToWebsite) {
  const InboxMessageData message = readMail(InboxMessageData::MESSAGE_READ_MORE);

  EXPECT_EQ(message.goNowLocation, "");
  EXPECT_EQ(message.readMoreUrl, "shop");
}

TEST_F(MailLinks, AreIgnoredInOtherMessages) {
  for (int type : {InboxMessageData::MESSAGE_ERROR, InboxMessageData::MESSAGE_NONE,
                   InboxMessageData::MESSAGE_ITEMS, InboxMessageData::MESSAGE_GUILD_INVITE}) {
    EXPECT_EQ(readMail(type).goNowLocation, "") << type;
    EXPECT_EQ(readMail(type).readMoreUrl, "") << type;
  }
}

TEST_F(MailRecords, ErrorMessageHasDefaultTexts) {
  // mail() sets both texts to empty strings, so the defaults have to replace empty values and not
  // just absent ones.
  const InboxMessageData withoutTexts(mail(1, InboxMessageData::MESSAGE_ERROR));
  EXPECT_NE(withoutTexts.subject, "");
  EXPECT_NE(withoutTexts.innerTextMessage, "");

  const InboxMessageData withSubject(
      mail(1, InboxMessageData::MESSAGE_ERROR).setString(MESSAGE_SUBJECT, "Oops"));
  EXPECT_EQ(withSubject.subject, "Oops");
}

TEST_F(MailRecords, NormalMessageMayHaveNoTexts) {
  const InboxMessageData normal(mail(1));

  EXPECT_EQ(normal.subject, "");
  EXPECT_EQ(normal.innerTextMessage, "");
}

TEST_F(MailRecords, ContainAttachedItems) {
  // The attached item refers to a currency by its id, so the book needs an entry with id 1 before
  // the message is read.
  load<CurrencyBook>("CurrencyBook.xml",
                     "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
  const ServerObject fiveGold = ServerObject()
                                    .setInteger(ITEM_ID, 1)
                                    .setInteger(ITEM_TYPE, ItemRef::ITEM_TYPE_CURRENCY)
                                    .setInteger(ITEM_QTY, 5);

  const InboxMessageData gift(mail(1).setObjects(ITEM_LIST, {fiveGold}));

  EXPECT_EQ(gift.itemsAttached->at(0)->qty(), 5);
}

TEST_F(MailRecords, MissingItemsDifferFromEmptyList) {
  // Without the field, itemsAttached is null and must not be dereferenced. An empty list gives a
  // list with no entries.
  EXPECT_FALSE(InboxMessageData(mail(1)).itemsAttached);
  EXPECT_TRUE(InboxMessageData(mail(1).setObjects(ITEM_LIST, {})).itemsAttached);
}

TEST_F(MailRecords, DatesDoNotDependOnPlayersTimeZone) {
  for (const char* place : {"UTC", "Asia/Tokyo", "America/Los_Angeles"}) {
    // The zone has to be set before the message is built, because the constructor parses the
    // dates.
    const TimeZone zone(place);
    const InboxMessageData message(mail(1));
    // A date without an offset counts as UTC, so 18:00 stays 18:00. With +0200, the same clock
    // time is two hours earlier, 16:00 UTC.
    EXPECT_EQ(message.dateSent, Util::parseDate("2024-05-31T18:00:00Z")) << place;
    EXPECT_EQ(message.dateExpires, Util::parseDate("2024-05-31T16:00:00Z")) << place;
  }
}

TEST_F(MailRecords, InvalidDateIsNaN) {
  const InboxMessageData message(mail(1).setString(MESSAGE_EXPIRE_DATE, "never"));

  // NaN isn't equal to itself, so a comparison with EXPECT_EQ would fail here.
  EXPECT_TRUE(std::isnan(message.dateExpires));
}

class Leaderboards : public testing::Test {
 protected:
  // Returns a row that contains only the required fields.
  static ServerObject rowOf(int player) {
    return ServerObject()
        .setInteger(CHARACTER_ID, player)
        .setString(CHARACTER_NAME, "Fern")
        .setInteger(LEADERBOARD_VALUE, 50);
  }
  static auto read(const std::vector<ServerObject>& rows) {
    return LeaderboardData::listFromEsObject(ServerObject().setObjects(LEADERBOARD_LIST, rows));
  }
};

TEST_F(Leaderboards, ShowGuildAndRank) {
  const auto rows =
      read({rowOf(1).setString(GUILD_INITIALS, "ABC").setInteger(LEADERBOARD_RANK, 4)});

  EXPECT_EQ(rows.at(0).guildInitials, "ABC");
  EXPECT_EQ(rows.at(0).rank, 4);
}

TEST_F(Leaderboards, MayLackGuildAndRank) {
  // A missing rank is read as -1, whereas missing initials become an empty string.
  constexpr int noRank = -1;

  const auto rows = read({rowOf(1)});

  EXPECT_EQ(rows.at(0).guildInitials, "");
  EXPECT_EQ(rows.at(0).rank, noRank);
}

TEST_F(Leaderboards, SkipRowsWithoutPlayer) {
  // Has a name, but lacks both CHARACTER_ID and LEADERBOARD_VALUE, which rowOf() fills in.
  const ServerObject nobody = ServerObject().setString(CHARACTER_NAME, "Nobody");

  EXPECT_EQ(read({rowOf(1), nobody, rowOf(2)}).size(), 2u);
}

}  // namespace
