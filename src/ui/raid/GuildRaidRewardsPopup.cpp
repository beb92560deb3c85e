#include "ui/raid/GuildRaidRewardsPopup.h"

#include "dalcs/GuildRaidDALC.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "model/raid/GuildZoneBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/EventReward.h"
#include "ui/guild/GuildWindow.h"
#include "ui/leaderboard/LeaderboardTile.h"
#include "ui/raid/RevampedGuildZoneTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

using Entries = std::vector<RevampedGuildleaderBoardData>;

// Returns the points of a reward as text, such as "100-199 pts" or "200 pts" for the last reward.
std::string pointsOf(const EventRewardRef& bracket) {
  std::string points = Util::numberFormat(bracket.min);
  const bool hasMaximum = bracket.max != std::numeric_limits<int>::max();
  if (hasMaximum) points += "-" + Util::numberFormat(bracket.max);
  return points + " pts";
}

// Returns a gold cup for the best reward, silver for the next, and bronze for all others.
EventRewardsTile::Cup cupOf(int index, int count) {
  const int better = count - 1 - index;
  if (better == 0) return EventRewardsTile::Cup::gold;
  if (better == 1) return EventRewardsTile::Cup::silver;
  return EventRewardsTile::Cup::bronze;
}

constexpr int NO_REWARD = -1;

// Returns the index of the reward for this many points, or NO_REWARD.
int indexOfReward(const std::vector<EventRewardRef>& rewards, int points) {
  for (int index = 0; index < std::ssize(rewards); ++index)
    if (rewards[index].holds(points)) return index;
  return NO_REWARD;
}

// Returns the player's points in the current raid.
int pointsIn(const RevampedGuildZoneTile& tile) {
  const auto& own = tile.raidCharData();
  return own ? std::max(own->damageContributed, 0) : 0;  // the damage is negative before joining
}

class GuildRaidRewardTile : public EventRewardsTile {
 public:
  GuildRaidRewardTile(const EventRewardRef& bracket, bool reached, Cup cup)
      : EventRewardsTile(pointsOf(bracket), bracket.items, reached, cup) {}
};

class GuildRaidLeaderboardTile : public EventLeaderboardTile {
 public:
  GuildRaidLeaderboardTile(int rank, const RevampedGuildleaderBoardData& entry)
      : EventLeaderboardTile({.charID = entry.charID,
                              .name = entry.playerName,
                              .value = entry.damageContributed,
                              .rank = rank}) {
    constexpr Color green = 0x00CC00, white = 0xFFFFFF;
    const bool isPlayer = entry.charID == player().id();
    child<TextField>("nameTxt").setTextColor(isPlayer ? green : white);
    child<TextField>("pointsTxt").setText(decimal(entry.damageContributed));
  }
};

// Ranks the guild's members by their damage in the latest raid or the one before.
class GuildRaidLeaderBoardWindow : public BasicWindow {
 public:
  explicit GuildRaidLeaderBoardWindow(Entries entries)
      : BasicWindow({.title = LangBook::lookupString("guild", "guild_damage")}),
        entries_(std::move(entries)),
        current_(latestBefore(std::numeric_limits<int>::max())),
        previous_(latestBefore(current_)),
        previousBtn_(Util::standardButton("StandardBlueButton", "previousBtn", "Previous")),
        currentBtn_(Util::standardButton("StandardBlueButton", "currentBtn", "Current")) {
    setContent(Art::create("GuildRaidLeaderboardContent"));
    Util::setFittedText(content().child<TextField>("playerNameTxt"), player().name());
    list_ = &RowList::in(content().child("scrollPlaceholder"),
                         {.pitch = EventLeaderboardTile::PITCH, .padding = 3});
    list_->setEmptyText("Whoever strikes this boss will be listed here.", "FriendlyPets");

    const auto buttons = make<Sprite>();
    Util::addToRow(*buttons, previousBtn_);
    Util::addToRow(*buttons, currentBtn_, 12);
    setBottomContent(buttons);
    Util::onClick(*previousBtn_, this, [this] { show(previous_); });
    Util::onClick(*currentBtn_, this, [this] { show(current_); });
    show(current_);
  }

 private:
  // Returns the latest raid before another one, or 0 if there is none.
  int latestBefore(int guildRaidID) const {
    int latest = 0;
    for (const auto& entry : entries_)
      if (entry.guildRaidID < guildRaidID) latest = std::max(latest, entry.guildRaidID);
    return latest;
  }

