#pragma once

#include "model/guild/GuildBuildingBook.h"
#include "ui/game/GameSprite.h"

class Clip;

// One of the eight buildings in the guild's headquarters. Its picture depends on its level, and it
// glows when something inside needs the player's attention.
class GuildBuilding : public GameSprite {
 public:
  static constexpr int COUNT = GuildBuildingRef::GUILD_BUILDING_APPLICATIONS + 1;

  // Called when a player without a guild clicks a building that is only for members. Set by the
  // tutorial.
  static inline void (*turnGuestAway)(GuildBuilding& building) = nullptr;

  explicit GuildBuilding(int type);

  int type() const { return ref_->type(); }
  const Record<GuildBuildingRef>& ref() const { return ref_; }
  const Ref<GuildBuildingData>& data() const { return data_; }  // null if it can't be upgraded
  int level() const { return data_ ? data_->level() : 1; }
  std::string buildingName() const;
  Sprite& hitbox() const { return child<Sprite>("hitbox"); }

  void onClick();
  void showBuilding();  // doesn't check whether the player is in a guild
  void onClickUpgrade();

  Ref<Sprite> makeLabel() const;
  // Returns a copy for display. The copy follows the building's level, but has no sign or glow and
  // ignores clicks.
  Ref<GuildBuilding> makeDummy() const;

 protected:
  Rect contentBounds() const override { return box_; }

 private:
  Clip& picture() const;
  void makeHitboxClickable();
  void followPlayer();
  void onAnnouncementsSeen();
  void setBuildingToLevel(int level);
  void checkBadge();
  void onClickNotInGuild();

  const Record<GuildBuildingRef> ref_;
  Ref<GuildBuildingData> data_;
  Rect box_;
  bool dummy_ = false;
};

// A still picture of a type of building. `frame` selects the appearance at a certain level.
class GuildBuildingIcon : public Sprite {
 public:
  explicit GuildBuildingIcon(int type = GuildBuildingRef::GUILD_BUILDING_HALL, int frame = 1);
};
