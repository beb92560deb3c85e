#include "ui/guild/building/GuildBuildingWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildProgressBars.h"
#include "ui/utility/Clicks.h"

GuildBuildingWindow::GuildBuildingWindow(const std::string& title, GuildBuilding& building)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = title}),
      building_(&building) {
  const Ref<Sprite> strip = Art::create("GuildBuildingWindowBottomContent");
  setBottomContent(strip);
  Util::onClick(strip->child("upgradeBtn"), this, &GuildBuildingWindow::onUpgrade);
  const auto showLevel = [bar = &strip->child<GuildBuildingProgressBar>("buildingProgressBar"),
                          this] { bar->setGuildBuildingData(building_->data()); };
  showLevel();
  if (building.data())
    building.data()->on(GuildBuildingData::BUILDING_UPDATE_EVENT, this,
                        [=, this, shown = building.data()->level()]() mutable {
                          showLevel();
                          const int level = building_->data()->level();
                          if (std::exchange(shown, level) != level) onLevelChange();
                        });
  player().on(CharacterEvent::GUILD_CHANGE, this,
              [this] { player().guildData() ? handleGuildChangeEvent() : close(); });
}

void GuildBuildingWindow::onUpgrade() {
  if (!player().guildData())
    return DialogManager::showMessage(LangBook::lookupString("guild", "join_title"),
                                      LangBook::lookupString("guild", "join_msg"));
  building_->onClickUpgrade();
  remove();
}
