#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class PetData;
class PetRef;
class PetSkillRef;

// A kind of pet as it will be when fully grown, and how near the player is to it.
class PetInfoWindow : public BasicWindow {
 public:
  explicit PetInfoWindow(const Record<PetRef>& pet, int skin = 0);

  // For another player's pet.
  void removeShards();
};

// All skills of a pet and what they do.
class PetSkillsWindow : public BasicWindow {
 public:
  explicit PetSkillsWindow(const Ref<PetData>& pet);
};

// Tells that a pet has learnt a skill.
class RevampedPetSkillUnlockWindow : public BasicWindow {
 public:
  RevampedPetSkillUnlockWindow(const Record<PetSkillRef>& skill, const Ref<PetData>& pet);
};
