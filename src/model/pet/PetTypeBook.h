#pragma once

#include "model/assets/AssetPath.h"
#include "model/book/Catalogue.h"

// An element that pets belong to.
class PetTypeRef : public LinkedRef {
 public:
  enum { NONE, FIRE, AIR, NATURE, LIGHTNING, WATER, DARK };

  PetTypeRef(int id, const pugi::xml_node& type);

  std::string coloredName() const { return convertString(name()); }
  bool visible() const { return visible_; }
  // The name of the artwork behind pets of this type on their own screen; empty for none.
  const std::string& heroBackground() const { return heroBackground_; }

  // The mark on the turn order and the effect of a pet's end; no path when the type has none.
  AssetPath getTurnIndicatorAsset() const;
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
  // Links that name no type are left out.
  static std::vector<int> getTypeArray(const std::vector<std::string>& links);
  static const LinkTable<PetTypeRef>& types() { return types_; }
  static int size() { return types_.size(); }

 private:
  static inline LinkTable<PetTypeRef> types_;
};
