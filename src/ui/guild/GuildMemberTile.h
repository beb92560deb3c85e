#pragma once

#include "model/guild/GuildData.h"
#include "ui/game/GameSprite.h"

// A row of the hall's list and of the roster.
class GuildMemberTile : public GameSprite {
 public:
  static constexpr double PITCH = 42;

  explicit GuildMemberTile(GuildMemberData member, bool withViewButton = true);

  const GuildMemberData& memberData() const { return member_; }
  void setSelected(bool selected);

 private:
  const GuildMemberData member_;
};

// Sets the "rankBadge" of some artwork.
void showRankBadge(Sprite& holder, int rank);
// The same with its "rankTxt" and "nameTxt".
void showRankAndName(Sprite& row, const GuildMemberData& member);
