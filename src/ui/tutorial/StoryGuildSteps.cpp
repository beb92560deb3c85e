#include "Droskans.h"
#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/PlayerSession.h"
#include "runtime/core/AtStartup.h"
#include "ui/guild/RevampedGuildPage.h"
#include "ui/guild/building/GuildBuilding.h"
#include "ui/tutorial/Steps.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

// The tutorial of the story guild. Its steps have no fixed order. Whenever the guild's page has
// loaded, all uncompleted steps start, and each waits for its own condition.
namespace {

using Status = GuildStoryGuildStatus;
using Building = GuildBuildingRef;

constexpr int RAIL = TutorialRailManager::TUTORIAL_STORY_GUILD_RAIL;
enum { WELCOME = 1, EXPIRES_SOON, EXPIRED };

constexpr struct Introduction {
  int step, building;
  const char* text;
} introductions[] = {
    {4, Building::GUILD_BUILDING_HALL, "tutorial_story_guild_building_hall"},
    {5, Building::GUILD_BUILDING_TRADING, "tutorial_story_guild_building_trading_post"},
    {6, Building::GUILD_BUILDING_TREASURY, "tutorial_story_guild_building_treasury"},
    {7, Building::GUILD_BUILDING_TRAINING, "tutorial_story_guild_building_training"},
    {8, Building::GUILD_BUILDING_PORTAL, "tutorial_story_guild_building_portal"},
    {9, Building::GUILD_BUILDING_BATTLEFIELD, "tutorial_story_guild_building_battlefield"},
    {10, Building::GUILD_BUILDING_ANNOUNCEMENTS, "tutorial_story_guild_building_announcements"},
    {11, Building::GUILD_BUILDING_APPLICATIONS, "tutorial_story_guild_building_applications"},
};

TutorialRail* rail() { return Steps::rails().getRail(RAIL); }
void report(int step) { Steps::report(RAIL, step); }

// A speech bubble about a guild building, with a picture of the building.
class GuildBuildingChatBubble : public OracleBase {
 public:
  GuildBuildingChatBubble(const GuildBuilding& building, const std::string& link)
      : OracleBase("GuildBuildingChatBubble") {
    Util::showIn(child("placeholderBuilding"), make<GuildBuildingIcon>(building.type()));
    Util::showIn(child("placeholderLabel"), building.makeLabel());
    setDialog(link, {{"building", building.buildingName()}});
  }

  void tweenIn() override { Util::tweenIn(this, {.dy = -Util::TWEEN_POSITION_OFFSET}); }

