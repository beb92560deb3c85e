// Tests how the catalogues of conversations, daily rewards, achievements, posts and banners are
// read.

#include <filesystem>
#include <gmock/gmock.h>

#include "../Load.h"
#include "model/achievements/AchievementBook.h"
#include "model/achievements/Achievements.h"
#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/daily/DailyBook.h"
#include "model/dialog/DialogBook.h"
#include "model/home/HomePageBook.h"
#include "model/item/CurrencyBook.h"
#include "model/social/SocialBook.h"
#include "plugins/ServerPlugin.h"
#include "ui/game/Page.h"
#include "utility/Dates.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Sets the date that the game takes for now. Lookups that depend on the date read it anew, so a
// test can load a book once and then move the date. The daily rewards state "UTC" because their
// month is counted in UTC, whereas the banner tests leave the zone out both here and in the file.
void setNow(const char* date) { ServerPlugin::setDate(Util::parseDate(date), "1.0"); }

// Wraps the dialogs in the elements that the book expects around them. The joined text is a
// temporary that lives until `load` returns.
void loadConversations(const std::string& dialogs) {
  load<DialogBook>("DialogBook.xml", ("<x><dialogs>" + dialogs + "</dialogs></x>").c_str());
}

// Returns the frame by value, so a later load can't change it. Both lookups are dereferenced
// without a check, so `frame` has to be exactly the XML of a frame.
DialogFrameRef readFrame(const std::string& frame) {
  loadConversations("<dialog link='only'><frames>" + frame + "</frames></dialog>");
  return *DialogBook::lookup("only")->getFrame(0);
}

// The case of a link doesn't matter, neither in the file nor in the lookup. A dialog without a
// link must not become reachable under the empty text.
TEST(Conversations, AreFoundByLinkInAnyCase) {
  loadConversations("<dialog link='INTRO'/><dialog/>");

  EXPECT_TRUE(DialogBook::lookup("iNtRo"));

  EXPECT_FALSE(DialogBook::lookup("outro"));
  EXPECT_FALSE(DialogBook::lookup("")) << "the second dialog has no link";
}

// The later entry in the file wins, so conversations can be overridden by adding one below.
TEST(Conversations, ReplacePreviousOnesWithSameLink) {
  loadConversations(R"(<dialog link="Intro"><frames><frame>Old</frame></frames></dialog>
                       <dialog link="Intro"><frames><frame>New</frame></frames></dialog>)");

  EXPECT_EQ(DialogBook::lookup("Intro")->getFrame(0)->text, "New");
}

TEST(Conversations, ConsistOfFrames) {
  loadConversations(R"(<dialog link="Intro"><frames>
    <frame>Hello!</frame><frame>Goodbye!</frame></frames></dialog>)");
  const Record<DialogRef> intro = DialogBook::lookup("Intro");

  EXPECT_EQ(intro->getFrame(0)->text, "Hello!");
  EXPECT_EQ(intro->getFrame(1)->text, "Goodbye!");
  // Frames are counted from 0, so the second one has the index 1.
  EXPECT_EQ(intro->getFrame(1)->index, 1);
  // Both numbers lie just outside the valid range from 0 to 1. They must give an empty result
  // instead of reading past the list.
  for (int missing : {-1, 2}) EXPECT_FALSE(intro->getFrame(missing)) << missing;
}

TEST(Conversations, FrameDescribesItsSpeaker) {
  // `stop` is written in capitals here, so the case of "true" must not matter.
  const auto frame = readFrame(R"(<frame name="Maple" position="Center" stop="TRUE">Hi</frame>)");

  EXPECT_EQ(frame.name, "Maple");
  EXPECT_EQ(frame.position, DialogFrameRef::POSITION_CENTER);
  EXPECT_TRUE(frame.stop);
}

// Texts may contain markup.
TEST(Conversations, FrameKeepsTagsInItsText) {
  // The text consists of several XML nodes that have to be joined again, tags included. The blank
  // between the two tags is a node of its own, which pugixml drops by default, so the expected
  // text also proves that blanks survive.
  EXPECT_EQ(readFrame("<frame>Hello <b>you</b> <i>two</i> there</frame>").text,
            "Hello <b>you</b> <i>two</i> there");
}

