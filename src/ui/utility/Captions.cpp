/*
 * Fits text into fields and sets the captions, colours and states of buttons. Each state of a
 * button can have its own caption field, so the caption functions collect these fields with
 * getCaptions() and change them one by one. Setting a caption or an icon text ends in
 * resizeText(), which records in shrunkBy how far it reduced the font, so that the next call can
 * start from the full size. An icon is a separate picture next to the field in the same parent,
 * and is found again by a name made from the field's name.
 */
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

// The margin counts only for text without word wrap: with a margin of 21, a field 100 wide holds
// up to 79. Wrapped text must also fit in height, so that nothing is left to scroll.
bool fits(const TextField& field, double margin) {
  if (field.wordWrap()) return field.textWidth() <= field.width() && field.maxScrollLine() <= 1;
  return field.textWidth() + margin <= field.width();
}

// Returns how far a shrunk text was moved down, so that a single line stays vertically centred.
double shiftOfShrunkText(const TextField& field) {
  return field.wordWrap() ? 0 : field.shrunkBy / 2;
}

// Reduces the font size until the text fits or has the smallest size.
void shrinkToFit(TextField& field, double margin, double smallest) {
  while (!fits(field, margin) && field.format().size > smallest) {
    // Rounding up before subtracting leads a fractional size to whole numbers: 16.5 becomes 16,
    // then 15.
    const double nextSize = std::ceil(field.format().size) - 1;
    field.setTextSize(std::max(smallest, nextSize));
  }
}

// Returns how many spaces are as wide as an icon. Replaces the field's text.
std::size_t spacesForIcon(TextField& field) {
  field.setText(" ");
  const double spaceWidth = field.textWidth();
  const double iconWidth = 1.6 * field.format().size;
  // Rounds up, so that the spaces are at least as wide as the icon. At font size 20 the icon needs
  // 32, so spaces 5 wide give 7.
  return static_cast<std::size_t>(std::ceil(iconWidth / spaceWidth));
}

// Shows an icon over the spaces at the beginning of a field. There must be at least one.
void addIcon(TextField& field, const std::string& icon, std::size_t spaces) {
  const Rect firstSpace = field.characterBounds(0).value();
  // Uses 90 percent of the spaces' width, which leaves a gap before the text: 7 spaces 5 wide give
  // a picture of 31.5.
  const double size = 0.9 * spaces * firstSpace.width;
  const auto picture = make<ImageLoader>(
      icon, ImageLoader::Options{.width = size, .height = size, .keepRatio = true});
  picture->name = iconName(field);
  picture->setPosition(field.x() + firstSpace.x + size / 2, field.y() + firstSpace.center().y);
  picture->mouseEnabled = picture->mouseChildren = false;
  field.parent()->add(picture);
}

// Returns the picture of a plain button in one of its states.
Ref<Sprite> plainPicture(double width, double height, std::string_view text,
                         const PlainButton& look, double alpha) {
  const auto picture = make<Sprite>();
  if (look.border > 0) picture->graphics().line(look.border);
  picture->graphics().fill(look.fill, alpha);
  picture->graphics().rect(0, 0, width, height);

  auto& caption = picture->add(make<TextField>(width, height));
  caption.setFormat({.font = "Lilita One", .size = 16, .align = TextAlign::center});
  caption.setText(text);
  // Measure the text only after its format and content are set, because both affect its height.
  caption.setY((height - caption.textHeight()) / 2);
  return picture;
}

// Changes the look of `target` whenever `object` dispatches an event of this type.
void changeLookOn(Name type, DisplayObject* object, DisplayObject* target, double brightness,
                  double scale) {
  // The target owns the listener, so the listener ends with it and doesn't use the captured
  // pointer afterwards.
  object->on(type, target, [=] {
    offsetColorTransform(target, brightness);
    target->setSqueeze(scale);
  });
}

}  // namespace

std::string upperCase(std::string_view text) {
  // g_utf8_strup() needs valid UTF-8, so clean the text first.
  const std::string valid = cleanText(text);
  g_autofree char* upper = g_utf8_strup(valid.c_str(), -1);
  return upper;
}

