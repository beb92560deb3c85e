#pragma once

#include <map>

#include "es/ServerObject.h"
#include "model/book/Catalogue.h"

// A boost that a guild can activate with its spirit stones.
struct GuildFountainBoostRef {
  int id = 0, boostID = 0, spiritStoneCost = 0, cooldown = 0;
};

class GuildFountainTabRef : public BaseRef {
 public:
  explicit GuildFountainTabRef(const pugi::xml_node& tab);

  const std::string& type() const { return type_; }
  const std::vector<GuildFountainBoostRef>& boosts() const { return boosts_; }

 private:
  std::string type_;
  std::vector<GuildFountainBoostRef> boosts_;
};

class GuildFountainBook {
 public:
  static void init();
  static Record<GuildFountainTabRef> lookup(const std::string& type);
  static int size() { return static_cast<int>(tabs_.size()); }

 private:
  static inline std::map<std::string, Record<GuildFountainTabRef>> tabs_;
};

// The spirit stones that a guild has collected for a boost.
struct GuildBoostStoreData {
  static GuildBoostStoreData fromEsObject(const ServerObject& object);

  int guildID = 0, boostID = 0;
  double stonesContributed = 0, lastActivation = 0;
};
