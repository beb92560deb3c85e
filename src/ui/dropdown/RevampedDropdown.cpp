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

constexpr double pitch = 43;  // distance from one entry to the next
constexpr const char* header = "RevampedAbstractDropdownTopPanel";

Ref<Sprite> createTile(const DropdownObject& object, double width, bool selected) {
  const Ref<Sprite> tile = Art::create("DropdownTile");
  Art::stretch(*tile, "DropdownTile", width, tile->height());
  Util::setIconText(tile->child<TextField>("labelTxt"), object.label, object.asset);
  Util::makeClickable(*tile, {.over = 50, .down = 20, .scale = 1});
  if (selected) Util::disableButton(tile);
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
  constexpr double border = 5, gap = 3;
  const int count = static_cast<int>(objects_.size());
  const double length = count * pitch + 2 * gap;
  const double height = std::min(length, maxHeight - 2 * border);
  const RowList::Layout layout{.pitch = pitch, .scrollBar = length > height, .padding = gap};
  const auto rows = make<RowList>(width - 2 * border, height, layout);

  const double tileWidth = rows->panel().width();
  rows->setRows(count, [=, this](int index) {
    const bool isSelected = index == selected_ && !options_.isOldStyle;
    const Ref<Sprite> tile = createTile(objects_[index], tileWidth, isSelected);
    Util::onClick(*tile, tile, [=] { choose(index); });
    return Ref<DisplayObject>(tile);
  });

  const auto list = make<Sprite>();
  const Ref<Sprite> background = Art::create("PanelInteriorStroke");
  background->setSize(width, height + 2 * border);
  list->add(background).setPosition(width / 2, height / 2 + border);
  list->add(rows).setPosition(border, border);
  return list;
}

void RevampedDropdown::openList() {
  constexpr double maxHeight = 200;
  const auto list = make<GameSprite>();
  list_ = list;
  GameSprite* opened = list;
  const double width = bounds(Droskans::CONTAINER()).width;
  list->add(createList(width, maxHeight, [=, this](int index) {
    opened->remove();
    setIndex(index);
  }));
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
  BasicWindow* opened = window;
  window->setContent(createList(width, maxHeight, [=, this](int index) {
    opened->remove();
    setIndex(index);
  }));
  on(event::fromStage, window, [opened] { opened->remove(); });
  DialogManager::showOn(options_.layer, window);
}
