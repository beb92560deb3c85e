/*
 * Gives the code that writes a message and the code that reads it one shared name for a field. A
 * Sender such as PetDALC::doPetName lists these keys in argument order, and
 * VideoOfferDALC::doVideoOffer passes them to the setters of a ServerObject. The text on the right
 * is what both ends must agree on, so changing it on one side alone loses the field, while the C++
 * name is local. A text is a group prefix and a number, compared as a whole: "mes1" and "mes01"
 * are two keys. The constants are inline and constexpr, so they have one definition across the
 * program and need no start-up code.
 */
#pragma once

#include <string_view>

// The keys in all messages from and to the game server.
namespace EsConstants {

// Data-access classes
inline constexpr std::string_view DALC_ID = "dal0";
// Separate from DALC_ID: "dal0" and "dal1" can stand in one message without replacing each other.
inline constexpr std::string_view ORPHAN_DALC = "dal1";

// Shares the word ORPHAN with the key above but not its prefix, so a search for "dal" doesn't find
// it.
inline constexpr std::string_view ORPHAN_ESOB = "orp0";

// The prefix of this group is "serv", with a v. SERVICE_DATA further down is "ser0", so the two
// groups differ in that one letter.
inline constexpr std::string_view SERVER_TIME = "serv0";
inline constexpr std::string_view SERVER_ID = "serv1";
inline constexpr std::string_view SERVER_WARNINGS = "serv2";
inline constexpr std::string_view SERVER_EXCEPTION = "serv3";
inline constexpr std::string_view SERVER_VERSION = "serv4";

// An action number has a meaning only together with the class it belongs to: 1 is PET_NAME in
// PetDALC, GET_XMLS in XmlDALC and START_BATTLE in BattleAction.
inline constexpr std::string_view ACTION_TYPE = "act0";
inline constexpr std::string_view ACTION_ERROR = "act1";

// Battle room
inline constexpr std::string_view ROOM_NAME = "roo0";
// Room and zone each have a name and an id, so the numbers alternate: the names are "roo0" and
// "roo2", the ids "roo1" and "roo3".
inline constexpr std::string_view ROOM_ID = "roo1";
inline constexpr std::string_view ROOM_ZONE_NAME = "roo2";
inline constexpr std::string_view ROOM_ZONE_ID = "roo3";

// User account and login
inline constexpr std::string_view USER_NAME = "use0";
// "use1" is only the name of the field; the password is a value that gets stored under it at run
// time.
inline constexpr std::string_view USER_PASSWORD = "use1";
inline constexpr std::string_view USER_PLATFORM = "use2";
inline constexpr std::string_view USER_ID = "use3";
// The token of the account itself. LINK_TOKEN, "lin3", is the one for a linked platform account,
// and the two are not interchangeable.
inline constexpr std::string_view USER_TOKEN = "use4";
inline constexpr std::string_view USER_DATA = "use5";
inline constexpr std::string_view USER_SERVER_ID = "use6";

// Linked platform accounts
inline constexpr std::string_view LINK_PLATFORM = "lin0";
// Two platforms may give out the same id, so a link is identified by LINK_PLATFORM and this id
// together.
inline constexpr std::string_view LINK_ID = "lin1";
inline constexpr std::string_view LINK_DATA = "lin2";
inline constexpr std::string_view LINK_TOKEN = "lin3";

// Keys ending in INDEX hold a position and keys ending in ID an identifier. Both can be small
// numbers, so using one for the other goes unnoticed by the compiler.
inline constexpr std::string_view BATTLE_PLAYERS = "bat0";
inline constexpr std::string_view BATTLE_PLAYER_INDEX = "bat1";
inline constexpr std::string_view BATTLE_PETS = "bat2";
inline constexpr std::string_view BATTLE_PET_INDEX = "bat3";
// Health and mana each have a total and a current amount, side by side: "bat4" with "bat5", and
// "bat6" with "bat7".
inline constexpr std::string_view BATTLE_PET_TOTAL_HEALTH = "bat4";
inline constexpr std::string_view BATTLE_PET_CURRENT_HEALTH = "bat5";
inline constexpr std::string_view BATTLE_PET_TOTAL_MANA = "bat6";
inline constexpr std::string_view BATTLE_PET_CURRENT_MANA = "bat7";
// The current player and the current pet have keys of their own, apart from BATTLE_PLAYER_INDEX
// and BATTLE_PET_INDEX. A message can therefore say who is current and still describe another pet.
inline constexpr std::string_view BATTLE_CURRENT_PLAYER_INDEX = "bat8";
inline constexpr std::string_view BATTLE_CURRENT_PET_INDEX = "bat9";
// A change in health or mana is kept apart from the resulting amounts, which are "bat5" and
// "bat7".
inline constexpr std::string_view BATTLE_HEALTH_CHANGE = "bat10";
inline constexpr std::string_view BATTLE_MANA_CHANGE = "bat11";
// Source and target are each a pair of player index and pet index: "bat13" with "bat14", and
// "bat15" with "bat16". The pet index alone is not enough, since two players can each have a pet
// at the same position. The number 12 is not taken.
inline constexpr std::string_view BATTLE_SOURCE_PLAYER_INDEX = "bat13";
inline constexpr std::string_view BATTLE_SOURCE_PET_INDEX = "bat14";
inline constexpr std::string_view BATTLE_TARGET_PLAYER_INDEX = "bat15";
inline constexpr std::string_view BATTLE_TARGET_PET_INDEX = "bat16";
inline constexpr std::string_view BATTLE_EFFECT_MODIFIER = "bat17";
inline constexpr std::string_view BATTLE_EFFECT_TYPE = "bat18";
inline constexpr std::string_view BATTLE_GOLD = "bat19";
inline constexpr std::string_view BATTLE_EXP = "bat20";
// The plural key is for a pet's buffs together; the three keys after it describe one buff by
// index, id and duration.
inline constexpr std::string_view BATTLE_PET_BUFFS = "bat22";
inline constexpr std::string_view BATTLE_PET_BUFF_INDEX = "bat23";
inline constexpr std::string_view BATTLE_PET_BUFF_ID = "bat24";
inline constexpr std::string_view BATTLE_PET_BUFF_DURATION = "bat25";
// Belongs by name with BATTLE_EFFECT_MODIFIER and BATTLE_EFFECT_TYPE, which are "bat17" and
// "bat18". Related keys need not have neighbouring numbers.
inline constexpr std::string_view BATTLE_EFFECT_CRIT = "bat26";
inline constexpr std::string_view BATTLE_FX = "bat27";
inline constexpr std::string_view BATTLE_BPS = "bat28";
// Three keys are easily confused here: BATTLE_SKILL_ID is "bat29", BATTLE_PET_SKILL_ID is "bat32",
// and PET_SKILL_ID in the pet group is "pet6". They have the same C++ type, so a mix-up compiles.
inline constexpr std::string_view BATTLE_SKILL_ID = "bat29";
inline constexpr std::string_view BATTLE_TYPE = "bat30";
inline constexpr std::string_view BATTLE_PET_COOLDOWNS = "bat31";
inline constexpr std::string_view BATTLE_PET_SKILL_ID = "bat32";
inline constexpr std::string_view BATTLE_PET_SKILL_DURATION = "bat33";
inline constexpr std::string_view BATTLE_PET_DEFENDING = "bat34";
// Guild exp in the battle group. GUILD_EXP, "gui15", is the key in the guild group.
inline constexpr std::string_view BATTLE_GUILDEXP = "bat35";
inline constexpr std::string_view BATTLE_POINTS = "bat37";
inline constexpr std::string_view BATTLE_DISABLED = "bat38";
inline constexpr std::string_view BATTLE_POOL_PETS = "bat39";
inline constexpr std::string_view BATTLE_SEED = "bat40";
inline constexpr std::string_view BATTLE_MESSAGES = "bat41";
inline constexpr std::string_view BATTLE_DEAD = "bat42";
// The steps of a revive are numbered separately from the action codes: RES_CHECK, RES_BUY and
// RES_STATUS are 0, 1 and 2, whereas REVIVE itself is action 26.
inline constexpr std::string_view BATTLE_REVIVE_ACTION = "bat43";
inline constexpr std::string_view BATTLE_SHIELD = "bat44";

// The numbers in this group are padded to two digits, so the key is "baf01" and not "baf1".
// Padding differs between groups and is part of the text.
inline constexpr std::string_view BATTLEFIELD_AREA_DATA = "baf01";
inline constexpr std::string_view BATTLEFIELD_NODE_DATA = "baf02";
inline constexpr std::string_view BATTLEFIELD_PERSONAL_POINTS = "baf03";
inline constexpr std::string_view BATTLEFIELD_AREA_ID = "baf04";
inline constexpr std::string_view BATTLEFIELD_AREA_POINTS = "baf05";
inline constexpr std::string_view BATTLEFIELD_NODE_ID = "baf06";
inline constexpr std::string_view BATTLEFIELD_NODE_POINTS = "baf07";
// Not the same key as GUILD_ID, "gui0", though both name a guild's id. Code that reads battlefield
// data has to use this one.
inline constexpr std::string_view BATTLEFIELD_GUILD_ID = "baf08";
inline constexpr std::string_view BATTLEFIELD_EVENT_ID = "baf09";
inline constexpr std::string_view BATTLEFIELD_GUILD_TOTAL_POINTS = "baf10";
inline constexpr std::string_view BATTLEFIELD_GUILD_NODE_STATUS = "baf11";
inline constexpr std::string_view BATTLEFIELD_GUILD_AREA_STATUS = "baf12";
// Follows "baf12", as 13 is not taken. A gap does no harm, because a key is matched by its text
// and not by its place in the list.
inline constexpr std::string_view BATTLEFIELD_TOKENS = "baf14";

// Keys with BATTLEFIELD_BATTLE in the name have their own prefix. Node and area ids exist in both
// groups: the node is "baf06" above and "bfb02" here, the area "baf04" above and "bfb03" here.
inline constexpr std::string_view BATTLEFIELD_BATTLE_PETS = "bfb01";
inline constexpr std::string_view BATTLEFIELD_BATTLE_NODE_ID = "bfb02";
inline constexpr std::string_view BATTLEFIELD_BATTLE_AREA_ID = "bfb03";
inline constexpr std::string_view BATTLEFIELD_BATTLE_DIFFICULTY_ID = "bfb04";
inline constexpr std::string_view BATTLEFIELD_BATTLE_PET_ID = "bfb05";
inline constexpr std::string_view BATTLEFIELD_BATTLE_PET_UID = "bfb06";

// This group has 70 keys but runs up to "cha77", since eight numbers in between are not taken. A
// new key must therefore follow the highest number, not the count of lines.
inline constexpr std::string_view CHARACTER_ID = "cha0";
// One of three similar keys: CHARACTER_USERNAME is "cha11", and USER_NAME in the account group is
// "use0".
inline constexpr std::string_view CHARACTER_NAME = "cha1";
inline constexpr std::string_view CHARACTER_PASSWORD = "cha2";
inline constexpr std::string_view CHARACTER_EMAIL = "cha3";
inline constexpr std::string_view CHARACTER_BPS = "cha4";
inline constexpr std::string_view CHARACTER_LEVEL = "cha5";
inline constexpr std::string_view CHARACTER_RATING = "cha6";
inline constexpr std::string_view CHARACTER_GOLD = "cha7";
inline constexpr std::string_view CHARACTER_CREDITS = "cha9";
inline constexpr std::string_view CHARACTER_USER_VARIABLES = "cha10";
inline constexpr std::string_view CHARACTER_USERNAME = "cha11";
inline constexpr std::string_view CHARACTER_PETS = "cha12";
inline constexpr std::string_view CHARACTER_ZONES = "cha13";
inline constexpr std::string_view CHARACTER_ZONE_ID = "cha14";
inline constexpr std::string_view CHARACTER_FRIENDS = "cha16";
inline constexpr std::string_view CHARACTER_REQUESTS = "cha17";
inline constexpr std::string_view CHARACTER_TUTORIAL_STATES = "cha18";
inline constexpr std::string_view CHARACTER_INVENTORY_ITEMS = "cha19";
// Times in this group that end in MILLISECONDS must be converted before they are used as seconds:
// 90 seconds are 90000. A signed 32-bit integer holds about 24.8 days in this unit.
inline constexpr std::string_view CHARACTER_SPIN_MILLISECONDS = "cha20";
// Energy is followed by its time key, "cha21" with "cha22". Tokens, tickets and boss tickets
// follow the same pattern: "cha26" with "cha27", "cha28" with "cha29", and "cha76" with "cha77".
inline constexpr std::string_view CHARACTER_ENERGY = "cha21";
inline constexpr std::string_view CHARACTER_ENERGY_MILLISECONDS = "cha22";
inline constexpr std::string_view CHARACTER_ZONE_DIFFICULTY = "cha25";
inline constexpr std::string_view CHARACTER_TOKENS = "cha26";
inline constexpr std::string_view CHARACTER_TOKEN_MILLISECONDS = "cha27";
inline constexpr std::string_view CHARACTER_TICKETS = "cha28";
inline constexpr std::string_view CHARACTER_TICKET_MILLISECONDS = "cha29";
inline constexpr std::string_view CHARACTER_ADMIN = "cha30";
inline constexpr std::string_view CHARACTER_TEAMS = "cha31";
// Offense and defense teams are named by id, as is the PvP team, whose key is much further down as
// "cha69". In a team's own data the id is TEAM_ID, "tea0".
inline constexpr std::string_view CHARACTER_OFFENSE_TEAM_ID = "cha32";
inline constexpr std::string_view CHARACTER_DEFENSE_TEAM_ID = "cha33";
inline constexpr std::string_view CHARACTER_TEAMS_MAX = "cha34";
inline constexpr std::string_view CHARACTER_PLAYER_ID = "cha35";
inline constexpr std::string_view CHARACTER_GLOBAL_CHAT_ENABLED = "cha36";
inline constexpr std::string_view CHARACTER_JOBS_ACTIVE = "cha37";
inline constexpr std::string_view CHARACTER_JOBS_COMPLETE = "cha38";
inline constexpr std::string_view CHARACTER_BATTLE_SPEED = "cha39";
inline constexpr std::string_view CHARACTER_EXP = "cha40";
// There are two keys for the last login, this one and CHARACTER_LAST_LOGIN_MILLIS, "cha65". Only
// the second states its unit, so don't read one in place of the other.
inline constexpr std::string_view CHARACTER_LAST_LOGIN = "cha41";
inline constexpr std::string_view CHARACTER_CREATE_TIME = "cha43";
inline constexpr std::string_view CHARACTER_ACHIEVEMENTS = "cha44";
inline constexpr std::string_view CHARACTER_NUM_SPINS = "cha46";
inline constexpr std::string_view CHARACTER_NUM_FREE_SPINS = "cha47";
inline constexpr std::string_view CHARACTER_DAILY_TIME = "cha48";
inline constexpr std::string_view CHARACTER_DAILY = "cha49";
// The next name differs only by two letters: REFER_ID is "cha50" and REREFER_ID is "cha51".
inline constexpr std::string_view CHARACTER_REFER_ID = "cha50";
inline constexpr std::string_view CHARACTER_REREFER_ID = "cha51";
inline constexpr std::string_view CHARACTER_MODERATOR = "cha52";
// The mute time and its reason are not neighbours: the reason is "cha56", with the ignores and the
// channel in between.
inline constexpr std::string_view CHARACTER_CHAT_MUTE_TIME = "cha53";
inline constexpr std::string_view CHARACTER_CHAT_IGNORES = "cha54";
inline constexpr std::string_view CHARACTER_CHAT_CHANNEL = "cha55";
inline constexpr std::string_view CHARACTER_CHAT_MUTE_REASON = "cha56";
inline constexpr std::string_view CHARACTER_PUBLIC_PETS = "cha57";
inline constexpr std::string_view CHARACTER_FRIEND_REQUESTS_ENABLED = "cha58";
inline constexpr std::string_view CHARACTER_TIMED_MODIFIERS = "cha59";
inline constexpr std::string_view CHARACTER_EQUIPMENT = "cha60";
inline constexpr std::string_view CHARACTER_LAST_DAILY_JOB_UPDATE = "cha61";
inline constexpr std::string_view CHARACTER_VIP_EXPERIENCE = "cha62";
inline constexpr std::string_view CHARACTER_VIP_LEVEL = "cha63";
inline constexpr std::string_view CHARACTER_IS_ONLINE = "cha64";
inline constexpr std::string_view CHARACTER_LAST_LOGIN_MILLIS = "cha65";
inline constexpr std::string_view CHARACTER_ADVERTISING_ID = "cha66";
// Worded as an opt-out, so its sense is the reverse of keys such as CHARACTER_GLOBAL_CHAT_ENABLED
// and CHARACTER_FRIEND_REQUESTS_ENABLED.
inline constexpr std::string_view CHARACTER_ADVERTISING_OPTOUT = "cha67";
inline constexpr std::string_view CHARACTER_DAILY_ONE_WEEK = "cha68";
inline constexpr std::string_view CHARACTER_PVP_TEAM_ID = "cha69";
// Follows "cha69", as 70 and 71 are not taken.
inline constexpr std::string_view CHARACTER_HAS_MISSED_MESSAGES = "cha72";
inline constexpr std::string_view CHARACTER_FUSION_DUST = "cha73";
inline constexpr std::string_view CHARACTER_VORN_CHAT = "cha74";
inline constexpr std::string_view CHARACTER_LANGUAGE = "cha75";
inline constexpr std::string_view CHARACTER_BOSS_TICKETS = "cha76";
inline constexpr std::string_view CHARACTER_BOSS_TICKET_MILLISECONDS = "cha77";

// A group need not start at 0: this one starts at "dai1", and so do "fus1", "err1", "ws1" and
// "shr1" at their own 1.
inline constexpr std::string_view DAILY_REWARD_CLAIMED = "dai1";

inline constexpr std::string_view FUSION_DUST_PETS_GRINDED = "fus1";

// The guild group runs from "gui0" to "gui59" without a gap, and its keys are not padded. The keys
// for guild zones further down use other prefixes.
inline constexpr std::string_view GUILD_ID = "gui0";
// The rank itself. GUILD_CHANGERANK, "gui29", is a separate key.
inline constexpr std::string_view GUILD_RANK = "gui1";
inline constexpr std::string_view GUILD_NAME = "gui2";
inline constexpr std::string_view GUILD_INITIALS = "gui3";
inline constexpr std::string_view GUILD_SORTTYPE = "gui4";
inline constexpr std::string_view GUILD_LISTPAGE = "gui5";
inline constexpr std::string_view GUILD_LISTOBJ = "gui6";
inline constexpr std::string_view GUILD_SEARCHNAME = "gui7";
inline constexpr std::string_view GUILD_DATAOBJ = "gui8";
inline constexpr std::string_view GUILD_INVITEID = "gui9";
// The keys for guild messages are not together: the time and the object are "gui25" and "gui26".
inline constexpr std::string_view GUILD_MSG = "gui10";
inline constexpr std::string_view GUILD_PLAYERNAME = "gui11";
inline constexpr std::string_view GUILD_INVITEOBJ = "gui12";
inline constexpr std::string_view GUILD_MEMBERSOBJ = "gui13";
inline constexpr std::string_view GUILD_LEVEL = "gui14";
inline constexpr std::string_view GUILD_EXP = "gui15";
inline constexpr std::string_view GUILD_MAXMEMBERS = "gui16";
inline constexpr std::string_view GUILD_MAXOFFICERS = "gui17";
inline constexpr std::string_view GUILD_NUMMEMBERS = "gui18";
inline constexpr std::string_view GUILD_LEADER = "gui19";
// Permissions have one key each for members, soldiers and officers, "gui20" to "gui22". The list
// has no such key for the leader.
inline constexpr std::string_view GUILD_MEMBERPERMISSIONS = "gui20";
inline constexpr std::string_view GUILD_SOLDIERPERMISSIONS = "gui21";
inline constexpr std::string_view GUILD_OFFICERPERMISSIONS = "gui22";
inline constexpr std::string_view GUILD_APPLICATIONSOBJ = "gui23";
inline constexpr std::string_view GUILD_APPLICATIONSRESPONSE = "gui24";
inline constexpr std::string_view GUILD_MSG_TIME = "gui25";
inline constexpr std::string_view GUILD_MSG_OBJ = "gui26";
inline constexpr std::string_view GUILD_RESOURCES_DONATED = "gui27";
inline constexpr std::string_view GUILD_PLAYER_OBJ = "gui28";
inline constexpr std::string_view GUILD_CHANGERANK = "gui29";
inline constexpr std::string_view GUILD_ANNOUNCEMENTS = "gui30";
inline constexpr std::string_view GUILD_ANNOUNCEMENTS_LAST_SEEN_DATE = "gui31";
inline constexpr std::string_view GUILD_ANNOUNCEMENTS_POST_DATE = "gui32";
inline constexpr std::string_view GUILD_BUILDING_TYPE = "gui33";
inline constexpr std::string_view GUILD_BUILDING_RESOURCES = "gui34";
inline constexpr std::string_view GUILD_BUILDING_LEVEL = "gui35";
// Differs from the next name only by the final S: the buildings together are "gui36", a single
// building is "gui37".
inline constexpr std::string_view GUILD_BUILDINGS = "gui36";
inline constexpr std::string_view GUILD_BUILDING = "gui37";
inline constexpr std::string_view GUILD_LOCATION = "gui38";
inline constexpr std::string_view GUILD_HALL_LEVEL = "gui39";
inline constexpr std::string_view GUILD_OPEN = "gui40";
inline constexpr std::string_view GUILD_RECRUITMENT_STARS = "gui41";
inline constexpr std::string_view GUILD_OPTION = "gui42";
// The guild store has its own keys, "gui43" to "gui47". They are separate from the refresh store
// keys, which start with "rfs" and "rfi", even where both speak of items and refreshes.
inline constexpr std::string_view GUILD_STORE_ITEMS = "gui43";
inline constexpr std::string_view GUILD_STORE_ITEM_SLOT_ID = "gui44";
inline constexpr std::string_view GUILD_STORE_ITEM_SOLD_OUT = "gui45";
inline constexpr std::string_view GUILD_STORE_EXPIRATION_DATE = "gui46";
inline constexpr std::string_view GUILD_STORE_REFRESH_COUNT = "gui47";
inline constexpr std::string_view GUILD_TREASURY_NEXT_REFRESH = "gui48";
inline constexpr std::string_view GUILD_TREASURY_CAN_COLLECT = "gui49";
inline constexpr std::string_view GUILD_TREASURY_GOLD_COLLECTED = "gui50";
inline constexpr std::string_view GUILD_STORY_TRY_START = "gui51";
inline constexpr std::string_view GUILD_STORY_EXPIRATION_DATE = "gui52";
inline constexpr std::string_view GUILD_STORY_STATUS = "gui53";
// Belongs with the treasury keys "gui48" to "gui50", although the story keys stand in between.
inline constexpr std::string_view GUILD_TREASURY_LAST_COLLECT = "gui54";
inline constexpr std::string_view GUILD_NUM_APPLICATIONS = "gui55";
inline constexpr std::string_view GUILD_BOOSTS = "gui56";
inline constexpr std::string_view GUILD_BOOST_ID = "gui57";
inline constexpr std::string_view GUILD_BOOST_STONE_CONTRIBUTION = "gui58";
inline constexpr std::string_view GUILD_BOOST_LAST_ACTIVATED = "gui59";

inline constexpr std::string_view GUILD_ZONE_RAIDS = "guz01";
// A raid has two ids in this group: this one, and GUILD_ZONE_RAID_GUILDRAIDID, "guz06". Check
// which of them a message uses before comparing raids.
inline constexpr std::string_view GUILD_ZONE_RAID_ID = "guz02";
inline constexpr std::string_view GUILD_ZONE_RAID_HEALTH = "guz03";
inline constexpr std::string_view GUILD_ZONE_RAID_DURATION = "guz04";
inline constexpr std::string_view GUILD_ZONE_RAID_COOLDOWN = "guz05";
inline constexpr std::string_view GUILD_ZONE_RAID_GUILDRAIDID = "guz06";
inline constexpr std::string_view GUILD_ZONE_COMPLETED_RAIDS = "guz07";
inline constexpr std::string_view GUILD_ZONE_IS_ACTIVE = "guz08";
inline constexpr std::string_view GUILD_ZONE_RAID_LEADERBOARD = "guz09";
inline constexpr std::string_view GUILD_ZONE_RAID_TIER = "guz10";
inline constexpr std::string_view GUILD_ZONE_RAID_UPGRADE_CONTRIBUTION = "guz11";

// A player's data in guild raids
inline constexpr std::string_view GUILD_ZONE_RAID_CHAR_CHAR_ID = "gzc01";
// Here the name is spelled GUILD_RAID_ID, with underscores, and the key is "gzc02"; in the group
// above the similar name is GUILDRAIDID and its key is "guz06".
inline constexpr std::string_view GUILD_ZONE_RAID_CHAR_GUILD_RAID_ID = "gzc02";
inline constexpr std::string_view GUILD_ZONE_RAID_CHAR_DAMAGE_CONTRIBUTED = "gzc03";
inline constexpr std::string_view GUILD_ZONE_RAID_CHAR_DATAS = "gzc04";

inline constexpr std::string_view GUILD_ZONE_HOLDPOINTS = "ghp01";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_ID = "ghp02";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_HEALTH = "ghp03";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_HEALTH_PER_HOUR = "ghp04";
// As with raids, a holdpoint has a second id beside GUILD_ZONE_HOLDPOINT_ID, "ghp02", and the two
// must not be exchanged.
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_GUILDHOLDPOINTID = "ghp05";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LAST_HIT = "ghp06";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LAST_HOURLY = "ghp07";

// A player's data for holdpoints
inline constexpr std::string_view GUILD_ZONE_CHAR_HOLDPOINT_ID = "ghc01";
// The id keys around this one look alike: CHAR_HOLDPOINT_ID is "ghc01", CHAR_HOLDPOINT_CHAR_ID is
// "ghc02" and CHAR_HOLDPOINT_HOLDPOINTID is "ghc03".
inline constexpr std::string_view GUILD_ZONE_CHAR_HOLDPOINT_CHAR_ID = "ghc02";
inline constexpr std::string_view GUILD_ZONE_CHAR_HOLDPOINT_HOLDPOINTID = "ghc03";
inline constexpr std::string_view GUILD_ZONE_CHAR_HOLDPOINT_COLLECT_DATE = "ghc04";

// Continues the numbers of the raid group after "gzc04", although the name speaks of holdpoints.
// The next free number with that prefix is therefore 6, not 5.
inline constexpr std::string_view GUILD_ZONE_CHAR_HOLDPOINTS = "gzc05";

// Holdpoint loot has its own prefix, "ghl". The loot's own id is "ghl01", while the holdpoint and
// the guild it refers to are "ghl02" and "ghl03".
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LOOT_ID = "ghl01";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LOOT_HOLDPOINT_ID = "ghl02";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LOOT_GUILD_ID = "ghl03";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LOOT_HEALTH = "ghl04";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LOOT_HOURLYDATE = "ghl05";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_LOOT_LIST = "ghl06";
inline constexpr std::string_view GUILD_ZONE_HOLDPOINT_CAN_LOOT = "ghl07";

inline constexpr std::string_view GUILD_RAID_BATTLE_NODEID = "grb01";

// Friends don't reuse the character keys: a friend's level is "fre2", whereas CHARACTER_LEVEL is
// "cha5".
inline constexpr std::string_view FRIEND_CHARID = "fre0";
inline constexpr std::string_view FRIEND_NAME = "fre1";
inline constexpr std::string_view FRIEND_LEVEL = "fre2";
inline constexpr std::string_view FRIEND_ONLINE = "fre3";
inline constexpr std::string_view FRIEND_GIFT_OBJ = "fre4";
inline constexpr std::string_view FRIEND_GIFT_ALL = "fre5";
inline constexpr std::string_view FRIEND_GIFT_COUNT = "fre6";

inline constexpr std::string_view EVENT_OBJ = "eve0";
inline constexpr std::string_view EVENT_TYPE = "eve1";
// Several groups have an event id of their own: "pvp12", "gvg0", "gve0", "fvf0" and "pve0". Code
// that reads an event has to use the key of the matching group.
inline constexpr std::string_view EVENT_ID = "eve2";
inline constexpr std::string_view EVENT_RANK = "eve3";
inline constexpr std::string_view EVENT_POINTS = "eve4";
inline constexpr std::string_view EVENT_STREAK = "eve5";
inline constexpr std::string_view EVENT_WINS = "eve6";
inline constexpr std::string_view EVENT_LOSSES = "eve7";
inline constexpr std::string_view EVENT_REPICK = "eve8";
inline constexpr std::string_view EVENT_HISTORY = "eve9";
// The details of a history entry run from "eve10" to "eve15". The PvP group repeats them in the
// same order, three numbers higher, from "pvp13" to "pvp18".
inline constexpr std::string_view EVENT_HISTORY_DATE = "eve10";
inline constexpr std::string_view EVENT_HISTORY_PLAYER_POINT_CHANGE = "eve11";
inline constexpr std::string_view EVENT_HISTORY_ENEMY_NAME = "eve12";
inline constexpr std::string_view EVENT_HISTORY_ENEMY_CHARID = "eve13";
inline constexpr std::string_view EVENT_HISTORY_ENEMY_POINT_CHANGE = "eve14";
inline constexpr std::string_view EVENT_HISTORY_WINNER = "eve15";
inline constexpr std::string_view EVENT_OPPONENTS = "eve16";
inline constexpr std::string_view EVENT_COOLDOWNS = "eve17";
inline constexpr std::string_view EVENT_COOLDOWN_TIME = "eve18";
inline constexpr std::string_view EVENT_MULTIPLIER = "eve19";
inline constexpr std::string_view EVENT_CUSTOM_ACTION = "eve20";
inline constexpr std::string_view EVENT_GUILD_POINTS = "eve21";
inline constexpr std::string_view EVENT_ENTRY_PAID = "eve22";

// Client error reports
inline constexpr std::string_view ERR_LOG_LIST = "err1";
inline constexpr std::string_view ERR_LOG_COUNT = "err2";
inline constexpr std::string_view ERR_LOG_TYPE = "err3";
inline constexpr std::string_view ERR_LOG_STACK_TRACE = "err4";
inline constexpr std::string_view ERR_LOG_CONTEXT = "err5";

// Player versus player
inline constexpr std::string_view PVP_PLAYER_ID = "pvp0";
inline constexpr std::string_view PVP_PLAYER_NAME = "pvp1";
inline constexpr std::string_view PVP_PLAYER_LEVEL = "pvp2";
inline constexpr std::string_view PVP_PLAYER_RANK = "pvp3";
inline constexpr std::string_view PVP_PLAYER_POINTS = "pvp4";
inline constexpr std::string_view PVP_PLAYER_STREAK = "pvp5";
inline constexpr std::string_view PVP_PLAYER_WINS = "pvp6";
inline constexpr std::string_view PVP_PLAYER_LOSSES = "pvp7";
// Win and lose points exist for both sides: "pvp8" and "pvp9" for the player, "pvp10" and "pvp11"
// for the enemy.
inline constexpr std::string_view PVP_PLAYER_WIN_POINTS = "pvp8";
inline constexpr std::string_view PVP_PLAYER_LOSE_POINTS = "pvp9";
inline constexpr std::string_view PVP_ENEMY_WIN_POINTS = "pvp10";
inline constexpr std::string_view PVP_ENEMY_LOSE_POINTS = "pvp11";
inline constexpr std::string_view PVP_EVENT_ID = "pvp12";
inline constexpr std::string_view PVP_EVENT_HISTORY_DATE = "pvp13";
inline constexpr std::string_view PVP_EVENT_HISTORY_PLAYER_POINT_CHANGE = "pvp14";
inline constexpr std::string_view PVP_EVENT_HISTORY_ENEMY_NAME = "pvp15";
inline constexpr std::string_view PVP_EVENT_HISTORY_ENEMY_CHARID = "pvp16";
inline constexpr std::string_view PVP_EVENT_HISTORY_ENEMY_POINT_CHANGE = "pvp17";
inline constexpr std::string_view PVP_EVENT_HISTORY_WINNER = "pvp18";
// The history as a whole comes after its details here, whereas EVENT_HISTORY, "eve9", comes before
// them. The shift of three between the two groups doesn't hold for this key.
inline constexpr std::string_view PVP_EVENT_HISTORY = "pvp19";
// Not a second spelling of PVP_PLAYER_ID, which is "pvp0". The two keys can stand in one message.
inline constexpr std::string_view PVP_PLAYER_PLAYERID = "pvp20";

// Guild versus guild events
inline constexpr std::string_view GVG_EVENT_ID = "gvg0";
// Number 1 is where this group and the next one differ: "gvg1" is for players, "gve1" for the
// difficulty. From 2 to 9 the names match, so "gvg7" and "gve7" are both the guild rank.
inline constexpr std::string_view GVG_EVENT_PLAYERS = "gvg1";
inline constexpr std::string_view GVG_EVENT_GUILDS = "gvg2";
inline constexpr std::string_view GVG_EVENT_GUILD_POINTS = "gvg3";
inline constexpr std::string_view GVG_EVENT_GUILD_BRACKET_POINTS = "gvg4";
inline constexpr std::string_view GVG_EVENT_LOOT_ID = "gvg5";
inline constexpr std::string_view GVG_EVENT_BRACKET_ID = "gvg6";
inline constexpr std::string_view GVG_EVENT_GUILD_RANK = "gvg7";
inline constexpr std::string_view GVG_EVENT_PLAYER_RANK = "gvg8";
inline constexpr std::string_view GVG_EVENT_PLAYER_POINTS = "gvg9";

// Guild versus environment events
inline constexpr std::string_view GVE_EVENT_ID = "gve0";
inline constexpr std::string_view GVE_EVENT_DIFFICULTY_ID = "gve1";
inline constexpr std::string_view GVE_EVENT_GUILDS = "gve2";
inline constexpr std::string_view GVE_EVENT_GUILD_POINTS = "gve3";
inline constexpr std::string_view GVE_EVENT_GUILD_BRACKET_POINTS = "gve4";
inline constexpr std::string_view GVE_EVENT_LOOT_ID = "gve5";
inline constexpr std::string_view GVE_EVENT_BRACKET_ID = "gve6";
inline constexpr std::string_view GVE_EVENT_GUILD_RANK = "gve7";
inline constexpr std::string_view GVE_EVENT_PLAYER_RANK = "gve8";
inline constexpr std::string_view GVE_EVENT_PLAYER_POINTS = "gve9";

// Faction versus faction events
inline constexpr std::string_view FVF_EVENT_ID = "fvf0";
inline constexpr std::string_view FVF_EVENT_RANK = "fvf1";
inline constexpr std::string_view FVF_EVENT_POINTS = "fvf2";
inline constexpr std::string_view FVF_EVENT_FACTION = "fvf3";
inline constexpr std::string_view FVF_EVENT_FACTION_POINTS = "fvf4";
inline constexpr std::string_view FVF_EVENT_FACTION_RANKS = "fvf5";
// The difficulty is the last key of this group, while in the guild versus environment group it is
// number 1.
inline constexpr std::string_view FVF_EVENT_DIFFICULTY_ID = "fvf6";

// Player versus environment events
inline constexpr std::string_view PVE_EVENT_ID = "pve0";
// Rank, points and highest are named PVE_PLAYER without the word EVENT, but they share the prefix
// of PVE_EVENT_ID.
inline constexpr std::string_view PVE_PLAYER_RANK = "pve1";
inline constexpr std::string_view PVE_PLAYER_POINTS = "pve2";
inline constexpr std::string_view PVE_PLAYER_HIGHEST = "pve3";

// The prefix has only two letters, so don't count on a fixed prefix length when taking a key
// apart.
inline constexpr std::string_view DAILY_DUNGEON_CHALLENGE_ID = "dd0";

// PetDALC::doSummon takes a PetRef and sends it under this key. The requests there that take a
// PetData use PET_UID, "pet3", so the two ids are not interchangeable.
inline constexpr std::string_view PET_ID = "pet0";
inline constexpr std::string_view PET_LEVEL = "pet1";
inline constexpr std::string_view PET_EXP = "pet2";
inline constexpr std::string_view PET_UID = "pet3";
// PetDALC::doPetName sends the new name under "pet4" together with the pet under "pet3".
inline constexpr std::string_view PET_NAME = "pet4";
inline constexpr std::string_view PET_SKILL_SLOTS = "pet5";
inline constexpr std::string_view PET_SKILL_ID = "pet6";
// PetDALC::doSaveSkin sends its integer under this key. It follows "pet6", as 7 is not taken; 19
// is not taken either.
inline constexpr std::string_view PET_SKIN = "pet8";
inline constexpr std::string_view PET_RANK = "pet9";
inline constexpr std::string_view PET_ROLL_SUCCESS = "pet10";
inline constexpr std::string_view PET_ATTACK_BONUS = "pet11";
inline constexpr std::string_view PET_MAGIC_BONUS = "pet12";
inline constexpr std::string_view PET_ARMOR_BONUS = "pet13";
inline constexpr std::string_view PET_RESIST_BONUS = "pet14";
inline constexpr std::string_view PET_HEALTH_BONUS = "pet15";
inline constexpr std::string_view PET_LUCK_BONUS = "pet16";
inline constexpr std::string_view PET_FUSION = "pet17";
// Singular and plural are different keys: PET_LEVEL is "pet1" and this is "pet18", PET_RANK is
// "pet9" and PET_RANKS "pet20", PET_FUSION is "pet17" and PET_FUSIONS "pet21".
inline constexpr std::string_view PET_LEVELS = "pet18";
inline constexpr std::string_view PET_RANKS = "pet20";
inline constexpr std::string_view PET_FUSIONS = "pet21";
inline constexpr std::string_view PET_COLLECTION = "pet22";
// Equipment uids in the pet group. EQUIPMENT_UIDS, "equ7", is the similar key in the equipment
// group.
inline constexpr std::string_view PET_EQUIPMENT_UIDS = "pet23";
inline constexpr std::string_view PET_EQUIPMENT = "pet24";
inline constexpr std::string_view PET_TRAINING = "pet25";
inline constexpr std::string_view PET_HEALTH_PERC = "pet26";
inline constexpr std::string_view PET_POWER_LEVEL = "pet27";

inline constexpr std::string_view EQUIPMENT_ID = "equ0";
// PetDALC::doSetEquipmentSlot fills three keys from two groups: the slot "equ4", the pet "pet3"
// and the equipment "equ1".
inline constexpr std::string_view EQUIPMENT_UID = "equ1";
inline constexpr std::string_view EQUIPMENT_QUALITY = "equ2";
inline constexpr std::string_view EQUIPMENT_GEMS = "equ3";
inline constexpr std::string_view EQUIPMENT_SLOT = "equ4";
// A gem's slot, not to be confused with EQUIPMENT_SLOT, "equ4", one line above.
inline constexpr std::string_view EQUIPMENT_GEM_SLOT = "equ5";
inline constexpr std::string_view EQUIPMENT_GEM_ID = "equ6";
inline constexpr std::string_view EQUIPMENT_UIDS = "equ7";

inline constexpr std::string_view ACHIEVEMENT_ID = "ach0";
inline constexpr std::string_view ACHIEVEMENT_PROGRESS = "ach1";
inline constexpr std::string_view ACHIEVEMENT_RANK = "ach2";
inline constexpr std::string_view ACHIEVEMENTS_UPDATED = "ach3";

inline constexpr std::string_view JOB_ID = "job0";
inline constexpr std::string_view JOB_PROGRESS = "job1";
inline constexpr std::string_view JOB_ISLOOTED = "job2";
// Named in the plural, like ACHIEVEMENTS_UPDATED, whereas the other keys in both groups describe a
// single job or achievement.
inline constexpr std::string_view JOBS_UPDATED = "job3";
inline constexpr std::string_view JOB_CREATE_DATE = "job4";
inline constexpr std::string_view JOB_BEEN_SEEN = "job5";
inline constexpr std::string_view JOB_IS_ACTIVE = "job6";

inline constexpr std::string_view QUESTLINE_ID = "que01";
inline constexpr std::string_view QUESTLINE_ISLOOTED = "que02";
inline constexpr std::string_view QUESTLINE_QUESTLINES = "que03";

inline constexpr std::string_view TEAM_ID = "tea0";
inline constexpr std::string_view TEAM_NAME = "tea1";
// The plural UIDS marks a team's pets as owned pets, like PET_UID, rather than kinds of pet by
// PET_ID.
inline constexpr std::string_view TEAM_PET_UIDS = "tea2";

inline constexpr std::string_view ITEM_DATA = "ite0";
// PetDALC::doUseConsumable sends the consumable under this key, the pet under "pet3" and the
// amount under ITEM_QTY, "ite3".
inline constexpr std::string_view ITEM_ID = "ite1";
inline constexpr std::string_view ITEM_TYPE = "ite2";
inline constexpr std::string_view ITEM_QTY = "ite3";
inline constexpr std::string_view ITEM_LIST = "ite4";
// Additions and removals have separate keys, so code that keeps an inventory up to date has to
// look at both.
inline constexpr std::string_view ITEM_ADDED = "ite5";
inline constexpr std::string_view ITEM_REMOVED = "ite6";
inline constexpr std::string_view ITEM_MILLISECONDS = "ite7";

inline constexpr std::string_view ELEMENTAL_BOOSTS = "elb00";
inline constexpr std::string_view ELEMENTAL_BOOST_REF_ID = "elb01";
// The time is in milliseconds, like ITEM_MILLISECONDS above, so 5 minutes are 300000.
inline constexpr std::string_view ELEMENTAL_BOOST_MILLISECONDS = "elb02";

inline constexpr std::string_view SERVICE_DATA = "ser0";

inline constexpr std::string_view WHEEL_SPIN_RESULT = "ws1";

inline constexpr std::string_view CURRENCY_ID = "cur0";

inline constexpr std::string_view CRAFT_ID = "cra0";

// Chat
inline constexpr std::string_view CHAT_MESSAGE = "chat0";
inline constexpr std::string_view CHAT_PLAYER_NAME = "chat1";
inline constexpr std::string_view CHAT_PLAYER_CHAR_ID = "chat2";
inline constexpr std::string_view CHAT_LIST = "chat3";
inline constexpr std::string_view CHAT_LOG = "chat4";
// This name and the next two don't start with CHAT, yet they continue the chat numbers as "chat5"
// to "chat7". A new chat key must count them too.
inline constexpr std::string_view ONE_ON_ONE_MSG_OBJECT = "chat5";
inline constexpr std::string_view FOREIGN_LANGUAGE_INPUT = "chat6";
inline constexpr std::string_view TRANSLATED_STRING = "chat7";

inline constexpr std::string_view NOTIFICATION_TYPE = "not0";
inline constexpr std::string_view NOTIFICATION_DATA = "not1";

// A zone's id has different keys by context: "zon0" here, "roo3" for a room and "cha14" for a
// character.
inline constexpr std::string_view ZONE_ID = "zon0";
inline constexpr std::string_view ZONE_COMPLETES = "zon1";
inline constexpr std::string_view ZONE_NODE_ID = "zon2";
// Completes are counted apart for nodes and zones: this is "zon3", while ZONE_COMPLETES is "zon1".
inline constexpr std::string_view ZONE_NODE_COMPLETES = "zon3";
inline constexpr std::string_view ZONE_DIFFICULTY = "zon4";
inline constexpr std::string_view ZONE_NODE_BATTLE_INDEX = "zon5";
inline constexpr std::string_view ZONE_RESET_STAMP = "zon6";
inline constexpr std::string_view ZONE_STARS = "zon7";

// Message batches and results
inline constexpr std::string_view MESSAGE_LIST = "mes0";
// Messages and mail share the letters "mes" and differ only by the digits: "mes1" is the success
// of a request, "mes01" the subject of a mail. Dropping or adding a zero selects the wrong field.
inline constexpr std::string_view MESSAGE_SUCCESS = "mes1";
inline constexpr std::string_view MESSAGE_ERROR_CODE = "mes2";

inline constexpr std::string_view LEADERBOARD_TYPE = "lea0";
inline constexpr std::string_view LEADERBOARD_VALUE = "lea1";
inline constexpr std::string_view LEADERBOARD_LIST = "lea2";
inline constexpr std::string_view LEADERBOARD_TIME = "lea3";
// A rank within a leaderboard; guild, pet, achievement and event ranks have their own keys.
inline constexpr std::string_view LEADERBOARD_RANK = "lea4";

inline constexpr std::string_view REFER_CODE = "ref0";
inline constexpr std::string_view REFER_COUNT = "ref1";
inline constexpr std::string_view REFER_IS_REFERRED = "ref2";
inline constexpr std::string_view REFER_LOOTED_OBJ = "ref3";
inline constexpr std::string_view REFER_REWARD_ID = "ref4";

// Static data
inline constexpr std::string_view XMLS = "xml0";
// XmlDALC::doGetXMLs sends no keys of its own, so a request can't select one XML by this name.
inline constexpr std::string_view XML_NAME = "xml1";
inline constexpr std::string_view XML_DATA = "xml2";
inline constexpr std::string_view XML_BATCH = "xml3";

// Mail
inline constexpr std::string_view MESSAGE_SUBJECT = "mes01";
// Mail keys are padded to two digits, which keeps them distinct from "mes0", "mes1" and "mes2"
// above.
inline constexpr std::string_view MESSAGE_RECIPIENT = "mes02";
inline constexpr std::string_view MESSAGE_TEXT = "mes03";
inline constexpr std::string_view MESSAGE_LOOT = "mes04";
inline constexpr std::string_view MESSAGE_ID = "mes05";
inline constexpr std::string_view MESSAGE_CREATE_DATE = "mes06";
// Follows "mes06", as 07 is not taken.
inline constexpr std::string_view MESSAGE_IS_OPENED = "mes08";
inline constexpr std::string_view MESSAGE_REWARDS_CLAIMED = "mes09";
inline constexpr std::string_view MESSAGE_EXPIRE_DATE = "mes10";
inline constexpr std::string_view MESSAGE_IS_ACTIVE = "mes11";
inline constexpr std::string_view MESSAGE_SENDER_NAME = "mes12";
// One letter apart from MESSAGE_LIST: that is the batch of messages, "mes0", while this is the
// list of mails, "mes13". Both compile in the other's place.
inline constexpr std::string_view MESSAGES_LIST = "mes13";
inline constexpr std::string_view MESSAGE_TYPE = "mes14";
inline constexpr std::string_view MESSAGE_IMAGE_ASSET = "mes15";
inline constexpr std::string_view MESSAGE_GONOW_URL = "mes16";
inline constexpr std::string_view MESSAGE_TEMPLATE_ID = "mes17";
inline constexpr std::string_view MESSAGE_TEMPLATE_TAG = "mes18";
inline constexpr std::string_view MESSAGE_SENDER_ID = "mes19";

// The prefix is "star", while the starter packs further down use "sta" with padded numbers:
// "star0" is a star level, "sta00" a starter pack.
inline constexpr std::string_view STAR_LEVEL = "star0";
inline constexpr std::string_view STAR_LEVEL_MIN_STARS = "star1";
inline constexpr std::string_view STAR_MAX_PET_LEVEL = "star2";
inline constexpr std::string_view STAR_LEVEL_LOOT = "star3";
inline constexpr std::string_view STAR_LAST_LEVEL_CLAIMED = "star4";

inline constexpr std::string_view PURCHASE_DATA = "pur01";
// A signature covers exactly the data that was signed, so PURCHASE_DATA must be passed on
// unchanged for the two to match.
inline constexpr std::string_view PURCHASE_SIGNATURE = "pur02";
inline constexpr std::string_view PURCHASE_ERROR = "pur03";

inline constexpr std::string_view SHARD_OBJ = "shr1";

inline constexpr std::string_view BUNDLE_OBJ = "bun00";
// The bundle's own id. The product id and the transaction id are separate, "bun05" and "bun07".
inline constexpr std::string_view BUNDLE_ID = "bun01";
inline constexpr std::string_view BUNDLE_NUM_USED = "bun02";
inline constexpr std::string_view BUNDLE_TIME = "bun03";
inline constexpr std::string_view BUNDLE_RESULT = "bun04";
inline constexpr std::string_view BUNDLE_PRODUCT_ID = "bun05";
inline constexpr std::string_view BUNDLE_PRICE = "bun06";
inline constexpr std::string_view BUNDLE_TRANSACTION_ID = "bun07";

// Refresh stores, which regularly change their stock
inline constexpr std::string_view REFRESH_STORE_EXPIRATION = "rfs00";
// All three requests in RefreshStoreDALC send the store type under this key, and doGetRefreshStore
// and doPurchaseRefresh send nothing else.
inline constexpr std::string_view REFRESH_STORE_TYPE = "rfs01";
inline constexpr std::string_view REFRESH_STORE_REFRESH_COST = "rfs02";
// The cost of a refresh is split over amount, type and item, "rfs02" to "rfs04". The cost of an
// item in the store is separate, "rfi03" and "rfi04".
inline constexpr std::string_view REFRESH_STORE_REFRESH_COST_TYPE = "rfs03";
inline constexpr std::string_view REFRESH_STORE_REFRESH_COST_ITEM = "rfs04";

inline constexpr std::string_view REFRESH_STORE_ITEM = "rfi00";
// RefreshStoreDALC::doPurchaseItem sends this id and the item type "rfi02" after the store type
// "rfs01", so its keys come from both store groups.
inline constexpr std::string_view REFRESH_STORE_ITEM_ID = "rfi01";
inline constexpr std::string_view REFRESH_STORE_ITEM_TYPE = "rfi02";
inline constexpr std::string_view REFRESH_STORE_ITEM_COST = "rfi03";
inline constexpr std::string_view REFRESH_STORE_ITEM_COST_TYPE = "rfi04";
inline constexpr std::string_view REFRESH_STORE_ITEM_QTY = "rfi05";
inline constexpr std::string_view REFRESH_STORE_ITEM_IS_SOLD = "rfi06";
// The plural key for the stock, which differs from REFRESH_STORE_ITEM, "rfi00", only by the final
// S.
inline constexpr std::string_view REFRESH_STORE_ITEMS = "rfi07";

inline constexpr std::string_view STARTER_PACK_OBJ = "sta00";
inline constexpr std::string_view STARTER_PACK_ID = "sta01";
inline constexpr std::string_view STARTER_PACK_STATUS = "sta02";
inline constexpr std::string_view STARTER_PACK_ENDTIME = "sta03";

// Tutorial rails
inline constexpr std::string_view RAIL_ID = "rail0";
// Has TUTORIAL in its name but the prefix of the rails. TUTORIAL_RAIL_MANAGER is the reverse case,
// with the key "tut4".
inline constexpr std::string_view TUTORIAL_ALL_RAILS = "rail1";

inline constexpr std::string_view TUTORIAL_STEP = "tut0";
// Completion of a tutorial, as opposed to TUTORIAL_STEPS_COMPLETED, "tut2", which concerns its
// steps.
inline constexpr std::string_view TUTORIAL_IS_COMPLETED = "tut1";
inline constexpr std::string_view TUTORIAL_STEPS_COMPLETED = "tut2";
inline constexpr std::string_view TUTORIAL_BLOB_ID = "tut3";
inline constexpr std::string_view TUTORIAL_RAIL_MANAGER = "tut4";
inline constexpr std::string_view TUTORIAL_STEP_IDENTIFIER = "tut5";
inline constexpr std::string_view TUTORIAL_STEP_INFORMATION = "tut6";

// A message key that shares its name with an action code: BattleAction::SKILL_TIMEOUT is the
// number 24, this is the text "ski0". The separate scopes let both names exist.
inline constexpr std::string_view SKILL_TIMEOUT = "ski0";
inline constexpr std::string_view SKILL_TIMEOUT_ALL_ACTIONS = "ski1";

// Battle error report
inline constexpr std::string_view BATTLE_ACTIONS_NOT_FOUND = "ber0";
// The name has no BATTLE in it, but its prefix ties it to the key above.
inline constexpr std::string_view POSSIBLE_REASON_STRING = "ber1";

// VideoOfferDALC sends this id as an integer in both of its requests; only doVideoOffer adds the
// group ID, which it sets as a string.
inline constexpr std::string_view VIDEO_OFFER_ID = "vid00";
inline constexpr std::string_view VIDEO_OFFER_GROUP_ID = "vid01";
inline constexpr std::string_view VIDEO_OFFER_RENEW_DATE = "vid02";

// Names
inline constexpr std::string_view PRIOR_NAMES = "nam0";
// The name asked for, as opposed to PREVIOUS_NAME, "nam2", and to PRIOR_NAMES in the plural,
// "nam0".
inline constexpr std::string_view DESIRED_CHARACTER_NAME = "nam1";
inline constexpr std::string_view PREVIOUS_NAME = "nam2";
inline constexpr std::string_view LAST_DATE_NAME_WAS_VALID = "nam3";

// As with the other password keys, the text is the name of the field and not a password.
inline constexpr std::string_view ADMIN_PASSWORD = "adm0";
// The keys for event tests have two names that are easily confused: TEST_NUM is "adm1", TEST_ID is
// "adm5".
inline constexpr std::string_view ADMIN_EVENT_TEST_NUM = "adm1";
inline constexpr std::string_view ADMIN_EVENT_TEST_MIN_POINTS = "adm2";
inline constexpr std::string_view ADMIN_EVENT_TEST_MAX_POINTS = "adm3";
inline constexpr std::string_view ADMIN_EVENT_TEST_TYPE = "adm4";
inline constexpr std::string_view ADMIN_EVENT_TEST_ID = "adm5";
inline constexpr std::string_view ADMIN_EVENT_TEST_REWARDS_PRINT_OUT = "adm6";
inline constexpr std::string_view ADMIN_EVENT_TEST_REWARDS_RANK = "adm7";
inline constexpr std::string_view ADMIN_EVENT_TEST_REWARDS_POINTS = "adm8";
// Rewards can depend on rank, points and guild points, each with its own key: "adm7", "adm8" and
// "adm9".
inline constexpr std::string_view ADMIN_EVENT_TEST_REWARDS_GUILD_POINTS = "adm9";

}  // namespace EsConstants

// The parts of the server that receive messages.
namespace EsPlugins {
// These texts name receivers and are not keys within a message. The ServerPlugin:: constants that
// the DALC classes pass to their base are a different thing, despite the same word.
inline constexpr std::string_view SERVER_PLUGIN = "ServerPlugin";
// Receives under its own name, so battle messages and requests to the server plugin are told apart
// by the receiver as well as by their action numbers.
inline constexpr std::string_view BATTLE_PLUGIN = "BattlePlugin";
}  // namespace EsPlugins
