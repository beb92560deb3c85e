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
  const auto hall = player().getGuildBuildingData(GuildBuildingRef::GUILD_BUILDING_HALL);
  if (building.resourcesToNextLevel() <= 0)
    return "This building is already at the maximum level it can reach.";
  if (hall && hall->type() != building.type() && hall->level() <= building.level())
    return "You need to upgrade your league's Command Center to a higher level before you can "
           "upgrade this facility.";
  if (player().getItemQty(stones()) <= 0)
    return "You need to collect more " + stones()->name() +
           " in order to contribute to this facility.";
  return "";
}

void applyDonation(DALCEvent& reply) {
  const auto taken = static_cast<double>(reply.esob.getLong(GUILD_BUILDING_RESOURCES));
  const ServerObject& building = reply.esob.getObject(GUILD_BUILDING);
  player().removeItem(*make<ItemData>(stones(), toInt(taken)));
  if (const auto member = player().guildPlayerData()) member->resourcesDonated += taken;
  GuildBuildingData::updateFromEsObject(building);
  GameAnalytics::track(GameAnalyticsEventIDs::UPGRADE_BUILDING,
                       {{"buildingType", building.getInteger(GUILD_BUILDING_TYPE)},
                        {"buildingLevel", building.getInteger(GUILD_BUILDING_LEVEL)},
                        {"buildingResources", building.getNumber(GUILD_BUILDING_RESOURCES)}});
}

void showRefusal(DALCEvent& reply) {
  const int code = reply.error();
  const bool stale = code == ErrorCode::STALE_CLIENT_DATA;
  if (!stale && code != ErrorCode::GUILD_NEED_UPGRADE_HALL) {
    DialogManager::showErrorCode(code, {.closeApp = code != ErrorCode::NOT_ENOUGH_GUILD_RESOURCES});
    return;
  }
  if (stale)
    DialogManager::showError(LangBook::lookupString("error", "building_upgraded"));
  else
    DialogManager::showErrorCode(code);
  GuildDALC::doGetAllGuildBuildings();
}

class GuildBuildingUpgradeContent : public GameSprite {
 public:
  explicit GuildBuildingUpgradeContent(const GuildBuilding& building);

 private:
  TextField& text(const char* name) const { return child<TextField>(name); }
  StateButton& contributeBtn() const { return child<StateButton>("contributeBtn"); }

  void updatePage();
  void updateStoneSlider();
  void resetStoneSlider();
  void chooseAmount(double amount);
  void donate();
  void onBuildingChange();
  void playUpgradeAnimation(bool levelUp, double ratio);
  void updateDescriptions(int level);
  void showStock();

  const Ref<GuildBuildingData> data_;
  int previousLevel_, pageLevel_ = 1;
  double amount_ = 0;
  RowList* stock_;
  Slider* slider_ = nullptr;
  Color lockedColor_;
};

GuildBuildingUpgradeContent::GuildBuildingUpgradeContent(const GuildBuilding& building)
    : data_(building.data()), previousLevel_(data_->level()) {
  Art::fill(*this, "GuildBuildingUpgradeContent");
  lockedColor_ = text("upgradeTitle").format().color;
  Util::showIn(child("placeholderBuilding"), building.makeDummy());
  Util::showPicture(child("placeholderCurrency"), stones()->thumbnail());
  Util::setFittedText(text("stoneNameText"), stones()->name());
  stock_ = &RowList::in(child("placeholderUpgradeItems"),
                        {.pitch = 72.5, .horizontal = true, .centered = true});
  Clip& burst = child<Clip>("upgradeAnimation");
  burst.goStop(burst.frames());
  burst.onFrame(burst.frames(), this, [&burst] { burst.stop(); });

  Util::onClick(contributeBtn(), this, &GuildBuildingUpgradeContent::donate);
  Util::onClick(child("leftArrow"), this, [this] { updateDescriptions(pageLevel_ - 1); });
  Util::onClick(child("rightArrow"), this, [this] { updateDescriptions(pageLevel_ + 1); });
  data_->on(GuildBuildingData::BUILDING_UPDATE_EVENT, this,
            &GuildBuildingUpgradeContent::onBuildingChange);
  if (const auto hall = player().getGuildBuildingData(GuildBuildingRef::GUILD_BUILDING_HALL))
    hall->on(GuildBuildingData::BUILDING_UPDATE_EVENT, this, [this] {
      // The hall's new level may allow donations to this building.
      if (!text("stoneDescText").text().empty()) updatePage();
    });
  player().on(CharacterEvent::INVENTORY_CHANGE, this, [this] { updateStoneSlider(); });
  pageLevel_ = data_->level() + 1;
  updatePage();
}

void GuildBuildingUpgradeContent::updatePage() {
  text("buildingIconLevelText").setText("LVL " + std::to_string(data_->level()));
  child<GuildBuildingProgressBar>("buildingProgressBar").setGuildBuildingData(data_);
  child<GuildReputationProgressBar>("reputationProgressBar")
      .setGuildPlayerData(player().guildPlayerData());
  updateStoneSlider();
  updateDescriptions(pageLevel_);  // the level on display may have been unlocked
}

