#pragma once

#include "model/book/Catalogue.h"

struct VIPBonusTypes {
  enum { UNKNOWN, GOLD, CURRENCY_EXP, ENERGY, HONOR, TICKETS, VIP_DAILY_JOBS, VIP_MAX_JOBS };

  // Returns the type whose keyword is contained in the name, ignoring case, or UNKNOWN.
  static int getType(std::string_view name);
};

struct VIPBonusData {
  int getIntType() const { return VIPBonusTypes::getType(type); }

  std::string type;
  double multiplier = 0;
};

// A message about the benefits of a level.
struct VIPMessageData {
  std::string getMessageHTML() const;

  std::string type;  // "bonus", "unlock", "new" or "none"
  std::string desc;
};

class VIPLevelData {
 public:
  explicit VIPLevelData(const pugi::xml_node& level);

  int id() const { return level_; }
  int level() const { return level_; }
  int rubiesNeeded() const { return rubiesNeeded_; }  // total VIP points needed
  const std::vector<VIPBonusData>& bonuses() const { return bonuses_; }
  const std::vector<VIPMessageData>& messages() const { return messages_; }

 private:
  int level_, rubiesNeeded_;
  std::vector<VIPBonusData> bonuses_;
  std::vector<VIPMessageData> messages_;
};

class VIPBook : public Catalogue<VIPLevelData> {
 public:
  static void init();
  static int size();  // number of levels, not counting gaps
  // These functions return the next higher or lower level that exists, or null.
  static Record<VIPLevelData> above(int level);
  static Record<VIPLevelData> below(int level);
};
