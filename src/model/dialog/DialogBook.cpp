/*
 * Loads the story's dialogues from XML, finds them by link and fills in the placeholders in their
 * texts. DialogBook::init() creates a DialogRef for each dialogue, which creates its frames in
 * order. formattedText() scans a frame's text with placeholderAt() and gets the values from
 * valueOf(), where the caller's mappings come before the defaults.
 */
#include "model/dialog/DialogBook.h"

#include <algorithm>
#include <optional>

#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "model/audio/AudioRef.h"
#include "model/character/Character.h"
#include "runtime/core/Text.h"

using namespace XMLReader;

namespace {

constexpr AssetPath::Folders backgrounds{AssetURL::DIALOG_BG_IMAGE, AssetURL::DIALOG_BG_SWF};

// The order must match the POSITION_ constants, because getPosition() adds 1 to the index: "right"
// has index 1 and gives POSITION_RIGHT, which is 2.
constexpr std::string_view positions[] = {"left", "right", "center"};

// Returns the default value of a placeholder, which may depend on the platform.
std::optional<std::string> defaultValue(std::string_view mark) {
  constexpr struct {
    std::string_view mark, mobile, desktop, web;
  } words[] = {{"click", "tap", "click", "click"},
               {"Click", "Tap", "Click", "Click"},
               {"clicking", "tapping", "clicking", "clicking"},
               {"CLICK_AND_HOLD", "TOUCH AND HOLD", "RIGHT CLICK", "CLICK AND HOLD"}};
  for (const auto& word : words) {
    if (word.mark != mark) continue;
    if (AppInfo::isMobile()) return std::string(word.mobile);
    if (AppInfo::isDesktop()) return std::string(word.desktop);
    return std::string(word.web);
  }

  // Needs a current character, so texts with this placeholder can't be formatted before one
  // exists, unless the mappings supply the name.
  if (mark == "character_name") return Character::current()->name();
  return std::nullopt;
}

// Returns the value of a placeholder, or null if it is unknown.
std::optional<std::string> valueOf(std::string_view mark,
                                   const DialogFrameRef::Mappings& mappings) {
  const auto given = mappings.find(mark);
  if (given != mappings.end()) return given->second;
  return defaultValue(mark);
}

// Returns the name of the placeholder that starts at this position, such as "click" for "%click%",
// or null if there is none.
std::optional<std::string> placeholderAt(const std::string& text, std::size_t position) {
  if (text[position] != '%') return std::nullopt;

  const std::size_t end = text.find('%', position + 1);
  // A single percent sign, as in "50 % off", isn't a placeholder.
  if (end == text.npos) return std::nullopt;
  return text.substr(position + 1, end - position - 1);
}

}  // namespace

// XMLReader::text is written out because the member `text` hides the function here.
DialogFrameRef::DialogFrameRef(int index, const pugi::xml_node& frame)
    : index(index),
      text(content(frame)),
      name(XMLReader::text(frame, "name")),
      position(getPosition(XMLReader::text(frame, "position"))),
      portrait(flag(frame, "portrait")),
      image(XMLReader::text(frame, "image")),
      bg(XMLReader::text(frame, "bg")),
      loop(XMLReader::text(frame, "loop")),
      stop(flag(frame, "stop")),
      loadLocal(flag(frame, "loadLocal")),
      gameAnalyticsEvent(XMLReader::text(frame, "deltadnaEvent")),
      sfx(XMLReader::text(frame, "sfx")) {}

// Replaces placeholders such as "%click%", and removes tabs. Keeps unknown placeholders.
std::string DialogFrameRef::formattedText(const Mappings& mappings) const {
  std::string result;
  std::size_t at = 0;
  while (at < text.size()) {
    const std::optional<std::string> mark = placeholderAt(text, at);
    const std::optional<std::string> value = mark ? valueOf(*mark, mappings) : std::nullopt;
    if (value) {
      // The scan continues after the placeholder, so percent signs and tabs inside an inserted
      // value stay as they are.
      result += *value;
      at += mark->size() + 2;  // also skips both percent signs
    } else {
      // Moves on by one character only, so that the closing percent sign of a failed match can
      // open the next one. In "100% %click%", the first candidate is a single space, which is
      // unknown, and "%click%" is still found.
      if (text[at] != '\t') result += text[at];
      ++at;
    }
  }
  return result;
}

int DialogFrameRef::getPosition(std::string_view word) { return indexOfWord(positions, word) + 1; }

AssetPath DialogFrameRef::getImageAsset() const {
  // An empty name must give an empty path, not the bare folder.
  return {image.empty() ? "" : AssetURL::DIALOG_IMAGE + image, loadLocal};
}

AssetPath DialogFrameRef::getBGAsset() const { return AssetPath::in(backgrounds, bg, loadLocal); }
AssetPath DialogFrameRef::getLoopAsset() const {
  return AssetPath::in(backgrounds, loop, loadLocal);
}

Ref<SoundRef> DialogFrameRef::getSoundRef() const {
  return sfx.empty() ? nullptr : make<SoundRef>(sfx, sfx, 1, true);
}

// Stored in lower case, because lookup() converts its argument the same way.
DialogRef::DialogRef(const pugi::xml_node& dialog) : link_(lowerCase(text(dialog, "link"))) {
  // The size before insertion is the new frame's index, so the first frame gets 0.
  for (const pugi::xml_node& frame : elements(dialog, "frames", "frame"))
    frames_.emplace_back(static_cast<int>(frames_.size()), frame);
}

// The pointer refers into frames_, so it is valid only as long as this DialogRef exists.
const DialogFrameRef* DialogRef::getFrame(int index) const {
  return index >= 0 && index < static_cast<int>(frames_.size()) ? &frames_[index] : nullptr;
}

void DialogBook::init() {
  for (const pugi::xml_node& element :
       elements(XMLBook::getXML("DialogBook.xml"), "dialogs", "dialog")) {
    // If two dialogues share a link, the later one replaces the earlier.
    const auto dialog = std::make_shared<const DialogRef>(element);
    // Skip dialogues without a link, because lookup("") must return null.
    if (!dialog->link().empty()) dialogs_[dialog->link()] = dialog;
  }
}

Record<DialogRef> DialogBook::lookup(std::string_view link) {
  const auto dialog = dialogs_.find(lowerCase(link));
  return dialog == dialogs_.end() ? nullptr : dialog->second;
}

void DialogBook::clearShownDialogs() {
  // The records are const, which is why setShown() is a const method that changes a mutable field.
  for (const auto& [link, dialog] : dialogs_) dialog->setShown(false);
}