Ref<TextField> standardText(std::string_view text, bool bold) {
  const Ref<Sprite> holder = Art::create(bold ? "StandardTextBold" : "StandardText");
  const Ref<TextField> field = &holder->child<TextField>("textTxt");
  // The reference taken above keeps the field alive once it has left its holder, which is
  // destroyed on return.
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

// Calls itself for nested sprites, so it reaches fields at any depth, unlike enableTextTabs().
void disableTextScrolling(const Sprite& container) {
  for (int i = 0; i < container.count(); ++i) {
    if (auto* field = dynamic_cast<TextField*>(container.at(i))) field->wheelScrolls = false;
    if (auto* sprite = dynamic_cast<Sprite*>(container.at(i))) disableTextScrolling(*sprite);
  }
}

void enableTextTabs(const Sprite& container, bool enabled) {
  for (int i = 0; i < container.count(); ++i) {
    if (auto* field = dynamic_cast<TextField*>(container.at(i))) field->tabEnabled = enabled;
  }
}

// States without a text field are skipped, so an index in the result doesn't tell which state a
// caption belongs to.
std::vector<TextField*> getCaptions(const StateButton& button) {
  std::vector<TextField*> captions;
  for (const Sprite* state : button.states())
    if (TextField* field = getTextField(state)) captions.push_back(field);
  return captions;
}

std::string getButtonText(const StateButton& button) {
  const auto captions = getCaptions(button);
  // The first caption stands for all of them. After setButtonCost() with an icon, its text begins
  // with the spaces under the icon.
  return captions.empty() ? "" : captions[0]->text();
}

void setButtonText(StateButton& button, std::string_view text) {
  for (TextField* field : getCaptions(button)) {
    // Remove the icon of an earlier price, because the new text has no spaces to hold it.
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
  // The move is relative, so each call lowers the caption by another 2.
  field->setY(field->y() + 2);
  field->setTextSize(size);
}

void addCustomTextFieldToButton(StateButton& button, const TextField& field) {
  // The original fields stay in the button without text, and their icons are removed.
  setButtonText(button, "");
  for (Sprite* state : button.states()) {
    auto& copy = state->add(duplicateTextField(field));
    // Centres the copy on the state's origin: a copy 30 high goes to y = -15.
    copy.setY(-copy.height() / 2);
  }
}

void setButtonColor(StateButton& button, Color color) {
  for (const Sprite* state : button.states()) {
    // Only the first child is painted. It is taken to be the artwork, and the children after it
    // keep their colours.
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
  button->setState(StateButton::up, plainPicture(width, height, text, look, look.upAlpha));
  button->setState(StateButton::over, plainPicture(width, height, text, look, look.overAlpha));
  button->setState(StateButton::down, plainPicture(width, height, text, look, look.downAlpha));
  return button;
}

void disableButton(DisplayObject* object, bool darken) {
  if (!object) return;
  object->setAlpha(0.6);
  object->mouseEnabled = false;
  if (darken) adjustColor(object, 0.3);
}

// Enabling sets full opacity and normal brightness, whatever they were before the object was
// disabled. Disabling through this function also darkens the object.
void enableButton(DisplayObject* object, bool enabled) {
  if (!enabled) return disableButton(object);
  if (!object) return;
  object->setAlpha(1);
  object->mouseEnabled = true;
  adjustColor(object, 0);
}

void disableButtons(const Sprite* container) {
  for (int i = 0; i < container->count(); ++i) {
    if (auto* button = dynamic_cast<StateButton*>(container->at(i))) disableButton(button);
  }
}

void enableButtons(const Sprite* container) {
  for (int i = 0; i < container->count(); ++i) {
    if (auto* button = dynamic_cast<StateButton*>(container->at(i))) enableButton(button);
  }
}

void setTab(DisplayObject* tab, bool current) {
  const double darkness = current ? 0 : 0.35;
  adjustColor(tab, darkness);
  tab->mouseEnabled = !current;
}

void resizeText(TextField& field, double margin, double smallest) {
  if (field.autoSize() != TextField::AutoSize::none) return;

  // Start at the original size and position, because an earlier text may have been shrunk.
  const double originalSize = field.format().size + field.shrunkBy;
  // Work this out before shrunkBy changes, because the shift depends on it.
  const double originalY = field.y() - shiftOfShrunkText(field);
  if (field.shrunkBy) field.setTextSize(originalSize);

  shrinkToFit(field, margin, smallest);
  field.shrunkBy = originalSize - field.format().size;
  // A single line shrunk from 20 to 14 has a shrunkBy of 6 and moves down by 3. The next call goes
  // back to size 20 and 3 up before it fits the text, so repeated calls don't make the text drift.
  field.setY(originalY + shiftOfShrunkText(field));
}

void verticalAlignTextfield(TextField& field, std::string_view html) {
  // Read the middle before the height changes. A field at y = 10 with height 40 has its middle at
  // 30, so a text 20 high moves the field to y = 20.
  const double middle = field.y() + field.height() / 2;
  field.setHtmlText(html);
  field.setHeight(field.textHeight());
  field.setY(middle - field.height() / 2);
}

void setIconText(TextField& field, std::string_view html, const std::string& icon) {
  // Remove the old icon in any case, since the new text may have another icon or none.
  removeObject(field.parent()->find(iconName(field)));
  if (icon.empty()) {
    field.setHtmlText(html);
    resizeText(field);
    return;
  }

  // Begin the text with spaces, and put the icon over them. This centres the icon together with the
  // text.
  const std::size_t spaces = spacesForIcon(field);
  field.setHtmlText(std::string(spaces, ' ') + std::string(html));
  // Shrink before adding the icon, because addIcon() takes the picture's size and position from
  // the first space as it is finally shown.
  resizeText(field);
  addIcon(field, icon, spaces);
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
  constexpr double normalBrightness = 0, normalScale = 1;
  DisplayObject* target = skin ? skin : object;
  changeLookOn(event::over, object, target, feedback.over, normalScale);
  changeLookOn(event::press, object, target, feedback.down, feedback.scale);
  // A release restores the normal look, not the hovered one, even if the pointer is still over the
  // object.
  changeLookOn(event::release, object, target, normalBrightness, normalScale);
  changeLookOn(event::out, object, target, normalBrightness, normalScale);
}

}  // namespace Util
