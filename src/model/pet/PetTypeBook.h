#pragma once

#include "model/assets/AssetPath.h"
#include "model/book/Catalogue.h"

// The element of a pet, such as fire or water.
class PetTypeRef : public LinkedRef {
 public:
  enum { NONE, FIRE, AIR, NATURE, LIGHTNING, WATER, DARK };

  PetTypeRef(int id, const pugi::xml_node& type);

  std::string coloredName() const { return convertString(name()); }
  bool visible() const { return visible_; }
  // Returns the name of the background in a pet's profile, or an empty string if there is none.
  const std::string& heroBackground() const { return heroBackground_; }

  // Returns the marker for the turn order, or an empty path if there is none.
  AssetPath getTurnIndicatorAsset() const;
  // Returns the effect for a defeated pet, or an empty path if there is none.
  AssetPath getDeathAsset() const;
  std::string getDeathAssetURL() const;

 private:
  bool visible_;
  std::string turnIndicator_, deathAsset_, heroBackground_;
};

class PetTypeBook {
 public:
  static void init();
  static Record<PetTypeRef> getTypeRef(std::string_view link) { return types_.find(link); }
  static Record<PetTypeRef> lookupType(int id) { return types_.lookup(id); }
  // Returns the ids of the elements with these links. Unknown links are ignored.
  static std::vector<int> getTypeArray(const std::vector<std::string>& links);
  static const LinkTable<PetTypeRef>& types() { return types_; }
  static int size() { return types_.size(); }

 private:
  static inline LinkTable<PetTypeRef> types_;
};
