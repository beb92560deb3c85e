#include <algorithm>
#include <cctype>
#include <cmath>

#include "Droskans.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "runtime/render/Pixels.h"
#include "tools/Driver.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Captions.h"
#include "ui/utility/ScrollBar.h"

namespace {

constexpr double minTextSize = 8;  // design units
constexpr double slack = 2;        // units by which text may exceed its field

bool isSeen(const DisplayObject& object) {
  double alpha = 1;
  for (const DisplayObject* at = &object; at; at = at->parent()) alpha *= at->alpha();
  return alpha > 0.1;
}

// True if the text contains "{0}", "%name%" or markup.
bool hasMark(const std::string& text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char open = text[i];
    if (open != '{' && open != '%') continue;
    std::size_t end = i + 1;
    while (end < text.size() &&
           (std::isalnum(static_cast<unsigned char>(text[end])) || text[end] == '_'))
      ++end;
    if (end > i + 1 && text[end] == (open == '{' ? '}' : '%')) return true;
  }
  return text.find("<font") != text.npos || text.find("<br") != text.npos;
}

// Returns what is wrong with the text, or an empty string.
std::string textFlaw(const TextField& field) {
  if (field.text().empty() || field.editable() || Sight::shownBox(field).empty()) return "";
  if (hasMark(field.text())) return "has an unfilled mark";
  if (field.textWidth() > field.bounds().width + slack) return "is wider than its field";
  if (field.maxScrollLine() > 1 && !Util::getChildByClass<ScrollBar>(field.parent()))
    return "has lines below its field";
  const double size = field.format().size * field.globalMatrix().scale() / Droskans::STAGE_SCALE();
  if (size < minTextSize - 0.05)
    return "is too small to read (" + decimal(std::floor(size * 10) / 10) + ")";
  return "";
}

// True if part of the button is off the screen. Ignores buttons in lists, which can be scrolled.
bool isOffTheScreen(const DisplayObject& button) {
  for (const DisplayObject* at = &button; at && at != Droskans::CONTAINER(); at = at->parent())
    if (at->clip()) return false;
  const Rect whole = button.bounds(nullptr), shown = Sight::shownBox(button);
  return shown.width < 0.8 * whole.width || shown.height < 0.8 * whole.height;
}

// True if hiding the text changes a colour on the screen by more than `contrast`.
bool shows(TextField& field, int contrast) {
  const Rect box = Sight::shownBox(field);
  const Ref<Pixels> with = Droskans::getScreenshot();
  field.setVisible(false);
  const Ref<Pixels> without = Droskans::getScreenshot();
  field.setVisible(true);
  for (int y = int(box.y); y < std::min<double>(box.bottom(), with->height()); ++y)
    for (int x = int(box.x); x < std::min<double>(box.right(), with->width()); ++x)
      for (int shift : {0, 8, 16})
        if (std::abs(int(with->at(x, y) >> shift & 255) - int(without->at(x, y) >> shift & 255)) >
            contrast)
          return true;
  return false;
}

// Finds text that the tutorial points at and covers at the same time.
void findHiddenByLesson(Sprite& lesson, std::vector<std::string>& found) {
  std::vector<Rect> lifted;
  for (int i = 0; i < lesson.count(); ++i)
    if (const DisplayObject& part = *lesson.at(i); Sight::className(part) == "Lifted")
      lifted.push_back(Sight::shownBox(part));
  std::vector<TextField*> hidden;
  Sight::eachVisible(*lesson.stage(), [&](DisplayObject& object) {
    auto* field = dynamic_cast<TextField*>(&object);
    if (!field || field->text().empty() || lesson.contains(field)) return;
    const Point middle = Sight::shownBox(*field).center();
    const bool meant =
        std::ranges::any_of(lifted, [&](const Rect& box) { return box.contains(middle); });
    if (meant && !shows(*field, 80)) hidden.push_back(field);
  });
  lesson.setVisible(false);  // hides the guide, but not the dark background
  for (TextField* field : hidden)
    if (shows(*field, 10))
      found.push_back(Sight::pathOf(*field) + " is hidden by the guide who points at it: '" +
                      field->text() + "'");
  lesson.setVisible(true);
}

}  // namespace

std::vector<std::string> Driver::flaws() {
  std::vector<std::string> found = std::exchange(noted_, {});
  Sight::eachVisible(*stage_, [&](DisplayObject& object) {
    const auto* field = dynamic_cast<TextField*>(&object);
    if (const std::string flaw = field && isSeen(*field) ? textFlaw(*field) : ""; !flaw.empty())
      found.push_back(Sight::pathOf(object) + " " + flaw + ": '" + field->text() + "'");
  });
  DisplayObject* window = DialogManager::getLastDialog();
  Sight::eachVisible(window ? *window : *stage_, [&](DisplayObject& object) {
    if (dynamic_cast<StateButton*>(&object) && isSeen(object) && isOffTheScreen(object))
      found.push_back(Sight::pathOf(object) + " is off the screen");
  });
  for (DisplayObject* lesson : Sight::search(*stage_, "OracleHolder"))
    findHiddenByLesson(dynamic_cast<Sprite&>(*lesson), found);
  return unlessAllowed(std::move(found));
}

std::vector<std::string> Driver::unlessAllowed(std::vector<std::string> flaws) const {
  for (const std::string& text : allowed_)
    std::erase_if(flaws, [&](const std::string& flaw) { return flaw.find(text) != flaw.npos; });
  return flaws;
}

void Driver::failOn(const std::vector<std::string>& flaws) const {
  if (flaws.empty()) return;
  std::string text = "flaws";
  for (const std::string& flaw : flaws) text += "\n  " + flaw;
  fail(text);
}

void Driver::check() {
  comeToRest();
  failOn(flaws());
}
