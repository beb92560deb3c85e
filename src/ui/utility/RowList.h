#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "ui/utility/Panel.h"
#include "ui/utility/ScrollBar.h"

// A scrolling list or grid. Tiles are created when they first come into view, and are centred in
// their cells. Dispatches `scroll` when the list moves or its tiles are replaced.
class RowList : public Sprite {
 public:
  struct Layout {
    double pitch = 40;       // distance from one row to the next
    int columns = 1;         // tiles per row
    double columnPitch = 0;  // distance between columns, or 0 to space them evenly
    bool horizontal = false;
    bool scrollBar = true;     // shows a scroll bar, except in a horizontal list
    double padding = 0;        // space before the first row and after the last
    bool centered = false;     // centres the rows if they don't fill the list
    bool autoHideBar = false;  // shows the bar only if needed, and shrinks the tiles to make room
  };
  using Create = std::function<Ref<DisplayObject>(int index)>;
  // Returns the length of an entry that fills a whole row, such as a heading, or 0 for an ordinary
  // tile.
  using OwnRow = std::function<double(int index)>;

  RowList(double width, double height, const Layout& layout);
  // Creates a list that fills a placeholder.
  static RowList& in(DisplayObject& placeholder, const Layout& layout);
  // Resizes the list. Call refill() afterwards to update the tiles.
  void resize(double width, double height, double padding = 0);

  // Replaces all tiles and scrolls to the start. The old tiles are only detached, so they can be
  // reused.
  void setRows(int count, Create create, const OwnRow& ownRow = {});
  void setRows(std::vector<Ref<DisplayObject>> rows);
  // Replaces all tiles but keeps the scroll position.
  void refill(int count, Create create, const OwnRow& ownRow = {});
  // Like refill(), but for lists that change without the player's action. Ignores clicks for a
  // moment, so that the player doesn't click the wrong tile.
  void renew(int count, Create create);
  // Overload for lists of players. Ignores clicks only if the players or their order have changed.
  template <class T>
  void renew(const std::vector<T>& players, Create create) {
    std::vector<int> ids;
    for (const T& each : players) ids.push_back(each.charID);
    const int count = static_cast<int>(ids.size());
    const bool isUnchanged = ids == players_;
    players_ = std::move(ids);
    if (isUnchanged)
      refill(count, std::move(create));
    else
      renew(count, std::move(create));
  }
  // Sets the text and picture to show while the list is empty. `picture` is an artwork symbol, by
  // default an empty sack.
  void setEmptyText(std::string_view text, std::string_view picture = {});

  int count() const { return static_cast<int>(cells_.size()); }
  // Returns a tile, or null if it has not been in view yet.
  DisplayObject* row(int index) const;

  // Scrolls the tile's row to the start of the view, or as near as possible.
  void scrollTo(int index, bool smoothly = false);
  // Scrolls just far enough to show the whole tile, and returns it.
  DisplayObject* reveal(int index);
  bool atStart() const;
  bool atEnd() const;
  // Makes two buttons scroll the list by a number of rows, or by a page if `rows` is 0. The buttons
  // are disabled at the ends of the list, and hidden if all rows fit.
  void useArrows(DisplayObject& back, DisplayObject& forth, int rows = 0);

  bool horizontal() const { return layout_.horizontal; }
  Panel& panel() { return *panel_; }
  ScrollBar& scrollBar() { return *scrollBar_; }

 protected:
  Rect contentBounds() const override { return box_; }

 private:
  struct Cell {
    double start, length;  // position and length of the tile's row
    double across;         // centre of the tile on the other axis
    Ref<DisplayObject> tile = {};
  };

  double visibleLength() const;
  double breadth() const;  // size of the list on the axis on which it doesn't scroll
  double columnCenter(int column) const;
  double scrolled() const { return scrollBar_->scrollPosition() * layout_.pitch; }
  void showBar(bool shown);
  void layOut(int count, const OwnRow& ownRow);
  double createCells(int count, const OwnRow& ownRow);
  void jumpTo(double offset);
  // Makes an arrow scroll the list by a number of rows, which is negative for the start.
  void useArrow(DisplayObject& arrow, double rows);
  void place();
  void showCells(int first, int last);
  void show(int index);
  void createTile(int index);
  void centerTile(const Cell& cell);

  Rect box_;
  Layout layout_;
  const Ref<Panel> panel_;
  const Ref<ScrollBar> scrollBar_;
  Sprite* empty_ = nullptr;
  Create create_;
  std::vector<Cell> cells_;
  std::vector<int> players_;  // ids of the players in the list
  int first_ = 0, last_ = 0;  // range of visible cells, excluding last_
};
