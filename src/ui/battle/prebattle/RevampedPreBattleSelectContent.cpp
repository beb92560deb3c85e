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
      if (!pet || !shown.insert(pet->id()).second) continue;
      tiles->add(make<ZoneNodePetTypeTile>(pet, pet->petTypeRef())).setScaleX(-1);
    }
    // If there are more enemies than fit into a team, show them in two rows, with the shorter row
    // centred.
    const int count = tiles->count();
    const int first = count > VariableBook::petTeamSize() ? (count + 1) / 2 : count;
    for (int i = 0; i < count; ++i) {
      DisplayObject& tile = *tiles->at(i);
      const double pitch = tile.width() + BUFFER_BETWEEN_PET_TEAM_TILES;
      tile.setPosition(pitch * (i < first ? i : i - count / 2.0), i < first ? 0 : pitch);
    }
    Util::showIn(child(first < count ? "placeholderCrowd" : "placeholderEnemies"), tiles);
  }
};

// Completes the last steps of the tutorial, which ask the player to arrange a team.
void reportTutorialSteps() {
  const TutorialRail* rail =
      player().railManager()->getRail(TutorialRailManager::BATTLE_THREE_TRIGGERED_RAIL);
  if (!rail || rail->isCompleted()) return;
  rail->sendTutorialStepCompleteMessage(TutorialRail::CAMPAIGN_CLICK_STEP_ID);
  rail->sendTutorialStepCompleteMessage(TutorialRail::BATTLE_FOUR_PRE_BATTLE_SELECT_STEP_ID);
  if (TutorialRail::services.removeOracle) TutorialRail::services.removeOracle();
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
  Art::fill(*this, "RevampedPreBattleSelectContent");
  box_ = child("area").bounds(this);
  if (const auto* arena = dynamic_cast<const ArenaBattleRef*>(battle_.get()))
    arena_ = arena->playerInfo();
  if (node_) nodeBattle_ = node_->getCurrentBattleRef(player().zones()->wins(*node_));

  showScene();
  showNote();
  child<TextField>("hintTxt").setText(
      LangBook::lookupString("battle", place_.rests ? "prebattle_arena" : "prebattle_drag_drop"));
  fightIcon().on(event::click, this, [this] { teamOverride_ ? doSaveAndClose() : onFightClick(); });

  const double tile = make<PetPortraitSmall>(nullptr)->width();
  roster_ = &RowList::in(
      child("placeholderRoster"),
      {.pitch = tile + BUFFER_BETWEEN_PET_SCROLLER_TILES, .columns = 2, .horizontal = true});
  roster_->name = "roster";
  roster_->setEmptyText("No other Pets here.<br>Summon more, or try another element!");
  roster_->useArrows(child("rosterLeftBtn"), child("rosterRightBtn"), 1);

  const auto* sized = dynamic_cast<const IBattleSize*>(battle_.get());
  makeSlots(sized ? sized->teamSize() : VariableBook::petTeamSize());
  arena_ ? applyCooldowns() : loadTeam();
  setSort(place_.rests ? SORT_COOLDOWN : SORT_POWERLEVEL);
  player().on(CharacterEvent::PET_CHANGE, this, [this] { updateTiles(true); });
}

void RevampedPreBattleSelectContent::showScene() {
  const Record<EventRef> event = EventInfoBook::getCurrentEventRef(place_.eventType);
  const IBattleAsset* source = dynamic_cast<const IBattleAsset*>(battle_.get());
  if (!source) source = node_ ? static_cast<const IBattleAsset*>(node_.get()) : event.get();
  Sprite& scene = child<Sprite>("scene");
  scene.setClip(scene.child("sky").bounds(&scene));
  // Don't scale the picture to fit, because backgrounds have margins of different widths.
  if (const auto picture =
          source ? AssetLoader::getCenteredAsset(source->getBattleBGAsset()) : nullptr)
    scene.child<Sprite>("placeholderPicture").add(picture);
  if (node_) Util::setFittedText(child<TextField>("enemiesTxt"), Util::upperCase(node_->name()));
}