TEST(Conversations, FrameIgnoresUnknownWords) {
  const auto frame = readFrame(R"(<frame position="above" portrait="yes">Hi</frame>)");

  // A word that isn't known gives position 0 instead of an error.
  EXPECT_EQ(frame.position, 0);
  EXPECT_FALSE(frame.portrait) << "only \"true\" means yes";
}

TEST(Conversations, RememberWhetherTheyWereShown) {
  loadConversations("<dialog link='Intro'/>");

  // The flag is set through one lookup and read through another, so it has to be kept in the book
  // and not in the result of a lookup.
  DialogBook::lookup("Intro")->setShown(true);
  EXPECT_TRUE(DialogBook::lookup("Intro")->shown());

  DialogBook::clearShownDialogs();
  EXPECT_FALSE(DialogBook::lookup("Intro")->shown());
}

// Placeholders in the text of a conversation.
class Placeholders : public testing::Test {
 protected:
  // The platform and the current character are global. They are reset after each test, even a
  // failed one, so that the words and names of one test don't leak into the next.
  ~Placeholders() override {
    AppInfo::init({});
    Character::setCurrent(nullptr);
  }

  // Builds the frame in memory instead of parsing it, so that tabs and percent signs reach the
  // formatter exactly as written. Without `mappings`, the values can only come from the game
  // itself.
  static std::string format(const char* text, const DialogFrameRef::Mappings& mappings = {}) {
    pugi::xml_document document;
    document.append_child("frame").append_child(pugi::node_pcdata).set_value(text);
    return DialogFrameRef(0, document.document_element()).formattedText(mappings);
  }
};

TEST_F(Placeholders, GetTheirValues) {
  // The value follows the case of the placeholder: %Click% becomes "Click". A placeholder that
  // occurs twice is filled both times.
  EXPECT_EQ(format("%click%, %Click% and %click%"), "click, Click and click");
  EXPECT_EQ(format("To %building%!", {{"building", "the Hall"}}), "To the Hall!");
  EXPECT_EQ(format("%click%", {{"click", "poke"}}), "poke");  // the given value comes first
}

TEST_F(Placeholders, AreFilledInTextsWithoutTabs) {
  const char* textWithTab = "One\t%click%";

  // The tab vanishes from the result, and the placeholder after it is still filled.
  EXPECT_EQ(format(textWithTab), "Oneclick");
}

TEST_F(Placeholders, WithoutValueStayAsTheyAre) {
  // The first percent sign stands alone. If " off for " were taken for a name between two percent
  // signs, the sign that opens %building% would be used up and the hall would be missed. An
  // unknown name such as %who% keeps its percent signs.
  EXPECT_EQ(format("50% off for %building% and %who%", {{"building", "the Hall"}}),
            "50% off for the Hall and %who%");
}

TEST_F(Placeholders, AreNotReplacedInNamesOfPlayers) {
  const Ref<Character> player = make<Character>(1, "100%click%");
  Character::setCurrent(player);

  // Values that have been filled in must not be searched again. Otherwise, this name would turn
  // into "100click".
  EXPECT_EQ(format("%character_name%!"), "100%click%!");
}

TEST_F(Placeholders, DescribeInputOfPlatform) {
  const struct {
    int platform;
    const char* text;
  } rows[] = {{AppInfo::PLATFORM_LOCAL, "CLICK AND HOLD clicking"},
              {AppInfo::PLATFORM_STEAM, "RIGHT CLICK clicking"},
              {AppInfo::PLATFORM_ANDROID, "TOUCH AND HOLD tapping"}};

  for (const auto& row : rows) {
    Launch launch;
    launch.platform = row.platform;
    // The words depend on the platform at the time of formatting, so it is set before each row.
    // The case of the placeholder counts here, too: %CLICK_AND_HOLD% gives capitals and %clicking%
    // small letters.
    AppInfo::init(launch);
    EXPECT_EQ(format("%CLICK_AND_HOLD% %clicking%"), row.text);
  }
}

