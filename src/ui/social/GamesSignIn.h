#pragma once

#include <functional>

class Object;

// Lets the player sign in to the device's games service. Shows the loading window until `done` is
// called.
void signInToGames(const Object* owner, std::function<void(bool success)> done);
