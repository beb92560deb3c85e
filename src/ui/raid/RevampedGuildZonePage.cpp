#include "ui/raid/RevampedGuildZonePage.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/GuildRaidDALC.h"
#include "es/Lists.h"
#include "events/battle/BattleEvent.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "model/zone/ZoneBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/raid/GuildZonePopup.h"
#include "ui/raid/GuildZoneRaidTracker.h"
#include "ui/raid/RevampedGuildZoneTile.h"
#include "ui/utility/Layout.h"
#include "ui/utility/MapScroll.h"
#include "ui/utility/Panel.h"
#include "ui/utility/ServerContent.h"

using namespace EsConstants;

namespace {

const AtStartup registration([] {
  MenuOpeners::get().pages[Page::PAGE_GUILD_ZONE] = [] { return make<RevampedGuildZonePage>(); };
  // A message may link to this page even if the player isn't in a guild.
  MenuOpeners::get().gates[Page::PAGE_GUILD_ZONE] = [] {
    if (player().guildData()) return true;
    DialogManager::showError(LangBook::lookupString("error", "job_guild_task"));
    return false;
  };
});

// A clip that ignores the mouse pointer, to avoid slow hit tests.
class Scenery : public Clip {
 public:
  explicit Scenery(std::string_view symbol) { Art::fill(*this, symbol); }

 protected:
  DisplayObject* pointerTarget(Point) override { return nullptr; }
};

// A red glow that swells once and then keeps pulsing.
class DangerRoom : public Scenery {
 public:
  static constexpr int START = 1, PULSE = 31, END = 289;  // frames

  DangerRoom() : Scenery("DangerRoom") {
    setPosition(321.15, 215.1);
    goStop(START);
    onFrame(END, this, [this] { goPlay(PULSE); });
  }
};

// Makes an empty sprite this large without drawing anything visible.
void setEmptyArea(Sprite& sprite, double width, double height) {
  constexpr Color black = 0;
  constexpr double transparent = 0;
  Graphics& area = sprite.graphics();
  area.clear();
  area.fill(black, transparent);
  area.rect(0, 0, width, height);
}

using ZoneRecords = std::map<int, RevampedGuildZoneTile::Records>;  // keyed by zone id

// Adds the guild's raids, and then the player's contributions to them.
void readRaids(const ServerObject& reply, ZoneRecords& zones) {
  eachObject(reply, GUILD_ZONE_RAIDS, [&](const ServerObject& object) {
    const auto raid = RevampedGuildRaidData::fromEsObject(object);
    if (raid && raid->raidRef()->type() == RevampedGuildRaidRef::TYPE_RAID)
      zones[raid->raidRef()->id()].raid = raid;
  });
  eachObject(reply, GUILD_ZONE_RAID_CHAR_DATAS, [&](const ServerObject& object) {
    const auto contribution = RevampedGuildRaidCharData::fromEsObject(object);
    for (auto& [id, zone] : zones) {
      const bool isSameRaid = zone.raid && zone.raid->guildRaidID() == contribution.guildRaidID;
      if (isSameRaid) zone.contribution = contribution;
    }
  });
}

// Adds the guild's spirit wells, and then the times when the player last collected from them.
void readWells(const ServerObject& reply, ZoneRecords& zones) {
  eachObject(reply, GUILD_ZONE_HOLDPOINTS, [&](const ServerObject& object) {
    const auto well = RevampedGuildHoldpointData::fromEsObject(object);
    if (well && well->raidRef->type() == RevampedGuildRaidRef::TYPE_HOLD)
      zones[well->raidRef->id()].well = well;
  });
  eachObject(reply, GUILD_ZONE_CHAR_HOLDPOINTS, [&](const ServerObject& object) {
    const auto collection = RevampedGuildHoldpointCharData::fromEsObject(object);
    for (auto& [id, zone] : zones) {
      const bool isSameWell = zone.well && zone.well->guildRaidID == collection.guildHoldpointID;
      if (isSameWell) zone.collection = collection;
    }
  });
}

Point worldSize() {
  const ZoneWorldRef& world = *GuildZoneBook::worldRef();
  const Rect screen = Droskans::BOUNDS();
  const double width = std::max<double>(world.width(), screen.width);
  const double height = world.height() > 0 ? world.height() : screen.height;
  return {width, height};
}

}  // namespace

RevampedGuildZonePage::RevampedGuildZonePage()
    : Page(PAGE_GUILD_ZONE, {.windowed = false}),
      panel_(make<Panel>(Panel::UNCLIPPED)),
      world_(make<Sprite>()),
      scenery_(make<Scenery>("GuildZoneScenery")),
      scroll_(make<MapScroll>(*panel_)),
      dangerRoom_(make<DangerRoom>()),
      tracker_(make<GuildZoneRaidTracker>()) {
  add(panel_);
  panel_->add(world_);
  world_->add(scenery_);
  add(dangerRoom_);
  Util::followScreen(this, [this] { fitScreen(); });
  Droskans::PROJECT()->on(BattleEvent::BATTLE_RESET, this, &RevampedGuildZonePage::replay);

  MenuScreen::current()->add(tracker_);  // above the chat's ticker
  loadCompletedRaids();                  // continues with loadZones()
}

