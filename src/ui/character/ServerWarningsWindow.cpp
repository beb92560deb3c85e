/*
 * Joins the server's error, the server's warnings and the client's warnings into one scrollable
 * text, in that order. The text is built once, when the window is created.
 */
#include "ui/character/ServerWarningsWindow.h"

#include "Droskans.h"
#include "Project.h"
#include "model/character/Character.h"
#include "runtime/display/TextField.h"
#include "ui/utility/ScrolledText.h"

namespace {

std::string heading(const std::string& title) { return "::::: " + title + " :::::\n"; }

// Without warnings the heading is left out too. Two warnings "a" and "b" give the heading followed
// by the lines "- a" and "- b".
std::string section(const char* title, const std::vector<std::string>& warnings) {
  if (warnings.empty()) return {};
  std::string text = heading(title);
  for (const std::string& warning : warnings) text += "- " + warning + "\n";
  return text;
}

}  // namespace

ServerWarningsWindow::ServerWarningsWindow() : DrawnWindow("ServerWarningsWindow") {
  const Character& player = *Droskans::PROJECT()->character();
  constexpr const char* gap = "\n\n";
  std::string text;
  if (!player.serverException().empty())
    text = heading("SERVER ERROR") + player.serverException() + "\n" + gap;
  // Checked here as well as in section(), because the gap would otherwise be added after an empty
  // section.
  if (const auto& warnings = player.serverWarnings(); !warnings.empty())
    text += section("SERVER WARNINGS", warnings) + gap;
  text += section("CLIENT WARNINGS", Project::WARNINGS);

  ScrolledText::over(child<TextField>("contentTxt")).setText(text);
}
