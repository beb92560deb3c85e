/*
 * Builds the achievements and their ranks from XML. init() passes the elements of the book to
 * build(), and the constructor of AchievementRef reads one achievement with its ranks in file
 * order. The ranks share one description text, into which readRank() puts each rank's own number.
 */
#include "model/achievements/AchievementBook.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "utility/Format.h"

using namespace XMLReader;

namespace {

// Replaces the first "#" with the amount, and removes the second "#" and everything after it.
std::string describe(const std::string& text, int amount) {
  const std::size_t mark = text.find('#');
  if (mark == text.npos) return text;

  // "Win # games#old" with 5 gives "Win 5 games". Without a second mark, find() returns npos and
  // the whole rest is kept.
  const std::string before = text.substr(0, mark), after = text.substr(mark + 1);
  return before + Util::numberFormat(amount) + after.substr(0, after.find('#'));
}

AchieveRankData readRank(const pugi::xml_node& rank, const std::string& text) {
  const int amount = integer(rank, "amtNeeded");
  const int minRank = integer(rank, "min");
  // A positive minimum is shown instead of the amount: with amtNeeded 1 and min 10, the text says
  // 10, while amtNeeded stays 1.
  const int shownAmount = minRank > 0 ? minRank : amount;
  return {.id = integer(rank, "id"),
          .desc = describe(text, shownAmount),
          .amtNeeded = amount,
          .rewards = ItemData::fromXMLList(elements(rank, "rewards", "item")),
          .minRank = minRank,
          .maxRank = integer(rank, "max")};
}

}  // namespace

// The base is initialized before the members, so id() can already serve as the default for
// viewID_.
AchievementRef::AchievementRef(const pugi::xml_node& achievement)
    : BaseRef(integer(achievement, "id"), text(achievement, "name"), "",
              picturePath(achievement, "thumbnail", AssetURL::ACHIEVEMENT_THUMBNAIL),
              picturePath(achievement, "icon", AssetURL::ACHIEVEMENT_ICON),
              flag(achievement, "loadLocal")),
      viewID_(integer(achievement, "viewID", id())),
      objective_(integer(achievement, "objective")),
      target_(getTarget(text(achievement, "target"))),
      googleID_(text(achievement, "achGoogle")),
      iosID_(text(achievement, "achiOS")),
      steamID_(text(achievement, "achSteam")) {
  for (const pugi::xml_node& rank : elements(achievement, "ranks", "rank"))
    ranks_.push_back(readRank(rank, text(achievement, "desc")));
}

// The pointer refers to an entry of ranks_, so it must not outlive this achievement. Null means
// that no rank has this id.
const AchieveRankData* AchievementRef::getRankByID(int rank) const {
  const auto found = std::ranges::find(ranks_, rank, &AchieveRankData::id);
  return found == ranks_.end() ? nullptr : &*found;
}

// Matches exact lowercase words, and anything else, even empty text, gives TARGET_NONE.
int AchievementRef::getTarget(std::string_view keyword) {
  if (keyword == "pet") return TARGET_PET;
  if (keyword == "item") return TARGET_ITEM;
  if (keyword == "uniquepet") return TARGET_UNIQUE_PET;
  return TARGET_NONE;
}

void AchievementBook::init() {
  build(elements(XMLBook::needXML("AchievementBook.xml"), "achievements", "achievement"));
}
