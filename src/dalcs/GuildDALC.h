/*
 * Sends the requests about guilds: membership, ranks, applications, invites, options, buildings,
 * the store, the treasury and boosts. Most are plain senders whose arguments go under the listed
 * keys in order. The functions written out give default values, leave out unused filters or choose
 * which option a GUILD_OPTIONS request sets. The class keeps no guild data of its own.
 * GUILD_CHANGE and GUILD_BUILDING_CHANGE have codes but no sender here.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class ItemData;

class GuildDALC : public DALC<GuildDALC, ServerPlugin::GUILD_DALC> {
 public:
  // The values 0, 1 and 2 are sent as they are by doLoadGuildList, so the order of the names
  // matters.
  enum { LIST_SORTASC, LIST_SORTDESC, LIST_RAND };
  // The type of the silent notification that is sent when a guild's boosts have changed.
  static constexpr int GUILD_BOOST_UPDATED = 4;

  // LOAD_GUILDLIST and SEARCH_GUILD share one string and differ only in their codes, 3 and 4, so
  // the string can't tell a search from a plain listing. These codes are also separate from
  // notification types: 4 is SEARCH_GUILD here, while GUILD_BOOST_UPDATED is a 4 of another kind.
  static constexpr Action GUILD_CHANGE{0, "GUILD_CHANGE"}, GUILD_CREATE{1, "GUILD_CREATE"},
      GUILD_DISBAND{2, "GUILD_DISBAND"}, LOAD_GUILDLIST{3, "LOAD_GUILDLIST"},
      SEARCH_GUILD{4, "LOAD_GUILDLIST"}, LOAD_INVITES{5, "LOAD_INVITES"},
      APPLY_GUILD{6, "APPLY_GUILD"}, LOAD_APPLICATIONS{7, "LOAD_APPLICATIONS"},
      LOAD_MEMBERS{8, "LOAD_MEMBERLIST"}, LOAD_GUILDDATA{9, "LOAD_GUILDDATA"},
      SAVE_PERMISSIONS{10, "SAVE_PERMISSIONS"}, RESPOND_APPLICATION{11, "RESPOND_APPLICATIONS"},
      CHANGE_RANK{12, "CHANGE_RANK"}, INVITE_PLAYER{13, "INVITE_PLAYER"},
      RESPOND_INVITE{14, "RESPOND_INVITE"},
      DECLINE_ALL_APPLICATIONS{15, "DECLINE_ALL_APPLICATIONS"}, GUILD_OPTIONS{16, "GUILD_OPTIONS"},
      SET_LAST_SEEN{17, "SET_LAST_SEEN"}, UPGRADE_BUILDING{18, "UPGRADE_BUILDING"},
      GET_ALL_BUILDINGS{19, "GET_ALL_BUILDINGS"}, JOIN_GUILD{20, "JOIN_GUILD"},
      GET_GUILD_STORE_ITEMS{21, "GET_GUILD_STORE_ITEMS"},
      FORCE_REFRESH_STORE_ITEMS{22, "FORCE_REFRESH_STORE_ITEMS"},
      BUY_GUILD_STORE_ITEM{23, "BUY_GUILD_STORE_ITEM"}, GET_TREASURY_INFO{24, "GET_TREASURY_INFO"},
      COLLECT_TREASURY_GOLD{25, "COLLECT_TREASURY_GOLD"},
      GUILD_BUILDING_CHANGE{26, "GUILD_BUILDING_CHANGE"},
      CHECK_STORY_GUILD{27, "CHECK_STORY_GUILD"},
      STORY_GUILD_NOTIFICATION_READ{28, "STORY_GUILD_NOTIFICATION_READ"}, SWITCH_GUILD_LEADER{29},
      GET_ALL_GUILD_BOOSTS{30, "GUILD_BOOSTS"},
      DO_BOOST_CONTRIBUTE{31, "GUILD_DO_BOOST_CONTRIBUTE"},
      DO_BOOST_SUMMON{32, "GUILD_DO_BOOST_SUMMON"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<std::string_view, std::string_view, std::string_view> doGuildCreate{
      GUILD_CREATE, EsConstants::GUILD_NAME, EsConstants::GUILD_INITIALS,
      EsConstants::GUILD_LOCATION};
  static constexpr Sender<> doGuildDisband{GUILD_DISBAND};
  // Called without arguments, it asks for page 0 with sort type 1, LIST_SORTDESC.
  static Request doLoadGuildList(int page = 0, int sortType = LIST_SORTDESC) {
    return send(LOAD_GUILDLIST, ServerObject()
                                    .setInteger(EsConstants::GUILD_SORTTYPE, sortType)
                                    .setInteger(EsConstants::GUILD_LISTPAGE, page));
  }
  // The filters after `name` are only used if `location` is given. An empty location matches all
  // guilds.
  static Request doSearchGuild(std::string_view name, int minMembers = -1, int maxMembers = -1,
                               int hallLevel = -1, int recruitment = -1,
                               std::optional<std::string_view> location = {}) {
    ServerObject request;
    request.setString(EsConstants::GUILD_SEARCHNAME, name);
    // A missing location and an empty one differ. A search by name alone sends just the name. With
    // an empty location and the other defaults, it also sends the members as {-1, -1}, the hall
    // level and recruitment as -1, and the empty string. Filters given without a location are
    // dropped silently.
    if (location)
      request.setIntegers(EsConstants::GUILD_MEMBERSOBJ, {minMembers, maxMembers})
          .setInteger(EsConstants::GUILD_HALL_LEVEL, hallLevel)
          .setInteger(EsConstants::GUILD_OPEN, recruitment)
          .setString(EsConstants::GUILD_LOCATION, *location);
    return send(SEARCH_GUILD, std::move(request));
  }
  static constexpr Sender<> doLoadGuildInvites{LOAD_INVITES};
  static constexpr Sender<int> doApplyGuild{APPLY_GUILD, EsConstants::GUILD_ID};
  static constexpr Sender<> doLoadGuildApplications{LOAD_APPLICATIONS};
  static constexpr Sender<> doLoadMembers{LOAD_MEMBERS};
  static constexpr Sender<int> doLoadGuild{LOAD_GUILDDATA, EsConstants::CHARACTER_ID};
  // The lists go in the order member, soldier, officer. All three have the same type, so swapped
  // arguments would still compile and save permissions to the wrong rank.
  static constexpr Sender<std::vector<int>, std::vector<int>, std::vector<int>> doSavePermissions{
      SAVE_PERMISSIONS, EsConstants::GUILD_MEMBERPERMISSIONS, EsConstants::GUILD_SOLDIERPERMISSIONS,
      EsConstants::GUILD_OFFICERPERMISSIONS};
  // The character is the applicant being answered. doRespondInvite uses the same response key but
  // identifies a guild, since there the player is the one who answers.
  static constexpr Sender<int, bool> doRespondApplication{
      RESPOND_APPLICATION, EsConstants::CHARACTER_ID, EsConstants::GUILD_APPLICATIONSRESPONSE};
  // The values are sent to the server as 1, 2 and 3, so new ones belong at the end. Removing a
  // member is a rank change too and has no action of its own.
  enum RankChange { PROMOTE = 1, DEMOTE, KICK };
  static constexpr Sender<int, RankChange> doChangeGuildRank{CHANGE_RANK, EsConstants::CHARACTER_ID,
                                                             EsConstants::GUILD_CHANGERANK};
  static constexpr Sender<std::string_view> doInvitePlayer{INVITE_PLAYER, EsConstants::REFER_CODE};
  static constexpr Sender<int, bool> doRespondInvite{RESPOND_INVITE, EsConstants::GUILD_ID,
                                                     EsConstants::GUILD_APPLICATIONSRESPONSE};
  static constexpr Sender<> doDeclineAllApplications{DECLINE_ALL_APPLICATIONS};
  // Shares the GUILD_OPTIONS action with doSaveRecruitmentStars. The GUILD_OPTION value tells the
  // two apart, so it has to match the other keys in the request.
  static Request doSaveAnnouncement(std::string_view text) {
    return send(GUILD_OPTIONS, ServerObject()
                                   .setInteger(EsConstants::GUILD_OPTION, GUILD_OPTION_ANNOUNCEMENT)
                                   .setString(EsConstants::GUILD_ANNOUNCEMENTS, text));
  }
  // Sends both values each time, so a caller that changes one must pass the current value of the
  // other.
  static Request doSaveRecruitmentStars(bool open, int starsIndex) {
    return send(GUILD_OPTIONS, ServerObject()
                                   .setInteger(EsConstants::GUILD_OPTION, GUILD_OPTION_STARLEVEL)
                                   .setBoolean(EsConstants::GUILD_OPEN, open)
                                   .setInteger(EsConstants::GUILD_RECRUITMENT_STARS, starsIndex));
  }
  static constexpr Sender<> doSetAnnouncementLastSeen{SET_LAST_SEEN};
  // The building type and level are both integers, so the compiler won't notice if they are
  // swapped. The resources are 64 bits wide.
  static constexpr Sender<int, int, std::int64_t> doUpgradeGuildBuilding{
      UPGRADE_BUILDING, EsConstants::GUILD_BUILDING_TYPE, EsConstants::GUILD_BUILDING_LEVEL,
      EsConstants::GUILD_BUILDING_RESOURCES};
  static constexpr Sender<> doGetAllGuildBuildings{GET_ALL_BUILDINGS};
  static constexpr Sender<int> doJoinGuild{JOIN_GUILD, EsConstants::GUILD_ID};
  static constexpr Sender<int> doGetGuildStoreItems{GET_GUILD_STORE_ITEMS,
                                                    EsConstants::GUILD_BUILDING_TYPE};
  // Takes the refresh count as well as the building type, which is all that doGetGuildStoreItems
  // needs.
  static constexpr Sender<int, int> doForceRefreshStoreItems{
      FORCE_REFRESH_STORE_ITEMS, EsConstants::GUILD_BUILDING_TYPE,
      EsConstants::GUILD_STORE_REFRESH_COUNT};
  // The first ItemData is the item to buy and the second is its price. Both have the same type, so
  // only their order keeps them apart.
  static constexpr Sender<int, int, ItemData, ItemData> doBuyGuildStoreItem{
      BUY_GUILD_STORE_ITEM, EsConstants::GUILD_BUILDING_TYPE, EsConstants::GUILD_STORE_ITEM_SLOT_ID,
      EsConstants::ITEM_DATA, EsConstants::BUNDLE_PRICE};
  static constexpr Sender<> doGetTreasuryInfo{GET_TREASURY_INFO};
  static constexpr Sender<> doCollectTreasuryGold{COLLECT_TREASURY_GOLD};
  static constexpr Sender<bool> doCheckStoryGuild{CHECK_STORY_GUILD,
                                                  EsConstants::GUILD_STORY_TRY_START};
  static constexpr Sender<> doMarkStoryGuildNotificationAsRead{STORY_GUILD_NOTIFICATION_READ};
  static constexpr Sender<int> doLeaderSwap{SWITCH_GUILD_LEADER, EsConstants::CHARACTER_ID};
  static constexpr Sender<> doGetAllGuildBoosts{GET_ALL_GUILD_BOOSTS};
  // The contribution is a double, unlike the integer boost id before it.
  static constexpr Sender<int, double> doBoostContribute{
      DO_BOOST_CONTRIBUTE, EsConstants::GUILD_BOOST_ID,
      EsConstants::GUILD_BOOST_STONE_CONTRIBUTION};
  static constexpr Sender<int> doBoostSummon{DO_BOOST_SUMMON, EsConstants::GUILD_BOOST_ID};

 private:
  // Values for the GUILD_OPTION key. They start at 1, so ANNOUNCEMENT is 1 and STARLEVEL is 2.
  enum { GUILD_OPTION_ANNOUNCEMENT = 1, GUILD_OPTION_STARLEVEL };
};

using GuildDALCEvent = GuildDALC;
