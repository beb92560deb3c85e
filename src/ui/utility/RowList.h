#pragma once

#include <functional>
#include <vector>

#include "ui/utility/Panel.h"
#include "ui/utility/ScrollBar.h"

// A scrolling list or grid. Rows are made when they first come into view, so a long list opens at
// once and its pictures load as the player scrolls.
class RowList : public Sprite {
 public:
  struct Layout {
    double pitch = 40;        // from the start of one row to the next
    int columns = 1;          // tiles in a row
    double columnPitch = 0;   // from one tile to the next in a row
    bool horizontal = false;  // rows stand side by side
    bool scrollBar = true;    // shows the bar at the right
    double padding = 0;       // before the first row and after the last
  };
  // The tile's own position counts from the corner of its cell.
  using Create = std::function<Ref<DisplayObject>(int index)>;

  RowList(double width, double height, const Layout& layout);

  // Replaces all rows and scrolls to the start.
  void setRows(int count, Create create);
  void setRows(std::vector<Ref<DisplayObject>> rows);
  int count() const { return static_cast<int>(tiles_.size()); }
  // None for a row that has not been in view yet.
  DisplayObject* row(int index) const;

  void scrollTo(int index, bool smoothly = false);

  Panel& panel() { return *panel_; }
  ScrollBar& scrollBar() { return *scrollBar_; }

 private:
  double visibleLength() const;
  void place();

  Layout layout_;
  Ref<Panel> panel_;
  Ref<ScrollBar> scrollBar_;
  Create create_;
  std::vector<Ref<DisplayObject>> tiles_;
};
