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
#include "utility/Dates.h"

using testing::ElementsAre;

namespace {

void setNow(const char* date) { ServerPlugin::setDate(Util::parseDate(date), "1.0"); }

TEST(Conversations, AreFoundByLink) {
  load<DialogBook>("DialogBook.xml", R"(<x><dialogs>
    <dialog link="Intro"><frames><frame>Old</frame></frames></dialog>
    <dialog link="INTRO"><frames>
      <frame position="Center" stop="TRUE" name="Maple">First	one</frame>
      <frame position="above" portrait="yes">Hello <b>you</b> <i>two</i> there</frame></frames></dialog>
    <dialog><frames><frame>Without a link</frame></frames></dialog></dialogs></x>)");
  const Record<DialogRef> intro = DialogBook::lookup("iNtRo");
  ASSERT_TRUE(intro && intro->frames().size() == 2);
  EXPECT_EQ(intro->getFrame(0)->position, DialogFrameRef::POSITION_CENTER);
  EXPECT_TRUE(intro->getFrame(0)->stop);
  EXPECT_EQ(intro->getFrame(0)->name, "Maple");
  EXPECT_EQ(intro->getFrame(0)->formattedText(), "Firstone");
  EXPECT_EQ(intro->getFrame(1)->text, "Hello <b>you</b> <i>two</i> there");
  EXPECT_EQ(intro->getFrame(1)->index, 1);
  EXPECT_EQ(intro->getFrame(1)->position, 0);
  EXPECT_FALSE(intro->getFrame(1)->portrait);
  for (int none : {-1, 2}) EXPECT_FALSE(intro->getFrame(none)) << none;
  EXPECT_FALSE(DialogBook::lookup("outro"));
  EXPECT_FALSE(DialogBook::lookup(""));

  intro->setShown(true);
  EXPECT_TRUE(DialogBook::lookup("intro")->shown());
  DialogBook::clearShownDialogs();
  EXPECT_FALSE(intro->shown());
}

TEST(Conversations, ReplacePlaceholders) {
  const Ref<Character> player = make<Character>(1, "100%click%");
  Character::setCurrent(player);
  const auto format = [](const char* text, const DialogFrameRef::Mappings& mappings = {}) {
    pugi::xml_document document;
    document.append_child("frame").append_child(pugi::node_pcdata).set_value(text);
    return DialogFrameRef(0, document.document_element()).formattedText(mappings);
  };
  EXPECT_EQ(format("%click%, %Click% and %click%"), "click, Click and click");
  EXPECT_EQ(format("50% off for %building% and %who%", {{"building", "the Hall"}}),
            "50% off for the Hall and %who%");
  EXPECT_EQ(format("%click%", {{"click", "poke"}}), "poke");
  EXPECT_EQ(format("%character_name%!"), "100%click%!");  // placeholders in a name stay as they are

  for (const auto& [platform, text] : std::initializer_list<std::pair<int, const char*>>{
           {AppInfo::PLATFORM_LOCAL, "CLICK AND HOLD clicking"},
           {AppInfo::PLATFORM_STEAM, "RIGHT CLICK clicking"},
           {AppInfo::PLATFORM_ANDROID, "TOUCH AND HOLD tapping"}}) {
    Launch launch;
    launch.platform = platform;
    AppInfo::init(launch);
    EXPECT_EQ(format("%CLICK_AND_HOLD% %clicking%"), text);
  }
  AppInfo::init({});
  Character::setCurrent(nullptr);
}

TEST(DailyRewards, DependOnDayOfWeekOrMonth) {
  load<CurrencyBook>("CurrencyBook.xml",
                     "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
  load<DailyBook>("DailyBook.xml", R"(<x>
    <week><reward day="1"/><reward day="7"><items><item type="currency" id="1" qty="70"/></items>
      </reward></week>
    <month month="June"><reward day="1"/></month>
    <month month="February"><reward day="28"/><reward day="29"/></month>
    <month month="jun"><reward day="30"><items><item type="currency" id="1"/></items></reward></month>
    <month month="Smarch"><reward day="5"/></month>
    <month month="Jan-01"><reward day="1"/></month></x>)");
  EXPECT_EQ(DailyBook::firstWeekLookup(7)->items()[0]->qty(), 70);
  for (int day : {-1, 0, 2, 8}) EXPECT_FALSE(DailyBook::firstWeekLookup(day)) << day;

  setNow("2016-06-30 23:30:00 UTC");
  EXPECT_EQ(DailyBook::lookup(30)->day(), 30);
  EXPECT_FALSE(DailyBook::lookup(1));  // the later list for June replaced the first
  EXPECT_FALSE(DailyBook::lookupNextMonth(1));
  setNow("2016-12-31 12:00:00 UTC");
  EXPECT_FALSE(DailyBook::lookup(5));
  EXPECT_FALSE(DailyBook::lookup(1));
  EXPECT_TRUE(DailyBook::lookupNextMonth(1));

  setNow("2015-02-28 23:30:00 UTC");
  EXPECT_TRUE(DailyBook::lookup(28));
  EXPECT_FALSE(DailyBook::lookup(29));
  setNow("2016-02-28 23:30:00 UTC");
  EXPECT_TRUE(DailyBook::lookup(29));
}

TEST(Achievements, ShowAmountInDescription) {
  load<AchievementBook>("AchievementBook.xml", R"(<x><achievements>
    <achievement id="1" desc="Deal # damage" target="pet" icon="a.png" achGoogle="g1"><ranks>
      <rank id="1" amtNeeded="1000"/><rank id="2" amtNeeded="10" min="5" max="9"/></ranks></achievement>
    <achievement id="2" viewID="1" desc="# and # more" target="Pet"><ranks><rank amtNeeded="1"/></ranks>
    </achievement>
    <achievement id="4" desc="Smile" target="uniquepet"><ranks><rank id="7"/></ranks></achievement>
    </achievements></x>)");
  EXPECT_EQ(AchievementBook::size(), 5);
  const Record<AchievementRef> damage = AchievementBook::lookup(1);
  EXPECT_EQ(damage->desc(), "");
  EXPECT_EQ(damage->viewID(), 1);
  EXPECT_EQ(damage->ranks()[0].desc, "Deal 1,000 damage");
  EXPECT_EQ(damage->getRankByID(2)->desc, "Deal 5 damage");
  EXPECT_FALSE(damage->getRankByID(3));
  EXPECT_EQ(damage->target(), AchievementRef::TARGET_PET);
  EXPECT_EQ(AchievementBook::lookup(2)->ranks()[0].desc, "1 and ");
  EXPECT_EQ(AchievementBook::lookup(2)->target(), AchievementRef::TARGET_NONE);
  EXPECT_EQ(AchievementBook::lookup(4)->target(), AchievementRef::TARGET_UNIQUE_PET);
  EXPECT_EQ(AchievementBook::lookup(4)->ranks()[0].desc, "Smile");

  const auto data = [](int id, int rank) { return make<AchievementData>(id, 0, rank); };
  Achievements achievements({data(1, 1), data(2, 1), data(99, 0), data(2, 2)});
  const auto ids = [](const Achievements::List& list) {
    std::vector<int> ids;
    for (const auto& achievement : list) ids.push_back(achievement->id());
    return ids;
  };
  EXPECT_THAT(ids(achievements.currAchievements()), ElementsAre(1));
  EXPECT_THAT(ids(achievements.completeAchievements()), ElementsAre(2));
  EXPECT_EQ(achievements.getAchieveByGoogID("g1")->id(), 1);
  EXPECT_FALSE(achievements.getAchieveByiOSID("g1"));
  EXPECT_FALSE(data(99, 0)->isComplete());
  EXPECT_EQ(data(1, 4)->getRankNumerals(), "IV");
  for (int rank : {0, 6}) EXPECT_EQ(data(1, rank)->getRankNumerals(), "") << rank;
}

TEST(SocialPosts, WithoutIdGetNextNumber) {
  load<SocialBook>("SocialBook.xml", R"(<x><feedposts>
    <feedpost id="2" event="pvpvictory" title="a"/><feedpost id="0" event="pvpvictory" title="b"/>
    </feedposts></x>)");
  EXPECT_EQ(SocialBook::size(), 4);
  EXPECT_EQ(SocialBook::lookup(2)->title, "a");
  EXPECT_EQ(SocialBook::lookup(3)->title, "b");
  for (int id : {-1, 0, 4}) EXPECT_FALSE(SocialBook::lookup(id)) << id;
  EXPECT_EQ(SocialBook::lookupByEvent(SocialBook::SOCIAL_PVP_VICTORY)->title, "a");
  EXPECT_FALSE(SocialBook::lookupByEvent("nothing"));
}

TEST(Banners, AppearDuringTheirEvent) {
  load<HomePageBook>("HomePageBook.xml", R"(<x><banners>
    <story defaultImage="usual.png">
      <event image="late.png" startDate="2016-03-20 00:00:00" endDate="2016-03-21 00:00:00"/>
      <event image="first.png" startDate="2016-03-01 00:00:00" endDate="2016-03-10 00:00:00"/>
      <event image="second.png" startDate="2016-03-05 00:00:00" endDate="2016-03-10 00:00:00"/></story>
    <shop/></banners></x>)");
  const Record<PageButtonRef> story = HomePageBook::lookupButton(2),
                              shop = HomePageBook::lookupButton(4);
  ASSERT_TRUE(story && shop);
  for (int page : {-1, 0, 1, 3, 6}) EXPECT_FALSE(HomePageBook::lookupButton(page)) << page;
  const std::string folder = "zembo_assets/images/homepage/banners/";
  setNow("2016-03-06 00:00:00");
  EXPECT_EQ(story->getCurrentBackgroundURL(), folder + "first.png");
  EXPECT_EQ(story->getNextEvent()->backgroundAssetURL(), "late.png");
  setNow("2016-03-10 00:00:00");
  EXPECT_EQ(story->getCurrentBackgroundURL(), folder + "usual.png");
  setNow("2016-04-01 00:00:00");
  EXPECT_FALSE(story->getNextEvent());
  EXPECT_EQ(shop->getCurrentBackgroundURL(), "");
}

}  // namespace
