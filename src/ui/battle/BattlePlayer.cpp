#include "ui/battle/BattlePlayer.h"

#include "Droskans.h"
#include "es/EsConstants.h"
#include "es/Lists.h"
#include "events/battle/BattleEvent.h"
#include "model/character/CurrentPlayer.h"
#include "model/pet/PetData.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Markup.h"
#include "ui/battle/BattlePet.h"
#include "ui/battle/BattleScreen.h"
#include "ui/utility/Effects.h"
#include "utility/Markup.h"

namespace {

// A place for a pet on its side of the field.
struct Spot {
  double across;         // from the outer edge of the field (0) to the centre (1)
  double down;           // from the back of the field (0) to the front (1)
  double width, height;  // maximum size of the pet's figure, in design units
};

// Returns a spot in the formation for a team of `count` pets. The first spots have the most room.
// The rows are far enough apart that status bars don't cover other pets.
const Spot& spotOf(int place, int count) {
  // clang-format off
  static const std::vector<Spot> formations[] = {
      // across, down, width, height
      {{0.56, 0.72, 300, 260}},  // one pet

      {{0.86, 0.4,  150, 200},  // two pets
       {0.2,  0.75, 150, 200}},

      {{0.98, 0.5,  124, 200},  // three pets
       {0.5,  0.12, 118, 150},
       {0.04, 0.8,  118, 200}},

      {{0.88, 0.06, 130, 172},  // four pets
       {0.32, 0.05, 130, 136},
       {0.55, 1,    120, 112},
       {0.07, 1,    120, 112}},

      {{1,    0.04, 124, 172},  // five pets
       {0.5,  0,    124, 136},
       {0,    0,    120, 130},
       {0.55, 1,    120, 112},
       {0.07, 1,    120, 112}}};
  // clang-format on
  const int size = std::clamp<int>(count, 1, std::size(formations));
  const std::vector<Spot>& spots = formations[size - 1];
  return spots[place % spots.size()];
}

// Moves the largest pets to the front of the list.
BattlePets giantsFirst(BattlePets pets) {
  std::ranges::stable_partition(pets, [](const auto& pet) {
    constexpr double giant = 200;
    return pet->petData().getHitbox().height > giant;
  });
  return pets;
}

}  // namespace

BattlePlayer::BattlePlayer(int index, std::string playerID, std::string userName,
                           const std::string& name, BattlePets pets)
    : index_(index),
      playerID_(std::move(playerID)),
      userName_(std::move(userName)),
      isMe_(userName_ == player().userName()),
      name_(name),
      pets_(std::move(pets)) {
  const bool isNamelessOpponent = name.empty() && !isMe_;
  if (isNamelessOpponent) name_ = "Enemy";

  for (const auto& pet : pets_) pet->setBattlePlayer(*this);
  layOut();
}

BattlePlayer::~BattlePlayer() { clear(); }

Ref<BattlePlayer> BattlePlayer::fromEsObject(const ServerObject& object) {
  using namespace EsConstants;
  const auto side = make<BattlePlayer>(
      object.getInteger(BATTLE_PLAYER_INDEX), object.getString(CHARACTER_PLAYER_ID),
      object.getString(CHARACTER_USERNAME), object.getString(CHARACTER_NAME),
      readList(object, BATTLE_PETS, BattlePet::fromEsObject));
  side->setCurrentPet(side->getBattlePet(object.getInteger(BATTLE_CURRENT_PET_INDEX)));
  return side;
}

void BattlePlayer::clear() {
  const auto all = [](const BattlePet&) { return true; };
  dropPets(all);
  queue_.clear();
  screen_ = nullptr;
}

std::string BattlePlayer::coloredName() const {
  return colored(Util::stripHTML(name_), isMe_ ? "AEAEFF" : "FF9191");
}

void BattlePlayer::setBattleScreen(BattleScreen& screen) {
  if (!screen_) screen_ = &screen;
}

double BattlePlayer::durationFactor() const { return screen_ ? screen_->currentBattleSpeed() : 1; }

BattlePets BattlePlayer::getAlivePets() const {
  BattlePets alive = pets_;
  std::erase_if(alive, [](const auto& pet) { return pet->isDead(); });
  return alive;
}

BattlePet* BattlePlayer::getBattlePet(int index) const {
  const auto found = std::ranges::find(pets_, index, &BattlePet::index);
  return found == pets_.end() ? nullptr : found->get();
}

bool BattlePlayer::isDead() const { return std::ranges::all_of(pets_, &BattlePet::deadTriggered); }

BattlePet* BattlePlayer::currentPet() const { return currentPet_.get(); }

void BattlePlayer::setCurrentPet(BattlePet* current) {
  currentPet_ = current;
  for (const auto& pet : pets_) pet->setTurn(pet == current);
  dispatch(BattleEvent::PET_CHANGE);
}

