#pragma once

#include "model/book/Catalogue.h"

struct VIPBonusTypes {
  enum { GOLD = 1, CURRENCY_EXP, ENERGY, HONOR, TICKETS, VIP_DAILY_JOBS, VIP_MAX_JOBS };

  // The kind that a name speaks of, in any letter case; 0 for none.
  static int getType(std::string_view name);
};

struct VIPBonusData {
  int getIntType() const { return VIPBonusTypes::getType(type); }

  std::string type;
  double multiplier = 0;
};

// A line about what a level brings.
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
  int rubiesNeeded() const { return rubiesNeeded_; }  // VIP points in all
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
  static int size();  // how many levels there are, without gaps
  // The nearest level above or below another one, across gaps; none at the ends.
  static Record<VIPLevelData> above(int level);
  static Record<VIPLevelData> below(int level);
};
