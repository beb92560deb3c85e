/*
 * Draws the guild's buildings, opens what each one leads to and makes those that need attention
 * glow. A table indexed by type supplies the symbol, name, guest access and glow condition, and
 * each symbol is registered so that artwork containing it creates the right building. The player's
 * records drive the display: the level selects the picture's frame, and guild or building updates
 * check the glow again. A click is first checked for access and then goes through the guild page,
 * which may have to load the buildings before it calls showBuilding(), or straight there without
 * such a page.
 */
#include "ui/guild/building/GuildBuilding.h"

#include "dalcs/GuildDALC.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/RevampedGuildPage.h"
#include "ui/guild/building/BattlefieldEntry.h"
#include "ui/guild/building/GuildBuildingUpgradeWindow.h"
#include "ui/guild/building/GuildBuildingWindow.h"
#include "ui/guild/building/RefreshShopStoreWindow.h"
#include "ui/guild/options/GuildApplicationsWindow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

using Guild = const GuildData&;
using Member = const GuildPlayerData&;

bool hasGold(Guild, Member member) { return member.canCollectFromTreasury(); }
// Equal times mean that the announcement has been read. GuildPushes sets the last-seen time a
// second before the update time when the text changes, which makes this true.
bool hasNews(Guild guild, Member member) {
  return member.lastAnnouncementSeen < guild.announcementUpdate_DtTm;
}
bool hasApplications(Guild guild, Member) {
  return guild.numApplications > 0 && playerMay(GuildRankData::PERMISSION_INVITATIONS);
}

struct Kind {
  const char *symbol, *name;
  // If true, players without a guild can open the building too.
  bool openToGuests = false;
  // Returns whether the building needs the player's attention. Null if it never does.
  bool (*glows)(Guild, Member) = nullptr;
};

// Indexed by the building's type.
constexpr Kind kinds[GuildBuilding::COUNT] = {
    {.symbol = "GuildHall", .name = "Command Center"},
    {.symbol = "GuildTraining", .name = "Training R&D", .openToGuests = true},
    {.symbol = "GuildTrading", .name = "Acquisitions", .openToGuests = true},
    {.symbol = "GuildTreasury", .name = "Vault", .openToGuests = true, .glows = hasGold},
    {.symbol = "GuildBattlefield", .name = "Battlefield"},
    {.symbol = "GuildPortal", .name = "Risk Room"},
    {.symbol = "GuildAnnouncements", .name = "Messages", .glows = hasNews},
    {.symbol = "GuildApplications", .name = "Applications", .glows = hasApplications},
};

const AtStartup registration([] {
  // `type` is captured by value, so that each symbol keeps its own number after the loop has moved
  // on.
  for (int type = 0; type < GuildBuilding::COUNT; ++type)
    Art::define(kinds[type].symbol, [type] { return make<GuildBuilding>(type); });
});

constexpr double BOTTOM = 8;  // lower edge of a building, below its origin
constexpr Util::GlowLook BADGE{.strength = 5};

// Removes the pictures of other levels, because hidden children count towards a sprite's bounds.
void keepOnlyShown(Sprite& picture) {
  // Go backwards, so that detaching a child doesn't shift the ones still to be visited.
  for (int i = picture.count() - 1; i >= 0; --i)
    if (!picture.at(i)->visible()) picture.at(i)->detach();
}

}  // namespace

GuildBuilding::GuildBuilding(int type) : ref_(GuildBuildingBook::lookup(type)) {
  Art::fill(*this, kinds[type].symbol);
  // Measure the hitbox, because the picture contains the drawings for all levels.
  box_ = hitbox().bounds(this);
  const double top = box_.y;
  // The top stays and the lower edge moves to BOTTOM: with a top of -120, the height becomes 8 +
  // 120 = 128.
  box_.height = BOTTOM - top;
  // This frame stays if there is no player or no record of the building.
  picture().goStop(1);
  child<TextField>("nameTxt").setText(Util::upperCase(buildingName()));
  makeHitboxClickable();

  const bool isPreview = !Character::current();  // tools show the artwork without a player
  if (!isPreview) followPlayer();
}

// Lets the hitbox take the clicks for the whole building, while the sprite itself and its other
// children ignore the mouse. The hitbox is transparent rather than invisible, so that it still
// receives input, and the picture shows the press feedback in its place.
void GuildBuilding::makeHitboxClickable() {
  mouseEnabled = false;
  for (int i = 0; i < count(); ++i) Util::enableInput(at(i), at(i) == &hitbox());

  hitbox().setAlpha(0);
  hitbox().handCursor = true;
  Util::addPressFeedback(&hitbox(), {.over = 18, .down = -12, .scale = 0.98}, &picture());
  hitbox().on(event::click, this, &GuildBuilding::onClick);
}

// Keeps the building's picture and glow up to date.
void GuildBuilding::followPlayer() {
  // This record is only replaced when the player leaves the guild, which closes the page.
  data_ = player().getGuildBuildingData(type());
  if (data_) {
    // Show the present level now, because the event reports only later updates.
    setBuildingToLevel(data_->level());
    data_->on(GuildBuildingData::BUILDING_UPDATE_EVENT, this, [this] {
      // A new frame removes the glow, so checkBadge() has to come second to put it back.
      setBuildingToLevel(data_->level());
      checkBadge();
    });
  }

  // Wait for the stage instead of checking right here, because makeDummy() can set `dummy_` only
  // after the constructor has finished.
  once(event::toStage, this, &GuildBuilding::checkBadge);
  player().on(CharacterEvent::GUILD_CHANGE, this, &GuildBuilding::checkBadge);
  if (type() == GuildBuildingRef::GUILD_BUILDING_ANNOUNCEMENTS)
    GuildDALC::on(GuildDALCEvent::SET_LAST_SEEN, this, &GuildBuilding::onAnnouncementsSeen);
}

