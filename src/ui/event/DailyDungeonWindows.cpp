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

std::string nameOf(const Challenge& challenge) {
  return "CHALLENGE " + Util::intToRoman(challenge.id());
}

// Shows the boss of a challenge, or its last enemy if it has no boss.
void showBoss(Sprite& tile, const Challenge& challenge) {
  const auto& pets = challenge.battlePets();
  const auto boss = std::ranges::find(pets, true, &ZoneNodePetRef::isBoss);
  if (const auto pet = boss != pets.end() ? boss->petRef
                       : pets.empty()     ? nullptr
                                          : pets.back().petRef)
    Util::showPicture(tile.child("placeholderMaster"), pet->thumbnail());
}

class DailyDungeonChallengeTile : public GameSprite {
 public:
  DailyDungeonChallengeTile(const Challenge& challenge, bool chosen, std::function<void()> choose) {
    Art::fill(*this, "DailyDungeonChallengeTile");
    showBoss(*this, challenge);
    StateButton& button = child<StateButton>("challengeBtn");
    Util::setButtonText(button, nameOf(challenge));
    // Ignore the click if the player was dragging the list.
    button.on(event::press, this, [this](const MouseEvent& press) { pressed_ = press.stage; });
    Util::onClick(button, this, [this, choose = std::move(choose)](const MouseEvent& click) {
      const double way = std::hypot(click.stage.x - pressed_.x, click.stage.y - pressed_.y);
      if (way <= maxMove * Droskans::STAGE_SCALE()) choose();
    });
    const bool open = player().zones()->getStarCount() >= challenge.minStars();
    child("chosen").setVisible(open && chosen);
    child("lock").setVisible(!open);
    if (open) return;
    child<Sprite>("lock")
        .child<TextField>("starsTxt")
        .setText(std::to_string(challenge.minStars()));
    Util::disableButton(&button);
    Util::adjustColor(&child("placeholderMaster"), 0.5);
  }

 private:
  static constexpr double maxMove = 5;
  Point pressed_;
};

class DailyDungeonRewardsTile : public GameSprite {
 public:
  explicit DailyDungeonRewardsTile(const Challenge& challenge) {
    Art::fill(*this, "DailyDungeonRewardsTile");
    showBoss(*this, challenge);
    Util::setFittedText(child<TextField>("nameTxt"), nameOf(challenge));
    ItemList items;
    for (const Record<LootRef>& table : challenge.loot())
      for (const Ref<ItemData>& item : table->loot())
        if (!LootRef::isItemInVector(*item->itemRef(), items)) items.push_back(item);
    showRewards(child("placeholderReward"), items);
  }
};

Ref<Sprite> listOf(const char* symbol, const DailyDungeonEventRef& dungeon,
                   const std::function<Ref<DisplayObject>(const Challenge&)>& makeRow) {
  std::vector<Ref<DisplayObject>> rows;
  for (int id = 1; const auto challenge = dungeon.challenges().lookup(id); ++id)
    rows.push_back(makeRow(*challenge));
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
    askToEnter(occurrence->type(), challengeID, this, [=] {
      using Window = RevampedPreBattleSelectWindow;
      if (const auto battle = dungeonOf(occurrence)->getBattleRef(challengeID))
        DialogManager::showDialog(make<Window>(Window::DAILY_DUNGEON_FIGHT, nullptr, battle));
      else
        DialogManager::showError(LangBook::lookupString("general", "event_error"));
    });
  }

  void showEventLeaderboard(const Occurrence& occurrence, const EventPlayerInfo&) override {
    DialogManager::showDialog(make<DailyDungeonRewardsWindow>(*dungeonOf(occurrence)));
  }

 private:
  static Record<DailyDungeonEventRef> dungeonOf(const Occurrence& occurrence) {
    return DailyDungeonEventBook::lookup(occurrence->eventID());
  }
};

const AtStartup registration([] {
  EventDALC::processors[EventRef::EVENT_TYPE_DAILY_DUNGEON] = [] {
    return Ref<EventProcessor>(make<DailyDungeonEventProcessor>());
  };
});

}  // namespace

DailyDungeonChallengesWindow::DailyDungeonChallengesWindow(const DailyDungeonEventRef& dungeon)
    : BasicWindow({.title = LangBook::lookupString("title", "daily_dungeon_difficulty")}) {
  const int chosen = Droskans::SAVE_STATE().getChallengeDifficulty(dungeon.id());
  setContent(listOf("DailyDungeonChallengesContent", dungeon, [&](const Challenge& challenge) {
    return make<DailyDungeonChallengeTile>(
        challenge, challenge.id() == chosen, [this, event = dungeon.id(), id = challenge.id()] {
          Droskans::SAVE_STATE().setChallengeDifficulty(event, id);
          closeWindow();
        });
  }));
}

DailyDungeonRewardsWindow::DailyDungeonRewardsWindow(const DailyDungeonEventRef& dungeon)
    : BasicWindow({.title = LangBook::lookupString("event", "daily_rewards_title")}) {
  setContent(listOf("DailyDungeonRewardsContent", dungeon, [](const Challenge& challenge) {
    return make<DailyDungeonRewardsTile>(challenge);
  }));
}
