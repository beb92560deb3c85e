#include "ui/character/ServerWarningsWindow.h"

#include "Droskans.h"
#include "Project.h"
#include "model/audio/AudioManager.h"
#include "model/character/Character.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/StateButton.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Layout.h"
#include "ui/utility/ScrollBar.h"

namespace {

std::string section(const char* heading, const std::vector<std::string>& warnings) {
  if (warnings.empty()) return {};
  std::string text = "::::: " + std::string(heading) + " :::::\n";
  for (const std::string& warning : warnings) text += "- " + warning + "\n";
  return text;
}

}  // namespace

ServerWarningsWindow::ServerWarningsWindow() {
  Art::fill(*this, "ServerWarningsWindow");
  standAtCenter();
  addBG();
  child<Sprite>("background").child("shelf").setVisible(false);
  const Character& player = *Droskans::PROJECT()->character();
  constexpr const char* gap = "\n\n";
  std::string text;
  if (!player.serverException().empty())
    text = "::::: SERVER ERROR :::::\n" + player.serverException() + "\n" + gap;
  if (const auto& warnings = player.serverWarnings(); !warnings.empty())
    text += section("SERVER WARNINGS", warnings) + gap;
  text += section("CLIENT WARNINGS", Project::WARNINGS);

  auto& field = child<TextField>("contentTxt");
  field.setText(text);
  const double pitch = field.format().lineHeight() + field.format().leading;
  const auto bar = make<ScrollBar>(roundHalfUp(field.height() / pitch), field.lineCount());
  Util::usePlaceHolder(&child("placeholderScrollbar"), bar);
  bar->listenForWheel(this);
  bar->listenForSwipe(&field);
  field.wheelScrolls = false;
  ScrollBar* position = bar;
  bar->on(event::change, this, [&field, position] {
    field.setScrollLine(toInt(roundHalfUp(position->scrollPosition())) + 1);
  });

  listenForBack([this] { remove(); });
  child<StateButton>("closeBtn").on(event::click, this, [this] {
    AudioManager::playClick();
    remove();
  });
}
