#pragma once

#include <optional>

#include "model/battle/Roster.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectWindow.h"

class Asset;
class DALCEvent;
class EventInfoRef;
class PetPortrait;
class RevampedPetPortraitWithTile;
class RowList;
class ZoneNodeBattleRef;
struct Request;

// The team editor, where the player drags pets between the roster and the team's slots. Changes are
// saved when the player presses the main button, which is implemented in BattleEntry.cpp.
class RevampedPreBattleSelectContent : public GameSprite, public Roster {
 public:
  using Window = RevampedPreBattleSelectWindow;
  using Slot = RevampedPetPortraitWithTile;
  using Arena = std::shared_ptr<ArenaPlayerInfo>;

  // Dispatched when the server has saved the team.
  static constexpr Name TEAM_SAVED{"team_saved"};

  // Functions that create the arena's windows. The arena registers them at startup.
  struct Openers {
    std::function<Ref<DisplayObject>(int eventType, PetPortrait& resting, const Arena& arena)>
        heroCooldown;
    std::function<Ref<DisplayObject>(const Record<EventInfoRef>& occurrence, const Arena& arena)>
        opponentSelect;
  };
  static Openers& openers();

  // Settings that depend on where the editor is opened.
  struct Place {
    int teamKind, eventType = 0;
    bool eventTeam = false;  // the team belongs to the event and must be full
    bool flees = false;      // closing the window forfeits the entry
    bool rests = false;      // pets need a rest between fights
    bool hasBoss = false;    // a boss leads the team
    void (RevampedPreBattleSelectContent::*next)(const ServerObject& savedTeam) = nullptr;
  };

  RevampedPreBattleSelectContent(Window& window, Window::Location location,
                                 Record<ZoneNodeRef> node, Record<BattleRef> battle);

  const Place& place() const { return place_; }
  StateButton& fightIcon() const { return child<StateButton>("fightIcon"); }
  const std::vector<Ref<Slot>>& mainPetTiles() const { return slots_; }
  const RowList& roster() const { return *roster_; }
  const PetList& getNonTeamPets() const { return offered_; }
  int getCurrentNumberOfPetsOnSuggestedTeam() const { return std::ssize(members()); }
  bool droskanAlreadyOnTeam(const PetData& pet) const { return hasKindOf(team_, pet); }

  void showEnemies(const std::vector<Record<PetRef>>& enemies);
  void setFilter(int filter);
  void setSort(int sort);
  // Makes the button save a team of this kind instead of starting a battle.
  void setTeam(int teamKind);

  // Alternatives to dragging: add a pet to the first free slot, or remove the pet in a slot.
  void onTinyPetClick(const Ref<PetData>& pet);
  void onLargePetClick(int slot);
  // Scrolls the roster automatically until the player turns the wheel.
  void startScrollTimer();

  void onFightClick();
  // Requests the campaign battle.
  void enterBattle();

 protected:
  Rect contentBounds() const override { return box_; }

 private:
  static const Place& placeAt(Window::Location location);

  // Whether the roster scrolls to its start when its pets change.
  enum RosterPlace { SCROLL_TO_START, KEEP_PLACE };

  void findBattle();
  void onMainButton();
  void createRoster();
  void showHint();
  void showScene();
  Ref<Asset> sceneryPicture() const;
  void showNote();
  void makeSlots();
  void pageSlots();
  void fitSlotsInto(double pitch);
  void showSlotsInRow();
  void showPageNumber(RowList& list, int slotsPerPage);
  void applyCooldowns();
  void loadTeam();
  void showTeam();
  void updateTiles(RosterPlace place);
  Ref<PetPortrait> preparePortrait(const Ref<PetPortrait>& portrait);
  Ref<DisplayObject> makeTile(const Ref<PetData>& pet);
  void makeMovable(DisplayObject& holder, const std::function<PetPortrait*()>& portrait);

  PetList members() const;  // pets in the slots, except the boss
  int teamKind() const { return teamOverride_.value_or(place_.teamKind); }
  bool mayJoin(const PetData& pet, const PetData* leaving = nullptr) const;
  void leadWithBoss(PetList pets);
  void drop(const Ref<PetData>& pet, Point at);
  void putIntoSlot(const Ref<PetData>& pet, int slot);
  Ref<PetData> successorAt(Point at, const PetData& leaving) const;
  void onTeamChanged();
  void onPetClick(PetPortrait& portrait);
  void showCooldown(PetPortrait& resting);
  void showProfile(const Ref<PetData>& pet);

  void doBattle();
  Request saveTeam() const;
  bool checkEventTeam() const;
  void doTeamReady(DALCEvent& reply);
  void doZoneFight(const ServerObject&);
  void tellStoryAndEnter();
  void doPvPFight(const ServerObject& savedTeam);
  void doEventFight(const ServerObject&);
  void doArenaOpponentSelect(const ServerObject& savedTeam);
  Record<EventInfoRef> arenaEvent() const;
  void doSaveAndClose();

  Window& window_;
  const Place& place_;
  const Record<ZoneNodeRef> node_;
  const Record<BattleRef> battle_;
  Record<ZoneNodeBattleRef> nodeBattle_;
  Arena arena_;
  Rect box_;

  PetList team_;  // pets by slot; null for an empty slot
  std::vector<Ref<Slot>> slots_;
  std::optional<int> teamOverride_;

  RowList* roster_;
  PetList offered_;
  int filter_ = FILTER_ALL, sort_ = SORT_POWERLEVEL;
};
