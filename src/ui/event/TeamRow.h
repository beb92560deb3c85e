#pragma once

#include "ui/pet/PetPortrait.h"

// Shows the portraits of a team in a row. `clicked` is never called for bosses.
void showTeam(DisplayObject& placeholder, const PetList& pets,
              const std::function<void(PetPortrait&)>& clicked = {});
