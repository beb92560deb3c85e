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
  if (player().guildData())
    ask(GuildDALC::doGetAllGuildBuildings(), &menu, [](DALCEvent& reply) { takeBuildings(reply); },
        {.loading = false, .showError = false});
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
  const auto lastNode =
      ZoneBook::lookupDifficulty(GATE_ZONE, ZoneDifficultyRef::TYPE_STORY)->getLastNode();
  return make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK,
                                    LangBook::lookupString("general", "guild"),
                                    LangBook::lookupString("guild", "unlock", lastNode->name(),
                                                           ZoneBook::lookup(GATE_ZONE)->name()));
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
  Sprite& scene = child<Sprite>("scene");
  for (int i = 0; i < scene.count(); ++i)
    if (!dynamic_cast<GuildBuilding*>(scene.at(i))) Util::disableInput(scene.at(i));
  Util::anchor(&scene, Util::POSITION_CENTER);
  Util::coverScreen(&scene, 1);
  Util::anchor(&child("noBattlefield"), Util::POSITION_CENTER);

  storyCountdown_ = &child<GuildStoryCountdown>("storyCountdown");
  storyCountdown_->setVisible(false);
  Util::anchor(storyCountdown_, Util::POSITION_BOTTOM_RIGHT);
  storyCountdown_->on(event::complete, this, &RevampedGuildPage::load);

  player().on(CharacterEvent::GUILD_CHANGE, this,
              [this] { player().guildData() ? load() : MenuScreen::current()->giveUpPage(); });
  GuildDALC::on(GuildDALCEvent::GET_ALL_BUILDINGS, this, &RevampedGuildPage::onBuildings);
  GuildDALC::on(GuildDALCEvent::GET_TREASURY_INFO, this, &RevampedGuildPage::onTreasuryInfo);
  MenuScreen::current()->on(MenuScreen::PAGE_CHANGE, this, &RevampedGuildPage::onPageChange);
}

GuildBuilding* RevampedGuildPage::building(int type) const {
  const Sprite& scene = child<Sprite>("scene");
  for (int i = 0; i < scene.count(); ++i)
    if (auto* each = dynamic_cast<GuildBuilding*>(scene.at(i)); each && each->type() == type)
      return each;
  return nullptr;
}

bool RevampedGuildPage::isStoryMode() const {
  return !player().guildData() && storyStatus_ != GuildStoryGuildStatus::NOT_STARTED &&
         storyStatus_ != GuildStoryGuildStatus::EXPIRED;
}

void RevampedGuildPage::load() {
  const auto guild = player().guildData();
  showNameBar(guild.get());
  if (!hasPassedGate()) return block(gateMessage());
  if (guild) {
    storyCountdown_->stop();
    if (std::exchange(guildID_, guild->guildID) != guild->guildID) buildingsLoaded_ = false;
    // Show the loading window only for a new guild, not when other members join or leave.
    return ask(GuildDALC::doGetAllGuildBuildings(), this, [] {},
               {.loading = !buildingsLoaded_, .showError = !buildingsLoaded_, .failed = [this] {
                  pendingBuildingID_ = NO_BUILDING;
                }});
  }
  guildID_ = 0;
  buildingsLoaded_ = true;
  // Return to the home page if this fails.
  ask(GuildDALC::doCheckStoryGuild(true), this, &RevampedGuildPage::onStoryGuild,
      {.failed = [] { MenuScreen::current()->giveUpPage(); }});
}

void RevampedGuildPage::showNameBar(const GuildData* guild) {
  const Sprite& bar = child<Sprite>("nameBar");
  Util::setFittedText(bar.child<TextField>("guildNameTxt"),
                      guild ? guild->name + " (" + std::to_string(guild->guildID) + ")"
                            : "NO " + Util::upperCase(LangBook::lookupString("general", "guild")));
  bar.child("plainCrest").setVisible(!guild);
  if (guild) Util::showIn(bar.child("placeholderCrest"), make<GuildCrest>(guild->guildID));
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
  open(pendingBuildingID_);
}

// Asks a player without a guild to join one. Reuses the join window if it is already open.
void RevampedGuildPage::finishLoading() {
  if (!player().guildData() && !isStoryMode() && !blocking_) {
    const Ref open = DialogManager::getDialogByClass<RevampedGuildJoinWindow>();
    block(open ? open : make<RevampedGuildJoinWindow>());
  }
  if (loadGuildRail) loadGuildRail(*this);
}

void RevampedGuildPage::gotoBuilding(int type) {
  if (type != GuildBuildingRef::GUILD_BUILDING_HALL) open(type);
}

void RevampedGuildPage::enter(GuildBuilding& building) {
  const bool ask = !buildingsLoaded_;
  open(building.type());
  if (ask) load();
}

void RevampedGuildPage::open(int type) {
  pendingBuildingID_ = type;
  if (!buildingsLoaded_) return;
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

// Waits a frame after the window has closed, in case the player closed it by opening another page.
void RevampedGuildPage::block(const Ref<DisplayObject>& window) {
  if (blocking_) return;
  blocking_ = window;
  window->once(event::close, this, [this] {
    blocking_ = {};
    Loop::nextFrame(this, [this] { onUnblocked(); });
  });
  if (!window->parent()) DialogManager::showDialog(window);
}

void RevampedGuildPage::onUnblocked() {
  player().guildData() && hasPassedGate() ? load() : goHome();
}

// Shows a notice when the player opens the battlefield, which has no page of its own.
void RevampedGuildPage::onPageChange() {
  const int shown = MenuScreen::current()->pageID();
  child("noBattlefield").setVisible(shown == PAGE_BATTLEFIELD || shown == PAGE_BATTLEFIELD_MAP);
}
