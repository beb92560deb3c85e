#include "ui/guild/RevampedGuildPage.h"

#include "dalcs/GuildDALC.h"
#include "es/Lists.h"
#include "model/battlefield/BattlefieldStatusCache.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildStanding.h"
#include "model/lang/LangBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildCrest.h"
#include "ui/guild/building/GuildBuilding.h"
#include "ui/guild/join/RevampedGuildJoinWindow.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/CountDownTimer.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

using namespace EsConstants;

namespace {

constexpr int GATE_ZONE = 1;  // the guild is unlocked by completing this zone's story

void takeBuildings(DALCEvent& reply) {
  eachObject(reply.esob, GUILD_BUILDINGS, GuildBuildingData::updateFromEsObject);
}

// Loads the buildings before the page opens. Otherwise the page would first show the buildings of a
// new guild.
void preload(MenuScreen& menu) {
  if (!player().guildData()) return;

  const auto store = [](DALCEvent& reply) { takeBuildings(reply); };
  ask(GuildDALC::doGetAllGuildBuildings(), &menu, store, {.loading = false, .showError = false});
}

const AtStartup registration([] {
  MenuOpeners::get().onCreate.push_back(preload);
  Art::define<GuildStoryCountdown>("GuildStoryCountdown");
  MenuOpeners::get().pages[Page::PAGE_GUILD] = [] {
    BattlefieldStatusCache::instance().init();
    return make<RevampedGuildPage>();
  };
  MenuOpeners::get().gotoBuilding = [](int type) {
    if (auto* page = dynamic_cast<RevampedGuildPage*>(MenuScreen::current()->currentPage()))
      page->gotoBuilding(type);
  };
});

bool hasPassedGate() {
  return player().zones()->wasCompleted(GATE_ZONE, ZoneDifficultyRef::TYPE_STORY);
}

Ref<DisplayObject> gateMessage() {
  const auto story = ZoneBook::lookupDifficulty(GATE_ZONE, ZoneDifficultyRef::TYPE_STORY);
  const std::string title = LangBook::lookupString("general", "guild");
  const std::string text = LangBook::lookupString("guild", "unlock", story->getLastNode()->name(),
                                                  ZoneBook::lookup(GATE_ZONE)->name());
  return make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK, title, text);
}

// Returns the window in which the player is already looking for a guild, or else a new one.
Ref<DisplayObject> joinWindow() {
  const Ref open = DialogManager::getDialogByClass<RevampedGuildJoinWindow>();
  return open ? open : make<RevampedGuildJoinWindow>();
}

void goHome() { MenuScreen::current()->setPage(Page::PAGE_HOME); }

}  // namespace

GuildStoryCountdown::GuildStoryCountdown() {
  Art::fill(*this, "GuildStoryCountdown");
  countdown_ = make<CountDownTimer>(&child<TextField>("expiresText"));
  countdown_->on(event::complete, this, [this] { dispatch(event::complete); });
  Util::onClick(joinGuildBtn(), this,
                [] { DialogManager::showDialog(make<RevampedGuildJoinWindow>()); });
}

GuildStoryCountdown::~GuildStoryCountdown() = default;

// Counts down for at least a second, so that the page doesn't reload constantly if the server is
// late.
void GuildStoryCountdown::setCountdown(double date) {
  countdown_->setCountDownTo(std::max(date, ServerPlugin::getDate() + 1000));
}

void GuildStoryCountdown::stop() {
  countdown_->stop();
  setVisible(false);
}

void GuildStoryCountdown::remove() {
  stop();
  Util::removeObject(DialogManager::getDialogByClass<RevampedGuildJoinWindow>());
  GameSprite::remove();
}

RevampedGuildPage::RevampedGuildPage() : Page(PAGE_GUILD, {.windowed = false}) {
  Art::fill(*this, "RevampedGuildPage");
  layOutScene();

  storyCountdown_ = &child<GuildStoryCountdown>("storyCountdown");
  storyCountdown_->setVisible(false);
  Util::anchor(storyCountdown_, Util::POSITION_BOTTOM_RIGHT);
  storyCountdown_->on(event::complete, this, &RevampedGuildPage::load);

  player().on(CharacterEvent::GUILD_CHANGE, this, &RevampedGuildPage::onGuildChange);
  GuildDALC::on(GuildDALCEvent::GET_ALL_BUILDINGS, this, &RevampedGuildPage::onBuildings);
  GuildDALC::on(GuildDALCEvent::GET_TREASURY_INFO, this, &RevampedGuildPage::onTreasuryInfo);
  MenuScreen::current()->on(MenuScreen::PAGE_CHANGE, this, &RevampedGuildPage::onPageChange);
}

void RevampedGuildPage::layOutScene() {
  Sprite& scene = child<Sprite>("scene");
  Util::anchor(&scene, Util::POSITION_CENTER);
  Util::coverScreen(&scene, 1);
  Util::anchor(&child("noBattlefield"), Util::POSITION_CENTER);

  // Let clicks pass through the plants in front of the buildings.
  for (int i = 0; i < scene.count(); ++i) {
    const bool isBuilding = dynamic_cast<GuildBuilding*>(scene.at(i)) != nullptr;
    if (!isBuilding) Util::disableInput(scene.at(i));
  }
}

GuildBuilding* RevampedGuildPage::building(int type) const {
  const Sprite& scene = child<Sprite>("scene");
  for (int i = 0; i < scene.count(); ++i) {
    auto* building = dynamic_cast<GuildBuilding*>(scene.at(i));
    if (building && building->type() == type) return building;
  }
  return nullptr;
}

