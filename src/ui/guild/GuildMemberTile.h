#pragma once

#include "model/guild/GuildData.h"
#include "ui/game/GameSprite.h"

// A row that shows a guild member, with a button that opens the member's profile.
class GuildMemberTile : public GameSprite {
 public:
  static constexpr double PITCH = 42;

  explicit GuildMemberTile(GuildMemberData member);

  const GuildMemberData& memberData() const { return member_; }
  void removeViewButton();
  void setSelected(bool selected);

 private:
  const GuildMemberData member_;
};

// Shows the badge of a rank in the holder's "rankBadge".
void showRankBadge(Sprite& holder, int rank);
// Shows a member's rank and name in the row's "rankBadge", "rankTxt" and "nameTxt".
void showRankAndName(Sprite& row, const GuildMemberData& member);
