/*
 * Builds a window that lists star progress for the zones and hands out the rewards of star levels.
 * The constructor recalculates the player's star level, builds the strip of zones and then fills
 * the bottom bar, which compares the player's stars with the level after the last one claimed. A
 * claim goes to the server, an accepted reply updates the player's record and items, and the bar
 * is then drawn again from that record. The progress itself lives in the player's record, while
 * the window keeps just a text template and a pointer to the chest.
 */
#include "ui/starLevel/StarLevelWindow.h"

#include "dalcs/CharacterDALC.h"
#include "model/assets/AssetURL.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/error/ErrorCode.h"
#include "model/lang/LangBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/item/ItemListWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/menu/TopBarTiles.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/PurpleBanner.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

class DifficultyProgressLevelTile : public GameSprite {
 public:
  explicit DifficultyProgressLevelTile(const ZoneDifficultyRef& difficulty) {
    Art::fill(*this, "DifficultyProgressLevelTile");
    const std::string name = ZoneDifficultyRef::getTypeName(difficulty.type());
    child<TextField>("nameTxt").setText(Util::upperCase(name));

    const int won =
        player().zones()->getStarCountByZoneAndDifficulty(difficulty.zoneID(), difficulty.type());
    // The highest possible count for this difficulty. Ten nodes with a limit of three stars each
    // would make 30, so 12 stars would read "12 / 30".
    const int all = difficulty.getNodeSize() * ZoneData::maxStarsAllowedOnLevel;
    Util::setFittedText(child<TextField>("progressTxt"), decimal(won) + " / " + decimal(all));
  }
};

// Shows one zone with its name, an optional picture and a column with a row for each difficulty. A
// zone without a star level asset gets no picture, and null difficulties are skipped.
class StarLevelTile : public GameSprite {
 public:
  explicit StarLevelTile(const ZoneRef& zone) {
    Art::fill(*this, "StarLevelTile");
    child<PurpleBanner>("banner").setBannerText(zone.name());

    if (!zone.starLevelAsset().empty()) {
      const std::string picture = std::string(AssetURL::ZONE_IMAGE) + zone.starLevelAsset();
      Util::showPicture(child("placeholderBG"), picture);
    }

    constexpr double gap = 5;
    const auto rows = make<Sprite>();
    for (const Record<ZoneDifficultyRef>& difficulty : zone.difficulties())
      if (difficulty) Util::addToColumn(*rows, make<DifficultyProgressLevelTile>(*difficulty), gap);
    Util::showIn(child("placeholderDifficulties"), rows, Fit::shrink);
  }
};

// Compares the last claimed level with the reached one: 3 claimed and 5 reached gives true, 5 and
// 5 gives false. The reached level is read from stored data, which must therefore be set before
// this is called.
bool hasUnclaimedLevel(const Character& player) {
  return player.lastStarLevelClaimed() < player.starLevelData()->level();
}

// Returns true if the server has accepted the claim.
bool isClaimed(DALCEvent& answer) { return answer.esob.has(EsConstants::STAR_LAST_LEVEL_CLAIMED); }

// Applies an accepted claim to the player's record. It works from the reply alone and uses no
// state of the window. If the reply lacks the claimed level, nothing changes.
void creditRewards(DALCEvent& answer) {
  if (!isClaimed(answer)) return;

  const int level = answer.esob.getInteger(EsConstants::STAR_LAST_LEVEL_CLAIMED);
  player().setLastStarLevelClaimed(StarLevelBook::bounded(level));
  // Don't combine equal items, because each pet and piece of equipment has its own id.
  player().addItems(itemsOf(answer.esob));

  // Update the tile in the top bar, in case this window wasn't opened from it.
  if (MenuScreen* menu = MenuScreen::current()) {
    menu->menuStarLevelTile().onCharacterStarsChange();
    menu->menuStarLevelTile().checkGlow();
  }
}

}  // namespace