void RevampedPreBattleSelectContent::showNote() {
  std::string note;
  if (node_ && !node_->desc().empty()) note = "HEROIC RULES: " + node_->desc();
  if (arena_)
    note = "WIN STREAK: " + std::to_string(arena_->streak) +
           " MULTIPLIER: " + multiplierText(arena_->multiplier) + "x";
  child("note").setVisible(!note.empty());
  Util::setFittedText(child<Sprite>("note").child<TextField>("noteTxt"), note);
}

void RevampedPreBattleSelectContent::showEnemies(const std::vector<Record<PetRef>>& enemies) {
  child("unknownEnemies").setVisible(false);
  Util::showIn(child("placeholderEnemies"), make<RevampedPreBattleSelectEnemies>(enemies),
               Fit::none);
}

void RevampedPreBattleSelectContent::makeSlots(int count) {
  team_.resize(std::max(count, 0));
  for (std::size_t i = 0; i < team_.size(); ++i) {
    Slot& slot = *slots_.emplace_back(make<Slot>());
    slot.name = "slot" + std::to_string(i + 1);
    makeMovable(slot, [&slot] { return slot.petPortrait(); });
  }
  if (count > VariableBook::petTeamSize()) return pageSlots();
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
  const int groups = (std::ssize(slots_) + group - 1) / group;
  Sprite& pages = child<Sprite>("teamPages");
  pages.setVisible(true);
  DisplayObject& area = pages.child("placeholderSlots");
  const double pitch = area.width() / group;
  RowList& list = RowList::in(area, {.pitch = pitch, .horizontal = true});
  list.scrollBar().listenForSwipe(nullptr, ScrollBar::HORIZONTAL);  // a swipe drags a pet instead
  const auto showPage = [this, &list, group, groups] {
    const int page = list.atEnd() ? groups : toInt(list.scrollBar().targetPosition() / group) + 1;
    child<TextField>("teamTxt").setText("TEAM: " + std::to_string(page) + " of " +
                                        std::to_string(groups));
  };
  list.on(event::scroll, this, showPage);
  for (const Ref<Slot>& slot : slots_)
    slot->setScale(std::min(slotScale, (pitch - BUFFER_BETWEEN_PET_TEAM_TILES) / slot->width()));
  list.setRows({slots_.begin(), slots_.end()});
  list.useArrows(pages.child("teamLeftBtn"), pages.child("teamRightBtn"));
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
    const Ref<PetData>& pet = team_[i];
    const bool isNew = pet && slots_[i]->petData() != pet && stage();
    slots_[i]->setPetPortrait(pet ? withRest(make<PetPortrait>(pet)) : nullptr);
    if (pet && pet->uid() == 0) slots_[i]->petPortrait()->disable();
    if (isNew) Util::zoomIn(slots_[i]->petPortrait());
  }
}

PetList RevampedPreBattleSelectContent::members() const {
  PetList pets = team_;
  std::erase_if(pets, [](const Ref<PetData>& pet) { return !pet || pet->uid() == 0; });
  return pets;
}

void RevampedPreBattleSelectContent::setTeam(int teamKind) {
  teamOverride_ = teamKind;
  Util::setButtonText(fightIcon(), "Save");
  loadTeam();
  updateTiles();
}

void RevampedPreBattleSelectContent::setFilter(int filter) {
  Droskans::SAVE_STATE().setPetSelectFilter(filter_ = filter);
  updateTiles();
}

void RevampedPreBattleSelectContent::setSort(int sort) {
  Droskans::SAVE_STATE().setPetSelectSort(sort_ = sort);
  updateTiles();
}

void RevampedPreBattleSelectContent::updateTiles(bool keepPlace) {
  offered_ = offer(player().pets(), team_, filter_, sort_, arena_.get());
  const auto create = [this](int index) { return makeTile(offered_[index]); };
  const int count = std::ssize(offered_);
  keepPlace ? roster_->refill(count, create) : roster_->setRows(count, create);
  child("sockets").setVisible(count > 0 && roster_->atStart() && roster_->atEnd());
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
  const Ref<PetPortrait> tile = withRest(make<PetPortraitSmall>(pet));
  if (!mayJoin(*pet)) tile->lock();
  makeMovable(*tile, [tile = tile.get()] { return tile; });
  return tile;
}

