#pragma once

#include "model/event/EventInfoBook.h"
#include "model/event/EventPlayerInfo.h"
#include "model/pvp/GauntletKind.h"
#include "ui/game/GameSprite.h"

class DALCEvent;
class PvPLeaderboardContent;

// The window of a gauntlet. It follows the schedule from one run to the next.
class PvPWindowContent : public GameSprite {
 public:
  explicit PvPWindowContent(int eventType);
  ~PvPWindowContent() override;

 private:
  void updateEvent();
  void showTime();
  void askStats(bool loading, std::function<void(const EventPlayerInfo&)> then);
  void showOnCard(const EventPlayerInfo& standing);
  void setLeaderBoardTab(int tab);
  void updateTicketInfo();
  void createPetTiles();
  void forcePopulateDefenseTeam();

  void play();
  void onOpponent(DALCEvent& reply);
  void showRewards();
  void showHistory();
  void changeDefense();

  const GauntletKind& kind_;
  Record<EventInfoRef> occurrence_;  // none between two runs
  PvPLeaderboardContent* leaderboard_ = nullptr;
  double turnDate_ = DateRef::NONE;  // at which a run ends or starts
};