StarLevelWindow::StarLevelWindow() : DrawnWindow("StarLevelWindow", {.alpha = 0.9}) {
  Util::anchor(&child("closeBtn"), Util::POSITION_TOP_RIGHT, Util::POSITION_CENTER);
  Util::coverScreen(&child("sky"), 1);
  Util::onClick(child("claimBtn"), this, &StarLevelWindow::claim);
  Util::disableInput(&child("levelStar"));
  // Keep the template before refreshBottomBar() runs, because showProgress() writes over this same
  // field. Read any later, the text might have lost the "##" that showMissingStars() fills in.
  instruction_ = child<TextField>("instructionTxt").text();

  const auto chest = make<RevampedSimpleButtonWithSkin>(Art::create("StarChest"));
  Util::onClick(*chest, this, &StarLevelWindow::onChestClick);
  Util::showIn(child("chest"), chest);
  // refreshBottomBar() uses this pointer, so it has to be set before the call below.
  chestBtn_ = chest;

  // The player may have won stars since the level was last calculated.
  player().setStarLevelData(StarLevelBook::lookupByCharacter(player()));
  createZoneStrip();
  refreshBottomBar();
  // The glow depends on the claimed and reached levels. It isn't part of refreshBottomBar(), so
  // onClaimed() has to turn it off itself.
  Util::setGlow(&child("claimBtn"), hasUnclaimedLevel(player()));
}

void StarLevelWindow::createZoneStrip() {
  constexpr int inView = 3;
  // Null records are dropped first, so that a row number is also an index into this list, both for
  // making tiles and for scrolling.
  std::vector<Record<ZoneRef>> zones;
  for (const Record<ZoneRef>& zone : ZoneBook::records())
    if (zone) zones.push_back(zone);

  DisplayObject& place = child("placeholderZones");
  // The pitch is the width of one tile. A placeholder 600 wide would give 200 for each of the
  // three zones in view.
  RowList& strip = RowList::in(place, {.pitch = place.width() / inView, .horizontal = true});
  // The lambda holds its own copy of the list, so it can still make tiles after this method has
  // returned.
  strip.setRows(int(zones.size()), [zones](int i) { return make<StarLevelTile>(*zones[i]); });
  strip.useArrows(child("leftArrow"), child("rightArrow"), 1);

  // Scroll to the zone of the last battle.
  const auto current = std::ranges::find(zones, player().zoneID(), &ZoneRef::id);
  // If the player's zone isn't in the list, the strip isn't scrolled.
  if (current != zones.end()) strip.scrollTo(int(current - zones.begin()));
}

// Works from the level after the last claimed one. If there is no such level, the bar shows "MAX",
// the claim button is disabled, and the chest is dimmed and ignores the mouse.
void StarLevelWindow::refreshBottomBar() {
  const Record<StarLevelData> next = StarLevelBook::lookup(player().lastStarLevelClaimed() + 1);
  const bool hasReachedAll = !next;
  if (hasReachedAll)
    showProgress("You have reached max star level!", "MAX");
  else
    showMissingStars(*next);
  showLevelCaps(next.get());

  // Having exactly the minimum number of stars is enough.
  const bool claimable = next && player().zones()->getStarCount() >= next->minStars();
  Util::enableButton(&child("claimBtn"), claimable);
  child("sunburst").setVisible(claimable);

  chestBtn_->mouseEnabled = !hasReachedAll;
  Util::adjustColor(chestBtn_, hasReachedAll ? 0.5 : 0);
}

void StarLevelWindow::showMissingStars(const StarLevelData& next) {
  const int stars = player().zones()->getStarCount();
  // With 42 stars and a minimum of 50, 8 are missing and the count reads "42/50". Zero or a
  // negative number means that the level can be claimed, so the template isn't used.
  const int missing = next.minStars() - stars;
  const std::string count = decimal(stars) + "/" + decimal(next.minStars());
  if (missing > 0)
    showProgress(Util::fillIn(instruction_, "##", decimal(missing)), count);
  else
    showProgress("Collect your star rewards NOW!", count);
}