class DailyRewards : public testing::Test {
 protected:
  // Runs before the test loads its daily book, so the currency with id 1 exists when a reward
  // refers to it.
  DailyRewards() {
    load<CurrencyBook>("CurrencyBook.xml",
                       "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
  }
};

TEST_F(DailyRewards, OfFirstWeekDependOnDay) {
  load<DailyBook>("DailyBook.xml", R"(<x><week>
    <reward day="1"/>
    <reward day="7"><items><item type="currency" id="1" qty="70"/></items></reward></week></x>)");

  EXPECT_EQ(DailyBook::firstWeekLookup(7)->items()[0]->qty(), 70);
  // Day 2 is a gap between the two days in the file, and the others lie outside the week. All of
  // them give an empty result.
  for (int missing : {-1, 0, 2, 8}) EXPECT_FALSE(DailyBook::firstWeekLookup(missing)) << missing;
}

// Tests run in the time zone of New York, where it is still June.
TEST_F(DailyRewards, DependOnMonthInUtc) {
  load<DailyBook>("DailyBook.xml", R"(<x>
    <month month="June"><reward day="30"/></month>
    <month month="July"><reward day="1"/></month></x>)");

  // This is 20:30 on June 30 in New York. If the local month were used, day 30 would be found and
  // day 1 would not.
  setNow("2016-07-01 00:30:00 UTC");

  EXPECT_TRUE(DailyBook::lookup(1));
  EXPECT_FALSE(DailyBook::lookup(30));
}

TEST_F(DailyRewards, ForDecemberAreFollowedByThoseForJanuary) {
  load<DailyBook>("DailyBook.xml", R"(<x><month month="January"><reward day="1"/></month></x>)");

  // The month after the twelfth is the first. Without this wrap there would be no list to look in.
  setNow("2016-12-31 12:00:00 UTC");

  EXPECT_TRUE(DailyBook::lookupNextMonth(1));
}

// Months are recognised by their abbreviation, so both lists are for June.
TEST_F(DailyRewards, UseLastListForEachMonth) {
  load<DailyBook>("DailyBook.xml", R"(<x>
    <month month="June"><reward day="1"/></month>
    <month month="jun"><reward day="30"/></month></x>)");

  setNow("2016-06-15 12:00:00 UTC");

  // The second list replaces the first one as a whole. They aren't merged, so day 1 is gone.
  EXPECT_TRUE(DailyBook::lookup(30));
  EXPECT_FALSE(DailyBook::lookup(1));
}

TEST_F(DailyRewards, OfLeapDayExistOnlyInLeapYears) {
  load<DailyBook>("DailyBook.xml", R"(<x>
    <month month="February"><reward day="28"/><reward day="29"/></month></x>)");

  // The file lists day 29, but 2015 has no such day, so the lookup has to hide it.
  setNow("2015-02-28 23:30:00 UTC");
  EXPECT_TRUE(DailyBook::lookup(28));
  EXPECT_FALSE(DailyBook::lookup(29));

  // The book isn't loaded again, so whether day 29 exists must follow from the current date and
  // not from the time of loading.
  setNow("2016-02-28 23:30:00 UTC");
  EXPECT_TRUE(DailyBook::lookup(29));
}

class AchievementRecords : public testing::Test {
 protected:
  // The values are the ids in the file below. PETS is 2, and 3 is left out, so the ids have a gap.
  enum { DAMAGE = 1, PETS, SMILE = 4 };

  // "#" in a description stands for the amount that a rank needs. The first achievement has two
  // ranks, and the others have one.
  AchievementRecords() {
    load<AchievementBook>("AchievementBook.xml", R"(<x><achievements>
      <achievement id="1" desc="Deal # damage" target="pet" achGoogle="g1"><ranks>
        <rank id="1" amtNeeded="1000"/>
        <rank id="2" amtNeeded="10" min="5" max="9"/>
      </ranks></achievement>
      <achievement id="2" desc="# and # more" target="Pet"><ranks>
        <rank amtNeeded="1"/>
      </ranks></achievement>
      <achievement id="4" desc="Smile" target="uniquepet"><ranks>
        <rank id="7"/>
      </ranks></achievement>
      </achievements></x>)");
  }

