#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "ui/utility/Panel.h"
#include "ui/utility/ScrollBar.h"

// A scrolling list or grid. Tiles are made when they first come into view, so a long list opens at
// once and its pictures load as the player scrolls. Each stands in the middle of its cell, wherever
// its origin lies. `scroll` tells of every move and of new tiles.
class RowList : public Sprite {
 public:
  struct Layout {
    double pitch = 40;        // from the start of one row to the next
    int columns = 1;          // tiles in a row
    double columnPitch = 0;   // from one tile to the next in a row; 0 shares out the room
    bool horizontal = false;  // rows stand side by side
    bool scrollBar = true;    // shows the bar at the right; a horizontal list has none
    double padding = 0;       // before the first row and after the last
    bool centered = false;    // rows that don't fill the list stand in its middle
    bool fits = false;        // the bar comes only where it is needed, and narrows single rows
  };
  using Create = std::function<Ref<DisplayObject>(int index)>;
  // The length of the row that an entry has to itself, such as a heading; 0 for an ordinary cell.
  using OwnRow = std::function<double(int index)>;

  RowList(double width, double height, const Layout& layout);
  // A list that fills a placeholder.
  static RowList& in(DisplayObject& placeholder, const Layout& layout);
  // The rows have to be given again, and stand where they were scrolled to.
  void resize(double width, double height, double padding = 0);

  // Replaces all tiles and scrolls to the start. The old ones are only taken out, so they may be
  // given again.
  void setRows(int count, Create create, const OwnRow& ownRow = {});
  void setRows(std::vector<Ref<DisplayObject>> rows);
  // The same, but the list stays where it is scrolled to.
  void refill(int count, Create create, const OwnRow& ownRow = {});
  // The same for a list that others change too, while the player aims at it: no click counts before
  // the change can have been seen.
  void renew(int count, Create create);
  // The same for a list of players. As long as each keeps their place, every click counts.
  template <class T>
  void renew(const std::vector<T>& players, Create create) {
    std::vector<int> ids;
    for (const T& each : players) ids.push_back(each.charID);
    const bool moved = std::exchange(players_, ids) != ids;
    moved ? renew(int(ids.size()), create) : refill(int(ids.size()), create);
  }
  // Stands in the middle while there are no tiles, below a picture if there is room for one: an
  // empty sack, unless another symbol of that size is named.
  void setEmptyText(std::string_view text, std::string_view picture = {});

  int count() const { return static_cast<int>(cells_.size()); }
  // None for a tile that has not been in view yet.
  DisplayObject* row(int index) const;

  // Brings the tile's row to the start of the view, as far as the list reaches.
  void scrollTo(int index, bool smoothly = false);
  // Scrolls no further than it takes to show the whole tile, and gives it.
  DisplayObject* reveal(int index);
  bool atStart() const;
  bool atEnd() const;
  // Lets two buttons move the list by so many rows, or by a page. Each is greyed out at its end,
  // and both are hidden while all is in view.
  void useArrows(DisplayObject& back, DisplayObject& forth, int rows = 0);

  bool horizontal() const { return layout_.horizontal; }
  Panel& panel() { return *panel_; }
  ScrollBar& scrollBar() { return *scrollBar_; }

 protected:
  Rect contentBounds() const override { return box_; }

 private:
  struct Cell {
    double start, length;  // of its row
    double across;         // its middle
    Ref<DisplayObject> tile = {};
  };

  double visibleLength() const;
  double scrolled() const { return scrollBar_->scrollPosition() * layout_.pitch; }
  void showBar(bool shown);
  void layOut(int count, const OwnRow& ownRow);
  void jumpTo(double offset);
  void place();
  void show(int index);

  Rect box_;
  Layout layout_;
  const Ref<Panel> panel_;
  const Ref<ScrollBar> scrollBar_;
  Sprite* empty_ = nullptr;
  Create create_;
  std::vector<Cell> cells_;
  std::vector<int> players_;  // their ids
  int first_ = 0, last_ = 0;  // the cells in view, without the last
};
