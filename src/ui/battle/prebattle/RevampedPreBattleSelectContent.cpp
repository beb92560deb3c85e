#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"

#include <algorithm>
#include <set>

#include "Droskans.h"
#include "model/arena/ArenaBattleRef.h"
#include "model/audio/AudioManager.h"
#include "model/battle/IBattleSize.h"
#include "model/character/CurrentPlayer.h"
#include "model/event/EventInfoBook.h"
#include "model/event/EventPlayerInfo.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/pvp/GauntletKind.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetPortrait.h"
#include "ui/pet/profile/PetWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/DragAndDrop.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "ui/zone/ZoneNodePetTypeTile.h"

namespace {

constexpr double BUFFER_BETWEEN_PET_TEAM_TILES = 3, BUFFER_BETWEEN_PET_SCROLLER_TILES = 2.5;
constexpr double slotScale = 0.75;
constexpr Name SECOND{"second"};

// Shows each kind of enemy once, with a button that opens the element chart.
class RevampedPreBattleSelectEnemies : public GameSprite {
 public:
  explicit RevampedPreBattleSelectEnemies(const std::vector<Record<PetRef>>& enemies) {
    Art::fill(*this, "RevampedPreBattleSelectEnemies");
    const auto tiles = make<Sprite>();
    std::set<int> shown;
    for (const Record<PetRef>& pet : enemies) {
      if (!pet || shown.contains(pet->id())) continue;
      shown.insert(pet->id());
      tiles->add(make<ZoneNodePetTypeTile>(pet, pet->petTypeRef())).setScaleX(-1);
    }
    const bool fitsInRow = tiles->count() <= VariableBook::petTeamSize();
    if (fitsInRow)
      placeInRow(*tiles);
    else
      placeInTwoRows(*tiles);
    Util::showIn(child(fitsInRow ? "placeholderEnemies" : "placeholderCrowd"), tiles);
  }

 private:
  static double pitchOf(const DisplayObject& tile) {
    return tile.width() + BUFFER_BETWEEN_PET_TEAM_TILES;
  }

  static void placeInRow(Sprite& tiles) {
    for (int i = 0; i < tiles.count(); ++i) tiles.at(i)->setPosition(pitchOf(*tiles.at(i)) * i, 0);
  }

  // If the number is odd, the second row has one tile less and is centred.
  static void placeInTwoRows(Sprite& tiles) {
    const int count = tiles.count();
    const int first = (count + 1) / 2;
    for (int i = 0; i < count; ++i) {
      DisplayObject& tile = *tiles.at(i);
      const double pitch = pitchOf(tile);
      if (i < first)
        tile.setPosition(pitch * i, 0);
      else
        tile.setPosition(pitch * (i - count / 2.0), pitch);
    }
  }
};

// The boss of a team isn't one of the player's own pets.
bool isBoss(const PetData& pet) { return pet.uid() == 0; }

// Loads the picture that is shown while the player drags a pet. The roster uses a smaller one.
void preloadLargePicture(const PetPortrait& portrait) {
  const auto look = portrait.petData()->getDisplay();
  if (look) AssetLoader::getDisplayAsset(look->thumbnail());
}

// Completes the last steps of the tutorial, which lead from the campaign to this window and ask the
// player to change the team. Then hides the tutorial's guide.
void finishTutorial() {
  const TutorialRail* rail =
      player().railManager()->getRail(TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL);
  if (!rail || rail->isCompleted()) return;
  rail->sendTutorialStepCompleteMessage(TutorialRail::CAMPAIGN_CLICK_STEP_ID);
  rail->sendTutorialStepCompleteMessage(TutorialRail::BATTLE_FOUR_PRE_BATTLE_SELECT_STEP_ID);
  const auto& hideGuide = TutorialRail::services.removeOracle;
  if (hideGuide) hideGuide();
}

}  // namespace

RevampedPreBattleSelectContent::Openers& RevampedPreBattleSelectContent::openers() {
  static auto* openers = new Openers;
  return *openers;
}

