#pragma once

namespace Util {

// Once, before any thread starts.
void tuneMemory();

// Drops loaded art that nothing shows, once there is much of it. Called between screens and every
// few turns of a battle.
void runGarbageCollection();

}  // namespace Util
