/*
 * Builds the guide's figures and the helper arrow from their artwork, and fits each speech bubble
 * to its text. A text goes from setDialog() through setChatBubbleText() to the figure's own
 * fitBubble(). The large figure's bubble grows upwards and can be raised later, while the small
 * one is fitted by its width.
 */
#include "ui/tutorial/OracleFigures.h"

#include "model/lang/Descriptions.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

// Makes an object higher. Its lower edge stays in place.
void growUpwards(DisplayObject& object, double growth) {
  object.setY(object.y() - growth);
  object.setHeight(object.height() + growth);
}

}  // namespace

OracleBase::OracleBase(const char* symbol) {
  Art::fill(*this, symbol);
  Util::disableInput(this);
}

TextField& OracleBase::chatBubbleText() const { return chatBubble().child<TextField>("speechTxt"); }

void OracleBase::setDialog(const std::string& link, const Mappings& mappings) {
  const Record<DialogRef> dialog = DialogBook::lookup(link);
  const DialogFrameRef* frame = dialog ? dialog->getFrame(0) : nullptr;
  setChatBubbleText(frame ? frame->formattedText(mappings) : link);
}

void OracleBase::setChatBubbleText(const std::string& words) {
  stuffToSay_ = words;
  const std::string text = Util::parseString(words, nullptr, Util::Ground::light);
  const bool isMarkup = text != words || text.find("<p>") != text.npos;
  if (isMarkup)
    chatBubbleText().setHtmlText(text);
  else
    chatBubbleText().setText(text);
  fitBubble();
}

void OracleBase::tweenOut() { Util::tweenOut(this); }

OracleLarge::OracleLarge(Stance stance, const std::string& link, const Mappings& mappings)
    : OracleBase("OracleLarge"), stance_(stance) {
  Sprite& figure = child<Sprite>("figure");
  const bool points = stance == ORACLE_POINT_LEFT || stance == ORACLE_POINT_RIGHT;
  figure.child("pointing").setVisible(points);
  figure.child("waving").setVisible(!points);
  if (standsRight(stance)) {  // mirror the artwork, in which she stands at the left
    figure.setScaleX(-figure.scaleX());
    // The bubble is moved rather than flipped, because a negative scale would mirror its text too.
    chatBubble().setX(-chatBubble().x());
    chatBubble().child("tails").setScaleX(-1);
  }
  // Must come before setDialog(), which reaches raiseBubble() through fitBubble() and places the
  // bubble relative to this value.
  restY_ = chatBubble().y();
  // Called here and not in the base constructor, where the pure virtual fitBubble() can't be
  // called yet.
  setDialog(link, mappings);
}

// Enlarges the bubble upwards to fit its text, and moves the guide's name with it.
void OracleLarge::fitBubble() {
  TextField& text = chatBubbleText();
  DisplayObject& body = chatBubble().child("body");
  DisplayObject& plate = chatBubble().child("plate");  // shows the guide's name
  constexpr double padding = 6;
  // A field 40 high with text 60 high grows by 26. Shorter text gives a negative growth, which
  // shrinks the bubble.
  const double growth = text.textHeight() + padding - text.height();
  growUpwards(text, growth);
  growUpwards(body, growth);
  plate.setY(plate.y() - growth);

  constexpr double notRaised = 0;
  raiseBubble(notRaised);  // shows the short tail
  bubbleAtRest_ = body.bounds(this).united(plate.bounds(this));
}

void OracleLarge::raiseBubble(double rise) {
  const Sprite& tails = chatBubble().child<Sprite>("tails");
  DisplayObject &tail = tails.child("tail"), &longTail = tails.child("longTail");
  // Counts from the resting position, so calls in every frame don't add up. A negative rise lowers
  // the bubble and keeps the short tail.
  chatBubble().setY(restY_ - rise);
  tail.setVisible(rise <= 0);
  longTail.setVisible(rise > 0);
  longTail.setHeight(tail.height() + rise);
}

void OracleLarge::tweenIn() {
  constexpr double distance = 500;
  Util::tweenIn(this, {.dx = standsRight(stance_) ? distance : -distance});
}

OracleSmall::OracleSmall(const std::string& link, const Mappings& mappings)
    : OracleBase("OracleSmall") {
  setDialog(link, mappings);
}

// Widens the bubble until its text fits into two lines.
void OracleSmall::fitBubble() {
  constexpr double minWidth = 140, maxWidth = 680, step = 20;
  TextField& text = chatBubbleText();
  DisplayObject& body = chatBubble().child("body");
  // Measure this before the text's width changes, so that the body keeps the same margins around
  // it.
  const double margins = body.width() - text.width();

  // Start narrow again, so that a shorter text can shrink the bubble. At 680 the widening stops,
  // even if more than two lines remain.
  text.setWidth(minWidth);
  while (text.lineCount() > 2 && text.width() < maxWidth) text.setWidth(text.width() + step);
  Util::resizeText(text, 0);
  body.setWidth(text.width() + margins);
}

void OracleSmall::tweenIn() { Util::tweenIn(this); }

HelperArrow::HelperArrow(double tweenYDist, double lowestY) {
  Art::fill(*this, "HelperArrow");
  Util::disableInput(this);
  DisplayObject& arrow = child("arrow");
  // With the defaults, the arrow moves between -25 and -5, so it stays above its origin.
  arrow.setY(lowestY - tweenYDist);
  animate(&arrow, 1, {.y = lowestY}, {.reverse = true});
}
