#pragma once

namespace Util {

// Drops loaded art that nothing shows, once there is much of it. Called between screens.
void runGarbageCollection();

}  // namespace Util
