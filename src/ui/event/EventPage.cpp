#include "ui/event/EventPage.h"

#include "Droskans.h"
#include "dalcs/EventDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/seasonal/Seasonal.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/ImageLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/EventTile.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"

namespace {

constexpr int NUM_SECONDS_BETWEEN_SERVER_CALLS = 15, SECONDS_TO_FIRST_CALL = 3;
constexpr double PITCH = EventTile::WIDTH + 10;
// Events that end within this many milliseconds aren't shown.
constexpr double MIN_REMAINING_TIME = 3000;

std::string background() {
  return Seasonal::getAssetURL(VariableBook::season(), Seasonal::ASSET_EVENT_PAGE);
}

bool canShow(const Record<EventInfoRef>& occurrence) {
  const bool isKnown = EventInfoBook::lookupEvent(occurrence) != nullptr;
  return isKnown && occurrence->getMillisecondsUntilEnd() > MIN_REMAINING_TIME;
}

// Preloads the pictures of this page, unless the player can't open it yet.
void preload(MenuScreen&) {
  if (!player().railManager()->homePageUnlocked()) return;
  AssetPaths art{{background()}};
  for (const Record<EventInfoRef>& occurrence : EventInfoBook::records())
    if (occurrence->isValid()) art.push_back({occurrence->banner().getBannerURL()});
  AssetLoader::preload(art);
}

const AtStartup registration([] {
  MenuOpeners::get().pages[Page::PAGE_EVENTS] = [] { return make<EventPage>(); };
  MenuOpeners::get().onCreate.push_back(preload);
});

// Shows the loading window instead of the main screen until the picture has loaded, but no longer
// than a few seconds.
void hideMenuUntilLoaded(Asset* picture) {
  constexpr double timeout = 3;  // seconds
  MenuScreen* menu = MenuScreen::current();
  menu->setAlpha(0);
  DialogManager::showLoadingWithoutTimeout();

  const auto show = [menu] {
    const bool isShown = menu->alpha() > 0;
    if (isShown) return;
    menu->setAlpha(1);
    DialogManager::hideLoading();
  };
  whenLoaded(picture, menu, show);
  Loop::later(timeout, menu, show);
}

}  // namespace

EventPage::EventPage()
    : Page(PAGE_EVENTS, {.windowed = false}), secondsToReload_(SECONDS_TO_FIRST_CALL) {
  Art::fill(*this, "EventPage");
  createStrip();
  Timer::every(1000, this, [this] { onTick(); });
  trackNext();
  requestCards();
  showBackground();
}

EventPage::~EventPage() = default;

void EventPage::createStrip() {
  Sprite& arrows = child<Sprite>("arrows");
  Util::anchor(&arrows, Util::POSITION_BOTTOM_RIGHT);
  arrows.setVisible(false);

  constexpr double width = 0, height = 0;  // set by layOut()
  const RowList::Layout layout{.pitch = PITCH, .horizontal = true, .centered = true};
  strip_ = &add(make<RowList>(width, height, layout));
  strip_->name = "strip";
  constexpr int cardsPerClick = 2;
  strip_->useArrows(arrows.child("leftBtn"), arrows.child("rightBtn"), cardsPerClick);
  Util::followScreen(this, [this] { layOut(); });
}

void EventPage::requestCards() {
  serverContent_ = &ServerContent::of(child("placeholderScroller"), EventDALC::doAllStats,
                                      {this, &EventPage::onAllStats});
  serverContent_->options.failed = [this] { removeTiles(); };
  Util::anchor(serverContent_, Util::POSITION_CENTER);
}

void EventPage::showBackground() {
  DisplayObject& bg = child("bg");
  Util::anchor(&bg, Util::POSITION_CENTER);
  auto& picture =
      Util::showNew<ImageLoader>(bg, background(), ImageLoader::Options{.usePlaceholder = false});
  Asset* art = picture.imageAsset();
  whenLoaded(art, &picture, [&picture, art] {
    if (art->object()) Util::coverScreen(&picture);
  });
  hideMenuUntilLoaded(art);
}

// Makes the strip as wide as the screen, with a margin that keeps the first card clear of the
// buttons.
void EventPage::layOut() {
  const Rect box = child("placeholderScroller").bounds(this);
  strip_->resize(Droskans::BOUNDS().width, box.height, box.x);
  strip_->setPosition(0, box.y + Droskans::CENTER().y - Droskans::DEFAULT_CENTER.y);
  if (child("arrows").visible()) showTiles();
}

