/*
 * Keeps a building's window in step with live data. The constructor subscribes to the building's
 * updates and to the player's membership; the handlers refresh the progress bar, call the subclass
 * hooks or close the window. Upgrading hands control to the building and removes this window.
 */
#include "ui/guild/building/GuildBuildingWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildProgressBars.h"
#include "ui/utility/Clicks.h"

GuildBuildingWindow::GuildBuildingWindow(const std::string& title, GuildBuilding& building)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = title}),
      building_(&building),
      shownLevel_(building.level()) {
  const Ref<Sprite> strip = Art::create("GuildBuildingWindowBottomContent");
  setBottomContent(strip);
  Util::onClick(strip->child("upgradeBtn"), this, &GuildBuildingWindow::onUpgrade);
  progressBar_ = &strip->child<GuildBuildingProgressBar>("buildingProgressBar");
  progressBar_->setGuildBuildingData(building.data());

  // A building that can't be upgraded has no data and sends no updates, so onBuildingUpdate() can
  // use the data without a null check.
  if (building.data())
    building.data()->on(GuildBuildingData::BUILDING_UPDATE_EVENT, this,
                        &GuildBuildingWindow::onBuildingUpdate);
  player().on(CharacterEvent::GUILD_CHANGE, this, &GuildBuildingWindow::onGuildChange);
}

void GuildBuildingWindow::onBuildingUpdate() {
  // Resources can change without a new level, so the bar is refreshed before the early return
  // below.
  progressBar_->setGuildBuildingData(building_->data());

  const int level = building_->data()->level();
  if (level == shownLevel_) return;
  shownLevel_ = level;
  onLevelChange();
}

void GuildBuildingWindow::onGuildChange() {
  if (player().guildData())
    handleGuildChangeEvent();
  else
    close();
}

void GuildBuildingWindow::onUpgrade() {
  if (!player().guildData()) {
    DialogManager::showMessage(LangBook::lookupString("guild", "join_title"),
                               LangBook::lookupString("guild", "join_msg"));
    return;
  }

  building_->onClickUpgrade();
  remove();
}
