#include "ui/guild/building/GuildBuildingUpgradeWindow.h"

#include <cmath>

#include "dalcs/GuildDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/guild/GuildData.h"
#include "model/guild/GuildStanding.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildProgressBars.h"
#include "ui/guild/GuildWindow.h"
#include "ui/guild/building/GuildBuilding.h"
#include "ui/item/Inspect.h"
#include "ui/item/ItemTile.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slider.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

using namespace EsConstants;

namespace {

Record<CurrencyRef> stones() { return CurrencyBook::lookup(CurrencyRef::CURRENCY_GUILD_RESOURCES); }

// Returns why the player can't donate to a building, or an empty string if they can.
std::string obstacleTo(const GuildBuildingData& building) {
  if (building.resourcesToNextLevel() <= 0)
    return "This building is already at the maximum level it can reach.";

  const auto hall = player().getGuildBuildingData(GuildBuildingRef::GUILD_BUILDING_HALL);
  const bool isHall = building.type() == GuildBuildingRef::GUILD_BUILDING_HALL;
  if (hall && !isHall && hall->level() <= building.level())
    return "You need to upgrade your league's Command Center to a higher level before you can "
           "upgrade this facility.";

  if (player().getItemQty(stones()) <= 0)
    return "You need to collect more " + stones()->name() +
           " in order to contribute to this facility.";

  return "";
}

// Returns the texts that describe a level's rewards, each on a line of its own.
std::string rewardsOf(const GuildBuildingRef& building, int level) {
  const auto upgrade = building.upgradeLevels().lookup(level);
  if (!upgrade) return "";

  std::string rewards;
  for (const std::string& message : upgrade->messages) {
    if (!rewards.empty()) rewards += "\n";
    rewards += message;
  }
  return rewards;
}

void applyDonation(DALCEvent& reply) {
  // In the reply, this key contains the donated amount. In its building, it contains the total.
  const auto donated = static_cast<double>(reply.esob.getLong(GUILD_BUILDING_RESOURCES));
  const ServerObject& building = reply.esob.getObject(GUILD_BUILDING);

  player().removeItem(*make<ItemData>(stones(), toInt(donated)));
  if (const auto member = player().guildPlayerData()) member->resourcesDonated += donated;
  GuildBuildingData::updateFromEsObject(building);

  GameAnalytics::track(GameAnalyticsEventIDs::UPGRADE_BUILDING,
                       {{"buildingType", building.getInteger(GUILD_BUILDING_TYPE)},
                        {"buildingLevel", building.getInteger(GUILD_BUILDING_LEVEL)},
                        {"buildingResources", building.getNumber(GUILD_BUILDING_RESOURCES)}});
}

void showRefusal(DALCEvent& reply) {
  const int code = reply.error();
  switch (code) {
    case ErrorCode::STALE_CLIENT_DATA:  // others have already completed this level
      DialogManager::showError(LangBook::lookupString("error", "building_upgraded"));
      GuildDALC::doGetAllGuildBuildings();
      break;
    case ErrorCode::GUILD_NEED_UPGRADE_HALL:
      DialogManager::showErrorCode(code, {.closeApp = false});
      GuildDALC::doGetAllGuildBuildings();
      break;
    case ErrorCode::NOT_ENOUGH_GUILD_RESOURCES:
      DialogManager::showErrorCode(code, {.closeApp = false});
      break;
    default:
      DialogManager::showErrorCode(code, {.closeApp = true});
  }
}

Ref<ItemThumbnail> stockTile(const ItemData& item) {
  const auto tile = make<ItemThumbnail>(item.itemRef(), item.qty());
  if (item.qty() > 1)
    tile->child<TextField>("qtyTxt").setText("x" + Util::numberFormat(item.qty()));
  inspectOnClick(*tile, item.itemRef());
  return tile;
}

class GuildBuildingUpgradeContent : public GameSprite {
 public:
  explicit GuildBuildingUpgradeContent(const GuildBuilding& building);

 private:
  TextField& text(const char* name) const { return child<TextField>(name); }
  StateButton& contributeBtn() const { return child<StateButton>("contributeBtn"); }

  void prepareAnimation();
  void connectButtons();
  void followBuildings();
  void updatePage();
  void updateStoneSlider();
  void resetStoneSlider();
  void chooseAmount(double amount);
  void donate();
  void onDonated();
  void onBuildingChange();
  void onHallChange();
  void playUpgradeAnimation(bool levelUp, double progress);
  void turnToLevel(int level);
  void showStock();
  void showLock();

