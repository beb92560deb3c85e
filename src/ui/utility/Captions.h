#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/Sprite.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"

// Captions, the looks of buttons and tabs, and fitting texts into their boxes.
namespace Util {

// The characters that input fields accept.
inline constexpr const char *NAME_RESTRICTIONS = "a-zA-Z0-9\\-_",
                            *GUILD_NAME_RESTRICTIONS = "a-zA-Z0-9\\-_ ",
                            *INITIAL_RESTRICTIONS = "a-zA-Z0-9", *NUMBER_RESTRICTIONS = "0-9",
                            *EMAIL_RESTRICTIONS = "a-zA-Z0-9\\-_.@!#$%&'*+/=?\\^{}|~`";

std::string upperCase(std::string_view text);

// A line of text in the game's usual style.
Ref<TextField> standardText(std::string_view text = "", bool bold = false);

// A field that looks, stands and reads like another.
Ref<TextField> duplicateTextField(const TextField& field);

// Gives a field the place of another one and, unless told otherwise, its size and look.
void useTextFieldPlaceHolder(TextField& placeholder, const Ref<TextField>& field,
                             bool copyLook = true);

// The container's own first child of a class, or none.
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

// What the wheel and the Tab key do in text fields: in all below the container, or in its own.
void disableTextScrolling(const Sprite& container);
void enableTextTabs(const Sprite& container, bool enabled = true);

// The caption of each state that has one.
std::vector<TextField*> getCaptions(const StateButton& button);
std::string getButtonText(const StateButton& button);
// Writes the caption in capitals, shrunk until it fits.
void setButtonText(StateButton& button, std::string_view text);
// Makes the caption a price with the icon of what it is paid in, a content path. What costs nothing
// reads as the text for that.
void setButtonCost(StateButton& button, double cost, const std::string& icon,
                   std::string_view zeroText = "FREE");
void setButtonTextFormat(const StateButton& button, const TextFormat& format);
void setButtonTextColor(const StateButton& button, Color color);
// Of the pressed state alone.
void setButtonDownStateTextSize(const StateButton& button, double size);
// Puts copies of a field in the place of the captions.
void addCustomTextFieldToButton(StateButton& button, const TextField& field);
// Paints the artwork in one flat colour.
void setButtonColor(StateButton& button, Color color);
void removeButtonColor(StateButton& button);

// A plain rectangle as a button.
struct PlainButton {
  Color fill = 0;
  double upAlpha = 0, overAlpha = 0.1, downAlpha = 0.2;
  double border = 0;
};
Ref<StateButton> createButton(double width, double height, std::string_view text = {},
                              const PlainButton& look = {});

// Dimmed and deaf, or as usual again. A group has the next two: its buttons would still answer.
void disableButton(DisplayObject* object, bool darken = true);
void enableButton(DisplayObject* object, bool enabled = true);
void disableButtons(const Sprite* container);
void enableButtons(const Sprite* container);
// The current tab is bright and can't be pressed.
void setTab(DisplayObject* tab, bool current = true);

// Shrinks the text point by point until it fits its field with the margin, or is of the smallest
// size. A text that was shrunk before grows back as far as there is room. One that breaks
// lines shrinks until they all show; a field that sizes itself is left alone.
void resizeText(TextField& field, double margin = 21, double smallest = 6);
// Sets a plain text, or one with markup, and shrinks it until it fits the field.
inline void setFittedText(TextField& field, std::string_view text) {
  field.setText(text);
  resizeText(field, 0);
}
inline void setFittedHtml(TextField& field, std::string_view html) {
  field.setHtmlText(html);
  resizeText(field, 0);
}
// Sets the text with its lines around the middle of the field, which becomes as high as they are.
void verticalAlignTextfield(TextField& field, std::string_view html);

// The same for a text that has to shrink until it fits the field.
inline void setCenteredHtml(TextField& field, std::string_view html) {
  setFittedHtml(field, html);
  verticalAlignTextfield(field, html);
}
// Sets the text with an icon before it, which takes the place of the one before. The icon is a
// content path; an empty one shows none. The field has to stand in a container.
void setIconText(TextField& field, std::string_view html, const std::string& icon);

// How an object answers the pointer: brighter under it, darker and smaller while pressed, by
// offsets of its colour.
struct PressFeedback {
  double over = 15, down = -15, scale = 0.97;
};
// The object that changes can be a part of the one that takes the pointer.
void addPressFeedback(DisplayObject* object, const PressFeedback& feedback = {},
                      DisplayObject* skin = nullptr);

}  // namespace Util
