#pragma once

// Returns the number of objects in memory, to find leaks. Counts only objects that have owned a
// listener, timer or tween, or been the target of a Weak.
int watchedObjects();