  // `rank` counts the ranks that the player has reached, so 1 of 2 leaves one to go. The progress
  // towards the next rank doesn't matter to these tests.
  static Ref<AchievementData> withRank(int id, int rank) {
    constexpr int progress = 0;
    return make<AchievementData>(id, progress, rank);
  }
};

TEST_F(AchievementRecords, ShowAmountInDescription) {
  const Record<AchievementRef> damage = AchievementBook::lookup(DAMAGE);
  // The amount is written with separators for thousands, so 1000 becomes "1,000".
  EXPECT_EQ(damage->getRankByID(1)->desc, "Deal 1,000 damage");
  EXPECT_EQ(damage->getRankByID(2)->desc, "Deal 5 damage");  // `min` instead of `amtNeeded`

  EXPECT_EQ(AchievementBook::lookup(SMILE)->ranks()[0].desc, "Smile");
}

TEST_F(AchievementRecords, CutDescriptionAtSecondAmount) {
  // The amount, 1, replaces the first "#", and the text from the second "#" on is lost. A
  // description can therefore show just one amount.
  EXPECT_EQ(AchievementBook::lookup(PETS)->ranks()[0].desc, "1 and ");
}

TEST_F(AchievementRecords, ReadTargetAndViewId) {
  // The words for targets are compared with their case, unlike the links of conversations: "pet"
  // is known, but "Pet" counts as no target.
  EXPECT_EQ(AchievementBook::lookup(DAMAGE)->target(), AchievementRef::TARGET_PET);
  EXPECT_EQ(AchievementBook::lookup(PETS)->target(), AchievementRef::TARGET_NONE);  // written "Pet"
  EXPECT_EQ(AchievementBook::lookup(SMILE)->target(), AchievementRef::TARGET_UNIQUE_PET);

  EXPECT_EQ(AchievementBook::lookup(DAMAGE)->viewID(), DAMAGE);  // its own id by default
}

TEST_F(AchievementRecords, AreCompleteAtHighestRank) {
  const Ref<AchievementData> firstOfTwoRanks = withRank(DAMAGE, 1);
  const Ref<AchievementData> onlyRank = withRank(PETS, 1);

  // Rank 1 of 2 leaves the first achievement open, while rank 1 of 1 completes the second. Each of
  // them appears in one list and not in the other.
  const Achievements achievements({firstOfTwoRanks, onlyRank});

  EXPECT_THAT(achievements.currAchievements(), ElementsAre(firstOfTwoRanks));
  EXPECT_THAT(achievements.completeAchievements(), ElementsAre(onlyRank));
}

TEST_F(AchievementRecords, AreIgnoredIfUnknownOrAboveHighestRank) {
  constexpr int unknown = 99, tooHigh = 2;

  // Saved data may not match the book. Such entries are dropped from both lists without an error:
  // id 99 isn't in the book, and rank 2 exceeds the single rank of its achievement.
  const Achievements achievements({withRank(unknown, 0), withRank(PETS, tooHigh)});

  EXPECT_THAT(achievements.currAchievements(), IsEmpty());
  EXPECT_THAT(achievements.completeAchievements(), IsEmpty());
}

TEST_F(AchievementRecords, AreFoundByIdOfGamesService) {
  const Achievements achievements({withRank(DAMAGE, 1)});

  // "g1" comes from `achGoogle`. The ids of the two platforms are kept apart, so the same text
  // finds nothing as an iOS id.
  EXPECT_EQ(achievements.getAchieveByGoogID("g1")->id(), 1);
  EXPECT_FALSE(achievements.getAchieveByiOSID("g1"));
}

TEST_F(AchievementRecords, HaveNumeralsForRanksUpToFive) {
  // Rank 4 is higher than the two ranks of this achievement, so the numeral depends on the number
  // alone and not on the book.
  EXPECT_EQ(withRank(1, 4)->getRankNumerals(), "IV");

  for (int rank : {0, 6}) EXPECT_EQ(withRank(1, rank)->getRankNumerals(), "") << rank;
}

TEST(SocialPosts, WithIdZeroGetNextNumber) {
  load<SocialBook>("SocialBook.xml", R"(<x><feedposts>
    <feedpost id="2" event="pvpvictory" title="a"/>
    <feedpost id="0" event="pvpvictory" title="b"/></feedposts></x>)");

  EXPECT_EQ(SocialBook::lookup(2)->title, "a");
  // The post with id 0 comes after number 2 and therefore gets 3. Number 0 itself stays empty.
  EXPECT_EQ(SocialBook::lookup(3)->title, "b");
  for (int missing : {-1, 0, 4}) EXPECT_FALSE(SocialBook::lookup(missing)) << missing;
}

TEST(SocialPosts, AreFoundByEvent) {
  load<SocialBook>("SocialBook.xml", R"(<x><feedposts>
    <feedpost id="2" event="pvpvictory" title="first"/>
    <feedpost id="3" event="pvpvictory" title="second"/></feedposts></x>)");

  // Among posts for the same event, the first in the file wins. It is the other way round for
  // conversations with the same link, where the last one wins.
  EXPECT_EQ(SocialBook::lookupByEvent(SocialBook::SOCIAL_PVP_VICTORY)->title, "first");
  EXPECT_FALSE(SocialBook::lookupByEvent("nothing"));
}

// The banner on the button that opens the story. It changes during events.
class StoryBanner : public testing::Test {
 protected:
  // Both days are written like "2016-03-01", without a time, and both belong to the event.
  struct Event {
    std::string picture, firstDay, lastDay;
  };