bool RevampedGuildPage::isStoryMode() const {
  return !player().guildData() && storyStatus_ != GuildStoryGuildStatus::NOT_STARTED &&
         storyStatus_ != GuildStoryGuildStatus::EXPIRED;
}

void RevampedGuildPage::onGuildChange() {
  if (player().guildData())
    load();
  else
    MenuScreen::current()->giveUpPage();
}

void RevampedGuildPage::load() {
  const auto guild = player().guildData();
  showNameBar(guild.get());

  if (!hasPassedGate())
    block(gateMessage());
  else if (guild)
    loadBuildings(guild->guildID);
  else
    loadStoryGuild();
}

// Requests the buildings of the player's guild.
void RevampedGuildPage::loadBuildings(int guildID) {
  storyCountdown_->stop();  // members can't visit the story guild
  if (guildID != guildID_) buildingsLoaded_ = false;
  guildID_ = guildID;

  // Show the loading window only for a new guild, not when other members join or leave.
  const bool playerWaits = !buildingsLoaded_;
  const auto forgetClick = [this] { pendingBuildingID_ = NO_BUILDING; };
  const auto leaveToListener = [] {};  // onBuildings() receives every list of buildings
  ask(GuildDALC::doGetAllGuildBuildings(), this, leaveToListener,
      {.loading = playerWaits, .showError = playerWaits, .failed = forgetClick});
}

// Asks whether the player, who has no guild, may visit the story guild.
void RevampedGuildPage::loadStoryGuild() {
  guildID_ = 0;
  buildingsLoaded_ = true;  // the buildings of the story guild have no levels to load

  const auto leavePage = [] { MenuScreen::current()->giveUpPage(); };
  const bool startVisit = true;
  ask(GuildDALC::doCheckStoryGuild(startVisit), this, &RevampedGuildPage::onStoryGuild,
      {.failed = leavePage});
}

void RevampedGuildPage::showNameBar(const GuildData* guild) {
  const Sprite& bar = child<Sprite>("nameBar");
  TextField& name = bar.child<TextField>("guildNameTxt");
  bar.child("plainCrest").setVisible(!guild);

  if (guild) {
    Util::setFittedText(name, guild->name + " (" + std::to_string(guild->guildID) + ")");
    Util::showIn(bar.child("placeholderCrest"), make<GuildCrest>(guild->guildID));
  } else {
    Util::setFittedText(name, "NO " + Util::upperCase(LangBook::lookupString("general", "guild")));
  }
}

void RevampedGuildPage::onStoryGuild(DALCEvent& reply) {
  storyStatus_ = reply.esob.getInteger(GUILD_STORY_STATUS);

  storyCountdown_->stop();
  storyCountdown_->setVisible(isStoryMode());
  if (isStoryMode() && reply.esob.has(GUILD_STORY_EXPIRATION_DATE))
    storyCountdown_->setCountdown(reply.esob.getNumber(GUILD_STORY_EXPIRATION_DATE));

  finishLoading();
}

void RevampedGuildPage::onBuildings(DALCEvent& reply) {
  buildingsLoaded_ = !reply.error();
  if (!buildingsLoaded_) return;

  takeBuildings(reply);
  finishLoading();
  if (pendingBuildingID_ != NO_BUILDING) open(pendingBuildingID_);
}

void RevampedGuildPage::finishLoading() {
  const bool mustJoinGuild = !player().guildData() && !isStoryMode();
  if (mustJoinGuild && !blocking_) block(joinWindow());

  if (loadGuildRail) loadGuildRail(*this);
}

void RevampedGuildPage::gotoBuilding(int type) {
  if (type != GuildBuildingRef::GUILD_BUILDING_HALL) open(type);
}

void RevampedGuildPage::enter(GuildBuilding& building) {
  const bool needsLoading = !buildingsLoaded_;
  open(building.type());
  if (needsLoading) load();
}

// Opens a building, or remembers it until the buildings have loaded.
void RevampedGuildPage::open(int type) {
  if (!buildingsLoaded_) {
    pendingBuildingID_ = type;
    return;
  }

  pendingBuildingID_ = NO_BUILDING;
  if (GuildBuilding* found = building(type)) found->showBuilding();
}

void RevampedGuildPage::onTreasuryInfo(DALCEvent& message) {
  if (!buildingsLoaded_) return;
  if (message.error())
    DialogManager::showErrorCode(message.error());
  else
    noteTreasuryCollect(message.esob);
}

// Shows a window that the player must close before using the page. Does nothing if there already is
// such a window.
void RevampedGuildPage::block(const Ref<DisplayObject>& window) {
  if (blocking_) return;

  blocking_ = window;
  window->once(event::close, this, [this] {
    blocking_ = {};
    // Wait a frame, in case the player closed the window by opening another page.
    Loop::nextFrame(this, [this] { onUnblocked(); });
  });
  if (!window->parent()) DialogManager::showDialog(window);
}

void RevampedGuildPage::onUnblocked() {
  if (player().guildData() && hasPassedGate())
    load();
  else
    goHome();
}

// Shows a notice when the player opens the battlefield, which has no page of its own.
void RevampedGuildPage::onPageChange() {
  const int page = MenuScreen::current()->pageID();
  const bool isBattlefield = page == PAGE_BATTLEFIELD || page == PAGE_BATTLEFIELD_MAP;
  child("noBattlefield").setVisible(isBattlefield);
}
