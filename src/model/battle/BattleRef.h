#pragma once

#include <string>
#include <vector>

#include "model/assets/AssetPath.h"
#include "model/zone/ZoneNodePetRef.h"

// The name and the enemies of a battle.
class BattleRef {
 public:
  BattleRef(std::string name, std::vector<ZoneNodePetRef> pets, int maxWaveNumber)
      : name_(std::move(name)), pets_(std::move(pets)), maxWaveNumber_(maxWaveNumber) {}
  // Reads the "name" and the "pets" of an XML element.
  explicit BattleRef(const pugi::xml_node& battle)
      : name_(XMLReader::text(battle, "name")),
        pets_(ZoneNodePetRef::petPoolFromXML(battle.child("pets"))),
        maxWaveNumber_(ZoneNodePetRef::getMaxWave(pets_)) {}
  virtual ~BattleRef() = default;

  const std::string& name() const { return name_; }
  const std::vector<ZoneNodePetRef>& pets() const { return pets_; }
  int maxWaveNumber() const { return maxWaveNumber_; }

  // Returns the number of enemies with this element. `type` is an element id.
  int getPetTypeCount(int type) const;
  bool hasPetType(int type) const { return getPetTypeCount(type) > 0; }
  // Returns the first enemy of this kind, or null.
  const ZoneNodePetRef* getPetByID(int petId) const;
  // Returns the number of enemies in the next wave, or -1 after the last one.
  int getNextWaveSize(int wave) const;
  // Adds the artwork of the later waves and of all skills to `art`. Also starts loading the sounds.
  void loadAssets(AssetPaths& art) const;

 private:
  std::string name_;
  std::vector<ZoneNodePetRef> pets_;
  int maxWaveNumber_;
};
