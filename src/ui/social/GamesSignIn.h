#pragma once

#include <functional>

class Object;

// Lets the player sign in to the device's games service, behind the loading window.
void signInToGames(const Object* owner, std::function<void(bool success)> done);
