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

// True if the object isn't nearly transparent.
bool isNoticeable(const DisplayObject& object) {
  double alpha = 1;
  for (const DisplayObject* at = &object; at; at = at->parent()) alpha *= at->alpha();
  return alpha > 0.1;
}

bool isNameCharacter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

// True if a placeholder such as "{0}" or "%name%" begins at this index.
bool hasPlaceholderAt(const std::string& text, std::size_t start) {
  if (text[start] != '{' && text[start] != '%') return false;
  const char closing = text[start] == '{' ? '}' : '%';

  const auto name = text.begin() + start + 1;
  const auto end = std::find_if_not(name, text.end(), isNameCharacter);
  return end != name && end != text.end() && *end == closing;
}

// True if the text contains a placeholder or markup, which players should never see.
bool hasMark(const std::string& text) {
  for (std::size_t i = 0; i < text.size(); ++i)
    if (hasPlaceholderAt(text, i)) return true;
  return text.find("<font") != text.npos || text.find("<br") != text.npos;
}

// Returns what is wrong with the text, or an empty string.
std::string textFlaw(const TextField& field) {
  if (field.text().empty() || field.editable() || Sight::shownBox(field).empty()) return "";

  if (hasMark(field.text())) return "has an unfilled mark";
  if (field.textWidth() > field.bounds().width + slack) return "is wider than its field";

  const bool canScroll = Util::getChildByClass<ScrollBar>(field.parent());
  if (field.maxScrollLine() > 1 && !canScroll) return "has lines below its field";

  const double size = field.format().size * field.globalMatrix().scale() / Droskans::STAGE_SCALE();
  constexpr double roundingError = 0.05;
  if (size < minTextSize - roundingError) {
    const double roundedDown = std::floor(size * 10) / 10;
    return "is too small to read (" + decimal(roundedDown) + ")";
  }
  return "";
}

// True if more than a fifth of the button's width or height is off the screen. Ignores buttons in
// lists, which can be scrolled.
bool isOffTheScreen(const DisplayObject& button) {
  for (const DisplayObject* at = &button; at && at != Droskans::CONTAINER(); at = at->parent()) {
    const bool isList = at->clip().has_value();
    if (isList) return false;
  }

  constexpr double enough = 0.8;
  const Rect whole = button.bounds(nullptr);
  const Rect shown = Sight::shownBox(button);
  return shown.width < enough * whole.width || shown.height < enough * whole.height;
}

// True if the red, green or blue of two colours differs by more than `contrast`.
bool differ(std::uint32_t one, std::uint32_t other, int contrast) {
  for (int shift : {0, 8, 16}) {
    const int channel = one >> shift & 255;
    const int otherChannel = other >> shift & 255;
    if (std::abs(channel - otherChannel) > contrast) return true;
  }
  return false;
}

// True if hiding the text, which must be visible, changes a colour on the screen by more than
// `contrast`.
bool standsOut(TextField& field, int contrast) {
  const Rect box = Sight::shownBox(field);  // never begins before the top left corner of the screen
  const Ref<Pixels> with = Droskans::getScreenshot();
  field.setVisible(false);
  const Ref<Pixels> without = Droskans::getScreenshot();
  field.setVisible(true);

  const double bottom = std::min<double>(box.bottom(), with->height());
  const double right = std::min<double>(box.right(), with->width());
  for (int y = int(box.y); y < bottom; ++y)
    for (int x = int(box.x); x < right; ++x)
      if (differ(with->at(x, y), without->at(x, y), contrast)) return true;
  return false;
}

// Returns the boxes of the objects that the tutorial points at.
std::vector<Rect> highlightedBy(Sprite& lesson) {
  std::vector<Rect> boxes;
  for (int i = 0; i < lesson.count(); ++i) {
    const DisplayObject& part = *lesson.at(i);
    if (Sight::className(part) == "Lifted") boxes.push_back(Sight::shownBox(part));
  }
  return boxes;
}

// Returns all texts in these boxes, except for those of the tutorial itself.
std::vector<TextField*> textsIn(const std::vector<Rect>& boxes, const Sprite& lesson) {
  std::vector<TextField*> fields;
  Sight::eachVisible(*lesson.stage(), [&](DisplayObject& object) {
    auto* field = dynamic_cast<TextField*>(&object);
    if (!field || field->text().empty() || lesson.contains(field)) return;

    const Point middle = Sight::shownBox(*field).center();
    const auto containsText = [&](const Rect& box) { return box.contains(middle); };
    if (std::ranges::any_of(boxes, containsText)) fields.push_back(field);
  });
  return fields;
}

// Finds text that the tutorial points at and covers at the same time. The text doesn't have to be
// covered completely. It counts as hidden if its contrast is too low to read it.
void findHiddenByLesson(Sprite& lesson, std::vector<std::string>& found) {
  constexpr int readable = 80, visible = 10;  // differences between colours, at most 255

  std::vector<TextField*> unreadable = textsIn(highlightedBy(lesson), lesson);
  std::erase_if(unreadable, [](TextField* field) { return standsOut(*field, readable); });

  // Some of this text is invisible for other reasons. Report only what appears without the guide.
  lesson.setVisible(false);
  for (TextField* field : unreadable)
    if (standsOut(*field, visible))
      found.push_back(Sight::pathOf(*field) + " is hidden by the guide who points at it: '" +
                      field->text() + "'");
  lesson.setVisible(true);
}

// Finds texts that look unfinished.
void findBadTexts(Stage& stage, std::vector<std::string>& found) {
  Sight::eachVisible(stage, [&](DisplayObject& object) {
    const auto* field = dynamic_cast<const TextField*>(&object);
    if (!field || !isNoticeable(*field)) return;
    const std::string flaw = textFlaw(*field);
    if (!flaw.empty())
      found.push_back(Sight::pathOf(object) + " " + flaw + ": '" + field->text() + "'");
  });
}

void findButtonsOffTheScreen(DisplayObject& window, std::vector<std::string>& found) {
  Sight::eachVisible(window, [&](DisplayObject& object) {
    const bool isButton = dynamic_cast<StateButton*>(&object);
    if (isButton && isNoticeable(object) && isOffTheScreen(object))
      found.push_back(Sight::pathOf(object) + " is off the screen");
  });
}

}  // namespace

std::vector<std::string> Driver::flaws() {
  // Report each error only once.
  std::vector<std::string> found = std::exchange(noted_, {});
  findBadTexts(*stage_, found);

  // Check the buttons of the topmost window, or of the whole screen if no window is open.
  DisplayObject* window = DialogManager::getLastDialog();
  findButtonsOffTheScreen(window ? *window : *stage_, found);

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
