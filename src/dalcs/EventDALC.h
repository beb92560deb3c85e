/*
 * Sends the requests shared by all events that are told apart by an event type, and connects event
 * cards to the code that runs each event. Events register a creating function in `processors`;
 * handleEnter and handleShowLeaderboard look it up by type, keep the result in `processor_` and
 * call it. The class also holds the arena victory data between a battle and its result. Both
 * stored pointers are static and are cleared when the player's session ends.
 */
#pragma once

#include <map>

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "model/event/EventCustomAction.h"
#include "model/event/EventProcessor.h"

class ArenaVictoryData;

class EventDALC : public DALC<EventDALC, ServerPlugin::EVENT_DALC> {
 public:
  using Occurrence = EventProcessor::Occurrence;

  static constexpr Action EVENT_ALL_STATS{0, "EVENT_ALL_STATS"}, EVENT_ENTER{1, "EVENT_ENTER"},
      EVENT_FLEE{2, "EVENT_FLEE"}, EVENT_REPICK{3, "EVENT_REPICK"}, EVENT_BATTLE{4, "EVENT_BATTLE"},
      EVENT_STATS{5, "EVENT_STATS"}, EVENT_HISTORY{6, "EVENT_HISTORY"},
      EVENT_SAVE_TEAM{7, "EVENT_SAVE_TEAM"}, EVENT_CUSTOM_ACTION{8, "EVENT_CUSTOM_ACTION"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<> doAllStats{EVENT_ALL_STATS};
  // The challenge is sent only if it is above 0. With the default of 0 the key is left out
  // altogether.
  static Request doEventEnter(int eventType, int challengeID = 0) {
    ServerObject request;
    request.setInteger(EsConstants::EVENT_TYPE, eventType);
    if (challengeID > 0) request.setInteger(EsConstants::DAILY_DUNGEON_CHALLENGE_ID, challengeID);
    return send(EVENT_ENTER, std::move(request));
  }
  static constexpr Sender<int> doEventFlee{EVENT_FLEE, EsConstants::EVENT_TYPE};
  static constexpr Sender<int> doEventRepick{EVENT_REPICK, EsConstants::EVENT_TYPE};
  // Unlike the challenge in doEventEnter, 0 is a value that gets sent here: opponent 0 adds the
  // key, -1 leaves it out.
  static Request doEventBattle(int eventType, int opponent = -1) {
    ServerObject request;
    request.setInteger(EsConstants::EVENT_TYPE, eventType);
    if (opponent >= 0) request.setInteger(EsConstants::EVENT_OPPONENTS, opponent);
    return send(EVENT_BATTLE, std::move(request));
  }
  static constexpr Sender<int, int> doEventStats{EVENT_STATS, EsConstants::EVENT_TYPE,
                                                 EsConstants::EVENT_ID};
  static constexpr Sender<int, int> doEventHistory{EVENT_HISTORY, EsConstants::EVENT_TYPE,
                                                   EsConstants::EVENT_ID};
  static constexpr Sender<int, int, std::vector<int>> doEventSaveTeam{
      EVENT_SAVE_TEAM, EsConstants::EVENT_TYPE, EsConstants::TEAM_ID, EsConstants::TEAM_PET_UIDS};
  // The action supplies the whole content of the request; no event type is added here.
  static Request doEventCustomAction(const EventCustomAction& action) {
    return send(EVENT_CUSTOM_ACTION, action.toEsObject());
  }

  // Called when the player presses a button on an event's card. Does nothing if the type of event
  // has no processor.
  static void handleEnter(const Occurrence& occurrence, int challengeID = 0);
  static void handleShowLeaderboard(const Occurrence& occurrence, const EventPlayerInfo& standing);
  // Passing null drops the current processor, as happens at the end of a session.
  static void setEventProcessor(Ref<EventProcessor> processor) { processor_ = processor; }
  // Functions that create the processor for each type of event. Each event registers its own.
  static inline std::map<int, Ref<EventProcessor> (*)()> processors;

  // Stores the player's state before an arena battle until the result has been shown.
  template <class... A>
  static void createArenaVictoryData(const A&... values) {
    // Replaces any earlier data. ArenaVictoryData is only declared in this header, so a caller
    // must include its full definition.
    arenaVictoryData_ = std::make_shared<ArenaVictoryData>(values...);
  }
  // Returns a reference to the stored pointer itself, which turns null after
  // cleanArenaVictoryData. Copy the pointer to keep the data for longer.
  static const std::shared_ptr<ArenaVictoryData>& arenaVictoryData() { return arenaVictoryData_; }
  static void cleanArenaVictoryData() { arenaVictoryData_.reset(); }

 private:
  static inline Ref<EventProcessor> processor_;
  static inline std::shared_ptr<ArenaVictoryData> arenaVictoryData_;
};

using EventDALCEvent = EventDALC;