RevampedPreBattleSelectContent::RevampedPreBattleSelectContent(Window& window,
                                                               Window::Location location,
                                                               Record<ZoneNodeRef> node,
                                                               Record<BattleRef> battle)
    : window_(window),
      place_(placeAt(location)),
      node_(std::move(node)),
      battle_(std::move(battle)) {
  findBattle();
  Art::fill(*this, "RevampedPreBattleSelectContent");
  box_ = child("area").bounds(this);
  fightIcon().on(event::click, this, &RevampedPreBattleSelectContent::onMainButton);
  showScene();
  showNote();
  showHint();

  createRoster();
  makeSlots();
  // The player chooses a new arena team for each fight, so those slots stay empty.
  if (arena_)
    applyCooldowns();
  else
    loadTeam();
  setSort(place_.rests ? SORT_COOLDOWN : SORT_POWERLEVEL);
  player().on(CharacterEvent::PET_CHANGE, this, [this] { updateTiles(KEEP_PLACE); });
}

// Looks up the player's state in the arena, or the next battle of the campaign's node.
void RevampedPreBattleSelectContent::findBattle() {
  if (const auto* arena = dynamic_cast<const ArenaBattleRef*>(battle_.get()))
    arena_ = arena->playerInfo();
  if (node_) nodeBattle_ = node_->getCurrentBattleRef(player().zones()->wins(*node_));
}

void RevampedPreBattleSelectContent::showHint() {
  const char* hint = place_.rests ? "prebattle_arena" : "prebattle_drag_drop";
  child<TextField>("hintTxt").setText(LangBook::lookupString("battle", hint));
}

void RevampedPreBattleSelectContent::onMainButton() {
  if (teamOverride_)
    doSaveAndClose();
  else
    onFightClick();
}

// Creates the list of pets that aren't in the team.
void RevampedPreBattleSelectContent::createRoster() {
  const auto emptyTile = make<PetPortraitSmall>(nullptr);
  const double pitch = emptyTile->width() + BUFFER_BETWEEN_PET_SCROLLER_TILES;
  roster_ =
      &RowList::in(child("placeholderRoster"), {.pitch = pitch, .columns = 2, .horizontal = true});
  roster_->name = "roster";
  roster_->setEmptyText("No other Pets here.<br>Summon more, or try another element!");
  constexpr int rowsPerClick = 1;
  roster_->useArrows(child("rosterLeftBtn"), child("rosterRightBtn"), rowsPerClick);
}

void RevampedPreBattleSelectContent::showScene() {
  Sprite& scene = child<Sprite>("scene");
  scene.setClip(scene.child("sky").bounds(&scene));

  // Don't scale the picture to fit, because backgrounds have margins of different widths.
  const Ref<Asset> picture = sceneryPicture();
  if (picture) scene.child<Sprite>("placeholderPicture").add(picture);
  if (node_) Util::setFittedText(child<TextField>("enemiesTxt"), Util::upperCase(node_->name()));
}

// Returns the background of the battle, the node or the event, or null if none of them has one.
Ref<Asset> RevampedPreBattleSelectContent::sceneryPicture() const {
  const Record<EventRef> event = EventInfoBook::getCurrentEventRef(place_.eventType);
  const auto* source = dynamic_cast<const IBattleAsset*>(battle_.get());
  if (!source) source = node_.get();
  if (!source) source = event.get();
  return source ? AssetLoader::getCenteredAsset(source->getBattleBGAsset()) : nullptr;
}

void RevampedPreBattleSelectContent::showNote() {
  std::string note;
  if (arena_) {
    note = "WIN STREAK: " + std::to_string(arena_->streak) +
           " MULTIPLIER: " + multiplierText(arena_->multiplier) + "x";
  } else if (node_ && !node_->desc().empty()) {
    note = "HEROIC RULES: " + node_->desc();
  }
  child("note").setVisible(!note.empty());
  Util::setFittedText(child<Sprite>("note").child<TextField>("noteTxt"), note);
}

void RevampedPreBattleSelectContent::showEnemies(const std::vector<Record<PetRef>>& enemies) {
  child("unknownEnemies").setVisible(false);
  Util::showIn(child("placeholderEnemies"), make<RevampedPreBattleSelectEnemies>(enemies),
               Fit::none);
}

