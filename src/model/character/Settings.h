#pragma once

#include <functional>

class Character;
class Object;

// Changes some of the player's settings that the server keeps. They are sent all together, so a
// refusal brings back the others as they were too. `refused` then runs, unless the owner is gone.
void changeSettings(
    const std::function<void(Character& player)>& change, const Object* owner,
    const std::function<void()>& refused = [] {});
