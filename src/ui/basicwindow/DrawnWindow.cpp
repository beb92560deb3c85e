/*
 * Builds a window from a symbol, which must contain "closeBtn". Overrides of close() apply to both
 * ways of closing.
 */
#include "ui/basicwindow/DrawnWindow.h"

#include "runtime/art/Art.h"
#include "ui/utility/Clicks.h"

DrawnWindow::DrawnWindow(std::string_view symbol, const Backdrop& shade) {
  Art::fill(*this, symbol);
  standAtCenter();
  addBG(shade);
  Util::onClick(child("closeBtn"), this, &DrawnWindow::close);
  listenForBack([this] { close(); });
}