  const Ref<GuildBuildingData> data_;
  int previousLevel_;  // the building's level before the latest donation
  int pageLevel_;      // the level whose rewards are described
  double amount_ = 0;  // stones that the player has chosen to donate
  RowList* stock_;
  Slider* slider_ = nullptr;
  Color lockedColor_;
};

GuildBuildingUpgradeContent::GuildBuildingUpgradeContent(const GuildBuilding& building)
    : data_(building.data()), previousLevel_(data_->level()), pageLevel_(data_->level() + 1) {
  Art::fill(*this, "GuildBuildingUpgradeContent");
  lockedColor_ = text("upgradeTitle").format().color;
  Util::showIn(child("placeholderBuilding"), building.makeDummy());
  Util::showPicture(child("placeholderCurrency"), stones()->thumbnail());
  Util::setFittedText(text("stoneNameText"), stones()->name());
  stock_ = &RowList::in(child("placeholderUpgradeItems"),
                        {.pitch = 72.5, .horizontal = true, .centered = true});

  prepareAnimation();
  connectButtons();
  followBuildings();
  updatePage();
}

// Lets the animation rest at its last frame until the next donation.
void GuildBuildingUpgradeContent::prepareAnimation() {
  Clip& burst = child<Clip>("upgradeAnimation");
  burst.goStop(burst.frames());
  burst.onFrame(burst.frames(), this, [&burst] { burst.stop(); });
}

void GuildBuildingUpgradeContent::connectButtons() {
  Util::onClick(contributeBtn(), this, &GuildBuildingUpgradeContent::donate);
  Util::onClick(child("leftArrow"), this, [this] { turnToLevel(pageLevel_ - 1); });
  Util::onClick(child("rightArrow"), this, [this] { turnToLevel(pageLevel_ + 1); });
}

// Keeps the page up to date when the building, the hall or the player's stones change.
void GuildBuildingUpgradeContent::followBuildings() {
  data_->on(GuildBuildingData::BUILDING_UPDATE_EVENT, this,
            &GuildBuildingUpgradeContent::onBuildingChange);
  if (const auto hall = player().getGuildBuildingData(GuildBuildingRef::GUILD_BUILDING_HALL))
    hall->on(GuildBuildingData::BUILDING_UPDATE_EVENT, this,
             &GuildBuildingUpgradeContent::onHallChange);
  player().on(CharacterEvent::INVENTORY_CHANGE, this,
              &GuildBuildingUpgradeContent::updateStoneSlider);
}

void GuildBuildingUpgradeContent::updatePage() {
  text("buildingIconLevelText").setText("LVL " + std::to_string(data_->level()));
  child<GuildBuildingProgressBar>("buildingProgressBar").setGuildBuildingData(data_);
  child<GuildReputationProgressBar>("reputationProgressBar")
      .setGuildPlayerData(player().guildPlayerData());
  updateStoneSlider();
  turnToLevel(pageLevel_);  // the level on display may have been unlocked
}

void GuildBuildingUpgradeContent::updateStoneSlider() {
  const std::string obstacle = obstacleTo(*data_);
  text("stoneDescText").setText(obstacle);
  for (const char* part : {"placeholderStoneSlider", "sliderLowNum", "sliderHighNum",
                           "stoneNameText", "stoneCountText"})
    child(part).setVisible(obstacle.empty());

  const double needed = std::max(data_->resourcesToNextLevel(), 0.0);  // 0 at the highest level
  const double limit = std::min<double>(player().getItemQty(stones()), needed);
  Util::setButtonText(contributeBtn(), needed > 0 ? "Contribute" : "Full");
  Util::setFittedText(text("sliderHighNum"), Util::numberFormat(limit));

  // Keep the player's choice when donations by other members change the limit.
  if (!slider_) resetStoneSlider();
  slider_->setHigh(limit);
}

void GuildBuildingUpgradeContent::resetStoneSlider() {
  const auto slider = make<Slider>(0, player().getItemQty(stones()));
  slider->on(event::change, this, [this] { chooseAmount(slider_->currentValue()); });
  slider_ = slider;
  Util::showIn(child("placeholderStoneSlider"), slider);
  chooseAmount(0);
}

void GuildBuildingUpgradeContent::chooseAmount(double amount) {
  amount_ = std::floor(amount);
  text("stoneCountText").setText(Util::numberAbbreviation(amount_, 10000));
  Util::enableButton(&contributeBtn(), amount_ > 0 && obstacleTo(*data_).empty());
}

void GuildBuildingUpgradeContent::donate() {
  if (amount_ <= 0) {
    DialogManager::showMessage(
        LangBook::lookupString("general", "donate"),
        LangBook::lookupString("guild", "contribute", "0", stones()->name()));
    return;
  }

  ask(GuildDALC::doUpgradeGuildBuilding(data_->type(), data_->level(), toInt(amount_)), this,
      &GuildBuildingUpgradeContent::onDonated,
      {.apply = [](DALCEvent& reply) { applyDonation(reply); },
       .showError = false,
       .failed = [](DALCEvent& reply) { showRefusal(reply); }});
}

void GuildBuildingUpgradeContent::onDonated() {
  resetStoneSlider();
  updateStoneSlider();
}

void GuildBuildingUpgradeContent::onBuildingChange() {
  // Show how much of the previous level is complete, even if the building has just left it.
  const GuildBuildingRef& ref = *data_->ref();
  const double gained = data_->resources() - ref.resourcesFor(previousLevel_);
  const double needed = ref.resourcesWithin(previousLevel_);
  const double progress = needed > 0 ? gained / needed : 1;
  const bool levelUp = data_->level() != previousLevel_;
  playUpgradeAnimation(levelUp, progress);

  previousLevel_ = data_->level();
  updatePage();
}

void GuildBuildingUpgradeContent::onHallChange() {
  // The hall's new level may allow donations to this building.
  const bool hasObstacle = !text("stoneDescText").text().empty();
  if (hasObstacle) updatePage();
}

// Plays a burst that is larger and brighter the closer the building is to its next level.
// `progress` is 1 when the building reaches that level.
void GuildBuildingUpgradeContent::playUpgradeAnimation(bool levelUp, double progress) {
  Clip& burst = child<Clip>("upgradeAnimation");
  if (levelUp) {
    burst.setAlpha(1);
    burst.setScale(1.5);
  } else {
    const double alpha = std::clamp(progress, 0.1, 0.7);
    burst.setAlpha(alpha);
    burst.setScale(std::max(0.25, 2 * alpha));
  }
  burst.goPlay(1);
}

// Turns to the page that describes the rewards of a level.
void GuildBuildingUpgradeContent::turnToLevel(int level) {
  pageLevel_ = std::clamp(level, 1, std::max(1, data_->ref()->maxLevel()));
  text("upgradeTitle").setText("Level " + std::to_string(pageLevel_) + " Rewards:");

  Util::setFittedText(text("upgradeDescription"), rewardsOf(*data_->ref(), pageLevel_));
  showStock();
  showLock();
}

// Shows whether the player can use the rewards of the level on display, and otherwise what unlocks
// them.
void GuildBuildingUpgradeContent::showLock() {
  // The hall's rewards are for all members, regardless of their reputation.
  const bool needsReputation = data_->type() != GuildBuildingRef::GUILD_BUILDING_HALL;
  const bool built = pageLevel_ <= data_->level();
  const bool earned = !needsReputation || pageLevel_ <= playerReputationLevel();
  const bool open = built && earned;

  for (const char* part : {"upgradeTitle", "upgradeDescription"})
    text(part).setTextColor(open ? 0xFFFFFF : lockedColor_);
  for (const char* part : {"upgradeLockBackground", "upgradeLockText", "upgradeLock"})
    child(part).setVisible(!open);

  const std::string requirement = built ? "Unlocks at Reputation " : "Unlocks at Facility ";
  text("upgradeLockText").setText(requirement + std::to_string(pageLevel_));
}

// Shows what the store sells at this level, or the building itself if it sells nothing.
void GuildBuildingUpgradeContent::showStock() {
  const auto* store = dynamic_cast<const GuildBuildingStoreRef*>(data_->ref().get());
  const ItemList stock = store ? store->items(pageLevel_) : ItemList();
  stock_->setRows(static_cast<int>(stock.size()),
                  [stock](int index) { return stockTile(*stock[index]); });

  Ref<GuildBuildingIcon> look;
  const auto upgrade = data_->ref()->upgradeLevels().lookup(pageLevel_);
  if (stock.empty() && upgrade) look = make<GuildBuildingIcon>(data_->type(), upgrade->frame);
  Util::showIn(child("placeholderLook"), look);
}

}  // namespace

GuildBuildingUpgradeWindow::GuildBuildingUpgradeWindow(const GuildBuilding& building)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSmall,
                   .title = "Upgrade " + building.buildingName(),
                   .showResources = true}) {
  closeWithoutGuild(*this);
  setContent(make<GuildBuildingUpgradeContent>(building));

  constexpr double spaceForResources = 25;
  setY(y() + spaceForResources);
}
