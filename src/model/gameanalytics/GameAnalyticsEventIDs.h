/*
 * Defines the texts that name analytics events and their categories, as constants to pass to
 * GameAnalytics. An event needs both: GameAnalytics::track() and trackOnce() take only an id and
 * add DESIGN, while trackEvent(), trackEventOnce() and trackEventDaily() take a category too. The
 * texts go into the payload as "category" and "event_id", and the id also becomes part of the key
 * under which trackEventOnce() and trackEventDaily() save what they have tracked. The constants
 * are inline, so the source files that include this header share one copy.
 */
#pragma once

#include <string_view>

// The event categories of the analytics service. The game itself uses only DESIGN.
namespace GameAnalyticsCategory {
// These texts reach the service unchanged, so they must match the names that it knows. The
// constants are views of string literals, which exist as long as the program runs, so a view can
// be kept without copying the text.
inline constexpr std::string_view USER = "user", SESSION_END = "session_end", BUSINESS = "business",
                                  PROGRESSION = "progression", RESOURCE = "resource",
                                  DESIGN = "design", TROUBLESHOOTING = "troubleshooting",
                                  ERROR = "error";
}

// Don't correct the spelling of these ids, because reports and saved settings contain them.
namespace GameAnalyticsEventIDs {
// A saved key is a prefix followed by the text of the id, such as
// "GameAnalytics_tutorial_accpet_ravadazo" for TUTORIAL_ACCEPT_RAVADAZO. With a changed text,
// trackEventOnce() would find no saved flag and track the event again on devices that already have
// one. Renaming a constant has no such effect as long as its text stays. Give a new id a text of
// its own, because two ids with the same text would share their saved flag.
inline constexpr std::string_view
    TUTORIAL_INTRO_VIDEO = "tutorial_intro_video",
    TUTORIAL_TARGET_SELECT = "tutorial_target_select",
    TUTORIAL_TARGET_ATTACKED = "tutorial_target_attacked",
    TUTORIAL_OPEN_WHEEL = "tutorial_open_wheel", TUTORIAL_OPEN_QUEST = "tutorial_open_quest",
    TUTORIAL_BREAK_CRYSTAL_ZUVUDA = "tutorial_break_crystal_zuvuda",
    TUTORIAL_COLLECT_ZUVUDA = "tutorial_collect_zuvuda",
    TUTORIAL_CLOSE_QUEST_LOOT = "tutorial_close_quest_loot",
    TUTORIAL_CLOSE_QUESTS = "tutorial_close_quests", TUTORIAL_OPEN_ZUVUDA = "tutorial_open_zuvuda",
    TUTORIAL_ADD_XP = "tutorial_add_xp", TUTORIAL_CLOSE_ZUVUDA = "tutorial_close_zuvuda",
    TUTORIAL_CLOSE_DROSKS = "tutorial_close_drosks",
    TUTORIAL_START_BATTLE_THREE = "tutorial_start_battle_three",
    TUTORIAL_BTHREE_WAVE_TWO = "tutorial_bthree_wave_two",
    TUTORIAL_BTHREE_WAVE_THREE = "tutorial_bthree_wave_three",
    TUTORIAL_BTHREE_VICTORY = "tutorial_bthree_victory",
    TUTORIAL_SUMMONS_CLICK = "tutorial_summons_click", TUTORIAL_BAG_SELECT = "tutorial_bag_select",
    TUTORIAL_BUY_SELECT = "tutorial_buy_select",
    TUTORIAL_BREAK_CRYSTAL_RAVADAZO = "tutorial_break_crystal_ravadazo",
    TUTORIAL_ACCEPT_RAVADAZO = "tutorial_accpet_ravadazo",
    TUTORIAL_LEAVE_SHOP = "tutorial_leave_shop", TUTORIAL_SELECT_ZONE = "tutorial_select_zone",
    TUTORIAL_SELECT_NODE_FOUR = "tutorial_select_node_four",
    TUTORIAL_REMOVE_DROSK = "tutorial_remove_drosk", TUTORIAL_ADD_DROSK = "tutorial_add_drosk",
    TUTORIAL_BFOUR_WAVE_TWO = "tutorial_bfour_wave_two",
    TUTORIAL_BFOUR_WAVE_THREE = "tutorial_bfour_wave_three",
    TUTORIAL_BFOUR_VICTORY = "tutorial_bfour_victory", TUTORIAL_COOLDOWN = "tutorial_cooldown",
    TUTORIAL_PLUS_MINUS = "tutorial_plus_minus", TUTORIAL_WAVES = "tutorial_waves",
    FIRST_NODE_COMPLETE = "first_node_complete", FIRST_NODE_LOSS = "first_node_loss",
    ZONE_FIGHT_START = "zone_fight_start", ZONE_FIGHT_WIN = "zone_fight_win",
    ZONE_FIGHT_LOSS = "zone_fight_loss", ZONE_FIGHT_QUIT = "zone_fight_quit",
    ZONE_COMPLETE = "zone_complete", ARENA_PARTICIPATION = "arena_participation",
    ARENA_GUILD_PARTICIPATION = "arena_guild_participation",
    DAILY_DUNGEON_PARTICIPATION = "daily_dungeon_participation",
    GAUNTLET_PARTICIPATION = "gauntlet_participation",
    EVENT_OPPONENT_REPICK = "event_opponent_repick",
    ARENA_COOLDOWN_PURCHASE = "arena_cooldown_purchase", JOIN_GUILD = "join_guild",
    LEAVE_GUILD = "leave_guild", USE_TREASURY = "use_treasury",
    USE_TRAINING_GROUNDS = "use_training_grounds", USE_TRADING_POST = "use_trading_post",
    ATTACK_RAID = "attack_raid", ATTACK_SPIRIT_WELL = "attack_spirit_well",
    COLLECT_SPIRIT_WELL = "collect_spirit_well", REFRESH_BUILDING = "refresh_building",
    UPGRADE_BUILDING = "upgrade_building", LOGIN = "login", LOGOUT = "logout",
    DAILY_LOGIN = "daily_login", DIRECT_PURCHASE = "direct_purchase",
    BUNDLE_PURCHASE = "bundle_purchase", ITEM_PURCHASE = "item_purchase",
    SHARD_ALCHEMY_PURCHASE = "shard_alchemy_purchase", PET_FUSION = "pet_fusion",
    PET_TRAINING = "pet_training", PET_FIRST_PURCHASE = "pet_first_purchase",
    CHARACTER_NAME_CHANGED = "character_name_changed", NOTIFICATION_SENT = "notification_sent",
    LOW_ENERGY = "low_energy";
}
