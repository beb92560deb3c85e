#pragma once

// How many objects live that have ever owned a listener, timer or tween, or had a Weak point at
// them. For whoever looks for leaks.
int watchedObjects();