void BattlePlayer::addPet(const Ref<BattlePet>& pet) {
  if (screen_->kind().comesInWaves())
    queue_.push_back(pet);
  else
    addToField({pet});
}

void BattlePlayer::removePet(int index) {
  BattlePet* pet = getBattlePet(index);
  if (!pet) return;
  if (screen_->kind().comesInWaves())
    pet->leave();
  else
    dropPets([pet](const BattlePet& each) { return &each == pet; });
}

void BattlePlayer::addQueuedPets(bool ownTeam) {
  const bool keepsFainted = isMe_ && !ownTeam;
  if (!keepsFainted) dropPets(&BattlePet::isDead);

  const BattlePets waiting = std::exchange(queue_, {});
  if (!waiting.empty()) addToField(waiting);
}

// Removes the pets for which `matches` returns true.
void BattlePlayer::dropPets(const std::function<bool(const BattlePet&)>& matches) {
  BattlePets dropped;
  for (const auto& pet : pets_)
    if (matches(*pet)) dropped.push_back(pet);

  for (const auto& pet : dropped) {
    if (currentPet_ == pet) currentPet_ = {};
    std::erase(pets_, pet);
    pet->remove();
  }
}

void BattlePlayer::addToField(const BattlePets& pets) {
  for (const auto& pet : pets) {
    pets_.push_back(pet);
    pet->setBattlePlayer(*this);
  }
  repositionPets();
  slidePetsIn();
  screen_->orderPets();
}

void BattlePlayer::layOut() {
  const int margin = VariableBook::battleBoundsOffsetSide();
  const int gap = VariableBook::battleBoundsOffsetCenter();
  const double middle = Droskans::CENTER().x;
  const double x = isMe_ ? margin : middle + gap;
  const double width = middle - margin - gap;

  // The settings contain the distances of both edges from the bottom of the screen.
  const int upperEdge = VariableBook::battleBoundsOffsetTop();
  const int lowerEdge = VariableBook::battleBoundsOffsetBottom();
  const double y = Droskans::BOUNDS().height - upperEdge;
  const double height = upperEdge - lowerEdge;

  constexpr double lineWidth = 2;
  bounds_->graphics().clear();
  bounds_->graphics().line(lineWidth, 0xFFFFFF);
  bounds_->graphics().rect(x, y, width, height);
  field_ = {x, y, width + lineWidth, height + lineWidth};  // includes the outline
  repositionPets();
}

// Puts each pet on its spot in the formation, and shrinks it if necessary.
void BattlePlayer::repositionPets() {
  const BattlePets pets = giantsFirst(pets_);  // because the first spots have the most room
  const int count = std::ssize(pets);
  for (int i = 0; i < count; ++i) {
    const auto& pet = pets[i];
    const Spot& spot = spotOf(i, count);
    pet->fitInto(spot.width, spot.height);

    // Put the middle of the hitbox on the spot. All positions are whole numbers.
    const Point place = evalPetTargetPositionZembo(i, count);
    const double middle = pet->hitbox().bounds(pet).center().x;
    const int x = toInt(place.x - middle);
    pet->setStart({double(x), place.y});
  }
}

// Lets all pets enter from this side's edge of the screen.
void BattlePlayer::slidePetsIn() {
  const double edge = isMe_ ? 0 : Droskans::BOUNDS().width;
  for (const auto& pet : pets_) {
    if (pet->hasLeft()) continue;
    Util::tweenIn(
        pet, {.dx = edge - pet->x(), .scale = pet->scaleY(), .durationFactor = durationFactor()});
  }
}

// Converts a position from 0 (outer edge of the field) to 1 (centre) into an x coordinate.
double BattlePlayer::across(double share) const {
  return toInt(field_.x + field_.width * (isMe_ ? share : 1 - share));
}

// Converts a position from 0 (back of the field) to 1 (front) into a y coordinate.
double BattlePlayer::down(double share) const { return toInt(field_.y + field_.height * share); }

Point BattlePlayer::evalPetTargetPositionZembo(int place, int count) const {
  const Spot& spot = spotOf(place, count);
  return {across(spot.across), down(spot.down)};
}

// A single pet stands in the middle, and two stand on a diagonal. Of three pets, the first stands
// at the back, the second close to the opponent, and the third in the outer corner at the front.
Point BattlePlayer::evalPetTargetPositionHeroes(int place, int count) const {
  if (count == 1) return {across(0.5), down(0.5)};

  if (count == 2) {
    const double share = place == 0 ? 0.25 : 0.75;
    return {across(share), down(share)};
  }

  constexpr double shares[] = {0.5, 1, 0};
  const int rowHeight = toInt(field_.height / 2);
  const int y = toInt(field_.y + rowHeight * place);
  return {across(shares[place % std::size(shares)]), double(y)};
}
