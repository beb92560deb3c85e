/*
 * Rebuilds the static data in one pass. build() unpacks the message into XMLBook and then runs the
 * init functions one after another in the order of a fixed table. That order matters because
 * records look up others while they are being constructed: BattlefieldUnitBook needs PetBook, and
 * BattlefieldEventBook needs BattlefieldAreaBook. A catalogue placed above one that it uses would
 * find nothing there on the first build, and outdated records on later ones.
 */
#include "model/book/Catalogues.h"

#include "model/achievements/AchievementBook.h"
#include "model/arena/ArenaEventBook.h"
#include "model/arena/ArenaGuildEventBook.h"
#include "model/assets/AssetURL.h"
#include "model/audio/SoundBook.h"
#include "model/battlefield/BattlefieldAreaBook.h"
#include "model/battlefield/BattlefieldEventBook.h"
#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/bosspvp/BossPvPEventBook.h"
#include "model/bundles/BundleBook.h"
#include "model/daily/DailyBook.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/dialog/DialogBook.h"
#include "model/equipment/EquipmentBook.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/event/EventInfoBook.h"
#include "model/filter/Filter.h"
#include "model/gem/GemBook.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildFountainBook.h"
#include "model/guild/GuildReputationBook.h"
#include "model/home/HomePageBook.h"
#include "model/item/ConsumableBook.h"
#include "model/item/CraftBook.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/GrabBagBook.h"
#include "model/item/LootBook.h"
#include "model/item/MaterialBook.h"
#include "model/item/ServiceBook.h"
#include "model/item/ShardBook.h"
#include "model/item/SkinBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/job/JobBook.h"
#include "model/location/LocationBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollectionBook.h"
#include "model/pet/PetRankBook.h"
#include "model/pet/PetTypeBook.h"
#include "model/pvp/PvPEventBook.h"
#include "model/raid/GuildZoneBook.h"
#include "model/rarity/RarityBook.h"
#include "model/shop/ShopBook.h"
#include "model/skill/SkillBook.h"
#include "model/social/SocialBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/starterPack/StarterPackBook.h"
#include "model/supersonic/VideoOfferBook.h"
#include "model/variable/VariableBook.h"
#include "model/vip/VIPBook.h"
#include "model/xml/XMLBook.h"
#include "model/zone/ZoneBook.h"

namespace {

// Each catalogue may only use the catalogues above it.
constexpr void (*const order[])() = {
    VariableBook::init,
    SoundBook::init,
    RarityBook::init,
    PetTypeBook::init,
    SkillBook::init,
    GemBook::init,
    EquipmentBook::init,
    EquipmentSetBook::init,
    MaterialBook::init,
    CurrencyBook::init,
    PetBook::init,
    BattlefieldUnitBook::init,
    ShardBook::init,
    ServiceBook::init,
    ConsumableBook::init,
    SkinBook::init,
    ElementalBoostBook::init,
    GuildFountainBook::init,
    StarterPackBook::init,
    TimedModifierBook::init,
    LootBook::init,
    GrabBagBook::init,
    PetRankBook::init,
    PetCollectionBook::init,
    DialogBook::init,
    ZoneBook::init,
    GuildZoneBook::init,
    CraftBook::init,
    PvPEventBook::init,
    BattlefieldAreaBook::init,
    BattlefieldEventBook::init,
    BossPvPEventBook::init,
    ArenaEventBook::init,
    ArenaGuildEventBook::init,
    DailyDungeonEventBook::init,
    EventInfoBook::init,
    FilterBook::init,
    JobBook::init,
    AchievementBook::init,
    ShopBook::init,
    DailyBook::init,
    GuildReputationBook::init,
    GuildBuildingBook::init,
    SocialBook::init,
    VIPBook::init,
    StarLevelBook::init,
    BundleBook::init,
    LocationBook::init,
    HomePageBook::init,
    VideoOfferBook::init,
};

// Unpacks the data files, and deletes them when the catalogues have been built or have failed.
class DataFiles {
 public:
  // XMLBook::getXML() can serve the new files only after this, so it has to come before the first
  // init function.
  explicit DataFiles(const ServerObject& message) { XMLBook::fromEsObject(message); }
  // A pugi::xml_node is just a handle into its document, so records must copy the text and numbers
  // they need instead of keeping nodes.
  ~DataFiles() { XMLBook::clear(); }
  // The destructor of a copy would clear the files while the original is still in use.
  DataFiles(const DataFiles&) = delete;
  DataFiles& operator=(const DataFiles&) = delete;
};

}  // namespace

void Catalogues::build(const ServerObject& message) {
  // Comes first because the steps below can add warnings, and those from the previous build no
  // longer apply.
  staffWarnings().clear();

  // This has to be a named variable. A temporary would be destroyed at the end of the statement,
  // and the files would be gone before the loop starts.
  const DataFiles files(message);
  // An exception ends the loop, so the catalogues before the failing one then hold new records,
  // while those after it keep what they had.
  for (const auto initCatalogue : order) initCatalogue();
  // This step and the next are reached only if no catalogue has thrown.
  SkillBook::checkUse();
  AssetURL::renewDiskCache();
}
