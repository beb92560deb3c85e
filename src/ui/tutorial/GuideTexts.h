/*
 * Gives the tutorial steps named constants for the text keys they put in a lesson's `text` field,
 * so a step refers to a line of the guide without holding its wording. The keys are plain strings,
 * so the compiler catches a misspelled constant but not a misspelled key.
 */
#pragma once

// Links to the guide's dialogues in DialogBook.
namespace GuideTexts {

// One declaration covers the whole list, so each name needs its own `*`; without it the name would
// be a single char and its string would not compile. The order here doesn't set the order on
// screen, which comes from the step code: `SHOP_CLICK_TEXT3` is skipped when the summons section
// has no tile, and `SHOP_CLICK_TEXT4` follows at once.
inline constexpr const char
    *WELCOME_WARRIOR_STEP_TEXT1 = "tutorial_step_1_3_welcome_warrior",
    *WELCOME_WARRIOR_STEP_TEXT2 = "tutorial_step_1_3_enemy_click",
    *WELCOME_WARRIOR_STEP_TEXT3 = "tutorial_step_1_3_ability_click",
    *WELCOME_WARRIOR_LONG_PRESS_FUNCTION_TEXT = "tutorial_step_1_4_click_and_hold",
    *WELCOME_WARRIOR_LONG_PRESS_FUNCTION_COOLDOWN_TEXT = "tutorial_step_1_4_cooldown",
    *WELCOME_WARRIOR_LONG_PRESS_FUNCTION_AFTER_COOLDOWN_TEXT = "tutorial_step_1_4_after_cooldown",
    *QUEST_PROFILE_CLICK_TEXT = "tutorial_step_1_6_quest_profile",
    *FIRST_PRE_BATTLE_SELECT_TEXT = "tutorial_step_1_6_prebattle",
    *WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT1 = "tutorial_step_1_7_before_use_ability",
    *WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT2 = "tutorial_step_1_7_after_use_ability",
    *WELCOME_WARRIOR_STRENGTHS_AND_WEAKNESSES_TEXT3 = "tutorial_step_1_7_after_click_wheel",
    *WELCOME_WARRIOR_ELEMENTAL_WHEEL_TEXT1 = "tutorial_step_1_8_after_use_wheel",
    *DROSKAN_XP_TEXT1 = "tutorial_step_1_11_click_drosk_page",
    *DROSKAN_XP_TEXT2 = "tutorial_step_1_11_click_droskan",
    *DROSKAN_XP_TEXT3 = "tutorial_step_1_11_click_xp_button",
    *DROSKAN_XP_TEXT4 = "tutorial_step_1_11_click_close_button",
    *CLICK_NODE_3_TEXT1 = "tutorial_step_1_12_click_node_3",
    *BATTLE_3_WAVES_TEXT1 = "tutorial_step_1_13_battle_3_waves",
    *BACK_HOME_TEXT1 = "tutorial_step_2_1_click_back",
    *SHOP_CLICK_TEXT1 = "tutorial_step_2_2_click_shop",
    *SHOP_CLICK_TEXT2 = "tutorial_step_2_2_click_summons",
    *SHOP_CLICK_TEXT3 = "tutorial_step_2_2_click_bundle",
    *SHOP_CLICK_TEXT4 = "tutorial_step_2_2_click_purchase",
    *SHOP_CLICK_TEXT5 = "tutorial_step_2_2_item_received_click_continue",
    *CAMPAIGN_CLICK_TEXT1 = "tutorial_step_2_3_click_campaign",
    *BATTLE_FOUR_PRE_BATTLE_SELECT_TEXT1 = "tutorial_step_2_4_prebattle_select";

}  // namespace GuideTexts
