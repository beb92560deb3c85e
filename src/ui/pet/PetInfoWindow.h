#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"

class PetData;
class PetRef;
class PetSkillRef;

// Shows a pet with all its upgrades, and how many of its shards the player has.
class PetInfoWindow : public BasicWindow {
 public:
  explicit PetInfoWindow(const Record<PetRef>& pet, int skin = 0);

  // Hides the shards, for example for another player's pet.
  void removeShards();
};

class PetSkillsWindow : public BasicWindow {
 public:
  explicit PetSkillsWindow(const Ref<PetData>& pet);
};

// Shown when a pet has learnt a new skill.
class RevampedPetSkillUnlockWindow : public BasicWindow {
 public:
  RevampedPetSkillUnlockWindow(const Record<PetSkillRef>& skill, const Ref<PetData>& pet);
};
