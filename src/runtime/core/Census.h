#pragma once

// Returns the number of existing objects that have ever owned a listener, timer or tween, or had a
// Weak pointing to them. Used to find leaks.
int watchedObjects();
