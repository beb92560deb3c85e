#include "ui/zone/ZoneNodeTile.h"

#include <set>

#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetRef.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "ui/zone/NodeBattle.h"
#include "ui/zone/ZoneNodePetTypeTile.h"
#include "utility/Format.h"

// The names of the stars in the artwork, in the order in which players win them.
static constexpr const char* stars[] = {"star_left", "star_middle", "star_right"};

ZoneNodeTile::ZoneNodeTile(Record<ZoneNodeRef> node)
    : node_(std::move(node)),
      container_(Art::fill(*this, "ZoneNodeTile").child<Sprite>("container")),
      enemies_(make<GameSprite>()) {
  name = "node" + std::to_string(node_->id());
  showDetails();
  enemies_->setPosition(container_.child("placeholderTiles").position());
  container_.add(enemies_);
  battleBtn().on(event::click, this, &ZoneNodeTile::onClick);
  updateStars();
  update();
}

// Fills in the parts that never change.
void ZoneNodeTile::showDetails() {
  const std::string title = Util::numberFormat(node_->id()) + ". " + Util::upperCase(node_->name());
  Util::setFittedText(container_.child<TextField>("nameTxt"), title);

  Util::setFittedText(container_.child<TextField>("energyTxt"),
                      Util::numberFormat(node_->energy()));
  Util::showPicture(container_.child("energyIcon"),
                    CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_ENERGY));

  Sprite& description = container_.child<Sprite>("description");
  const bool hasDescription = !node_->desc().empty() && node_->desc() != BaseRef::BLANK;
  if (hasDescription)
    Util::setFittedText(description.child<TextField>("zoneDescTxt"), node_->desc());
  else
    description.detach();

  if (!node_->isBossNode()) {
    container_.child("bossIcon").detach();
    container_.child("bossBackground").detach();
  }
}

StateButton& ZoneNodeTile::battleBtn() const { return container_.child<StateButton>("battleBtn"); }

// Shows the stars that the player has won. New stars appear with an animation if the tile is
// visible.
void ZoneNodeTile::updateStars() {
  const Ref<ZoneData> data = player().zones()->getZoneData(node_->zoneID(), node_->difficulty());
  const int won = data->getStarsForNode(node_->id());
  for (int i = 0; i < won && i < std::ssize(stars); ++i) {
    DisplayObject& star = container_.child(stars[i]);
    if (stage() && !star.visible()) Util::zoomIn(&star);
    star.setVisible(true);
  }
}

void ZoneNodeTile::update() {
  const int wins = player().zones()->wins(*node_);
  const Record<ZoneNodeBattleRef> battle = node_->getCurrentBattleRef(wins);
  const bool isCleared = !battle && wins > 0;
  showEnemies(battle);
  container_.child("cleared").setVisible(isCleared);

  greyscaled_ = !player().zones()->nodeIsUnlocked(node_);
  Util::enableButton(&battleBtn(), !greyscaled_ && !isCleared);
  child("lockedIcon").setVisible(greyscaled_);

  // Keep the name and the enemies legible, so that the player knows what to look forward to.
  constexpr double dimmed = 0.4;
  constexpr Color dusk = 0x161D3B;
  Util::adjustColor(&container_, greyscaled_ ? dimmed : 0, dusk);
}

// Shows each kind of enemy once.
void ZoneNodeTile::showEnemies(const Record<ZoneNodeBattleRef>& battle) {
  Util::destroyChildren(*enemies_);
  if (!battle) return;

  std::set<int> shown;
  for (const ZoneNodePetRef& enemy : battle->pets()) {
    const bool isNew = shown.insert(enemy.petRef->id()).second;
    if (isNew) enemies_->add(make<ZoneNodePetTypeTile>(enemy.petRef, enemy.petRef->petTypeRef()));
  }
  arrangeEnemies();
}

// Places the enemies side by side. Their tiles overlap if there are too many for the row.
void ZoneNodeTile::arrangeEnemies() {
  const DisplayObject& row = container_.child("placeholderTiles");
  const double side = row.height();  // the tiles are squares
  const int gaps = std::max(enemies_->count() - 1, 1);
  const double pitch = std::min(side, (row.width() - side) / gaps);
  for (int i = 0; i < enemies_->count(); ++i)
    enemies_->at(i)->setPosition(side / 2 + i * pitch, side / 2);
}

void ZoneNodeTile::onClick() {
  AudioManager::playClick();
  player().setNodeID(node_->id());

  const Ref<GameSprite> teamEditor = MenuOpeners::get().preBattle(node_);
  if (player().railManager()->tutorialComplete()) {
    DialogManager::showDialog(teamEditor);
    return;
  }

  // The first battles start without showing the editor. Keep it, because it has requested the
  // battle and waits for the answer.
  const bool isShown = openInTutorial(*node_, *teamEditor);
  if (!isShown) unseenEditor_ = teamEditor;
}

void ZoneNodeTile::enterBattle() { enterNodeBattle(*node_); }
