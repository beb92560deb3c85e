#pragma once

#include "model/item/ItemRef.h"
#include "runtime/core/Object.h"

class ServerObject;

// A bonus on what battles give, written as a fraction: 0.5 means half as much again.
struct GameModifier {
  enum { TYPE_NONE, TYPE_EXP_MULT, TYPE_GOLD_MULT };

  int type = TYPE_NONE;
  double value = 0;

  static GameModifier fromXml(const pugi::xml_node& element);
  // Those of a catalogue element.
  static std::vector<GameModifier> parseXML(const pugi::xml_node& element);
  static int getType(std::string_view key);
  static std::string getTypeDescriptionShort(int type, double value);
  static std::string getTypeDescriptionLong(int type, double value);
};

// A potion: modifiers that apply for a while after its use.
class TimedModifierRef : public ItemRef {
 public:
  explicit TimedModifierRef(const pugi::xml_node& modifier);

  double milliseconds() const { return milliseconds_; }  // how long one use lasts
  const std::vector<GameModifier>& modifiers() const { return modifiers_; }

 private:
  double milliseconds_;
  std::vector<GameModifier> modifiers_;
};

class TimedModifierBook : public Catalogue<TimedModifierRef> {
 public:
  static void init();
};

// A potion at work. It runs out on the program's own clock, counted from when the server told of
// it.
class TimedModifierData {
 public:
  TimedModifierData(Record<TimedModifierRef> record, double millisecondsLeft);

  const Record<TimedModifierRef>& timedModifierRef() const { return record_; }
  double getMillisecondsRemaining() const;  // below 0 once it has run out
  bool isActive() const { return getMillisecondsRemaining() > 0; }

  using List = std::vector<Record<TimedModifierData>>;
  // Entries that no catalogue has are left out.
  static List listFromEsObject(const ServerObject& object);
  static bool listContainsData(const List& list, const Record<TimedModifierData>& data);

 private:
  Record<TimedModifierRef> record_;
  double end_;
};
