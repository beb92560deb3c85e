/*
 * Builds the two list windows of a daily dungeon, one for choosing a difficulty and one for its
 * rewards, and registers the handler for this type of event at startup. Both windows use listOf(),
 * which walks through the challenges and asks a callback for each row. A click on an open
 * challenge travels from its tile through a callback to choose(), which saves the id for this
 * dungeon and closes the window. The handler receives a challenge id from its caller and opens the
 * team selection for that battle.
 */
#include "ui/event/DailyDungeonWindows.h"

#include "Droskans.h"
#include "dalcs/EventDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetRef.h"
#include "model/utility/SaveState.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/EventReward.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

using Challenge = DailyDungeonChallengeRef;
constexpr double PITCH = 81;

// A challenge with id 4 is called "CHALLENGE IV".
std::string nameOf(const Challenge& challenge) {
  return "CHALLENGE " + Util::intToRoman(challenge.id());
}

// Shows the boss of a challenge, or its last enemy if it has no boss.
void showBoss(Sprite& tile, const Challenge& challenge) {
  const auto& pets = challenge.battlePets();
  // Without enemies the placeholder stays as it is. The check also makes std::prev() below valid,
  // which needs at least one element.
  if (pets.empty()) return;

  auto boss = std::ranges::find(pets, true, &ZoneNodePetRef::isBoss);
  if (boss == pets.end()) boss = std::prev(pets.end());
  if (boss->petRef) Util::showPicture(tile.child("placeholderMaster"), boss->petRef->thumbnail());
}

class DailyDungeonChallengeTile : public GameSprite {
 public:
  DailyDungeonChallengeTile(const Challenge& challenge, bool chosen, std::function<void()> choose)
      : choose_(std::move(choose)) {
    Art::fill(*this, "DailyDungeonChallengeTile");
    showBoss(*this, challenge);
    StateButton& button = child<StateButton>("challengeBtn");
    Util::setButtonText(button, nameOf(challenge));
    // Remember the place in stage coordinates. The tile moves along with the list during a drag,
    // so a position relative to the tile would hardly change.
    button.on(event::press, this, [this](const MouseEvent& press) { pressed_ = press.stage; });
    Util::onClick(button, this, &DailyDungeonChallengeTile::onClick);

    // Reaching the minimum exactly is enough: 30 stars open a challenge that requires 30.
    const bool open = player().zones()->getStarCount() >= challenge.minStars();
    // A saved choice isn't marked while its challenge is locked.
    child("chosen").setVisible(open && chosen);
    child("lock").setVisible(!open);
    if (!open) {
      child<Sprite>("lock")
          .child<TextField>("starsTxt")
          .setText(std::to_string(challenge.minStars()));
      Util::disableButton(&button);
      Util::adjustColor(&child("placeholderMaster"), 0.5);
    }
  }

 private:
  void onClick(const MouseEvent& click) {
    // Ignore the click if the player was dragging the list.
    constexpr double maxMove = 5;
    // At a scale of 1, a move of 3 across and 4 down has distance 5 and still counts as a click,
    // while 6 across doesn't. At a scale of 2 the limit is 10, so it grows with the stage.
    const double distance = std::hypot(click.stage.x - pressed_.x, click.stage.y - pressed_.y);
    if (distance <= maxMove * Droskans::STAGE_SCALE()) choose_();
  }

  const std::function<void()> choose_;
  Point pressed_;  // where the button was pressed
};

class DailyDungeonRewardsTile : public GameSprite {
 public:
  explicit DailyDungeonRewardsTile(const Challenge& challenge) {
    Art::fill(*this, "DailyDungeonRewardsTile");
    showBoss(*this, challenge);
    Util::setFittedText(child<TextField>("nameTxt"), nameOf(challenge));

    // Merges the loot tables of the challenge into one list. An item that occurs in several tables
    // is shown once, at the place where it was first found.
    ItemList items;
    for (const Record<LootRef>& table : challenge.loot()) {
      for (const Ref<ItemData>& item : table->loot()) {
        const bool isListed = LootRef::isItemInVector(*item->itemRef(), items);
        if (!isListed) items.push_back(item);
      }
    }
    showRewards(child("placeholderReward"), items);
  }
};

