#pragma once

#include "model/event/EventInfoBook.h"
#include "model/event/EventPlayerInfo.h"
#include "model/pvp/GauntletKind.h"
#include "ui/game/GameSprite.h"

class DALCEvent;
class PvPLeaderboardContent;

// The main window of a gauntlet. It updates when the gauntlet ends and when the next one starts.
class PvPWindowContent : public GameSprite {
 public:
  explicit PvPWindowContent(int eventType);
  ~PvPWindowContent() override;

 private:
  // Whether the player sees the loading window, and an error if the request fails.
  enum AskMode { IN_BACKGROUND, PLAYER_WAITS };

  void addButtons();
  void updateEvent();
  void renewLeaderboard();
  void restartCountdown();
  void showTime();
  void askStats(AskMode mode, std::function<void(const EventPlayerInfo&)> then);
  void showOnCard(const EventPlayerInfo& standing);
  void setLeaderBoardTab(int tab);
  void updateTicketInfo();
  void createPetTiles();
  void forcePopulateDefenseTeam();

  void play();
  void onOpponent(DALCEvent& reply);
  void onFled();
  void showRewards();
  void showHistory();
  void changeDefense();

  const GauntletKind& kind_;
  Record<EventInfoRef> occurrence_;  // null if no gauntlet is running
  PvPLeaderboardContent* leaderboard_ = nullptr;
  double countdownEnd_ = DateRef::NONE;
};
