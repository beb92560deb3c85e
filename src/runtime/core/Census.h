#pragma once

// Returns the number of existing objects that have ever owned a listener, timer or tween, or been
// the target of a Weak. Used to find leaks.
int watchedObjects();
