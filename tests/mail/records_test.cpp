#include <cmath>
#include <cstdlib>
#include <gmock/gmock.h>

#include "../Load.h"
#include "es/EsConstants.h"
#include "model/item/CurrencyBook.h"
#include "model/leaderboard/LeaderboardData.h"
#include "model/mail/InboxMessageData.h"
#include "runtime/core/Errors.h"
#include "utility/Dates.h"

using namespace EsConstants;
using testing::IsEmpty;

namespace {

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
    catchErrors([this](const std::exception&) { ++errors; });
  }
  ~MailRecords() override { catchErrors(nullptr); }

  int errors = 0;
};

// A broken message must not hide the others, because they may contain gifts.
TEST_F(MailRecords, SkipOnlyBrokenMessages) {
  ServerObject broken = mail(3);
  broken.remove(MESSAGE_TYPE);
  const auto list = InboxMessageData::listFromEsObject(
      ServerObject().setObjects(MESSAGES_LIST, {mail(1), ServerObject(), broken, mail(1LL << 40)}));
  ASSERT_EQ(list.size(), 2u);
  EXPECT_EQ(list[0]->messageID, 1);
  EXPECT_EQ(list[1]->messageID, 1LL << 40);
  EXPECT_EQ(errors, 1);
  EXPECT_THAT(InboxMessageData::listFromEsObject({}), IsEmpty());
}

TEST_F(MailRecords, ActionDependsOnMessageType) {
  for (int type = InboxMessageData::MESSAGE_ERROR; type <= 5; ++type) {
    const InboxMessageData message(mail(1, type).setString(MESSAGE_GONOW_URL, "shop"));
    EXPECT_EQ(message.goNowLocation, type == InboxMessageData::MESSAGE_GO_NOW ? "shop" : "");
    EXPECT_EQ(message.readMoreUrl, type == InboxMessageData::MESSAGE_READ_MORE ? "shop" : "");
    EXPECT_EQ(message.subject.empty(), type != InboxMessageData::MESSAGE_ERROR);
    EXPECT_EQ(message.innerTextMessage.empty(), type != InboxMessageData::MESSAGE_ERROR);
  }
  const InboxMessageData told(
      mail(1, InboxMessageData::MESSAGE_ERROR).setString(MESSAGE_SUBJECT, "Oops"));
  EXPECT_EQ(told.subject, "Oops");
}

TEST_F(MailRecords, MissingItemsDifferFromEmptyList) {
  load<CurrencyBook>("CurrencyBook.xml",
                     "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
  EXPECT_FALSE(InboxMessageData(mail(1)).itemsAttached);
  EXPECT_TRUE(InboxMessageData(mail(1).setObjects(ITEM_LIST, {})).itemsAttached);
  const InboxMessageData gift(mail(1).setObjects(
      ITEM_LIST,
      {ServerObject().setInteger(ITEM_ID, 1).setInteger(ITEM_TYPE, 3).setInteger(ITEM_QTY, 5)}));
  EXPECT_EQ(gift.itemsAttached->at(0)->qty(), 5);
}

// The dates must not depend on the player's time zone.
TEST_F(MailRecords, DatesUseServerClock) {
  const std::string zone = std::getenv("TZ") ? std::getenv("TZ") : "";
  for (const char* place : {"UTC", "Asia/Tokyo", "America/Los_Angeles"}) {
    setenv("TZ", place, 1);
    tzset();
    const InboxMessageData message(mail(1));
    EXPECT_EQ(message.dateSent, Util::parseDate("2024-05-31T18:00:00Z")) << place;
    EXPECT_EQ(message.dateExpires, Util::parseDate("2024-05-31T16:00:00Z")) << place;
  }
  zone.empty() ? unsetenv("TZ") : setenv("TZ", zone.c_str(), 1);
  tzset();
  EXPECT_TRUE(
      std::isnan(InboxMessageData(mail(1).setString(MESSAGE_EXPIRE_DATE, "never")).dateExpires));
}

TEST(Leaderboards, SkipRowsWithoutPlayer) {
  const auto row = [](int id) {
    return ServerObject()
        .setInteger(CHARACTER_ID, id)
        .setString(CHARACTER_NAME, "Fern")
        .setInteger(LEADERBOARD_VALUE, 50);
  };
  const auto rows = LeaderboardData::listFromEsObject(ServerObject().setObjects(
      LEADERBOARD_LIST, {row(1), ServerObject().setString(CHARACTER_NAME, "Nobody"),
                         row(2).setString(GUILD_INITIALS, "ABC").setInteger(LEADERBOARD_RANK, 4)}));
  ASSERT_EQ(rows.size(), 2u);
  EXPECT_EQ(rows[0].guildInitials, "");
  EXPECT_EQ(rows[0].rank, -1);
  EXPECT_EQ(rows[1].guildInitials, "ABC");
  EXPECT_EQ(rows[1].rank, 4);
}

}  // namespace
