#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/Sprite.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"

// Helpers for captions, buttons and tabs, and for fitting text into its field.
namespace Util {

// Characters allowed in input fields, in the format of TextField::setAllowed().
inline constexpr const char *NAME_RESTRICTIONS = "a-zA-Z0-9\\-_",
                            *GUILD_NAME_RESTRICTIONS = "a-zA-Z0-9\\-_ ",
                            *INITIAL_RESTRICTIONS = "a-zA-Z0-9", *NUMBER_RESTRICTIONS = "0-9",
                            *EMAIL_RESTRICTIONS = "a-zA-Z0-9\\-_.@!#$%&'*+/=?\\^{}|~`";

std::string upperCase(std::string_view text);

// Returns a text field in the game's standard style.
Ref<TextField> standardText(std::string_view text = "", bool bold = false);

// Returns a copy of a text field, including its text, format and position.
Ref<TextField> duplicateTextField(const TextField& field);

// Replaces a placeholder with a text field. If `copyLook` is true, the field also gets the
// placeholder's size, format and effect.
void useTextFieldPlaceHolder(TextField& placeholder, const Ref<TextField>& field,
                             bool copyLook = true);

// Returns the first direct child of class T, or null.
template <class T>
T* getChildByClass(const Sprite* container) {
  for (int i = 0; container && i < container->count(); ++i) {
    if (auto* child = dynamic_cast<T*>(container->at(i))) return child;
  }
  return nullptr;
}
inline TextField* getTextField(const Sprite* container) {
  return getChildByClass<TextField>(container);
}

// Stops the mouse wheel from scrolling any text field inside the container.
void disableTextScrolling(const Sprite& container);
// Sets whether the Tab key stops at text fields that are direct children of the container.
void enableTextTabs(const Sprite& container, bool enabled = true);

// Returns the captions of all button states.
std::vector<TextField*> getCaptions(const StateButton& button);
std::string getButtonText(const StateButton& button);
// Converts the text to capitals, shows it as the caption, and shrinks it to fit.
void setButtonText(StateButton& button, std::string_view text);
// Sets the caption to a price with a currency icon. `icon` is a content path. If the cost is 0, the
// caption is `zeroText` without an icon.
void setButtonCost(StateButton& button, double cost, const std::string& icon,
                   std::string_view zeroText = "FREE");
void setButtonTextFormat(const StateButton& button, const TextFormat& format);
void setButtonTextColor(const StateButton& button, Color color);
void setButtonDownStateTextSize(const StateButton& button, double size);
// Replaces the button's captions with copies of a text field.
void addCustomTextFieldToButton(StateButton& button, const TextField& field);
// Paints the button's artwork in a single colour.
void setButtonColor(StateButton& button, Color color);
void removeButtonColor(StateButton& button);

struct PlainButton {
  Color fill = 0;
  double upAlpha = 0, overAlpha = 0.1, downAlpha = 0.2;
  double border = 0;
};
Ref<StateButton> createButton(double width, double height, std::string_view text = {},
                              const PlainButton& look = {});

// Dims an object and makes it ignore the pointer. To disable all buttons in a container, use
// disableButtons().
void disableButton(DisplayObject* object, bool darken = true);
void enableButton(DisplayObject* object, bool enabled = true);
void disableButtons(const Sprite* container);
void enableButtons(const Sprite* container);
// Selects or deselects a tab. The selected tab is bright and ignores clicks.
void setTab(DisplayObject* tab, bool current = true);

// Shrinks the text to fit the field, or restores its size if there is enough room. `smallest` is
// the minimum font size. Does nothing if the field resizes to fit its text.
void resizeText(TextField& field, double margin = 21, double smallest = 6);
// Sets the text and shrinks it to fit the field.
inline void setFittedText(TextField& field, std::string_view text) {
  field.setText(text);
  resizeText(field, 0);
}
inline void setFittedHtml(TextField& field, std::string_view html) {
  field.setHtmlText(html);
  resizeText(field, 0);
}
// Sets the text and centres it vertically by changing the field's position and height.
void verticalAlignTextfield(TextField& field, std::string_view html);

// Like verticalAlignTextfield(), but first shrinks the text to fit the field.
inline void setCenteredHtml(TextField& field, std::string_view html) {
  setFittedHtml(field, html);
  verticalAlignTextfield(field, html);
}
// Sets the text and puts an icon in front of it. `icon` is a content path, or empty for no icon.
// The field must have a parent.
void setIconText(TextField& field, std::string_view html, const std::string& icon);

// Brightness offsets while an object is hovered or pressed, and its scale while pressed.
struct PressFeedback {
  double over = 15, down = -15, scale = 0.97;
};
// Changes the look of an object while it is hovered or pressed. If `skin` is not null, it is
// changed instead of the object.
void addPressFeedback(DisplayObject* object, const PressFeedback& feedback = {},
                      DisplayObject* skin = nullptr);

}  // namespace Util
