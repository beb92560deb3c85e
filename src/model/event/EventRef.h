#pragma once

#include "model/assets/IBattleAsset.h"
#include "model/event/EventRewards.h"

// What a timed event is about. The schedule says when it runs. Each type of event has a book of its
// own with records of its own class.
class EventRef : public BaseRef, public IBattleAsset {
 public:
  enum {
    EVENT_TYPE_NONE,
    EVENT_TYPE_PVP,
    EVENT_TYPE_GVG,
    EVENT_TYPE_PVE,
    EVENT_TYPE_FVF,
    EVENT_TYPE_GVE,
    EVENT_TYPE_GUILD_RAID,
    EVENT_TYPE_GUILD_HOLDPOINT,
    EVENT_TYPE_ARENA,
    EVENT_TYPE_ARENA_GUILD,
    EVENT_TYPE_DAILY_DUNGEON,
    EVENT_TYPE_BOSS_PVP,
    EVENT_TYPE_BATTLEFIELD
  };
  // Added to the type of an event, this is the item type of what it sells.
  static constexpr int ITEM_REF_OFFSET = 10000;

  // With the tables of rewards that the element holds.
  EventRef(int type, const pugi::xml_node& event, const EventRewardBounds& missing);

  int type() const { return type_; }
  // None for a type of event that has no such rewards.
  const std::optional<EventRewards>& rankRewards() const { return rankRewards_; }
  const std::optional<EventRewards>& pointRewards() const { return pointRewards_; }
  const std::optional<EventRewards>& percentRewards() const { return percentRewards_; }

  // Chooses one of the event's backgrounds for the next battles.
  void pickNewRandom() const;
  std::string battleBGAssetName() const override;

  // The type that a data file means; 0 for none.
  static int getEventType(std::string_view name);
  // Empty for a number that is no type.
  static std::string getEventName(int type);
  static std::string getEventDesc(int type);
  // Whether players are told what the event is about instead of how they stand.
  static bool shouldDisplayDescription(int type);
  static bool isPvP(int type);
  static Record<ItemRef> createItemRef(int eventType, int id, int costCredits);

 protected:
  // Without tables of rewards.
  EventRef(int type, BaseRef base, const pugi::xml_node& event);
  static BaseRef readTexts(const pugi::xml_node& event);

 private:
  bool battleBGIsLocal() const override { return loadLocal(); }

  int type_;
  std::vector<std::string> battleBG_;
  mutable std::size_t battleBGIndex_ = 0;
  std::optional<EventRewards> rankRewards_, pointRewards_, percentRewards_;
};

// The book of one type of event.
template <class T>
using EventBook = Catalogue<T, RecordList<T>>;