// Creates the empty slots of the team. Large teams consist of several groups.
void RevampedPreBattleSelectContent::makeSlots() {
  const auto* sized = dynamic_cast<const IBattleSize*>(battle_.get());
  const int count = sized ? sized->teamSize() : VariableBook::petTeamSize();
  for (int i = 0; i < count; ++i) {
    Slot& slot = *slots_.emplace_back(make<Slot>());
    slot.name = "slot" + std::to_string(i + 1);
    makeMovable(slot, [&slot] { return slot.petPortrait(); });
  }
  team_.resize(slots_.size());

  if (count > VariableBook::petTeamSize())
    pageSlots();
  else
    showSlotsInRow();
}

void RevampedPreBattleSelectContent::showSlotsInRow() {
  const auto row = make<Sprite>();
  for (const Ref<Slot>& slot : slots_) {
    slot->setScale(slotScale);
    Util::addToRow(*row, slot, BUFFER_BETWEEN_PET_TEAM_TILES);
  }
  Util::showIn(child("placeholderTeam"), row);
}

// Shows a large team in pages, one for each group that fights together.
void RevampedPreBattleSelectContent::pageSlots() {
  const int group = std::max(VariableBook::petTeamSize(), 1);
  Sprite& pages = child<Sprite>("teamPages");
  pages.setVisible(true);
  DisplayObject& area = pages.child("placeholderSlots");
  const double pitch = area.width() / group;
  fitSlotsInto(pitch);

  RowList& list = RowList::in(area, {.pitch = pitch, .horizontal = true});
  // Don't scroll the list when the player swipes, because a swipe drags a pet instead.
  constexpr DisplayObject* noSwipeArea = nullptr;
  list.scrollBar().listenForSwipe(noSwipeArea, ScrollBar::HORIZONTAL);
  list.on(event::scroll, this, [this, &list, group] { showPageNumber(list, group); });
  list.setRows({slots_.begin(), slots_.end()});
  list.useArrows(pages.child("teamLeftBtn"), pages.child("teamRightBtn"));
}

// Shrinks the slots if necessary, so that their distance can be `pitch`.
void RevampedPreBattleSelectContent::fitSlotsInto(double pitch) {
  for (const Ref<Slot>& slot : slots_) {
    const double fittingScale = (pitch - BUFFER_BETWEEN_PET_TEAM_TILES) / slot->width();
    slot->setScale(std::min(slotScale, fittingScale));
  }
}

void RevampedPreBattleSelectContent::showPageNumber(RowList& list, int slotsPerPage) {
  const int pages = (std::ssize(slots_) + slotsPerPage - 1) / slotsPerPage;
  const int page = toInt(list.scrollBar().targetPosition() / slotsPerPage) + 1;
  // The last page may be incomplete, so the list can't scroll all the way to its first slot.
  const int shown = list.atEnd() ? pages : page;
  child<TextField>("teamTxt").setText("TEAM: " + std::to_string(shown) + " of " +
                                      std::to_string(pages));
}

// Updates the cooldowns every second.
void RevampedPreBattleSelectContent::applyCooldowns() {
  Timer::every(1000, this, [this] { dispatch(SECOND); });
}

void RevampedPreBattleSelectContent::loadTeam() {
  leadWithBoss(player().getTeamList(teamKind()));
  showTeam();
}

// Fills the slots with the given pets, led by a boss if the event has one.
void RevampedPreBattleSelectContent::leadWithBoss(PetList pets) {
  if (place_.hasBoss) pets = GauntletKind::of(place_.eventType).withBoss(std::move(pets));
  pets.resize(slots_.size());
  team_ = std::move(pets);
}

void RevampedPreBattleSelectContent::showTeam() {
  for (std::size_t i = 0; i < slots_.size(); ++i) {
    Slot& slot = *slots_[i];
    const Ref<PetData>& pet = team_[i];
    if (!pet) {
      slot.setPetPortrait(nullptr);
      continue;
    }
    const bool isNew = slot.petData() != pet;
    slot.setPetPortrait(preparePortrait(make<PetPortrait>(pet)));
    if (isBoss(*pet)) slot.petPortrait()->disable();

    const bool windowIsOpen = stage();
    if (isNew && windowIsOpen) Util::zoomIn(slot.petPortrait());
  }
}

