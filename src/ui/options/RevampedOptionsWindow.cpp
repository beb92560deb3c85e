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

OptionsWindow::OptionsWindow(Type type) {
  Art::fill(*this, "OptionsWindow");
  addVolumes();
  addGraphics();
  addCheckBoxes(type);
  addButtons(type);
}

void OptionsWindow::addVolumes() {
  const SaveState& saved = Droskans::SAVE_STATE();
  music_ = make<Slider>(0, 100, "Music", saved.musicVolume());
  sound_ = make<Slider>(0, 100, "Sound", saved.soundVolume());
  const auto show = [this] {
    for (const auto& slider : {music_, sound_})
      slider->setValueText(decimal(roundHalfUp(slider->currentValue())) + "%");
  };
  const auto connect = [&](Slider* slider, const char* place, void (SaveState::*store)(int)) {
    Util::usePlaceHolderPosition(&child(place), slider);
    slider->on(event::change, this, [=] {
      (Droskans::SAVE_STATE().*store)(toInt(roundHalfUp(slider->currentValue())));
      AudioManager::updateVolume();
      show();
    });
  };
  connect(music_, "placeholderMusic", &SaveState::setMusicVolume);
  connect(sound_, "placeholderSound", &SaveState::setSoundVolume);
  show();
}

void OptionsWindow::addGraphics() {
  auto& graphics = RevampedDropdown::in(child("placeholderGraphics"), "Graphics",
                                        {{"LOW", std::string("low")},
                                         {"MEDIUM", std::string("medium")},
                                         {"HIGH", std::string("best")}});
  const std::string saved = Droskans::SAVE_STATE().graphics();
  graphics.setIndex(saved == "best" ? 2 : saved == "medium" ? 1 : 0);
  graphics.on(event::change, this, [&graphics] {
    const auto quality = std::any_cast<std::string>(graphics.selectedObject()->data);
    Droskans::setGraphics(quality);
    Droskans::SAVE_STATE().setGraphics(quality);
  });
}

void OptionsWindow::addCheckBoxes(Type type) {
  using S = SaveState;
  addSettingBox(child("placeholderReducedAnimations"), "Reduced Animations", &S::reducedAnimations,
                &S::setReducedAnimations);
  addSettingBox(child("placeholderReducedBroadcasts"), "Reduced Broadcasts",
                &S::reducedNotifications, &S::setReducedNotifications);
  // Disable these settings on the title screen, because they only matter after login.
  addSettingBox(child("placeholderBattleMessages"), "Battle Messages", &S::battleMessages,
                &S::setBattleMessages)
      .setEnabled(type != TYPE_LANDING);
  addSettingBox(child("placeholderPersistentChat"), "Persistent Chat", &S::persistentChat,
                &S::setPersistentChat)
      .setEnabled(type != TYPE_LANDING);

  DisplayObject& place = child("placeholderFullscreen");
  if (!AppInfo::isDesktop()) return place.detach();
  CheckBox& box = addSettingBox(place, "Fullscreen", &S::fullscreen, &S::setFullscreen);
  box.on(event::change, this, [&box] { Droskans::toggleFullscreen(box.checked()); });
}

void OptionsWindow::addButtons(Type type) {
  if (type == TYPE_MENU) {  // the menu has its own buttons
    for (const char* name : {"line", "supportBtn", "faqBtn"}) child(name).detach();
    return;
  }
  if (type == TYPE_BATTLE) {
    const Ref<Sprite> red = Art::create("StandardRedButton");
    red->name = "supportBtn";
    Util::usePlaceHolder(&supportBtn(), red);
  }
  Util::onClick(supportBtn(), this, [this, type] {
    if (type != TYPE_BATTLE)
      DialogManager::showDialog(make<RevampedSupportTicketWindow>(), getParentClass<BasicWindow>());
  });
  Util::onClick(child("faqBtn"), this, [this] {
    DialogManager::showDialog(make<RevampedSupportFAQWindow>(), getParentClass<BasicWindow>());
  });
}

RevampedOptionsWindow::RevampedOptionsWindow(OptionsWindow::Type type)
    : BasicWindow({.title = "More"}), options_(make<OptionsWindow>(type)) {
  const auto panel = make<Panel>(Panel::UNCLIPPED);
  constexpr double margin = 10;
  const Rect box = options_->bounds().grown(margin);
  panel->setSize(box.width, box.height);
  panel->addRevampedBackground();
  options_->setPosition(-box.x, -box.y);
  panel->add(options_);
  setContent(panel);
}