void StarLevelWindow::showProgress(const std::string& instruction, const std::string& starCount) {
  Util::verticalAlignTextfield(child<TextField>("instructionTxt"), instruction);
  Util::setFittedText(child<TextField>("starCountTxt"), starCount);
}

// Shows the highest level of pets, now and at the next star level. `next` may be null.
void StarLevelWindow::showLevelCaps(const StarLevelData* next) {
  const int cap = player().starLevelData()->maxPetLevel();
  Util::setFittedText(child<TextField>("currentCapTxt"),
                      LangBook::lookupString("starLevel", "star_level_cap", cap));

  // If the player has reached the next level but not claimed its rewards, its cap already applies.
  const bool willRaiseCap = next && next->maxPetLevel() > cap;
  Sprite& nextCap = child<Sprite>("nextCap");
  // With a current cap of 70, a next cap of 80 is shown and one of 70 is hidden. This also hides
  // the sprite when there is no next level, so it must come before the return.
  nextCap.setVisible(willRaiseCap);
  if (!next) return;
  Util::setFittedText(
      nextCap.child<TextField>("nextCapTxt"),
      LangBook::lookupString("starLevel", "star_next_level_cap", next->maxPetLevel()));
}

// Shows the rewards that the player can claim. If there are none, shows those of the next level.
void StarLevelWindow::onChestClick() {
  const int first = player().lastStarLevelClaimed() + 1;
  // With level 3 claimed and 5 reached, the loop collects levels 4 and 5. With 5 claimed and 5
  // reached, first is 6 and max() raises last to 6, so the loop still visits the next level.
  const int last = std::max(first, player().starLevelData()->level());
  ItemList rewards;
  for (int id = first; id <= last; ++id) {
    if (const Record<StarLevelData> level = StarLevelBook::lookup(id))
      rewards.insert(rewards.end(), level->rewards().begin(), level->rewards().end());
  }
  if (rewards.empty())
    return DialogManager::showError(LangBook::lookupString("error", "chest_error"));

  const char* title = hasUnclaimedLevel(player()) ? "star_rewards" : "future_star_rewards";
  DialogManager::showDialog(
      make<RevampedItemListWindow>(LangBook::lookupString("starLevel", title), rewards));
}

// Success and failure both end in onClaimed(), which tells them apart by the reply and shows its
// own error, so the general error message is turned off. The rewards must be credited before
// onClaimed() runs, because it redraws the bar from the player's record.
void StarLevelWindow::claim() {
  ask(CharacterDALC::doClaimStarRewards(), this, &StarLevelWindow::onClaimed,
      {.apply = [](DALCEvent& answer) { creditRewards(answer); },
       .showError = false,
       .failed = Handler(this, &StarLevelWindow::onClaimed)});
}

void StarLevelWindow::onClaimed(DALCEvent& answer) {
  if (!isClaimed(answer)) {
    DialogManager::showErrorCode(ErrorCode::ERROR_IN_CLAIMING_ITEM);
    return;
  }

  Util::setGlow(&child("claimBtn"), false);
  if (!itemsOf(answer.esob).empty())
    DialogManager::showDialog(RevampedItemListWindow::collected("Star Rewards", answer.esob));
  // Moves the bar on to the level after the claimed one. This can enable the claim button again,
  // so the button has to be disabled afterwards.
  refreshBottomBar();
  // The server has paid for all levels that the player has reached.
  Util::disableButton(&child("claimBtn"));
}

StarLevelUpPopup::StarLevelUpPopup(int cap, bool autoClose) : Celebration("StarLevelUpPopup") {
  mouseChildren = false;
  Util::setFittedText(child<TextField>("levelText"), "Hero level cap increased to " + decimal(cap));
  fadeIn(autoClose);
}