PetList RevampedPreBattleSelectContent::members() const {
  PetList pets = team_;
  std::erase_if(pets, [](const Ref<PetData>& pet) { return !pet || isBoss(*pet); });
  return pets;
}

void RevampedPreBattleSelectContent::setTeam(int teamKind) {
  teamOverride_ = teamKind;
  Util::setButtonText(fightIcon(), "Save");
  loadTeam();
  updateTiles(SCROLL_TO_START);
}

void RevampedPreBattleSelectContent::setFilter(int filter) {
  filter_ = filter;
  Droskans::SAVE_STATE().setPetSelectFilter(filter);
  updateTiles(SCROLL_TO_START);
}

void RevampedPreBattleSelectContent::setSort(int sort) {
  sort_ = sort;
  Droskans::SAVE_STATE().setPetSelectSort(sort);
  updateTiles(SCROLL_TO_START);
}

void RevampedPreBattleSelectContent::updateTiles(RosterPlace place) {
  offered_ = offer(player().pets(), team_, filter_, sort_, arena_.get());
  const int count = std::ssize(offered_);
  const auto create = [this](int index) { return makeTile(offered_[index]); };
  if (place == KEEP_PLACE)
    roster_->refill(count, create);
  else
    roster_->setRows(count, create);

  // Show empty sockets behind the pets unless there are enough pets to scroll.
  const bool fits = roster_->atStart() && roster_->atEnd();
  child("sockets").setVisible(count > 0 && fits);
}

void RevampedPreBattleSelectContent::startScrollTimer() {
  constexpr double SCROLL_DELAY = 3000, SCROLL_SPEED = 1.5;
  const Ref<Timer> timer = Timer::every(SCROLL_DELAY, this, [this] {
    ScrollBar& bar = roster_->scrollBar();
    if (stage()) bar.tweenTo(roster_->atEnd() ? 0 : bar.targetPosition() + 1, SCROLL_SPEED);
  });
  roster_->once(event::wheel, this, [timer] { timer->stop(); });
}

Ref<DisplayObject> RevampedPreBattleSelectContent::makeTile(const Ref<PetData>& pet) {
  const Ref<PetPortrait> tile = preparePortrait(make<PetPortraitSmall>(pet));
  if (!mayJoin(*pet)) tile->lock();
  makeMovable(*tile, [tile = tile.get()] { return tile; });
  return tile;
}

// Prepares a portrait for this window and returns it. In the arena, it shows how long the pet still
// has to rest.
Ref<PetPortrait> RevampedPreBattleSelectContent::preparePortrait(const Ref<PetPortrait>& portrait) {
  portrait->setClickable(!isBoss(*portrait->petData()));
  if (arena_) {
    portrait->setCooldown(secondsOfRest(*portrait->petData(), arena_.get()));
    portrait->addCooldownTimer(*this, SECOND);
  }
  return portrait;
}

// True if the battle's restrictions allow the pet in the team, once `leaving` has left it.
bool RevampedPreBattleSelectContent::mayJoin(const PetData& pet, const PetData* leaving) const {
  PetList others = members();
  std::erase_if(others, [&](const Ref<PetData>& member) { return member == leaving; });
  return !nodeBattle_ ||
         BattleRestriction::meetsRestrictionsSingle(nodeBattle_->restrictions(), &pet, others);
}

// Lets the player click and drag the pet that a tile or slot shows. `portrait` returns its
// portrait, or null if the slot is empty.
void RevampedPreBattleSelectContent::makeMovable(DisplayObject& holder,
                                                 const std::function<PetPortrait*()>& portrait) {
  holder.on(event::click, this, [this, portrait] {
    if (PetPortrait* clicked = portrait()) onPetClick(*clicked);
  });
  holder.on(event::press, this, [portrait] {
    if (const PetPortrait* pressed = portrait()) preloadLargePicture(*pressed);
  });

  const auto copy = [this, portrait]() -> Ref<DisplayObject> {
    const PetPortrait* dragged = portrait();
    if (!dragged) return nullptr;
    const PetPortraitOptions look{.followUpdates = false};
    return preparePortrait(make<PetPortrait>(dragged->petData(), look));
  };
  const auto dropped = [this, portrait](Point at) {
    if (const PetPortrait* moved = portrait()) drop(Ref(moved->petData()), at);
  };
  Util::makeDraggable(&holder, {.copy = copy, .dropped = dropped});
}

