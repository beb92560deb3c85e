#include "ui/dropdown/RevampedDropdown.h"

#include <algorithm>

#include "Droskans.h"
#include "model/audio/AudioManager.h"
#include "runtime/art/Art.h"
#include "runtime/display/Stage.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"

namespace {

constexpr double pitch = 43;   // distance from one entry to the next
constexpr double padding = 3;  // above the first and below the last entry
constexpr const char* header = "RevampedAbstractDropdownTopPanel";

// A marked tile is dimmed and can't be clicked.
Ref<Sprite> createTile(const DropdownObject& object, double width, bool marked) {
  const Ref<Sprite> tile = Art::create("DropdownTile");
  Art::stretch(*tile, "DropdownTile", width, tile->height());
  Util::setIconText(tile->child<TextField>("labelTxt"), object.label, object.asset);
  Util::makeClickable(*tile, {.over = 50, .down = 20, .scale = 1});
  if (marked) Util::disableButton(tile);
  return tile;
}

}  // namespace

RevampedDropdown::RevampedDropdown(std::string name, std::vector<DropdownObject> objects,
                                   const DropdownOptions& options)
    : RevampedSimpleButtonWithSkin(Art::create(header)),
      name_(std::move(name)),
      objects_(std::move(objects)),
      options_(options) {
  showSelected();
  on(event::click, this, &RevampedDropdown::click);
}

RevampedDropdown& RevampedDropdown::in(DisplayObject& placeholder, std::string name,
                                       std::vector<DropdownObject> objects,
                                       const DropdownOptions& options) {
  const auto dropdown = make<RevampedDropdown>(std::move(name), std::move(objects), options);
  dropdown->setWidth(Util::vacate(placeholder).width);
  Util::showIn(placeholder, dropdown, Fit::none);
  return *dropdown;
}

const DropdownObject* RevampedDropdown::selectedObject() const {
  return objects_.empty() ? nullptr : &objects_[selected_];
}

void RevampedDropdown::setIndex(int index) {
  if (index < 0 || index >= static_cast<int>(objects_.size()) || index == selected_) return;
  selected_ = index;
  showSelected();
  dispatch(event::change);
}

void RevampedDropdown::setSelectedObject(const DropdownObject& object) {
  const auto found = std::ranges::find(objects_, object.label, &DropdownObject::label);
  setIndex(static_cast<int>(found - objects_.begin()));
}

void RevampedDropdown::setWidth(double width) {
  auto& top = static_cast<Sprite&>(skin());
  Art::stretch(top, header, width, top.child("labelBG").height());
  showSelected();
}

void RevampedDropdown::showSelected() {
  TextField& label = static_cast<Sprite&>(skin()).child<TextField>("labelTxt");
  if (const DropdownObject* object = selectedObject())
    Util::setIconText(label, object->label, object->asset);
  else
    label.setText("");
}

void RevampedDropdown::click() {
  if (!enabled() || !stage()) return;
  AudioManager::playClick();
  if (list_)
    list_->remove();
  else if (options_.isOldStyle)
    openWindow();
  else
    openList();
}

// Creates the list with its frame. Calls `choose` when an entry is clicked.
Ref<Sprite> RevampedDropdown::createList(double width, double maxHeight,
                                         std::function<void(int)> choose) {
  constexpr double border = 5;
  const double height = std::min(lengthOfRows(), maxHeight - 2 * border);
  const Ref<Sprite> frame = Art::create("PanelInteriorStroke");
  frame->setSize(width, height + 2 * border);

  const auto list = make<Sprite>();
  list->add(frame).setPosition(width / 2, height / 2 + border);
  list->add(createRows(width - 2 * border, height, std::move(choose))).setPosition(border, border);
  return list;
}

double RevampedDropdown::lengthOfRows() const { return objects_.size() * pitch + 2 * padding; }

// Creates a list with a tile for each entry.
Ref<Sprite> RevampedDropdown::createRows(double width, double height,
                                         std::function<void(int)> choose) {
  const bool mustScroll = lengthOfRows() > height;
  const RowList::Layout layout{.pitch = pitch, .scrollBar = mustScroll, .padding = padding};
  const auto rows = make<RowList>(width, height, layout);

  const double tileWidth = rows->panel().width();
  const auto createRow = [this, tileWidth,
                          choose = std::move(choose)](int index) -> Ref<DisplayObject> {
    const bool marksSelection = !options_.isOldStyle;
    const bool isMarked = marksSelection && index == selected_;
    const Ref<Sprite> tile = createTile(objects_[index], tileWidth, isMarked);
    Util::onClick(*tile, tile, [choose, index] { choose(index); });
    return tile;
  };
  rows->setRows(static_cast<int>(objects_.size()), createRow);
  return rows;
}

void RevampedDropdown::openList() {
  constexpr double maxHeight = 200;
  const double width = bounds(Droskans::CONTAINER()).width;
  const auto list = make<GameSprite>();
  list_ = list;

  // The list owns this function, so a Ref to the list in it would keep the list in memory.
  const auto choose = [this, list = list.get()](int index) {
    list->remove();
    setIndex(index);
  };
  list->add(createList(width, maxHeight, choose));
  placeList(*list);
  closeWhenLeft(*list);
  DialogManager::showOn(Droskans::CONTAINER()->layerOf(this), list);
}

// Places the list below the header, or above if there is no room.
void RevampedDropdown::placeList(GameSprite& list) const {
  constexpr double overlap = 3;
  const Rect header = bounds(Droskans::CONTAINER());
  const double height = list.height();
  const bool fitsBelow = header.bottom() + height <= Droskans::BOUNDS().height;
  const double y = fitsBelow ? header.bottom() - overlap : header.y - height + overlap;
  list.setPosition(header.x, y);
}

// Closes the list when the player presses elsewhere, or when the header moves or disappears.
void RevampedDropdown::closeWhenLeft(GameSprite& list) {
  const auto close = [&list] { list.remove(); };
  Stage* stage = Droskans::STAGE();
  stage->on(event::press, &list, [this, &list](MouseEvent& event) {
    // Ignore presses on the header, because its click handler closes the list itself.
    const bool isElsewhere = !list.hitShape(event.stage) && !hit(event.stage);
    if (isElsewhere) list.remove();
  });
  stage->on(event::resize, &list, close);
  on(event::fromStage, &list, close);
  if (auto* window = getParentClass<BasicWindow>())
    window->on(BasicWindow::START_TWEEN, &list, close);
  list.listenForBack(close);
}

void RevampedDropdown::openWindow() {
  constexpr double width = 300, maxHeight = 300;
  const auto window = make<BasicWindow>(BasicWindowOptions{.title = name_});

  // The window owns this function, so a Ref to the window in it would keep the window in memory.
  const auto choose = [this, window = window.get()](int index) {
    window->remove();
    setIndex(index);
  };
  window->setContent(createList(width, maxHeight, choose));
  on(event::fromStage, window, [window = window.get()] { window->remove(); });
  DialogManager::showOn(options_.layer, window);
}
