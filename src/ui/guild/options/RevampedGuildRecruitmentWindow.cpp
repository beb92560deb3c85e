/*
 * Edits whether players may join the guild without an application, and how many stars they need
 * for that. The controls are filled from the guild data, and `changed_` records whether the player
 * has touched them since. While it is set, guild changes don't overwrite the controls; while it
 * isn't, saving does nothing. A successful save writes the values back into the guild data.
 */
#include "ui/guild/options/RevampedGuildRecruitmentWindow.h"

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/guild/GuildWindow.h"
#include "ui/utility/CheckBox.h"
#include "ui/utility/Clicks.h"

namespace {

void storeRecruitment(bool open, int starsIndex) {
  const auto guild = player().guildData();
  // The reply may arrive after the player has left the guild.
  if (!guild) return;
  guild->isOpen = open;
  // The guild data holds the number of stars, while the dropdown and the request use an index.
  guild->recruitmentStars = VariableBook::getGuildRecruitmentStars(starsIndex);
}

class RevampedGuildRecruitmentContent : public GuildWindow {
 public:
  RevampedGuildRecruitmentContent() : GuildWindow("RevampedGuildRecruitmentContent") {
    addStarsDropdown();
    addOpenBox();
    Util::onClick(child("saveBtn"), this, [this] { save(); });
    showSaved();
  }

  void update() override {
    const bool open = open_->checked();
    // A closed guild has no use for a star limit, so it falls back to the first entry. Clearing
    // the check box while entry 3 is chosen therefore saves index 0.
    if (!open) stars_->setIndex(0);
    stars_->setEnabled(open);
    child("gate").setVisible(!open);
    child<TextField>("hintTxt").setText(
        open ? "Players with enough stars join at once. All others can apply."
             : "Players have to apply, and wait for your answer.");
  }

 private:
  // Adds a dropdown for the stars that players need to join.
  void addStarsDropdown() {
    std::vector<DropdownObject> entries;
    for (int i = 0; i < VariableBook::guildRecruitmentStarsCount(); ++i)
      entries.push_back({std::to_string(VariableBook::getGuildRecruitmentStars(i))});
    stars_ = &RevampedDropdown::in(child("placeholderStars"), "Stars", std::move(entries));
    stars_->on(event::change, this, [this] { changed_ = true; });
  }

  // Adds a check box that lets players join without an application.
  void addOpenBox() {
    open_ = &CheckBox::in(child("placeholderOpen"), "Open Recruiting");
    open_->on(event::change, this, [this] {
      changed_ = true;
      update();
    });
  }

  void onGuildChange() override {
    if (!changed_) showSaved();
  }

  void showSaved() {
    const GuildData& guild = *player().guildData();
    // Stays 0 if no entry matches the guild's star count. With entries of 0, 10 and 20 stars, a
    // saved count of 20 gives index 2, and 15 gives index 0.
    int chosen = 0;
    for (int i = 0; i < VariableBook::guildRecruitmentStarsCount(); ++i)
      if (VariableBook::getGuildRecruitmentStars(i) == guild.recruitmentStars) chosen = i;
    stars_->setIndex(chosen);
    open_->setChecked(guild.isOpen);
    // Reset this last, so that a change event from the two setters above can't count as an edit by
    // the player.
    changed_ = false;
  }

  void save() {
    if (!changed_) return;

    const bool open = open_->checked();
    const int starsIndex = stars_->selectedIndex();
    ask(GuildDALC::doSaveRecruitmentStars(open, starsIndex), this,
        &RevampedGuildRecruitmentContent::onSaved,
        {.apply = [open, starsIndex] { storeRecruitment(open, starsIndex); }});
  }

  void onSaved() {
    changed_ = false;
    DialogManager::showSuccess(LangBook::lookupString("guild", "recruit_msg"));
  }

  CheckBox* open_;
  RevampedDropdown* stars_;
  bool changed_ = false;
};

}  // namespace

RevampedGuildRecruitmentWindow::RevampedGuildRecruitmentWindow()
    : BasicWindow(
          {.backgroundPanelType = BasicWindowConstants::panelSmall, .title = "Open Recruitment"}) {
  setContent(make<RevampedGuildRecruitmentContent>());
}