RevampedGuildZonePage::~RevampedGuildZonePage() = default;

void RevampedGuildZonePage::remove() {
  KeepAlive keep;
  Util::removeObject(tracker_);
  for (const Ref<RevampedGuildZoneTile>& tile : std::exchange(tiles_, {})) tile->remove();
  Page::remove();
}

// Loads the guild's completed raids first, because they determine which zones are unlocked.
void RevampedGuildZonePage::loadCompletedRaids() {
  Sprite& loadingArea = addLoadingArea();
  const auto take = [this, &loadingArea](DALCEvent& reply) {
    if (reply.esob.has(GUILD_ZONE_COMPLETED_RAIDS))
      completed_ = reply.esob.getIntegers(GUILD_ZONE_COMPLETED_RAIDS);
    loadZones(loadingArea);
  };
  ServerContent& loading =
      ServerContent::of(loadingArea, GuildRaidDALC::doGetUniqueCompletedGuildRaids, take);
  Util::anchor(&loading, Util::POSITION_CENTER);
}

void RevampedGuildZonePage::loadZones(DisplayObject& loadingArea) {
  const auto take = [this](DALCEvent& reply) { buildTiles(reply.esob); };
  ServerContent& loading =
      ServerContent::of(loadingArea, GuildRaidDALC::doGetAllGuildZoneData, take);
  Util::anchor(&loading, Util::POSITION_CENTER);
}

// Adds the area in which the loading circle appears. It leaves out the tracker.
Sprite& RevampedGuildZonePage::addLoadingArea() {
  const Rect screen = Droskans::DEFAULT_BOUNDS;
  Sprite& area = add(make<Sprite>());
  setEmptyArea(area, screen.width - GuildZoneRaidTracker::WIDTH, screen.height);
  area.mouseEnabled = false;
  return area;
}

void RevampedGuildZonePage::buildTiles(const ServerObject& reply) {
  ZoneRecords records;
  readRaids(reply, records);
  readWells(reply, records);

  for (int id = 0; id < GuildZoneBook::size(); ++id) {
    const Record<RevampedGuildZoneRef> zone = GuildZoneBook::lookup(id);
    if (!zone) continue;
    const auto tile = make<RevampedGuildZoneTile>(zone, *this, records[id]);
    tiles_.push_back(tile);
    world_->add(tile);
  }
  tracker_->setTiles(tiles_);
}

// Scales the map to the height of the screen.
void RevampedGuildZonePage::fitScreen() {
  const Rect screen = Droskans::BOUNDS();
  const Point world = worldSize();
  const double scale = screen.height / world.y;
  panel_->setSize(screen.width, screen.height);
  world_->setScale(scale);
  scroll_->setWidth(world.x * scale);
  dangerRoom_->setScale(Droskans::SCREEN_SCALE());

  setEmptyArea(*world_, world.x, world.y);  // lets the player swipe anywhere on the map

  const DisplayObject& area = scenery_->child("area");
  scenery_->setScaleX(world.x / area.width());
  scenery_->setScaleY(world.y / area.height());
}

void RevampedGuildZonePage::reveal(const RevampedGuildZoneTile& tile) {
  const double tileX = tile.x() * world_->scaleX();
  const double centerBesideTracker = (panel_->width() - GuildZoneRaidTracker::WIDTH) / 2;
  constexpr double seconds = 0.6;
  scroll_->moveTo(tileX, centerBesideTracker, seconds);
}

void RevampedGuildZonePage::addCompletedRaid(int zoneID) {
  const bool isKnown = std::ranges::count(completed_, zoneID) > 0;
  if (isKnown) return;
  completed_.push_back(zoneID);
  for (const Ref<RevampedGuildZoneTile>& tile : tiles_) tile->checkUnlock();
}

void RevampedGuildZonePage::showRaidPopup(const Ref<GameSprite>& popup) {
  Util::removeObject(raidPopup_.get());
  raidPopup_ = popup;
  DialogManager::showDialog(popup);
}

void RevampedGuildZonePage::openDangerRoom() { dangerRoom_->goPlay(DangerRoom::START); }

// Starts the latest battle again.
void RevampedGuildZonePage::replay() {
  if (!battleRef) return;
  const auto zoneOf = [](const auto& tile) { return tile->raidRef()->id(); };
  const auto tile = std::ranges::find(tiles_, battleRef->raidID(), zoneOf);
  if (tile == tiles_.end()) return;

  // Like a click on the tile, this collects the loot of a spirit well instead of opening a popup.
  GuildZonePopup* popup = (*tile)->makePopup();
  if (popup) popup->play(battleRef->id());
}
