/*
 * Builds the controls around the main screen and shows those that belong to the current page. The
 * artwork supplies only hidden placeholders, and put() gives each part the place of one of them.
 * The parts made in the constructor exist from the start, while those from MenuOpeners follow in
 * addSuppliedPieces(), so showFor() must cope without them. Events of the player rebuild the boost
 * tiles and open or close the queue window.
 */
#include "ui/menu/MenuHud.h"

#include "Droskans.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/TimedModifierBook.h"
#include "model/starterPack/StarterPacks.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/game/GameContainer.h"
#include "ui/home/HomePageIcon.h"
#include "ui/menu/DifficultySelect.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/menu/TopBarTiles.h"
#include "ui/page/PageButtonRow.h"
#include "ui/timedmodifier/TimedModifierTile.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

constexpr double queueSlide = -Util::TWEEN_POSITION_OFFSET;  // the window comes from above

// The parts of the HUD, as flags.
enum Piece : unsigned {
  BACK = 1 << 0,
  CHAT = 1 << 1,  // only if the player is old enough
  // Set for a page instead of CHAT if its chat icon should stay for players who are too young for
  // the normal chat.
  CHAT_AT_ANY_AGE = 1 << 2,
  HEROES = 1 << 3,
  MAIL = 1 << 4,
  MORE = 1 << 5,
  QUESTS = 1 << 6,
  TASKS = 1 << 7,
  DIFFICULTY = 1 << 8,
  VIP = 1 << 9,
  SPIRIT_STONES = 1 << 10,
  STAR_LEVEL = 1 << 11,
  STARTER_PACK = 1 << 12,
};

// Returns the parts that belong to a page.
unsigned piecesOf(int page) {
  static const std::map<int, unsigned> pieces = {
      {Page::PAGE_HOME, CHAT | HEROES | MAIL | MORE | QUESTS | TASKS | STARTER_PACK},
      {Page::PAGE_EVENTS, BACK | CHAT_AT_ANY_AGE | QUESTS},
      {Page::PAGE_QUEST,
       BACK | CHAT | HEROES | QUESTS | TASKS | DIFFICULTY | STAR_LEVEL | STARTER_PACK},
      {Page::PAGE_GUILD, BACK | CHAT | QUESTS | SPIRIT_STONES},
      {Page::PAGE_SHOP, BACK | VIP},
      {Page::PAGE_GUILD_ZONE, BACK | CHAT},
      {Page::PAGE_BATTLEFIELD, BACK},
      {Page::PAGE_BATTLEFIELD_MAP, BACK},
      {MenuScreen::NO_PAGE, BACK | CHAT | HEROES | MAIL | MORE},
  };
  // Throws std::out_of_range for a page without an entry, so a new page must be added to the map
  // before it is shown.
  return pieces.at(page);
}

// Like piecesOf(), but without the chat if the player can't use it.
unsigned allowedPiecesOf(int page) {
  unsigned pieces = piecesOf(page);
  // This affects only CHAT. For a young player, the home page loses its chat icon, but the events
  // page keeps it. The switch below removes it from both.
  if (Droskans::SAVE_STATE().tooYoungToChat()) pieces &= ~CHAT;
  if (!VariableBook::chatEnabled()) pieces &= ~(CHAT | CHAT_AT_ANY_AGE);
  return pieces;
}

}  // namespace

// Adds a part at the position and depth of its placeholder, and anchors it to a part of the screen.
template <class T>
Ref<T> MenuHud::put(const char* placeholder, int corner, const Ref<T>& piece) {
  // Set the position before anchoring the part, so that the anchor starts from the place in the
  // artwork.
  piece->setPosition(child(placeholder).position());
  insert(piece, indexOf(&child(placeholder)));
  Util::anchor(piece, corner);
  return piece;
}

MenuHud::MenuHud() {
  Art::fill(*this, "MenuHud");
  mouseEnabled = false;
  // This must run before the first put(), or it would hide the real parts too.
  for (int i = 0; i < count(); ++i) at(i)->setVisible(false);  // the artwork has only placeholders

  createButtons();
  starLevelTile = put("placeholderStarLevel", Util::POSITION_TOP_LEFT, make<MenuStarLevelTile>());
  difficultySelect =
      put("placeholderDifficulty", Util::POSITION_BOTTOM_RIGHT, make<DifficultySelect>());
  pageButtons = put("placeholderPageButtons", Util::POSITION_CENTER, make<PageButtonRow>());
  modifiers_ = put("placeholderModifier", Util::POSITION_TOP_LEFT, make<GameSprite>());
  createTopBar();

  player().on(CharacterEvent::QUEUE_CHANGE, this, &MenuHud::updateQueueWindow);
  player().on(CharacterEvent::TIMED_MODIFIER_CHANGE, this, &MenuHud::updateModifierTiles);
  // The event reports only later changes, so show the boosts that are already running.
  updateModifierTiles();
}

void MenuHud::createButtons() {
  using Util::POSITION_TOP_LEFT;
  backBtn = put("placeholderBack", POSITION_TOP_LEFT,
                make<RevampedSimpleButtonWithSkin>(Art::create("MenuBackButton")));
  backBtn->name = "backBtn";

  const auto putIcon = [this](const char* placeholder, const char* kind) {
    return put(placeholder, POSITION_TOP_LEFT, make<RevampedHomePageIcon>(kind));
  };
  chatIcon = putIcon("placeholderChat", HomePageIcon::chat);
  heroesIcon = putIcon("placeholderHeroes", HomePageIcon::drosks);
  mailIcon = putIcon("placeholderMail", HomePageIcon::mail);
  moreIcon = putIcon("placeholderMore", HomePageIcon::more);
}