  // Shows the ranking of the members in a raid. The server has already sorted the entries.
  void show(int guildRaidID) {
    if (shown_ == guildRaidID) return;
    shown_ = guildRaidID;

    Entries ranking = entries_;
    std::erase_if(ranking, [=](const auto& entry) { return entry.guildRaidID != guildRaidID; });
    list_->setRows(std::ssize(ranking), [ranking](int index) {
      return make<GuildRaidLeaderboardTile>(index + 1, ranking[index]);
    });
    showOwnRank(ranking);

    constexpr double selected = 0.6, unselected = 0;
    const bool isCurrent = guildRaidID == current_;
    Util::adjustColor(currentBtn_, isCurrent ? selected : unselected);
    Util::adjustColor(previousBtn_, isCurrent ? unselected : selected);
    const bool hasPrevious = previous_ != 0;
    if (!hasPrevious) Util::disableButton(previousBtn_);
  }

  void showOwnRank(const Entries& ranking) {
    TextField& rank = content().child<TextField>("playerRankTxt");
    TextField& points = content().child<TextField>("playerPointsTxt");
    const auto own = std::ranges::find(ranking, player().id(), &Entries::value_type::charID);
    if (own == ranking.end()) {
      rank.setText("-");
      points.setText("--");
    } else {
      rank.setText(decimal(own - ranking.begin() + 1));
      points.setText(decimal(own->damageContributed));
    }
  }

  const Entries entries_;
  const int current_, previous_;
  const Ref<StateButton> previousBtn_, currentBtn_;
  std::optional<int> shown_;  // id of the raid on display
  RowList* list_;
};

}  // namespace

GuildRaidRewardsPopup::GuildRaidRewardsPopup(const Record<RevampedGuildRaidRef>& raid,
                                             RevampedGuildZoneTile& tile)
    : BasicWindow({.title = "Personal Rewards"}), raid_(raid) {
  closeWithoutGuild(*this);
  setContent(Art::create("GuildRaidRewardsContent"));
  Util::showPicture(content().child("placeholderBoss"), raid->bossImage());
  list_ = &RowList::in(content().child("rewardsPlaceholder"), {.pitch = 85, .padding = 2});
  showName();

  showPoints(pointsIn(tile));  // also sets reached_
  if (reached_ != NO_REWARD) list_->reveal(reached_);

  // A new raid may start while this window is open.
  tile.on(event::change, this, [this, tile = &tile] { showPoints(pointsIn(*tile)); });
  addLeaderboardButton();
}

// Shows the player's name with the initials of the guild.
void GuildRaidRewardsPopup::showName() {
  const auto guild = player().guildData();
  const std::string initials = guild ? guild->initials : "";
  Util::setFittedText(content().child<TextField>("nameTxt"),
                      "(" + initials + ")" + player().name());
}

void GuildRaidRewardsPopup::addLeaderboardButton() {
  const Ref<StateButton> leaderboardBtn = Util::standardButton(
      "StandardBlueButtonLong", "damageBtn", LangBook::lookupString("guild", "guild_damage"));
  Util::onClick(*leaderboardBtn, this, [this, id = raid_->id()] {
    ask(GuildRaidDALC::doGetRaidLeaderboard(id), this, &GuildRaidRewardsPopup::showLeaderboard);
  });
  setBottomContent(leaderboardBtn);
}

// Shows the player's points, and highlights the reward that they have reached.
void GuildRaidRewardsPopup::showPoints(int points) {
  content().child<TextField>("pointsTxt").setText(decimal(points));

  // Keep the old rows if the highlight doesn't move, because the player may be clicking them.
  const std::vector<EventRewardRef>& rewards = raid_->rewards().rewards();
  const int reached = indexOfReward(rewards, points);
  if (list_->count() > 0 && reached == reached_) return;

  reached_ = reached;
  const int count = std::ssize(rewards);
  list_->refill(count, [&rewards, reached, count](int index) {
    const bool isReached = index == reached;
    return make<GuildRaidRewardTile>(rewards[index], isReached, cupOf(index, count));
  });
}

void GuildRaidRewardsPopup::showLeaderboard(DALCEvent& reply) {
  Entries entries;
  eachObject(reply.esob.getObjects(EsConstants::GUILD_ZONE_RAID_LEADERBOARD),
             [&](const ServerObject& entry) {
               entries.push_back(RevampedGuildleaderBoardData::fromEsob(entry));
             });
  DialogManager::showDialog(make<GuildRaidLeaderBoardWindow>(std::move(entries)), this);
}
