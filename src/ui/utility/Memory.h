#pragma once

namespace Util {

// Configures the heap. Call it once, before any thread starts.
void tuneMemory();

// Unloads unused art if a lot of art has been loaded. Called between screens and every few turns of
// a battle.
void runGarbageCollection();

}  // namespace Util
