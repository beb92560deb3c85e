/*
 * Builds the content of the VIP window and registers a factory for the window with MenuOpeners at
 * startup. The constructor and both arrows go through show(), which stores the displayed level in
 * level_ and then refreshes the arrows, the requirement, the bar and the benefits. Each arrow
 * looks up the neighbour of level_ at the moment of the click, so one handler per arrow serves
 * every level.
 */
#include "ui/vip/RevampedVIPWindow.h"

#include <algorithm>

#include "model/character/CurrentPlayer.h"
#include "model/vip/VIPBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/utility/ScrolledText.h"

namespace {

const AtStartup registration([] {
  MenuOpeners::get().vip = [] { return make<RevampedVIPWindow>(); };
});

class RevampedVIPWindowContent : public GameSprite {
 public:
  RevampedVIPWindowContent() {
    Art::fill(*this, "RevampedVIPWindowContent");
    const int own = player().vipLevel();
    child<Sprite>("vipBadge").child<TextField>("vipLevel").setText(std::to_string(own));
    child("vipLevelArrowLeft").on(event::click, this, [this] { show(VIPBook::below(level_)); });
    child("vipLevelArrowRight").on(event::click, this, [this] { show(VIPBook::above(level_)); });
    // The bar starts empty, so the first show() below animates it from zero.
    child("vipBar").setScaleX(0);
    // This must come before the first show(), because describe() writes through description_,
    // which has no value until then.
    createDescription();

    if (const Record<VIPLevelData> next = VIPBook::above(own)) {
      show(next);
    } else {
      // Nothing lies above the player's level, so this looks below own + 1, which lets the
      // player's own level qualify. The two texts are replaced afterwards, because show() writes
      // both fields itself.
      show(VIPBook::below(own + 1));
      write("neededVIPPointsTxt", "");
      write("requiredRubiesTxt", "MAX VIP LEVEL REACHED");
    }
  }

 private:
  void createDescription() {
    auto& lines = child<TextField>("vipLevelDescriptionTxt");
    TextFormat spaced = lines.format();
    spaced.leading = spaced.size * 0.8;
    lines.setFormat(spaced);
    description_ = &ScrolledText::over(lines);
  }

  void write(const char* field, const std::string& text) { child<TextField>(field).setText(text); }

  // Shows the requirements and benefits of a level. `data` is null if there are no VIP levels.
  void show(const Record<VIPLevelData>& data) {
    level_ = data ? data->level() : player().vipLevel();
    child("vipLevelArrowLeft").setVisible(VIPBook::below(level_) != nullptr);
    child("vipLevelArrowRight").setVisible(VIPBook::above(level_) != nullptr);

    showRequirement(data ? data->rubiesNeeded() : 0);
    describe(data ? data->messages() : std::vector<VIPMessageData>());
  }

  void showRequirement(int needed) {
    const int points = player().vipCurrentExperience();
    // The level decides this, not the points, and show() must have set level_ first.
    const bool unlocked = level_ <= player().vipLevel();
    const std::string level = "VIP: " + std::to_string(level_);
    const std::string progress = std::to_string(points) + "/" + std::to_string(needed);
    write("unlockedVIPLevelTxt", level + (unlocked ? " UNLOCKED!" : " LOCKED!"));
    write("neededVIPPointsTxt", "REQUIRED POINTS: " + std::to_string(needed));
    write("requiredRubiesTxt", unlocked ? "ALREADY UNLOCKED" : progress);

    // With 150 of 600 points the share is 0.25, and 900 of 600 is capped at 1. A requirement of 0
    // gives a full bar and avoids a division by zero.
    const double share = needed > 0 ? std::clamp(1.0 * points / needed, 0.0, 1.0) : 1;
    // Quick clicks on the arrows can arrive during the last animation, which would otherwise
    // compete for the same scale.
    Tween::stop(&child("vipBar"));
    animate(&child("vipBar"), 0.4, {.scaleX = share});
  }

  void describe(const std::vector<VIPMessageData>& messages) {
    std::string lines;
    for (const VIPMessageData& message : messages) lines += message.getMessageHTML();

    // Remove the last line break, because the empty line would cause an unnecessary scroll bar.
    const std::string_view lineBreak = "<br>";
    if (lines.ends_with(lineBreak)) lines.resize(lines.size() - lineBreak.size());
    description_->setHtmlText(lines);
  }

  ScrolledText* description_;
  int level_ = 0;  // level on display
};

}  // namespace

RevampedVIPWindow::RevampedVIPWindow() : BasicWindow({.title = "VIP Rewards"}) {
  setContent(make<RevampedVIPWindowContent>());
}
