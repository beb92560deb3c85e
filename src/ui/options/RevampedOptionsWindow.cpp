/*
 * Builds the settings from placeholders in prepared art and wraps them in a window. Each control
 * starts from the value in SaveState and writes back when it changes; volume, graphics and
 * fullscreen are also applied at that moment. The type decides which check boxes are enabled and
 * what happens to the support and FAQ buttons.
 */
#include "ui/options/RevampedOptionsWindow.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/options/SettingBox.h"
#include "ui/support/RevampedSupportFAQWindow.h"
#include "ui/support/RevampedSupportTicketWindow.h"
#include "ui/utility/CheckBox.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Panel.h"
#include "ui/utility/Slider.h"

namespace {

// The saved value and the caption both use this rounding, so they can't differ: 49.6 is stored as
// 50 and shown as "50%".
int percentOf(const Slider& volume) { return toInt(roundHalfUp(volume.currentValue())); }

void showPercent(Slider& volume) { volume.setValueText(std::to_string(percentOf(volume)) + "%"); }

// Adds a slider for a volume to a placeholder. Saves each change with `store`.
void addVolume(DisplayObject& placeholder, const char* label, int percent,
               void (SaveState::*store)(int)) {
  const auto slider = make<Slider>(0, 100, label, percent);
  Util::usePlaceHolderPosition(&placeholder, slider);
  // The listener below only runs on a change, so the first caption must be set here.
  showPercent(*slider);

  // Captures a plain pointer, because a Ref inside the slider's own listener would make the slider
  // keep itself alive.
  slider->on(event::change, slider, [slider = slider.get(), store] {
    (Droskans::SAVE_STATE().*store)(percentOf(*slider));
    // This call receives no value, so the new volume must already be stored.
    AudioManager::updateVolume();
    showPercent(*slider);
  });
}

// Returns the place of a saved graphics quality in the dropdown.
int indexOfGraphics(const std::string& quality) {
  // The numbers must match the order of the entries in addGraphics(). An unknown or empty value
  // falls back to 0, which is LOW.
  if (quality == "best") return 2;
  if (quality == "medium") return 1;
  return 0;
}

}  // namespace

OptionsWindow::OptionsWindow(Type type) {
  // The art must come first, because the following steps look up their placeholders in it by name.
  Art::fill(*this, "OptionsWindow");
  addVolumes();
  addGraphics();
  addCheckBoxes(type);
  addFullscreen();
  addButtons(type);
}

void OptionsWindow::addVolumes() {
  const SaveState& saved = Droskans::SAVE_STATE();
  addVolume(child("placeholderMusic"), "Music", saved.musicVolume(), &SaveState::setMusicVolume);
  addVolume(child("placeholderSound"), "Sound", saved.soundVolume(), &SaveState::setSoundVolume);
}

void OptionsWindow::addGraphics() {
  // The data are explicit strings because the listener reads them with any_cast<std::string>,
  // which throws for a plain literal. HIGH is saved as "best".
  auto& graphics = RevampedDropdown::in(child("placeholderGraphics"), "Graphics",
                                        {{"LOW", std::string("low")},
                                         {"MEDIUM", std::string("medium")},
                                         {"HIGH", std::string("best")}});
  // Selected before the listener is added, so showing the saved choice doesn't apply and save it
  // again.
  graphics.setIndex(indexOfGraphics(Droskans::SAVE_STATE().graphics()));

  graphics.on(event::change, this, [&graphics] {
    const auto quality = std::any_cast<std::string>(graphics.selectedObject()->data);
    Droskans::setGraphics(quality);
    Droskans::SAVE_STATE().setGraphics(quality);
  });
}

void OptionsWindow::addCheckBoxes(Type type) {
  addSettingBox(child("placeholderReducedAnimations"), "Reduced Animations",
                &SaveState::reducedAnimations, &SaveState::setReducedAnimations);
  addSettingBox(child("placeholderReducedBroadcasts"), "Reduced Broadcasts",
                &SaveState::reducedNotifications, &SaveState::setReducedNotifications);
  CheckBox& battleMessages =
      addSettingBox(child("placeholderBattleMessages"), "Battle Messages",
                    &SaveState::battleMessages, &SaveState::setBattleMessages);
  CheckBox& persistentChat =
      addSettingBox(child("placeholderPersistentChat"), "Persistent Chat",
                    &SaveState::persistentChat, &SaveState::setPersistentChat);

  // On the title screen, disable the settings that only matter after login.
  const bool loggedIn = type != TYPE_LANDING;
  battleMessages.setEnabled(loggedIn);
  persistentChat.setEnabled(loggedIn);
}

void OptionsWindow::addFullscreen() {
  DisplayObject& placeholder = child("placeholderFullscreen");
  // Other platforms lose the placeholder as well, so that it doesn't remain visible.
  if (!AppInfo::isDesktop()) return placeholder.detach();

  CheckBox& box =
      addSettingBox(placeholder, "Fullscreen", &SaveState::fullscreen, &SaveState::setFullscreen);
  // addSettingBox() has already added a listener that saves the choice. This second one switches
  // the mode.
  box.on(event::change, this, [&box] { Droskans::toggleFullscreen(box.checked()); });
}

void OptionsWindow::addButtons(Type type) {
  if (type == TYPE_MENU) {  // the menu has its own buttons
    for (const char* name : {"line", "supportBtn", "faqBtn"}) child(name).detach();
    return;
  }

  if (type == TYPE_BATTLE) {
    // The battle screen uses this button to quit the battle.
    const Ref<Sprite> redButton = Art::create("StandardRedButton");
    // supportBtn() searches by name, so the replacement needs the same name to be found by the
    // next lines and by the battle screen.
    redButton->name = "supportBtn";
    Util::usePlaceHolder(&supportBtn(), redButton);
    supportBtn().on(event::click, this, [] { AudioManager::playClick(); });
  } else {
    Util::onClick(supportBtn(), this, [this] {
      // The window is looked up at the click, because this sprite has no parent yet while its
      // constructor runs.
      DialogManager::showDialog(make<RevampedSupportTicketWindow>(), getParentClass<BasicWindow>());
    });
  }
  Util::onClick(child("faqBtn"), this, [this] {
    DialogManager::showDialog(make<RevampedSupportFAQWindow>(), getParentClass<BasicWindow>());
  });
}

RevampedOptionsWindow::RevampedOptionsWindow(OptionsWindow::Type type)
    : BasicWindow({.title = "More"}), options_(make<OptionsWindow>(type)) {
  const auto panel = make<Panel>(Panel::UNCLIPPED);
  constexpr double margin = 10;
  // Moves the options so that their visible area begins one margin inside the panel. For bounds at
  // (-5, 0) with a size of 300 x 200, the box is (-15, -10) with 320 x 220. The options move to
  // (15, 10), and their left edge lands at -5 + 15 = 10.
  const Rect box = options_->bounds().grown(margin);
  panel->setSize(box.width, box.height);
  panel->addRevampedBackground();
  options_->setPosition(-box.x, -box.y);
  panel->add(options_);
  setContent(panel);
}
