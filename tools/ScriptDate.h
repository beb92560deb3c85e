#pragma once

// Tests and scripts start at noon UTC on 26 December 2026. Otherwise, offers, seasons and daily
// resets would make their results depend on the current date.
inline constexpr double SCRIPT_DATE = 1'798'286'400'000;
