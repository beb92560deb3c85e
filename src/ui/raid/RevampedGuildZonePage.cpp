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

class DangerRoom : public Scenery {
 public:
  DangerRoom() : Scenery("DangerRoom") {
    setPosition(321.15, 215.1);
    goStop(1);
    onFrame(289, this, [this] { goPlay(31); });
  }
};

// Returns the records, keyed by zone id. If a zone has several records, the last one is used.
std::map<int, RevampedGuildZoneTile::Records> recordsOf(const ServerObject& reply) {
  std::map<int, RevampedGuildZoneTile::Records> zones;
  eachObject(reply, GUILD_ZONE_RAIDS, [&](const ServerObject& object) {
    const auto raid = RevampedGuildRaidData::fromEsObject(object);
    if (raid && raid->raidRef()->type() == RevampedGuildRaidRef::TYPE_RAID)
      zones[raid->raidRef()->id()].raid = raid;
  });
  eachObject(reply, GUILD_ZONE_RAID_CHAR_DATAS, [&](const ServerObject& object) {
    const auto own = RevampedGuildRaidCharData::fromEsObject(object);
    for (auto& [id, zone] : zones)
      if (zone.raid->guildRaidID() == own.guildRaidID) zone.contribution = own;
  });
  eachObject(reply, GUILD_ZONE_HOLDPOINTS, [&](const ServerObject& object) {
    const auto well = RevampedGuildHoldpointData::fromEsObject(object);
    if (well && well->raidRef->type() == RevampedGuildRaidRef::TYPE_HOLD)
      zones[well->raidRef->id()].well = well;
  });
  eachObject(reply, GUILD_ZONE_CHAR_HOLDPOINTS, [&](const ServerObject& object) {
    const auto own = RevampedGuildHoldpointCharData::fromEsObject(object);
    for (auto& [id, zone] : zones)
      if (zone.well && zone.well->guildRaidID == own.guildHoldpointID) zone.collection = own;
  });
  return zones;
}

Point worldSize() {
  const ZoneWorldRef& world = *GuildZoneBook::worldRef();
  const Rect screen = Droskans::BOUNDS();
  return {std::max<double>(world.width(), screen.width),
          world.height() > 0 ? world.height() : screen.height};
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
  add(panel_).add(world_).add(scenery_);
  add(dangerRoom_);
  Util::followScreen(this, [this] { fitScreen(); });
  Droskans::PROJECT()->on(BattleEvent::BATTLE_RESET, this, &RevampedGuildZonePage::replay);

  MenuScreen::current()->add(tracker_);  // above the chat's ticker
  loadCompleted();
}

RevampedGuildZonePage::~RevampedGuildZonePage() = default;

void RevampedGuildZonePage::remove() {
  KeepAlive keep;
  Util::removeObject(tracker_);
  for (const Ref<RevampedGuildZoneTile>& tile : std::exchange(tiles_, {})) tile->remove();
  Page::remove();
}

// Loads the guild's completed raids first, because they determine which zones are unlocked.
void RevampedGuildZonePage::loadCompleted() {
  const Rect screen = Droskans::DEFAULT_BOUNDS;
  Sprite& spot = add(make<Sprite>());  // the area beside the tracker
  spot.graphics().fill(0, 0);
  spot.graphics().rect(0, 0, screen.width - GuildZoneRaidTracker::WIDTH, screen.height);
  spot.mouseEnabled = false;
  const auto take = [this, &spot](DALCEvent& reply) {
    if (reply.esob.has(GUILD_ZONE_COMPLETED_RAIDS))
      completed_ = reply.esob.getIntegers(GUILD_ZONE_COMPLETED_RAIDS);
    loadZones(spot);
  };
  Util::anchor(&ServerContent::of(spot, GuildRaidDALC::doGetUniqueCompletedGuildRaids, take),
               Util::POSITION_CENTER);
}

void RevampedGuildZonePage::loadZones(DisplayObject& spot) {
  Util::anchor(&ServerContent::of(spot, GuildRaidDALC::doGetAllGuildZoneData,
                                  [this](DALCEvent& reply) { buildTiles(reply.esob); }),
               Util::POSITION_CENTER);
}

void RevampedGuildZonePage::buildTiles(const ServerObject& reply) {
  auto records = recordsOf(reply);
  for (int id = 0; id < GuildZoneBook::size(); ++id) {
    if (const Record<RevampedGuildZoneRef> zone = GuildZoneBook::lookup(id))
      world_->add(tiles_.emplace_back(make<RevampedGuildZoneTile>(zone, *this, records[id])));
  }
  tracker_->setTiles(tiles_);
}

void RevampedGuildZonePage::fitScreen() {
  const Rect screen = Droskans::BOUNDS();
  const Point world = worldSize();
  const double scale = screen.height / world.y;
  panel_->setSize(screen.width, screen.height);
  world_->setScale(scale);
  Graphics& swipeArea = world_->graphics();
  swipeArea.clear();
  swipeArea.fill(0, 0);
  swipeArea.rect(0, 0, world.x, world.y);
  const DisplayObject& area = scenery_->child("area");
  scenery_->setScaleX(world.x / area.width());
  scenery_->setScaleY(world.y / area.height());
  scroll_->setWidth(world.x * scale);
  dangerRoom_->setScale(Droskans::SCREEN_SCALE());
}

void RevampedGuildZonePage::reveal(const RevampedGuildZoneTile& tile) {
  scroll_->moveTo(tile.x() * world_->scaleX(), (panel_->width() - GuildZoneRaidTracker::WIDTH) / 2,
                  0.6);
}

void RevampedGuildZonePage::addCompletedRaid(int zoneID) {
  if (std::ranges::count(completed_, zoneID)) return;
  completed_.push_back(zoneID);
  checkUnlocks();
}

void RevampedGuildZonePage::checkUnlocks() {
  for (const Ref<RevampedGuildZoneTile>& tile : tiles_) tile->checkUnlock();
}

void RevampedGuildZonePage::showRaidPopup(const Ref<GameSprite>& popup) {
  Util::removeObject(raidPopup_.get());
  raidPopup_ = popup;
  DialogManager::showDialog(popup);
}

void RevampedGuildZonePage::openDangerRoom() { dangerRoom_->goPlay(1); }

void RevampedGuildZonePage::replay() {
  if (!battleRef) return;
  const auto tile = std::ranges::find(tiles_, battleRef->raidID(),
                                      [](const auto& tile) { return tile->raidRef()->id(); });
  if (tile == tiles_.end()) return;
  if (GuildZonePopup* popup = (*tile)->makePopup()) popup->play(battleRef->id());
}
