#pragma once

// Tests and scripts begin at noon UTC on 26 December 2026, whenever they are played: offers,
// seasons and daily resets would otherwise make their results depend on the day.
inline constexpr double SCRIPT_DATE = 1'798'286'400'000;