void GuildBuilding::onAnnouncementsSeen() {
  const auto guild = player().guildData();
  const auto member = player().guildPlayerData();
  // If the clock says 9000 and the update time is 9400, storing 9000 would leave the announcement
  // unread, so 9400 is stored.
  if (guild && member) {
    // Use the later time, because the client's clock may be slightly behind.
    member->lastAnnouncementSeen =
        std::max(ServerPlugin::getDate(), guild->announcementUpdate_DtTm);
  }
  checkBadge();
}

std::string GuildBuilding::buildingName() const { return kinds[type()].name; }

Clip& GuildBuilding::picture() const { return child<Clip>("picture"); }

void GuildBuilding::setBuildingToLevel(int level) {
  const auto upgrade = ref_->upgradeLevels().lookup(level);
  // Returning early for an unchanged frame also keeps the glow, which would otherwise have to be
  // set again.
  if (!upgrade || upgrade->frame == picture().frame()) return;
  picture().goStop(upgrade->frame);
  Util::removeGlow(&picture());  // the glow still has the old outline
}

void GuildBuilding::checkBadge() {
  const auto glows = kinds[type()].glows;
  // Kinds without a condition never glow, and neither do dummies.
  if (!glows || dummy_) return;

  const auto guild = player().guildData();
  const auto member = player().guildPlayerData();
  if (guild && member) Util::setGlow(&picture(), glows(*guild, *member), BADGE);
}

void GuildBuilding::onClick() {
  AudioManager::playClick();

  // Guests get past this check only for kinds that are open to them. The page then receives the
  // click, because it can remember the building until the levels have loaded.
  const bool isAllowed = player().guildData() || kinds[type()].openToGuests;
  auto* page = getParentClass<RevampedGuildPage>();
  if (!isAllowed)
    onClickNotInGuild();
  else if (page)
    page->enter(*this);
  else
    showBuilding();
}

void GuildBuilding::onClickNotInGuild() {
  const auto* page = getParentClass<RevampedGuildPage>();
  const bool isGuest = page && page->isStoryMode();
  if (isGuest)
    turnGuestAway(*this);
  else
    DialogManager::showError(LangBook::lookupString("error", "guild_building", buildingName()));
}

// Checks neither access nor whether the buildings have loaded: onClick() does the first, and the
// guild page's open() the second.
void GuildBuilding::showBuilding() {
  const auto openStore = [this](const std::string& title) {
    DialogManager::showDialog(make<RefreshShopStoreWindow>(title, *this));
  };
  switch (type()) {
    case GuildBuildingRef::GUILD_BUILDING_HALL:
      return openGuildHall(*this);
    case GuildBuildingRef::GUILD_BUILDING_TRAINING:
      return openStore(LangBook::lookupString("title", "training_grounds"));
    case GuildBuildingRef::GUILD_BUILDING_TRADING:
      return openStore(LangBook::lookupString("title", "trading_post"));
    case GuildBuildingRef::GUILD_BUILDING_TREASURY:
      return openGuildTreasury(*this);
    case GuildBuildingRef::GUILD_BUILDING_BATTLEFIELD:
      return openBattlefield();
    case GuildBuildingRef::GUILD_BUILDING_PORTAL:
      return MenuScreen::current()->setPage(Page::PAGE_GUILD_ZONE);
    case GuildBuildingRef::GUILD_BUILDING_ANNOUNCEMENTS:
      return openGuildAnnouncements();
    case GuildBuildingRef::GUILD_BUILDING_APPLICATIONS:
      return DialogManager::showDialog(make<GuildApplicationsWindow>());
  }
}

void GuildBuilding::onClickUpgrade() {
  // Without a record there is no level to upgrade, so the click does nothing.
  if (data_) DialogManager::showDialog(make<GuildBuildingUpgradeWindow>(*this));
}

Ref<Sprite> GuildBuilding::makeLabel() const {
  const Ref<Sprite> label = Art::create("GuildBuildingLabel");
  label->child<TextField>("nameTxt").setText(Util::upperCase(buildingName()));
  Util::disableInput(label);
  return label;
}

// Makes a second building of the same type that shows only its picture and takes no input. It
// still follows the player's record, so its picture changes with the level. `dummy_` must be set
// before the copy reaches the stage, where the first glow check takes place.
Ref<GuildBuilding> GuildBuilding::makeDummy() const {
  const auto dummy = make<GuildBuilding>(type());
  dummy->dummy_ = true;
  Util::disableInput(dummy);

  for (int i = 0; i < dummy->count(); ++i) {
    DisplayObject* part = dummy->at(i);
    part->setVisible(part == &dummy->picture());
  }
  return dummy;
}

GuildBuildingIcon::GuildBuildingIcon(int type, int frame) {
  // The artwork is unpacked into a temporary sprite, from which only the picture moves to this
  // icon. The name and the hitbox are left behind, and nothing here follows the player's level.
  const auto building = make<Sprite>();
  Art::fill(*building, kinds[type].symbol);
  Clip& picture = add(Ref(&building->child<Clip>("picture")));
  picture.goStop(frame);
  picture.stopAll();
  // This must come after the frame is chosen, because the frame decides which drawings are visible
  // and therefore kept.
  keepOnlyShown(picture);
}
