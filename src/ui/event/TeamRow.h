#pragma once

#include "ui/pet/PetPortrait.h"

// Shows the portraits of a team in a row. Bosses can't be clicked.
void showTeam(DisplayObject& placeholder, const PetList& pets,
              const std::function<void(PetPortrait&)>& clicked = {});