// Requests all cards again.
void EventPage::refreshTiles() {
  // The next event may start before the next tick, so look it up now.
  trackNext();

  // Don't show the loading window in front of a battle or another window. A battle takes the page
  // off the stage.
  const bool isBattleInFront = !stage() && MenuScreen::current()->battleScreen();
  serverContent_->options.loading = !DialogManager::hasPopup() && !isBattleInFront;
  serverContent_->ask();
}

void EventPage::removeTiles() {
  // Closing a card calls onTileEnded(), which must not find it.
  const auto tiles = std::exchange(tiles_, {});
  for (const Ref<EventTile>& tile : tiles) tile->remove();
  child("arrows").setVisible(false);
}

void EventPage::onAllStats(DALCEvent& reply) {
  removeTiles();
  AssetLoader::preload({{background()}});  // load the background before the cards

  for (const EventInfoData& standing : EventInfoData::fromEsObjectList(reply.esob)) {
    const auto occurrence = EventInfoBook::lookup(standing.eventType, standing.eventID);
    // The server lists the event that the page was waiting for.
    if (occurrence == next_) next_ = nullptr;
    if (canShow(occurrence)) addTile(occurrence, standing);
  }

  const auto endDate = [](const Ref<EventTile>& tile) { return tile->eventInfoRef()->endDate(); };
  std::ranges::stable_sort(tiles_, {}, endDate);
  showTiles();
}

void EventPage::addTile(const Record<EventInfoRef>& occurrence, const EventInfoData& standing) {
  const auto tile = make<EventTile>(occurrence, standing);
  tile->once(event::close, this, [this, tile = tile.get()] { onTileEnded(tile); });
  tiles_.push_back(tile);
}

void EventPage::showTiles() {
  child("arrows").setVisible(true);
  strip_->setEmptyText("No event is on right now.<br>The next one is never far off!");
  strip_->renew(int(tiles_.size()), [tiles = tiles_](int i) { return tiles[i]; });
}

// Removes the card of an event that has ended, and closes the gap.
void EventPage::onTileEnded(EventTile* ended) {
  const auto place = std::ranges::find(tiles_, ended, &Ref<EventTile>::get);
  const bool isPageClosing = !parent();
  if (place == tiles_.end() || isPageClosing) return;
  tiles_.erase(place);

  const std::vector<double> oldPositions = tilePositions();
  showTiles();
  slideTilesFrom(oldPositions);
}

// Lets the cards slide to their new places. `oldPositions` has an entry for each card.
void EventPage::slideTilesFrom(const std::vector<double>& oldPositions) {
  const Sprite& row = strip_->panel().contents();
  for (std::size_t i = 0; i < tiles_.size(); ++i) {
    EventTile& tile = *tiles_[i];
    const bool isInView = tile.parent() != nullptr;
    const double distanceToOldPlace = oldPositions[i] - row.x() - tile.x();
    if (isInView) tile.slideFrom(distanceToOldPlace);
  }
}

// Returns where the cards are in the visible part of the strip.
std::vector<double> EventPage::tilePositions() const {
  const Sprite& row = strip_->panel().contents();
  std::vector<double> positions;
  double afterPrevious = 0;
  for (const Ref<EventTile>& tile : tiles_) {
    // Cards have no place until they come into view, so assume that they follow the previous card.
    const bool hasPlace = tile->parent() != nullptr;
    const double position = hasPlace ? row.x() + tile->x() : afterPrevious;
    positions.push_back(position);
    afterPrevious = position + PITCH;
  }
  return positions;
}

// Chooses the event to wait for, unless the page is still waiting for one.
void EventPage::trackNext() {
  if (!next_) next_ = EventInfoBook::getNextEventInfoRef(EventRef::EVENT_TYPE_NONE);
}

void EventPage::onTick() {
  // Copy the list, because a card removes itself when its event ends.
  const auto tiles = tiles_;
  for (const Ref<EventTile>& tile : tiles) tile->onTick();

  trackNext();
  const bool hasStarted = next_ && next_->getMillisecondsUntilStart() < 0;
  if (hasStarted) waitForNext();
}

// Reloads the cards at regular intervals until the server lists the event that has started.
void EventPage::waitForNext() {
  --secondsToReload_;
  if (secondsToReload_ > 0) return;

  secondsToReload_ = NUM_SECONDS_BETWEEN_SERVER_CALLS;
  const bool isOver = next_->getMillisecondsUntilEnd() < 0;
  if (isOver) next_ = nullptr;  // the server won't list it any more
  refreshTiles();
}

EventTile* EventPage::getTileByID(int eventType, int id) const {
  for (const Ref<EventTile>& tile : tiles_) {
    const EventInfoRef& occurrence = *tile->eventInfoRef();
    if (occurrence.type() == eventType && occurrence.id() == id) return tile;
  }
  return nullptr;
}
