/*
 * Joins the player's progress records with the catalogue of achievements. A record holds just an
 * id, a progress value and a rank; the rest, such as the highest rank or the platform ids, is
 * looked up in AchievementBook by id when needed. Records whose id the catalogue lacks stay in the
 * full list, but the filtered lists and the searches by platform id leave them out. Returned lists
 * refer to the same records, so a later update shows through them.
 */
#include "model/achievements/Achievements.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/achievements/AchievementBook.h"
#include "utility/Format.h"

using namespace EsConstants;

Ref<AchievementData> AchievementData::fromEsObject(const ServerObject& object) {
  return make<AchievementData>(object.getInteger(ACHIEVEMENT_ID),
                               object.getInteger(ACHIEVEMENT_PROGRESS),
                               object.getInteger(ACHIEVEMENT_RANK));
}

Record<AchievementRef> AchievementData::achievementRef() const {
  return AchievementBook::lookup(id_);
}

// Falls back to the achievement's own id, so that a record without a catalogue entry still gets a
// number.
int AchievementData::viewID() const {
  const Record<AchievementRef> achievement = achievementRef();
  return achievement ? achievement->viewID() : id_;
}

bool AchievementData::isComplete() const {
  const Record<AchievementRef> achievement = achievementRef();
  return achievement && rank_ == achievement->getMaxRank();
}

std::string AchievementData::getRankNumerals() const {
  // Rank 0 means that no rank has been reached yet, so it has no numeral.
  const bool hasNumeral = rank_ >= 1 && rank_ <= 5;
  return hasNumeral ? Util::intToRoman(rank_) : "";
}

Achievements::List Achievements::achievesFromEsObject(const ServerObject& answer) {
  return readList(answer, CHARACTER_ACHIEVEMENTS, AchievementData::fromEsObject);
}

Achievements::List Achievements::currAchievements() const {
  List list;
  for (const Ref<AchievementData>& achieve : achieves_) {
    const Record<AchievementRef> achievement = achieve->achievementRef();
    if (achievement && achieve->rank() < achievement->getMaxRank()) list.push_back(achieve);
  }
  return list;
}

Achievements::List Achievements::completeAchievements() const {
  List list;
  for (const Ref<AchievementData>& achieve : achieves_)
    if (achieve->isComplete()) list.push_back(achieve);
  return list;
}

Ref<AchievementData> Achievements::getAchievement(int id) const {
  for (const Ref<AchievementData>& achieve : achieves_)
    if (achieve->id() == id) return achieve;
  return nullptr;
}

Ref<AchievementData> Achievements::getAchieveByGoogID(std::string_view id) const {
  return find(
      [id](const AchievementRef& achievement) { return achievement.googAchieveID() == id; });
}

Ref<AchievementData> Achievements::getAchieveByiOSID(std::string_view id) const {
  return find([id](const AchievementRef& achievement) { return achievement.iosAchieveID() == id; });
}

Ref<AchievementData> Achievements::getAchieveBySteamD(std::string_view id) const {
  return find(
      [id](const AchievementRef& achievement) { return achievement.steamAchieveID() == id; });
}

// The null check must come first, because the predicate takes a reference to the catalogue entry.
Ref<AchievementData> Achievements::find(
    const std::function<bool(const AchievementRef&)>& matches) const {
  for (const Ref<AchievementData>& achieve : achieves_) {
    const Record<AchievementRef> achievement = achieve->achievementRef();
    if (achievement && matches(*achievement)) return achieve;
  }
  return nullptr;
}

// Changes the records in place. A list that currAchievements() returned earlier still contains a
// record that this update completes, so request the list again afterwards.
void Achievements::updateAchievementProgress(const AchievementData& update) {
  for (const Ref<AchievementData>& achieve : achieves_) {
    if (achieve->id() != update.id()) continue;
    achieve->setProgress(update.progress());
    achieve->setRank(update.rank());
  }
}
