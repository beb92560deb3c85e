#pragma once

#include "model/assets/IBattleAsset.h"
#include "model/event/EventRewards.h"

// Describes a timed event. Each type of event has its own subclass and catalogue. For the event's
// dates, see EventInfoBook.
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
  // Items sold by an event have the item type ITEM_REF_OFFSET + the type of the event.
  static constexpr int ITEM_REF_OFFSET = 10000;

  // Reads an event with its rewards. `defaults` are the bounds of rewards that specify none.
  EventRef(int type, const pugi::xml_node& event, const EventRewardBounds& defaults);

  int type() const { return type_; }
  // If the event has no such rewards, these are nullopt or contain no tiers.
  const std::optional<EventRewards>& rankRewards() const { return rankRewards_; }
  const std::optional<EventRewards>& pointRewards() const { return pointRewards_; }
  const std::optional<EventRewards>& percentRewards() const { return percentRewards_; }

  // Selects a random background for the next battles.
  void pickNewRandom() const;
  std::string battleBGAssetName() const override;

  // Returns the type with this name in the data files, or 0 if it is unknown.
  static int getEventType(std::string_view name);
  // These functions return an empty string for an unknown type.
  static std::string getEventName(int type);
  static std::string getEventDesc(int type);
  // Returns true if players see a description of the event instead of their rank.
  static bool shouldDisplayDescription(int type);
  static bool isPvP(int type);
  static Record<ItemRef> createItemRef(int eventType, int id, int costCredits);

 protected:
  // Reads an event without rewards.
  EventRef(int type, BaseRef base, const pugi::xml_node& event);
  static BaseRef readTexts(const pugi::xml_node& event);

 private:
  bool battleBGIsLocal() const override { return loadLocal(); }

  int type_;
  std::vector<std::string> battleBG_;
  mutable std::size_t battleBGIndex_ = 0;
  std::optional<EventRewards> rankRewards_, pointRewards_, percentRewards_;
};

template <class T>
using EventBook = Catalogue<T, RecordList<T>>;