// Called when the player has dropped a pet. A member of the team that isn't dropped on a slot
// leaves the team, and a pet of the roster on which it is dropped takes its slot.
void RevampedPreBattleSelectContent::drop(const Ref<PetData>& pet, Point at) {
  const auto slot =
      std::ranges::find_if(slots_, [at](const Ref<Slot>& each) { return Util::liesOn(at, *each); });
  if (slot != slots_.end()) {
    putIntoSlot(pet, slot - slots_.begin());
    return;
  }

  const auto member = std::ranges::find(team_, pet);
  if (member == team_.end()) return;
  *member = successorAt(at, *pet);
  onTeamChanged();
}

// Puts a pet into a slot. If it already had another one, the two pets change places.
void RevampedPreBattleSelectContent::putIntoSlot(const Ref<PetData>& pet, int slot) {
  const Ref<PetData> previous = team_[slot];
  if (previous == pet) return;

  const auto oldPlace = std::ranges::find(team_, pet);
  if (oldPlace != team_.end()) *oldPlace = previous;
  team_[slot] = pet;
  onTeamChanged();
}

// Returns the pet at a point of the roster if it may replace the one that leaves the team, or null.
Ref<PetData> RevampedPreBattleSelectContent::successorAt(Point at, const PetData& leaving) const {
  for (int i = 0; i < roster_->count(); ++i) {
    const DisplayObject* tile = roster_->row(i);  // null while it is scrolled out of view
    const bool isHere = tile && Util::liesOn(at, *tile);
    if (isHere && mayJoin(*offered_[i], &leaving)) return offered_[i];
  }
  return nullptr;
}

void RevampedPreBattleSelectContent::onTinyPetClick(const Ref<PetData>& pet) {
  const auto free = std::ranges::find_if(team_, [](const Ref<PetData>& member) { return !member; });
  if (free == team_.end()) return;
  if (droskanAlreadyOnTeam(*pet))
    return DialogManager::showMessage(LangBook::lookupString("battle", "hero_party_title"),
                                      LangBook::lookupString("battle", "hero_party_msg"));

  *free = pet;
  Util::enableButton(&fightIcon());
  onTeamChanged();
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_ADD_DROSK);
}

void RevampedPreBattleSelectContent::onLargePetClick(int slot) {
  team_.at(slot) = nullptr;
  if (player().zones()->storyWins(TutorialRail::ZONE_ONE, TutorialRail::BATTLE_THREE) > 0) {
    for (const Ref<Slot>& each : slots_) Util::removeGlow(each);
  }
  Util::enableButton(&fightIcon(), !members().empty());
  onTeamChanged();
}

void RevampedPreBattleSelectContent::onTeamChanged() {
  AudioManager::playClick();
  if (place_.hasBoss) leadWithBoss(members());
  showTeam();
  updateTiles(KEEP_PLACE);
  finishTutorial();
}

void RevampedPreBattleSelectContent::onPetClick(PetPortrait& portrait) {
  const Ref<PetData> pet = portrait.petData();
  if (isBoss(*pet)) return;
  AudioManager::playClick();
  if (portrait.cooldown() > 0)
    showCooldown(portrait);
  else
    showProfile(pet);
}

void RevampedPreBattleSelectContent::showCooldown(PetPortrait& resting) {
  const auto window = openers().heroCooldown(place_.eventType, resting, arena_);
  once(event::close, window, [window = window.get()] { Util::removeObject(window); });
  DialogManager::showDialog(window);
}

// Opens the profile, in which the player can leaf through the other pets of the same list.
void RevampedPreBattleSelectContent::showProfile(const Ref<PetData>& pet) {
  const bool isInTeam = std::ranges::count(team_, pet) > 0;
  const auto profile = make<PetWindow>(pet, isInTeam ? members() : offered_);
  // Update the team when the profile starts to close, because its pets may have changed.
  profile->once(BasicWindow::START_TWEEN, this, [this] {
    showTeam();
    updateTiles(KEEP_PLACE);
  });
  DialogManager::showDialog(profile, &window_);
}
