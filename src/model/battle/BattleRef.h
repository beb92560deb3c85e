#pragma once

#include <string>
#include <vector>

#include "model/assets/AssetPath.h"
#include "model/zone/ZoneNodePetRef.h"

// A battle that can be fought: its name and the enemies, wave by wave.
class BattleRef {
 public:
  BattleRef(std::string name, std::vector<ZoneNodePetRef> pets, int maxWaveNumber)
      : name_(std::move(name)), pets_(std::move(pets)), maxWaveNumber_(maxWaveNumber) {}
  // From the "name" and the "pets" of an element.
  explicit BattleRef(const pugi::xml_node& battle)
      : name_(XMLReader::text(battle, "name")),
        pets_(ZoneNodePetRef::petPoolFromXML(battle.child("pets"))),
        maxWaveNumber_(ZoneNodePetRef::getMaxWave(pets_)) {}
  virtual ~BattleRef() = default;

  const std::string& name() const { return name_; }
  const std::vector<ZoneNodePetRef>& pets() const { return pets_; }
  int maxWaveNumber() const { return maxWaveNumber_; }

  // How many enemies are of an element, given by its number.
  int getPetTypeCount(int type) const;
  bool hasPetType(int type) const { return getPetTypeCount(type) > 0; }
  // The first enemy of this kind, or none.
  const ZoneNodePetRef* getPetByID(int petId) const;
  // How many enemies follow after a wave; -1 after the last one.
  int getNextWaveSize(int wave) const;
  // Adds the later waves and what all of them can do to `art`, and starts loading the sounds.
  void loadAssets(AssetPaths& art) const;

 private:
  std::string name_;
  std::vector<ZoneNodePetRef> pets_;
  int maxWaveNumber_;
};
