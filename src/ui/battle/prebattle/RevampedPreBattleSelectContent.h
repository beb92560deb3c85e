#pragma once

#include <optional>

#include "model/battle/Roster.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectWindow.h"

class DALCEvent;
class EventInfoRef;
class PetPortrait;
class RevampedPetPortraitWithTile;
class RowList;
class ZoneNodeBattleRef;

// The team editor. The player drags pets between the roster and the team's slots, which are a
// working copy until the button sends them. What the button does is in BattleEntry.cpp.
class RevampedPreBattleSelectContent : public GameSprite, public Roster {
 public:
  using Window = RevampedPreBattleSelectWindow;
  using Slot = RevampedPetPortraitWithTile;
  using Arena = std::shared_ptr<ArenaPlayerInfo>;

  // The server has taken the team. A raid asks for its battle then.
  static constexpr Name TEAM_SAVED{"team_saved"};

  // The windows of the arena, which sets these when the program starts.
  struct Openers {
    std::function<Ref<DisplayObject>(int eventType, PetPortrait& resting, const Arena& arena)>
        heroCooldown;
    std::function<Ref<DisplayObject>(const Record<EventInfoRef>& occurrence, const Arena& arena)>
        opponentSelect;
  };
  static Openers& openers();

  // What differs by location.
  struct Place {
    int teamKind, eventType = 0;
    bool eventTeam = false;  // the event saves the team, which must be full
    bool flees = false;      // closing the window gives up the entry
    bool rests = false;      // pets need a rest between fights
    bool hasBoss = false;    // who leads the team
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
  // From now on the button saves the team of this kind.
  void setTeam(int teamKind);

  // For hosts that build the team by taps: into the first free slot, and out of a slot.
  void onTinyPetClick(const Ref<PetData>& pet);
  void onLargePetClick(int slot);
  // The roster moves on by itself, until the wheel is turned.
  void startScrollTimer();

  void onFightClick();
  // The last step to a battle of the campaign.
  void enterBattle();

 protected:
  Rect contentBounds() const override { return box_; }

 private:
  static const Place& placeAt(Window::Location location);

  void showScene();
  void showNote();
  void makeSlots(int count);
  void pageSlots();
  void applyCooldowns();
  void loadTeam();
  void showTeam();
  void updateTiles(bool keepPlace = false);
  Ref<PetPortrait> withRest(const Ref<PetPortrait>& portrait);
  Ref<DisplayObject> makeTile(const Ref<PetData>& pet);
  void makeMovable(DisplayObject& holder, const std::function<PetPortrait*()>& portrait);

  PetList members() const;  // the player's own pets in the slots, without gaps
  int teamKind() const { return teamOverride_.value_or(place_.teamKind); }
  bool mayJoin(const PetData& pet, const PetData* leaving = nullptr) const;
  void leadWithBoss(PetList pets);
  void drop(const Ref<PetData>& pet, Point at);
  void onTeamChanged();
  void onPetClick(PetPortrait& portrait);

  void doBattle();
  bool mayFightEvent() const;
  void doTeamReady(DALCEvent& reply);
  void doZoneFight(const ServerObject&);
  void doPvPFight(const ServerObject& savedTeam);
  void doEventFight(const ServerObject&);
  void doArenaOpponentSelect(const ServerObject& savedTeam);
  void doSaveAndClose();

  Window& window_;
  const Place& place_;
  const Record<ZoneNodeRef> node_;
  const Record<BattleRef> battle_;
  Record<ZoneNodeBattleRef> nodeBattle_;
  Arena arena_;
  Rect box_;

  PetList team_;  // by slot; none where it is empty
  std::vector<Ref<Slot>> slots_;
  std::optional<int> teamOverride_;

  RowList* roster_;
  PetList offered_;
  int filter_ = FILTER_ALL, sort_ = SORT_POWERLEVEL;
};
