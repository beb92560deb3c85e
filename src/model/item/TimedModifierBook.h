#pragma once

#include "model/item/ItemRef.h"
#include "runtime/core/Object.h"

class ServerObject;

// A bonus to the rewards of battles, written as a fraction. For example, 0.5 adds 50%.
struct GameModifier {
  enum { TYPE_NONE, TYPE_EXP_MULT, TYPE_GOLD_MULT };

  int type = TYPE_NONE;
  double value = 0;

  static GameModifier fromXml(const pugi::xml_node& element);
  static std::vector<GameModifier> parseXML(const pugi::xml_node& element);
  static int getType(std::string_view key);
  static std::string getTypeDescriptionShort(int type, double value);
  static std::string getTypeDescriptionLong(int type, double value);
};

// A potion. Its modifiers apply for a limited time after it has been used.
class TimedModifierRef : public ItemRef {
 public:
  explicit TimedModifierRef(const pugi::xml_node& modifier);

  double milliseconds() const { return milliseconds_; }  // duration of the effect
  const std::vector<GameModifier>& modifiers() const { return modifiers_; }

 private:
  double milliseconds_;
  std::vector<GameModifier> modifiers_;
};

class TimedModifierBook : public Catalogue<TimedModifierRef> {
 public:
  static void init();
};

// An active potion. The remaining time is measured with the local clock.
class TimedModifierData {
 public:
  TimedModifierData(Record<TimedModifierRef> record, double millisecondsLeft);

  const Record<TimedModifierRef>& timedModifierRef() const { return record_; }
  double getMillisecondsRemaining() const;  // negative after it has run out
  bool isActive() const { return getMillisecondsRemaining() > 0; }

  using List = std::vector<Record<TimedModifierData>>;
  // Skips potions that aren't in the catalogue.
  static List listFromEsObject(const ServerObject& object);
  static bool listContainsData(const List& list, const Record<TimedModifierData>& data);

 private:
  Record<TimedModifierRef> record_;
  double end_;
};