Ref<PetPortrait> RevampedPreBattleSelectContent::withRest(const Ref<PetPortrait>& portrait) {
  portrait->setClickable(portrait->petData()->uid() != 0);
  if (arena_) {
    portrait->setCooldown(secondsOfRest(*portrait->petData(), arena_.get()));
    portrait->addCooldownTimer(*this, SECOND);
  }
  return portrait;
}

bool RevampedPreBattleSelectContent::mayJoin(const PetData& pet, const PetData* leaving) const {
  PetList others = members();
  std::erase_if(others, [&](const Ref<PetData>& member) { return member.get() == leaving; });
  return !nodeBattle_ ||
         BattleRestriction::meetsRestrictionsSingle(nodeBattle_->restrictions(), &pet, others);
}

void RevampedPreBattleSelectContent::makeMovable(DisplayObject& holder,
                                                 const std::function<PetPortrait*()>& portrait) {
  holder.on(event::click, this, [=, this] {
    if (portrait()) onPetClick(*portrait());
  });
  // Preload the large picture that is shown while dragging. The roster uses a smaller one.
  holder.on(event::press, this, [=] {
    const auto look = portrait() ? portrait()->petData()->getDisplay() : nullptr;
    if (look) AssetLoader::getDisplayAsset(look->thumbnail());
  });
  Util::makeDraggable(&holder,
                      {.copy = [=, this]() -> Ref<DisplayObject> {
                         if (!portrait()) return nullptr;
                         return withRest(make<PetPortrait>(
                             portrait()->petData(), PetPortraitOptions{.followUpdates = false}));
                       },
                       .dropped = [=, this](Point at) { drop(Ref(portrait()->petData()), at); }});
}

void RevampedPreBattleSelectContent::drop(const Ref<PetData>& pet, Point at) {
  const auto from = std::ranges::find(team_, pet);
  for (std::size_t i = 0; i < slots_.size(); ++i) {
    if (!Util::liesOn(at, *slots_[i])) continue;
    if (team_[i] == pet) return;
    if (from != team_.end()) *from = team_[i];
    team_[i] = pet;
    return onTeamChanged();
  }
  if (from == team_.end()) return;
  Ref<PetData> successor;
  for (int i = 0; i < roster_->count(); ++i) {
    const DisplayObject* tile = roster_->row(i);
    if (tile && Util::liesOn(at, *tile) && mayJoin(*offered_[i], pet)) successor = offered_[i];
  }
  *from = successor;
  onTeamChanged();
}

void RevampedPreBattleSelectContent::onTinyPetClick(const Ref<PetData>& pet) {
  const auto free = std::ranges::find_if(team_, std::logical_not());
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
  if (player().zones()->storyWins(TutorialRail::ZONE_ONE, TutorialRail::BATTLE_THREE) > 0)
    for (const Ref<Slot>& each : slots_) Util::removeGlow(each);
  Util::enableButton(&fightIcon(), !members().empty());
  onTeamChanged();
}

void RevampedPreBattleSelectContent::onTeamChanged() {
  AudioManager::playClick();
  if (place_.hasBoss) leadWithBoss(members());
  showTeam();
  updateTiles(true);
  reportTutorialSteps();
}

void RevampedPreBattleSelectContent::onPetClick(PetPortrait& portrait) {
  const Ref<PetData> pet = portrait.petData();
  if (pet->uid() == 0) return;
  AudioManager::playClick();
  if (portrait.cooldown() > 0) {
    const auto rest = openers().heroCooldown(place_.eventType, portrait, arena_);
    once(event::close, rest, [rest = rest.get()] { Util::removeObject(rest); });
    return DialogManager::showDialog(rest);
  }
  const auto profile = make<PetWindow>(pet, std::ranges::count(team_, pet) ? members() : offered_);
  // Update the team when the profile starts to close, because its pets may have changed.
  profile->once(BasicWindow::START_TWEEN, this, [this] {
    showTeam();
    updateTiles(true);
  });
  DialogManager::showDialog(profile, &window_);
}