void MenuHud::createTopBar() {
  topBar_ = put("placeholderCredits", Util::POSITION_TOP_RIGHT, make<GameSprite>());
  topBar_->add(make<MenuCreditsTile>());
  topBar_->add(make<MenuGoldTile>());
  topBar_->add(make<MenuEnergyTile>());
  topBar_->add(make<MenuTokensTile>());
  vipTile_ = &topBar_->add(make<MenuVIPTile>());
  spiritStoneTile_ = &topBar_->add(make<MenuSpiritStoneTile>());
}

void MenuHud::addSuppliedPieces() {
  const MenuOpeners& openers = MenuOpeners::get();
  taskBar = put("placeholderTasks", Util::POSITION_BOTTOM_LEFT, openers.taskBar());
  questButton = put("placeholderQuests", Util::POSITION_BOTTOM_LEFT, openers.questButton());
  createStarterPack();
  // The new parts are visible by default, so apply the rules of the current page to them.
  showFor(page_);
}

void MenuHud::showFor(int page) {
  page_ = page;
  const unsigned shown = allowedPiecesOf(page);
  backBtn->setVisible(shown & BACK);
  chatIcon->setVisible(shown & (CHAT | CHAT_AT_ANY_AGE));
  heroesIcon->setVisible(shown & HEROES);
  mailIcon->setVisible(shown & MAIL);
  moreIcon->setVisible(shown & MORE);
  difficultySelect->setVisible(shown & DIFFICULTY);
  vipTile_->setVisible(shown & VIP);
  spiritStoneTile_->setVisible(shown & SPIRIT_STONES);
  starLevelTile->setVisible(shown & STAR_LEVEL);
  // These three can be null: the first two until addSuppliedPieces() has run, and the banner also
  // whenever there is no pack to offer.
  if (questButton) questButton->setVisible(shown & QUESTS);
  if (taskBar) taskBar->setVisible(shown & TASKS);
  if (starterPack_) starterPack_->setVisible(shown & STARTER_PACK);

  // Must come after the visibility is set, because hidden tiles take up no room.
  repositionMenuTiles();
  if (page == Page::PAGE_HOME) pageButtons->checkBadges();
}

// Arranges the visible tiles from right to left.
void MenuHud::repositionMenuTiles() {
  const double gap = child("placeholderCredits").width();  // drawn as wide as the gap
  double right = 0;
  for (int i = 0; i < topBar_->count(); ++i) {
    auto& tile = static_cast<Sprite&>(*topBar_->at(i));
    if (!tile.visible()) continue;

    const double width = tile.child("body").width();
    // A tile's x is its middle. With a gap of 10 and bodies 100 and 80 wide, the first tile goes
    // to -50 and the second to -150. The first visible tile is thus the rightmost.
    tile.setX(right - width / 2);
    right -= width + gap;
  }
}

void MenuHud::createStarterPack() {
  const auto pack = player().starterPacks()->getNewestStarterPackRef();
  if (!pack) return;

  starterPack_ = put("placeholderStarterPack", Util::POSITION_TOP_RIGHT,
                     MenuOpeners::get().starterPackBanner(pack));
  // The banner may be created long after the last showFor(), so it has to check the page itself.
  starterPack_->setVisible(piecesOf(page_) & STARTER_PACK);
}

// Replaces the banner, because the old one may be for another pack.
void MenuHud::offerStarterPack() {
  removeStarterPack();
  createStarterPack();
  // There is no banner if the player has no newest pack, and then nothing is offered.
  if (starterPack_) starterPack_->dispatch(MenuScreen::SHOW_OFFER);
}

// Empties the member first. The temporary reference keeps the banner alive until it has been
// removed. Without a banner, null is passed on.
void MenuHud::removeStarterPack() { Util::removeObject(std::exchange(starterPack_, {}).get()); }

void MenuHud::updateModifierTiles() {
  // Rebuilds all tiles, so that the remaining ones close the gap when a boost ends.
  Util::destroyChildren(*modifiers_);
  for (const Record<TimedModifierData>& boost : player().timedModifiers()) {
    if (!boost->isActive()) continue;

    const auto tile = make<TimedModifierTile>(boost);
    // The count doesn't include this tile yet, so it serves as its index. With a placeholder 40
    // wide, the tiles are at 0, 40 and 80, and boosts that aren't active leave no hole.
    tile->setX(modifiers_->count() * child("placeholderModifier").width());
    // A tile dispatches this event when its boost ends, and stays alive until the listener returns.
    tile->on(event::change, this, &MenuHud::updateModifierTiles);
    modifiers_->add(tile);
  }
}

// Shows a window while the player is waiting for an opponent.
void MenuHud::updateQueueWindow() {
  // Close first in every case, so that a repeated event can't leave two windows open.
  closeQueueWindow();
  if (player().inQueue()) openQueueWindow();
}

void MenuHud::closeQueueWindow() {
  if (!queueWindow_) return;
  Util::tweenOut(queueWindow_.get(), {.dy = queueSlide});
  // Forget the window while it is still sliding out, so that a new one can open at once and the
  // old one isn't closed twice.
  queueWindow_ = {};
}

void MenuHud::openQueueWindow() {
  const Ref<GameSprite> window = MenuOpeners::get().pvpQueue();
  queueWindow_ = window;
  window->setPosition(child("placeholderQueue").position());
  Util::anchor(window, Util::POSITION_TOP_CENTER);
  // The window goes into a layer of the container instead of the HUD, so showFor() doesn't affect
  // it and it stays when the page changes.
  Droskans::CONTAINER()->addToLayer(window, GameContainer::LAYER_QUEUE);
  Util::tweenIn(window, {.dy = queueSlide});

  // The window isn't part of the HUD, so close it when the HUD closes.
  once(event::close, window.get(), [window = window.get()] { window->remove(); });
}