  // Returns the button itself and not a copy. A test loads the events once, keeps the button and
  // then moves the date.
  static const PageButtonRef& withEvents(const std::vector<Event>& events) {
    std::string file = "<x><banners><story defaultImage='usual.png'>";
    // The event lasts from the first second of its first day to the last second of its last day.
    for (const Event& event : events)
      file += "<event image='" + event.picture + "' startDate='" + event.firstDay +
              " 00:00:00' endDate='" + event.lastDay + " 23:59:59'/>";
    load<HomePageBook>("HomePageBook.xml", (file + "</story></banners></x>").c_str());
    return *HomePageBook::lookupButton(Page::PAGE_QUEST);
  }
  // Removes the directories, so the tests don't depend on where the pictures are stored.
  static std::string pictureOf(const PageButtonRef& banner) {
    return std::filesystem::path(banner.getCurrentBackgroundURL()).filename();
  }
};

TEST_F(StoryBanner, ChangesDuringEvent) {
  const PageButtonRef& banner = withEvents({{"spring.png", "2016-03-01", "2016-03-31"}});

  // Noon of the last day still belongs to the event, since it ends at 23:59:59. The picture is
  // chosen when it is asked for, so the same banner changes once the date moves on.
  setNow("2016-03-31 12:00:00");
  EXPECT_EQ(pictureOf(banner), "spring.png");

  setNow("2016-04-01 12:00:00");
  EXPECT_EQ(pictureOf(banner), "usual.png");
}

TEST_F(StoryBanner, ShowsFirstOfTwoEvents) {
  // Both events cover the same days, so just their order in the file can decide.
  const PageButtonRef& banner = withEvents(
      {{"first.png", "2016-03-01", "2016-03-31"}, {"second.png", "2016-03-01", "2016-03-31"}});

  setNow("2016-03-15 12:00:00");

  EXPECT_EQ(pictureOf(banner), "first.png");
}

TEST_F(StoryBanner, KnowsNextEvent) {
  const PageButtonRef& banner = withEvents({{"spring.png", "2016-03-01", "2016-03-31"}});

  setNow("2016-02-01 12:00:00");
  ASSERT_TRUE(banner.getNextEvent());
  // An event gives the name of its picture as it is in the file, so `pictureOf` isn't needed here.
  EXPECT_EQ(banner.getNextEvent()->backgroundAssetURL(), "spring.png");

  setNow("2016-03-15 12:00:00");
  EXPECT_FALSE(banner.getNextEvent()) << "it has already begun";
}

TEST(Banners, AreOptional) {
  load<HomePageBook>("HomePageBook.xml", "<x><banners><shop/></banners></x>");

  const Record<PageButtonRef> shop = HomePageBook::lookupButton(Page::PAGE_SHOP);
  // A banner without a picture is valid and has an empty address.
  EXPECT_EQ(shop->getCurrentBackgroundURL(), "");

  // Pages that the file doesn't mention and a negative number give an empty result instead of an
  // error.
  for (int page : {-1, 0, 1, 3, 6}) EXPECT_FALSE(HomePageBook::lookupButton(page)) << page;
}

}  // namespace
