#pragma once

#include "ui/pet/PetPortrait.h"

// Shows the portraits of a team side by side in a placeholder. A boss takes no clicks.
void showTeam(DisplayObject& placeholder, const PetList& pets,
              const std::function<void(PetPortrait&)>& clicked = {});