 private:
  void fitBubble() override { Util::resizeText(chatBubbleText(), 0); }
};

// True if the building is in the right half of the screen, so its bubble belongs on the left.
bool isBubbleLeft(const GuildBuilding& building) { return building.x() > 0; }

// Puts the bubble into the upper corner that is further from the building.
void placeBubble(GuildBuildingChatBubble& bubble, const GuildBuilding& building) {
  constexpr double margin = 30;
  const Rect screen = Droskans::DEFAULT_BOUNDS.grown(-margin);
  const Rect own = bubble.bounds();
  const double y = screen.y - own.y;
  if (isBubbleLeft(building)) {
    bubble.setPosition(screen.x - own.x, y);
    Util::anchor(&bubble, Util::POSITION_TOP_LEFT);
  } else {
    bubble.setPosition(screen.right() - own.right(), y);
    Util::anchor(&bubble, Util::POSITION_TOP_RIGHT);
  }
}

// Highlights a building and shows a message about it. Calls `then` when the player has clicked.
void makeGuildBuildingTutorialMessage(GuildBuilding& building, const std::string& link,
                                      const std::function<void()>& then) {
  const auto bubble = make<GuildBuildingChatBubble>(building, link);
  placeBubble(*bubble, building);

  // The stance decides which side of the screen is darkest. Choose the side with the bubble.
  const auto stance =
      isBubbleLeft(building) ? OracleLarge::ORACLE_STAND : OracleLarge::ORACLE_STAND_MIRRORED;
  Oracle::showFigure({.stance = stance,
                      .keepVisible = {&building},
                      .subject = &building,
                      .onClickAnywhere = then,
                      .saysClickAnywhere = true},
                     bubble);

  Util::highlight(&building);
  bubble->once(event::fromStage, &building, [&building] { Util::disableHighlight(&building); });
}

// Number of welcome messages already shown. If the player leaves the page, the others are shown on
// the next visit.
int welcomeTextsSaid = 0;
const bool forgets = PlayerSession::onEnd([] { welcomeTextsSaid = 0; });

// Shows the next welcome message. Each click shows another one, and the last click reports the
// step.
void sayWelcome(RevampedGuildPage* page) {
  constexpr int texts = 3;
  ++welcomeTextsSaid;  // reset when the session ends
  if (welcomeTextsSaid > texts) return report(WELCOME);

  Oracle::showOracle({.text = "tutorial_story_guild_welcome_" + std::to_string(welcomeTextsSaid),
                      .subject = page,
                      .onClickAnywhere = [page] { sayWelcome(page); },
                      .saysClickAnywhere = true});
}

void injectWelcomeGuild(RevampedGuildPage* page) {
  const int status = page->storyStatus();
  const bool hasTime = status == Status::STARTED || status == Status::NORMAL;
  if (page->isStoryMode() && hasTime) sayWelcome(page);
}

// Warns the player that the time in the story guild is running out.
void injectExpiresSoonNotification(RevampedGuildPage* page) {
  if (!page->isStoryMode() || page->storyStatus() != Status::NEEDS_NOTIFY) return;

  GuildStoryCountdown* countdown = &page->storyCountdown();
  const auto markAsRead = [] { GuildDALC::doMarkStoryGuildNotificationAsRead(); };
  const auto joinGuild = [countdown, markAsRead] {
    Util::click(&countdown->joinGuildBtn());
    markAsRead();
  };
  Oracle::showOracle({.text = "tutorial_story_guild_time_running_out",
                      .targets = {countdown},
                      .onClickTarget = joinGuild,
                      .onClickAnywhere = markAsRead});
}

// Tells the player that the time in the story guild is up.
void injectExpiredNotification(RevampedGuildPage* page) {
  if (player().guildData() || page->storyStatus() != Status::EXPIRED) return;

  const auto reportSteps = [] {
    report(EXPIRED);
    report(EXPIRES_SOON);  // it's too late for the warning
  };
  DisplayObject* subject = page->blockingWindow();
  if (!subject) subject = page;
  Oracle::showOracle({.text = "tutorial_story_guild_times_up",
                      .subject = subject,
                      .onClickAnywhere = reportSteps,
                      .saysClickAnywhere = true});
}

// Highlights the building and shows what the guide says about it. The building opens when the
// player has clicked once more.
void introduce(GuildBuilding& building, const Introduction& introduction) {
  const auto open = [&building] { building.onClick(); };
  makeGuildBuildingTutorialMessage(building, introduction.text, open);
  report(introduction.step);
}

// Calls `intercept` instead of opening the building when the player clicks it the next time. Later
// clicks open the building as usual.
void interceptNextClick(GuildBuilding& building, const std::function<void()>& intercept) {
  Sprite& hitbox = building.hitbox();
  const auto onNextClick = [&building, &hitbox, intercept] {
    intercept();
    hitbox.on(event::click, &building, &GuildBuilding::onClick);
  };

  hitbox.off(event::click, &building, &GuildBuilding::onClick);
  hitbox.off(event::click, rail());  // the page may have loaded before
  hitbox.once(event::click, rail(), onNextClick);
}

// Lets the first click on a building show its introduction.
void injectGuildBuildingNotification(RevampedGuildPage& page, const Introduction& introduction) {
  GuildBuilding* building = page.building(introduction.building);
  interceptNextClick(*building, [building, introduction] { introduce(*building, introduction); });
}

// Completes the steps about the story guild when the player has joined a real guild.
void onGuildChange() {
  if (!player().guildData()) return;
  GuildDALC::off(GuildDALCEvent::GUILD_CHANGE, rail());
  for (int step : {WELCOME, EXPIRED, EXPIRES_SOON}) report(step);
}

void removeLessonsForGuests() {
  if (player().guildData()) Oracle::removeOracle();
}

// Starts all uncompleted steps. Called whenever the guild's page has loaded.
void loadGuildRail(RevampedGuildPage& page) {
  if (Steps::rails().isRailCompleted(RAIL)) return;

  for (const TutorialStep& step : rail()->steps())
    if (!step.isCompleted) rail()->doStep(step.stepID, &page);

  // Replace the listener of the previous visit.
  GuildDALC::off(GuildDALCEvent::GUILD_CHANGE, rail());
  GuildDALC::on(GuildDALCEvent::GUILD_CHANGE, rail(), [] {
    removeLessonsForGuests();
    onGuildChange();
  });
  onGuildChange();  // the player may already have joined a guild
}

// Tells a guest of the story guild that only members of a real guild can use the building.
void turnGuestAway(GuildBuilding& building) {
  const auto onlyClose = [] {};
  makeGuildBuildingTutorialMessage(building, "tutorial_story_guild_building_need_to_join_guild",
                                   onlyClose);
}

const AtStartup registration([] {
  const auto add = [](int step, const std::function<void(RevampedGuildPage*)>& run) {
    TutorialRail::setAction(RAIL, step, TutorialAction::on<RevampedGuildPage>({}, run));
  };
  add(WELCOME, injectWelcomeGuild);
  add(EXPIRES_SOON, injectExpiresSoonNotification);
  add(EXPIRED, injectExpiredNotification);
  for (const Introduction& each : introductions)
    add(each.step,
        [&each](RevampedGuildPage* page) { injectGuildBuildingNotification(*page, each); });

  RevampedGuildPage::loadGuildRail = loadGuildRail;
  GuildBuilding::turnGuestAway = turnGuestAway;
});

}  // namespace
