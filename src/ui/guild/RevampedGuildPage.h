#pragma once

#include "model/guild/GuildData.h"
#include "ui/game/Page.h"

class CountDownTimer;
class DALCEvent;
class GuildBuilding;

// How long the story guild still lasts, with the way to a real one. It raises `complete`.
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

// The guild's headquarters. A player without a guild is a guest of the story guild for a while, and
// is then asked to join one.
class RevampedGuildPage : public Page {
 public:
  static inline void (*loadGuildRail)(RevampedGuildPage& page) = nullptr;  // after each load

  RevampedGuildPage();

  GuildBuilding* building(int type) const;  // none for a type that does not stand here
  // Opens it as soon as the buildings are loaded, unless that fails. The hall is not opened this
  // way.
  void gotoBuilding(int type);
  // The player's click on a building. While nobody knows how far it is built, that is asked first.
  void enter(GuildBuilding& building);

  bool isStoryMode() const;
  int storyStatus() const { return storyStatus_; }
  GuildStoryCountdown& storyCountdown() const { return *storyCountdown_; }
  // What has to be answered before the player may stay; none when they may.
  DisplayObject* blockingWindow() const { return blocking_.get(); }

 private:
  static constexpr int NO_BUILDING = -1;

  void created() override { load(); }
  void load();
  void showNameBar(const GuildData* guild);  // may be none
  void onStoryGuild(DALCEvent& reply);
  void onBuildings(DALCEvent& reply);
  void onTreasuryInfo(DALCEvent& message);
  void finishLoading();
  void open(int type);
  void block(const Ref<DisplayObject>& window);
  void onUnblocked();
  void onPageChange();

  int storyStatus_ = GuildStoryGuildStatus::NOT_STARTED;
  int guildID_ = 0;  // whose buildings they are; 0 for the story guild's
  bool buildingsLoaded_ = false;
  int pendingBuildingID_ = NO_BUILDING;
  GuildStoryCountdown* storyCountdown_;
  Weak<DisplayObject> blocking_;
};
