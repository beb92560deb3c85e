#pragma once

#include "model/guild/GuildData.h"
#include "ui/game/Page.h"

class CountDownTimer;
class DALCEvent;
class GuildBuilding;

// Counts down to the end of the story guild and offers a button to join a real one. Dispatches
// `event::complete` at the end.
class GuildStoryCountdown : public GameSprite {
 public:
  GuildStoryCountdown();
  ~GuildStoryCountdown() override;

  DisplayObject& joinGuildBtn() const { return child("joinGuildBtn"); }
  void setCountdown(double date);
  void stop();
  void remove() override;

 private:
  Ref<CountDownTimer> countdown_;
};

// The guild's headquarters. Players without a guild can visit the story guild for a while, and are
// then asked to join a real one.
class RevampedGuildPage : public Page {
 public:
  // Called whenever the page has loaded.
  static inline void (*loadGuildRail)(RevampedGuildPage& page) = nullptr;

  RevampedGuildPage();

  GuildBuilding* building(int type) const;  // null if the building isn't on this page
  // Opens a building as soon as the buildings have loaded. Ignores the guild hall.
  void gotoBuilding(int type);
  // Opens a building that the player has clicked. Loads the buildings first if necessary.
  void enter(GuildBuilding& building);

  bool isStoryMode() const;
  int storyStatus() const { return storyStatus_; }
  GuildStoryCountdown& storyCountdown() const { return *storyCountdown_; }
  // Returns the window that the player must close before using the page. Null if there is none.
  DisplayObject* blockingWindow() const { return blocking_.get(); }

 private:
  static constexpr int NO_BUILDING = -1;

  void created() override { load(); }
  void layOutScene();
  void onGuildChange();
  void load();
  void loadBuildings(int guildID);
  void loadStoryGuild();
  void showNameBar(const GuildData* guild);  // null if the player has no guild
  void onStoryGuild(DALCEvent& reply);
  void onBuildings(DALCEvent& reply);
  void onTreasuryInfo(DALCEvent& message);
  void finishLoading();
  void open(int type);
  void block(const Ref<DisplayObject>& window);
  void onUnblocked();
  void onPageChange();

  int storyStatus_ = GuildStoryGuildStatus::NOT_STARTED;
  int guildID_ = 0;  // the guild whose buildings are shown, or 0 for the story guild
  bool buildingsLoaded_ = false;
  int pendingBuildingID_ = NO_BUILDING;
  GuildStoryCountdown* storyCountdown_;
  Weak<DisplayObject> blocking_;
};
