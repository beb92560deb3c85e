#pragma once

#include "model/item/ItemRef.h"

class ServerObject;

// Something that takes effect when it is bought, instead of being added to the player's items.
class ServiceRef : public ItemRef {
 public:
  enum {
    SERVICE_TYPE_PLINKO = 1,
    SERVICE_TYPE_TEAM_SLOT = 2,
    SERVICE_TYPE_ENERGY = 3,
    SERVICE_TYPE_TICKETS = 4,
    SERVICE_TYPE_GOLD = 5,
    SERVICE_TYPE_SKILL_RESET = 6,
    SERVICE_TYPE_TOKENS = 7,
    SERVICE_TYPE_NAME_CHANGE = 8
  };

  explicit ServiceRef(const pugi::xml_node& service);

  int serviceType() const { return serviceType_; }  // 0 if unknown
  int value() const { return value_; }
  const std::string& bonus() const { return bonus_; }
  bool bestValue() const { return bestValue_; }

  static int getServiceType(std::string_view key);
  static std::string getServiceName(int serviceType);

 private:
  int serviceType_, value_;
  std::string bonus_;
  bool bestValue_;
};

class ServiceBook : public Catalogue<ServiceRef> {
 public:
  static void init();
  static Record<ServiceRef> getFirstServiceByType(int serviceType);
  static std::vector<Record<ServiceRef>> getServicesByType(int serviceType);
  static Record<ServiceRef> getServiceByTypeAndValue(int serviceType, int value);
  // Returns the next name change that the player can buy, or null. The price rises with the number
  // of earlier names, up to a maximum.
  static Record<ServiceRef> getNameChange(int earlierNames);
  static int getServiceTypeHighestValue(int serviceType);
};

// A former name of a character.
struct NameRef {
  int charID = 0;
  std::string previousName;
  double lastDateValid = 0;

  static NameRef fromEsObject(const ServerObject& object);
};