// Returns the content of a window with a row for each challenge.
Ref<Sprite> listOf(const char* symbol, const DailyDungeonEventRef& dungeon,
                   const std::function<Ref<DisplayObject>(const Challenge&)>& makeRow) {
  std::vector<Ref<DisplayObject>> rows;
  int id = 1;  // the ids have no gaps
  // The first id that isn't found ends the loop, so a gap would hide the challenges after it. The
  // row for id 1 comes first.
  while (const auto challenge = dungeon.challenges().lookup(id)) {
    rows.push_back(makeRow(*challenge));
    ++id;
  }

  const Ref<Sprite> content = Art::create(symbol);
  RowList& list = RowList::in(content->child("placeholderList"),
                              {.pitch = PITCH, .centered = true, .autoHideBar = true});
  list.setEmptyText("This dungeon has no challenges today.");
  list.setRows(std::move(rows));
  return content;
}

class DailyDungeonEventProcessor : public EventProcessor {
 public:
  void enterEvent(const Occurrence& occurrence, int challengeID) override {
    // The lambda is passed on to run later, so it copies the occurrence and the id instead of
    // referring to the parameters. It needs no `this`, because both functions that it calls are
    // static.
    askToEnter(occurrence->type(), challengeID, this,
               [=] { chooseTeam(*dungeonOf(occurrence), challengeID); });
  }

  // This type of event shows its rewards in place of a leaderboard, so the player's standing isn't
  // used.
  void showEventLeaderboard(const Occurrence& occurrence, const EventPlayerInfo&) override {
    DialogManager::showDialog(make<DailyDungeonRewardsWindow>(*dungeonOf(occurrence)));
  }

 private:
  static void chooseTeam(const DailyDungeonEventRef& dungeon, int challengeID) {
    using Window = RevampedPreBattleSelectWindow;
    // The result is null if the dungeon has no battle for this id, and the player then sees an
    // error instead of the team selection.
    const auto battle = dungeon.getBattleRef(challengeID);
    if (battle)
      DialogManager::showDialog(make<Window>(Window::DAILY_DUNGEON_FIGHT, nullptr, battle));
    else
      DialogManager::showError(LangBook::lookupString("general", "event_error"));
  }

  static Record<DailyDungeonEventRef> dungeonOf(const Occurrence& occurrence) {
    // The callers dereference the result directly, so the eventID must belong to a dungeon in the
    // book.
    return DailyDungeonEventBook::lookup(occurrence->eventID());
  }
};

const AtStartup registration([] {
  // Each call creates a new handler, so no state is carried from one use to the next.
  EventDALC::processors[EventRef::EVENT_TYPE_DAILY_DUNGEON] = [] {
    return Ref<EventProcessor>(make<DailyDungeonEventProcessor>());
  };
});

}  // namespace

DailyDungeonChallengesWindow::DailyDungeonChallengesWindow(const DailyDungeonEventRef& dungeon)
    : BasicWindow({.title = LangBook::lookupString("title", "daily_dungeon_difficulty")}),
      dungeonID_(dungeon.id()) {
  // The choice is stored separately for each dungeon. If the saved id matches none of its
  // challenges, no tile is marked.
  const int chosenID = Droskans::SAVE_STATE().getChallengeDifficulty(dungeonID_);
  const auto makeRow = [this, chosenID](const Challenge& challenge) {
    const bool isChosen = challenge.id() == chosenID;
    // Copy the id, because the click comes long after the reference to the challenge was passed
    // in.
    const auto onClick = [this, id = challenge.id()] { choose(id); };
    return make<DailyDungeonChallengeTile>(challenge, isChosen, onClick);
  };
  setContent(listOf("DailyDungeonChallengesContent", dungeon, makeRow));
}

void DailyDungeonChallengesWindow::choose(int challengeID) {
  // Save before closing. The marks of the open window aren't updated, and the new choice shows
  // when the window is next created.
  Droskans::SAVE_STATE().setChallengeDifficulty(dungeonID_, challengeID);
  closeWindow();
}

DailyDungeonRewardsWindow::DailyDungeonRewardsWindow(const DailyDungeonEventRef& dungeon)
    : BasicWindow({.title = LangBook::lookupString("event", "daily_rewards_title")}) {
  // These rows only display items, so the callback needs nothing from the window and captures
  // nothing.
  setContent(listOf("DailyDungeonRewardsContent", dungeon, [](const Challenge& challenge) {
    return make<DailyDungeonRewardsTile>(challenge);
  }));
}
