#include <algorithm>
#include <cctype>
#include <cmath>

#include "Droskans.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "tools/Driver.h"
#include "tools/Sight.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"
#include "ui/utility/ScrollBar.h"

namespace {

constexpr double readingSize = 8;  // design units
constexpr double slack = 2;        // by which a text may pass its field unnoticed

bool isSeen(const DisplayObject& object) {
  double alpha = 1;
  for (const DisplayObject* at = &object; at; at = at->parent()) alpha *= at->alpha();
  return alpha > 0.1;
}

// "{0}", "%name%", or markup that was set as plain text.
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

// Empty when all is well with it.
std::string textFlaw(const TextField& field) {
  if (field.text().empty() || field.editable() || Sight::shownBox(field).empty()) return "";
  if (hasMark(field.text())) return "has an unfilled mark";
  if (field.textWidth() > field.bounds().width + slack) return "is wider than its field";
  if (field.maxScrollLine() > 1 && !Util::getChildByClass<ScrollBar>(field.parent()))
    return "has lines below its field";
  const double size = field.format().size * field.globalMatrix().scale() / Droskans::STAGE_SCALE();
  if (size < readingSize - 0.05)
    return "is too small to read (" + decimal(std::floor(size * 10) / 10) + ")";
  return "";
}

// What lies in a list is scrolled into sight.
bool isOffTheScreen(const DisplayObject& button) {
  for (const DisplayObject* at = &button; at; at = at->parent())
    if (at->clip()) return false;
  const Rect whole = button.bounds(nullptr), shown = Sight::shownBox(button);
  return shown.width < 0.8 * whole.width || shown.height < 0.8 * whole.height;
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
      found.push_back(Sight::pathOf(object) + " lies off the screen");
  });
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
  throw std::runtime_error(text);
}

void Driver::check() { failOn(flaws()); }