void GuildBuildingUpgradeContent::updateStoneSlider() {
  const std::string obstacle = obstacleTo(*data_);
  const double needed = data_->resourcesToNextLevel();
  const double limit = std::min<double>(player().getItemQty(stones()), needed);
  text("stoneDescText").setText(obstacle);
  Util::setButtonText(contributeBtn(), needed > 0 ? "Contribute" : "Full");
  for (const char* part : {"placeholderStoneSlider", "sliderLowNum", "sliderHighNum",
                           "stoneNameText", "stoneCountText"})
    child(part).setVisible(obstacle.empty());
  Util::setFittedText(text("sliderHighNum"), Util::numberFormat(limit));

  if (!slider_) resetStoneSlider();
  // Keep the player's choice when donations by other members change the limit.
  slider_->setHigh(std::max(limit, 0.0));
}

void GuildBuildingUpgradeContent::resetStoneSlider() {
  const auto slider = make<Slider>(0, std::max(0, player().getItemQty(stones())));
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
  if (amount_ <= 0)
    return DialogManager::showMessage(
        LangBook::lookupString("general", "donate"),
        LangBook::lookupString("guild", "contribute", "0", stones()->name()));
  const auto done = [this] {
    resetStoneSlider();
    updateStoneSlider();
  };
  ask(GuildDALC::doUpgradeGuildBuilding(data_->type(), data_->level(), toInt(amount_)), this, done,
      {.apply = [](DALCEvent& reply) { applyDonation(reply); },
       .showError = false,
       .failed = [](DALCEvent& reply) { showRefusal(reply); }});
}

void GuildBuildingUpgradeContent::onBuildingChange() {
  const GuildBuildingRef& ref = *data_->ref();
  const double span = ref.resourcesWithin(previousLevel_);
  playUpgradeAnimation(
      data_->level() != previousLevel_,
      span > 0 ? (data_->resources() - ref.resourcesFor(previousLevel_)) / span : 1);
  previousLevel_ = data_->level();
  updatePage();
}

// Plays a burst that is larger and brighter the closer the building is to its next level.
void GuildBuildingUpgradeContent::playUpgradeAnimation(bool levelUp, double ratio) {
  Clip& burst = child<Clip>("upgradeAnimation");
  burst.setAlpha(levelUp ? 1 : std::clamp(ratio, 0.1, 0.7));
  burst.setScale(levelUp ? 1.5 : std::max(0.25, 2 * burst.alpha()));
  burst.goPlay(1);
}

void GuildBuildingUpgradeContent::updateDescriptions(int level) {
  pageLevel_ = std::clamp(level, 1, std::max(1, data_->ref()->maxLevel()));
  const std::string number = std::to_string(pageLevel_);
  std::string messages;
  if (const auto upgrade = data_->ref()->upgradeLevels().lookup(pageLevel_))
    for (const std::string& message : upgrade->messages)
      messages += (messages.empty() ? "" : "\n") + message;
  text("upgradeTitle").setText("Level " + number + " Rewards:");
  Util::setFittedText(text("upgradeDescription"), messages);
  showStock();

  // The hall's rewards are for all members, regardless of their reputation.
  const bool forAll = data_->type() == GuildBuildingRef::GUILD_BUILDING_HALL;
  const bool open =
      pageLevel_ <= data_->level() && (forAll || pageLevel_ <= playerReputationLevel());
  for (const char* part : {"upgradeTitle", "upgradeDescription"})
    text(part).setTextColor(open ? 0xFFFFFF : lockedColor_);
  for (const char* part : {"upgradeLockBackground", "upgradeLockText", "upgradeLock"})
    child(part).setVisible(!open);
  text("upgradeLockText")
      .setText((data_->level() < pageLevel_ ? "Unlocks at Facility " : "Unlocks at Reputation ") +
               number);
}

// Shows what the store sells at this level, or the building itself if it isn't a store.
void GuildBuildingUpgradeContent::showStock() {
  const auto* store = dynamic_cast<const GuildBuildingStoreRef*>(data_->ref().get());
  const ItemList stock = store ? store->items(pageLevel_) : ItemList{};
  const auto upgrade = data_->ref()->upgradeLevels().lookup(pageLevel_);
  stock_->setRows(static_cast<int>(stock.size()), [stock](int index) {
    const auto tile = make<ItemThumbnail>(stock[index]->itemRef(), stock[index]->qty());
    if (stock[index]->qty() > 1)
      tile->child<TextField>("qtyTxt").setText("x" + Util::numberFormat(stock[index]->qty()));
    inspectOnClick(*tile, stock[index]->itemRef());
    return tile;
  });
  Util::showIn(
      child("placeholderLook"),
      stock.empty() && upgrade ? make<GuildBuildingIcon>(data_->type(), upgrade->frame) : nullptr);
}

}  // namespace

GuildBuildingUpgradeWindow::GuildBuildingUpgradeWindow(const GuildBuilding& building)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelSmall,
                   .title = "Upgrade " + building.buildingName(),
                   .showResources = true}) {
  constexpr double belowResources = 25;
  closeWithoutGuild(*this);
  setContent(make<GuildBuildingUpgradeContent>(building));
  setY(y() + belowResources);
}
