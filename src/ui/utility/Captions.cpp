#include "ui/utility/Captions.h"

#include <cmath>
#include <glib.h>

#include "runtime/art/Art.h"
#include "runtime/display/Markup.h"
#include "ui/assets/ImageLoader.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "utility/Format.h"

namespace Util {
namespace {

std::string iconName(const TextField& field) { return field.name + "Icon"; }
}  // namespace

std::string upperCase(std::string_view text) {
  const std::string valid = cleanText(text);
  g_autofree char* upper = g_utf8_strup(valid.c_str(), -1);
  return upper;
}

Ref<TextField> standardText(std::string_view text, bool bold) {
  const Ref<Sprite> holder = Art::create(bold ? "StandardTextBold" : "StandardText");
  const Ref<TextField> field = &holder->child<TextField>("textTxt");
  field->detach();
  field->setPosition(0, 0);
  field->setText(text);
  return field;
}

Ref<TextField> duplicateTextField(const TextField& field) {
  auto copy = make<TextField>(field.width(), field.height());
  copy->setFormat(field.format());
  copy->setEffect(field.effect());
  copy->setWordWrap(field.wordWrap());
  copy->setText(field.text());
  copy->setPosition(field.position());
  copy->setAutoSize(field.autoSize());
  return copy;
}

void useTextFieldPlaceHolder(TextField& placeholder, const Ref<TextField>& field, bool copyLook) {
  if (!copyLook) return usePlaceHolderPosition(&placeholder, field);
  field->setFormat(placeholder.format());
  field->setEffect(placeholder.effect());
  usePlaceHolder(&placeholder, field);
}

void disableTextScrolling(const Sprite& container) {
  for (int i = 0; i < container.count(); ++i) {
    if (auto* field = dynamic_cast<TextField*>(container.at(i))) field->wheelScrolls = false;
    if (auto* sprite = dynamic_cast<Sprite*>(container.at(i))) disableTextScrolling(*sprite);
  }
}

void enableTextTabs(const Sprite& container, bool enabled) {
  for (int i = 0; i < container.count(); ++i)
    if (auto* field = dynamic_cast<TextField*>(container.at(i))) field->tabEnabled = enabled;
}

std::vector<TextField*> getCaptions(const StateButton& button) {
  std::vector<TextField*> captions;
  for (const Sprite* state : button.states())
    if (TextField* field = getTextField(state)) captions.push_back(field);
  return captions;
}

std::string getButtonText(const StateButton& button) {
  const auto captions = getCaptions(button);
  return captions.empty() ? "" : captions[0]->text();
}

void setButtonText(StateButton& button, std::string_view text) {
  for (TextField* field : getCaptions(button)) {
    removeObject(field->parent()->find(iconName(*field)));
    field->setText(upperCase(text));
    resizeText(*field);
  }
}

void setButtonTextFormat(const StateButton& button, const TextFormat& format) {
  for (TextField* field : getCaptions(button)) field->setFormat(format);
}

void setButtonTextColor(const StateButton& button, Color color) {
  for (TextField* field : getCaptions(button)) field->setTextColor(color);
}

void setButtonDownStateTextSize(const StateButton& button, double size) {
  TextField* field = getTextField(button.state(StateButton::down));
  if (!field) return;
  field->setY(field->y() + 2);
  field->setTextSize(size);
}

void addCustomTextFieldToButton(StateButton& button, const TextField& field) {
  setButtonText(button, "");
  for (Sprite* state : button.states()) {
    auto& copy = state->add(duplicateTextField(field));
    copy.setY(-copy.height() / 2);
  }
}

void setButtonColor(StateButton& button, Color color) {
  for (const Sprite* state : button.states()) {
    if (!state->empty()) addColor(state->at(0), 1, color);
  }
}

void removeButtonColor(StateButton& button) {
  for (const Sprite* state : button.states()) {
    if (!state->empty()) state->at(0)->setColor({});
  }
}

Ref<StateButton> createButton(double width, double height, std::string_view text,
                              const PlainButton& look) {
  auto button = make<StateButton>();
  for (const auto& [state, alpha] : {std::pair{StateButton::up, look.upAlpha},
                                     {StateButton::over, look.overAlpha},
                                     {StateButton::down, look.downAlpha}}) {
    const auto picture = make<Sprite>();
    if (look.border > 0) picture->graphics().line(look.border);
    picture->graphics().fill(look.fill, alpha);
    picture->graphics().rect(0, 0, width, height);
    auto& caption = picture->add(make<TextField>(width, height));
    caption.setFormat({.font = "Lilita One", .size = 16, .align = TextAlign::center});
    caption.setText(text);
    caption.setY((height - caption.textHeight()) / 2);
    button->setState(state, picture);
  }
  return button;
}

void disableButton(DisplayObject* object, bool darken) {
  if (!object) return;
  object->setAlpha(0.6);
  object->mouseEnabled = false;
  if (darken) adjustColor(object, 0.3);
}

void enableButton(DisplayObject* object, bool enabled) {
  if (!enabled) return disableButton(object);
  if (!object) return;
  object->setAlpha(1);
  object->mouseEnabled = true;
  adjustColor(object, 0);
}

void disableButtons(const Sprite* container) {
  for (int i = 0; i < container->count(); ++i)
    if (auto* button = dynamic_cast<StateButton*>(container->at(i))) disableButton(button);
}

void enableButtons(const Sprite* container) {
  for (int i = 0; i < container->count(); ++i)
    if (auto* button = dynamic_cast<StateButton*>(container->at(i))) enableButton(button);
}

void setTab(DisplayObject* tab, bool current) {
  adjustColor(tab, current ? 0 : 0.35);
  tab->mouseEnabled = !current;
}

void resizeText(TextField& field, double margin, double smallest) {
  if (field.autoSize() != TextField::AutoSize::none) return;
  const bool wraps = field.wordWrap();
  const auto fits = [&] {
    if (!wraps) return field.textWidth() + margin <= field.width();
    return field.textWidth() <= field.width() && field.maxScrollLine() <= 1;
  };
  // Move single-line text down as it shrinks, so that it stays vertically centred.
  const double shiftPerPoint = wraps ? 0 : 0.5;
  const double full = field.format().size + field.shrunkBy,
               y = field.y() - field.shrunkBy * shiftPerPoint;
  if (field.shrunkBy) field.setTextSize(full);
  while (!fits() && field.format().size > smallest)
    field.setTextSize(std::max(smallest, std::ceil(field.format().size) - 1));
  field.shrunkBy = full - field.format().size;
  field.setY(y + field.shrunkBy * shiftPerPoint);
}

void verticalAlignTextfield(TextField& field, std::string_view html) {
  const double middle = field.y() + field.height() / 2;
  field.setHtmlText(html);
  field.setHeight(field.textHeight());
  field.setY(middle - field.height() / 2);
}

void setIconText(TextField& field, std::string_view html, const std::string& icon) {
  Sprite& holder = *field.parent();
  removeObject(holder.find(iconName(field)));
  // Reserve room for the icon with leading spaces, so that the icon and the text are centred
  // together.
  constexpr double iconWidth = 1.6;  // relative to the font size
  field.setText(" ");
  const double blanks =
      icon.empty() ? 0 : std::ceil(iconWidth * field.format().size / field.textWidth());
  field.setHtmlText(std::string(static_cast<std::size_t>(blanks), ' ').append(html));
  resizeText(field);
  if (icon.empty()) return;
  const Rect blank = *field.characterBounds(0);
  const double size = 0.9 * blanks * blank.width;
  const auto loader = make<ImageLoader>(
      icon, ImageLoader::Options{.width = size, .height = size, .keepRatio = true});
  loader->name = iconName(field);
  loader->setPosition(field.x() + blank.x + size / 2, field.y() + blank.center().y);
  loader->mouseEnabled = loader->mouseChildren = false;
  holder.add(loader);
}

void setButtonCost(StateButton& button, double cost, const std::string& icon,
                   std::string_view zeroText) {
  for (TextField* field : getCaptions(button)) {
    if (cost == 0)
      setIconText(*field, upperCase(zeroText), "");
    else
      setIconText(*field, numberFormat(cost), icon);
  }
}

void addPressFeedback(DisplayObject* object, const PressFeedback& feedback, DisplayObject* skin) {
  DisplayObject* target = skin ? skin : object;
  const auto look = [=](Name type, double offset, double squeeze) {
    object->on(type, target, [=] {
      offsetColorTransform(target, offset);
      target->setSqueeze(squeeze);
    });
  };
  look(event::over, feedback.over, 1);
  look(event::press, feedback.down, feedback.scale);
  look(event::release, 0, 1);
  look(event::out, 0, 1);
}

}  // namespace Util
