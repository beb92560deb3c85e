/*
 * Loads the tabs of the guild fountain, each with the boosts it offers, and finds them by their
 * type. init must run before lookup can return a tab. GuildBoostStoreData is separate from these
 * tables and reads a guild's progress towards one boost from a server object.
 */
#include "model/guild/GuildFountainBook.h"

#include "es/EsConstants.h"
#include "model/assets/AssetURL.h"

using namespace XMLReader;

namespace {

std::string pictureOf(const pugi::xml_node& tab) {
  return picturePath(tab, "thumbnail", AssetURL::ELEMENTAL_BOOST_THUMBNAIL);
}

}  // namespace

// A tab's thumbnail is also its icon.
GuildFountainTabRef::GuildFountainTabRef(const pugi::xml_node& tab)
    : BaseRef(integer(tab, "id"), text(tab, "name"), text(tab, "desc"), pictureOf(tab),
              pictureOf(tab)),
      type_(text(tab, "type")) {
  // Boosts stay in the order of the XML.
  for (const pugi::xml_node& boost : elements(tab, "boost"))
    boosts_.push_back({.id = integer(boost, "id"),
                       .boostID = integer(boost, "boostID"),
                       .spiritStoneCost = integer(boost, "spiritStoneCost"),
                       .cooldown = integer(boost, "cooldown")});
}

void GuildFountainBook::init() {
  tabs_.clear();
  for (const pugi::xml_node& element :
       elements(XMLBook::getXML("GuildFountainBook.xml"), "tabs", "tab")) {
    const auto tab = std::make_shared<const GuildFountainTabRef>(element);
    // The key is the type, not the id. Of two tabs with the same type the last one stays, and
    // size() counts them once.
    tabs_[tab->type()] = tab;
  }
}

Record<GuildFountainTabRef> GuildFountainBook::lookup(const std::string& type) {
  // Uses find because operator[] would insert a null tab for an unknown type and so change size().
  const auto tab = tabs_.find(type);
  return tab == tabs_.end() ? nullptr : tab->second;
}

GuildBoostStoreData GuildBoostStoreData::fromEsObject(const ServerObject& object) {
  return {.guildID = object.getInteger(EsConstants::GUILD_ID),
          .boostID = object.getInteger(EsConstants::GUILD_BOOST_ID),
          .stonesContributed = object.getNumber(EsConstants::GUILD_BOOST_STONE_CONTRIBUTION),
          .lastActivation = object.getNumber(EsConstants::GUILD_BOOST_LAST_ACTIVATED)};
}
