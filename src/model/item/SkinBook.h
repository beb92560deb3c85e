/*
 * Declares the skins of pets and their catalogue. A skin points to its pet by id and owns a table
 * of training tiers, each of which holds the artwork to display.
 */
#pragma once

#include "model/item/ItemRef.h"
#include "model/pet/PetDisplayRef.h"

class SkinTrainingRef {
 public:
  explicit SkinTrainingRef(const pugi::xml_node& training);

  int id() const { return id_; }  // training tier
  const PetDisplayRef& display() const { return display_; }

 private:
  int id_;
  PetDisplayRef display_;
};

// An alternative appearance for one pet, with artwork for each training tier.
class SkinRef : public ItemRef {
 public:
  explicit SkinRef(const pugi::xml_node& skin);

  int petId() const { return petId_; }
  Record<SkinTrainingRef> getTrainingRef(int tier) const { return trainings_.lookup(tier); }
  // Tiers count from 0, so this is null if the skin has no tier 0.
  Record<SkinTrainingRef> getFirstTrainingRef() const { return trainings_.lookup(0); }
  Record<SkinTrainingRef> getLastTrainingRef() const {
    // Takes the highest tier to be one below the size: a size of 3 looks up tier 2.
    return trainings_.lookup(trainings_.size() - 1);
  }

 private:
  int petId_;
  IdTable<SkinTrainingRef> trainings_;
};

class SkinBook : public Catalogue<SkinRef> {
 public:
  static void init();
  static std::vector<Record<SkinRef>> getPetSkins(int petId);
};
