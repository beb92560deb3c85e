#pragma once

#include "model/guild/GuildBuildingBook.h"
#include "ui/game/GameSprite.h"

class Clip;

// One of the eight buildings of the headquarters, standing on its origin. It shows the look of its
// level, glows while it has something for the player, and opens its window.
class GuildBuilding : public GameSprite {
 public:
  static constexpr int COUNT = GuildBuildingRef::GUILD_BUILDING_APPLICATIONS + 1;

  // How a guest of the story guild is told that a building is for members. The tutorial sets it.
  static inline void (*turnGuestAway)(GuildBuilding& building) = nullptr;

  explicit GuildBuilding(int type);

  int type() const { return ref_->type(); }
  const Record<GuildBuildingRef>& ref() const { return ref_; }
  const Ref<GuildBuildingData>& data() const { return data_; }  // none unless it can be upgraded
  int level() const { return data_ ? data_->level() : 1; }
  std::string buildingName() const;
  Sprite& hitbox() const { return child<Sprite>("hitbox"); }

  void onClick();
  void showBuilding();  // also without a guild
  void onClickUpgrade();

  Ref<Sprite> makeLabel() const;
  // A copy that follows the level, but has no sign, does not glow and takes no clicks.
  Ref<GuildBuilding> makeDummy() const;

 protected:
  Rect contentBounds() const override { return box_; }

 private:
  Clip& picture() const;
  void setBuildingToLevel(int level);
  void checkBadge();
  void onClickNotInGuild();

  const Record<GuildBuildingRef> ref_;
  Ref<GuildBuildingData> data_;
  Rect box_;
  bool dummy_ = false;
};

// A still picture of a kind of building, in one of its looks.
class GuildBuildingIcon : public Sprite {
 public:
  explicit GuildBuildingIcon(int type = GuildBuildingRef::GUILD_BUILDING_HALL, int frame = 1);
};
