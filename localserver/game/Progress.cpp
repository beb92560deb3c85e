#include "localserver/game/Progress.h"

#include <algorithm>
#include <limits>
#include <set>
#include <span>

#include "dalcs/AchievementDALC.h"
#include "dalcs/JobDALC.h"
#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Quests.h"
#include "localserver/game/Shop.h"

namespace localserver {

using namespace EsConstants;

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(Deed, kind, count, zone, node, difficulty, pet,
                                                bundle, building, summon)

namespace {

// Key in the player's state for deeds that haven't been counted yet.
constexpr const char* DEEDS = "_deeds";

// Assigns a kind of deed to an objective and target in the data files. An empty target matches all
// targets.
struct Goal {
  Deed::Kind kind;
  std::string_view objective, target;
};
constexpr Goal jobGoals[] = {{Deed::WIN_NODE, "defeat", "node"},
                             {Deed::WIN_NODE, "defeat", "zonenode"},
                             {Deed::DEFEAT_PETS, "defeat", "pet"},
                             {Deed::FIGHT_IN_EVENT, "fight", ""},
                             {Deed::BEAT_PLAYER, "defeat", "pvp"},
                             {Deed::WIN_RAID, "defeat", "raid"},
                             {Deed::WIN_RAID, "defeat", "raidorholdpoint"},
                             {Deed::WIN_WELL, "defeat", "raidorholdpoint"},
                             {Deed::LEVEL_PET, "level", ""},
                             {Deed::EQUIP_PET, "equip", ""},
                             {Deed::EQUIP_PET, "equiporupgrade", ""},
                             {Deed::UPGRADE_EQUIPMENT, "equiporupgrade", ""},
                             {Deed::UPGRADE_EQUIPMENT, "upgrade", ""},
                             {Deed::TRAIN_PET, "train", ""},
                             {Deed::FUSE_PET, "fusion", ""},
                             {Deed::BUY_BUNDLE, "spend", "bundle"},
                             {Deed::JOIN_GUILD, "obtain", "guild"},
                             {Deed::USE_BUILDING, "obtain", "storyguild"},
                             {Deed::USE_BUILDING, "obtain", "building"},
                             {Deed::CLAIM_STAR_REWARDS, "obtain", "starrewards"},
                             {Deed::SOCIAL_LOG_IN, "facebook", "fblogin"},
                             {Deed::SOCIAL_LIKE, "facebook", "fblike"}};
constexpr Goal achievementGoals[] = {
    {Deed::DEAL_DAMAGE, "1", ""},           {Deed::GET_PET, "2", "pet"},
    {Deed::GET_ITEM, "2", "item"},          {Deed::DEFEAT_PETS, "3", "pet"},
    {Deed::TRAIN_PET, "4", "pet"},          {Deed::FUSE_PET, "4", "pet"},
    {Deed::UPGRADE_EQUIPMENT, "4", "item"}, {Deed::BEAT_PLAYER, "3", "pvp"},
    {Deed::DONATE, "4", "building"},        {Deed::WIN_RAID, "3", "raid"},
    {Deed::GET_PET, "2", "none"},           {Deed::GET_ITEM, "2", "none"},
    {Deed::DEFEAT_PETS, "3", "none"},       {Deed::TRAIN_PET, "4", "none"},
    {Deed::FUSE_PET, "4", "none"},          {Deed::UPGRADE_EQUIPMENT, "4", "none"}};

std::string_view targetOf(const pugi::xml_node& record) {
  return record.attribute("target").as_string("none");
}

bool isAbout(const pugi::xml_node& record, const Goal& goal) {
  return record.attribute("objective").value() == goal.objective &&
         (goal.target.empty() || targetOf(record) == goal.target);
}

// True if a deed can count towards the record's difficulty. Without a difficulty, only the Story
// difficulty counts, except for defeated pets.
bool fitsDifficulty(const pugi::xml_node& record, const Deed& deed) {
  constexpr int ANY = -1, STORY = 0;
  const int usual = deed.kind == Deed::DEFEAT_PETS ? ANY : STORY;
  const int wanted = record.attribute("difficulty").as_int(usual);
  return wanted == ANY || wanted == deed.difficulty;
}

// True if this kind of deed is the objective of the job or achievement.
bool isObjective(const pugi::xml_node& record, std::span<const Goal> goals, Deed::Kind kind) {
  return std::ranges::any_of(
      goals, [&](const Goal& goal) { return goal.kind == kind && isAbout(record, goal); });
}

// True if the deed is about the bundle that the record requires, if any.
bool fitsBundle(const pugi::xml_node& record, const Deed& deed) {
  const int wanted = record.attribute("bundleID").as_int();
  if (wanted != 0) return wanted == deed.bundle;

  // Records about purchases without a bundle id are about summoning pets.
  const bool isPurchase = deed.kind == Deed::BUY_BUNDLE;
  return !isPurchase || deed.summon;
}

// True if the deed happened in the zone, with the pet and so on that the record requires.
bool meetsConditions(const pugi::xml_node& record, const Deed& deed) {
  const auto matches = [&](const char* name, int value) {
    const int wanted = record.attribute(name).as_int();
    return wanted == 0 || wanted == value;
  };
  return matches("zoneID", deed.zone) && matches("nodeID", deed.node) &&
         matches("petID", deed.pet) && matches("buildingID", deed.building) &&
         fitsBundle(record, deed) && fitsDifficulty(record, deed);
}

// Returns the progress of a job or achievement after these deeds.
int advanced(int progress, const pugi::xml_node& record, std::span<const Goal> goals,
             const std::vector<Deed>& deeds) {
  std::int64_t sum = progress;
  for (const Deed& deed : deeds)
    if (isObjective(record, goals, deed.kind) && meetsConditions(record, deed)) sum += deed.count;
  return std::min<std::int64_t>(sum, std::numeric_limits<int>::max());
}

// Announces a finished job, or pays its reward at once if the data file says so.
void finishJob(const Server& server, Player& player, int id) {
  if (XMLReader::flag(findJob(server, id), "paidAtOnce"))
    payJob(server, player, id);
  else
    push(player, ServerPlugin::JOB_DALC, JobDALC::JOB_SLIDEOUT, {{JOB_ID, id}});
}

// Returns the progress of an active job after these deeds, which can be more than the job needs.
int progressAfter(const Server& server, const Player& player, const Json& active,
                  const std::vector<Deed>& deeds) {
  const pugi::xml_node job = findJob(server, active.at(JOB_ID));
  // Some jobs depend on the player's current state instead, such as the number of their stars.
  if (const std::optional<int> current = standingOf(server, player, job)) return *current;
  return advanced(active.at(JOB_PROGRESS), job, jobGoals, deeds);
}

// Returns the progress that completes an active job.
int progressNeeded(const Server& server, const Json& active) {
  return findJob(server, active.at(JOB_ID)).attribute("count").as_int();
}

// Updates the progress of an active job. Returns false if it stays the same.
bool advanceJob(const Server& server, const Player& player, Json& active,
                const std::vector<Deed>& deeds) {
  const int before = active.at(JOB_PROGRESS);
  const int needed = progressNeeded(server, active);
  if (before >= needed) return false;

  const int progress = std::min(needed, progressAfter(server, player, active, deeds));
  active[JOB_PROGRESS] = progress;
  return progress != before;
}

// Updates the player's active jobs.
void advanceJobs(const Server& server, Player& player, const std::vector<Deed>& deeds) {
  Json changed = Json::array();
  std::vector<int> finished;
  // The daily task that counts the others comes after them in this list, so that it sees their new
  // progress. See renewTasks().
  for (Json& active : player.state().at(CHARACTER_JOBS_ACTIVE)) {
    const bool hasChanged = advanceJob(server, player, active, deeds);
    if (!hasChanged) continue;

    changed.push_back(active);
    const bool isFinished = active.at(JOB_PROGRESS) == progressNeeded(server, active);
    if (isFinished) finished.push_back(active.at(JOB_ID));
  }
  if (changed.empty()) return;

  push(player, ServerPlugin::JOB_DALC, JobDALC::UPDATE_PROGRESS,
       {{JOBS_UPDATED, changed},
        {CHARACTER_LAST_DAILY_JOB_UPDATE, player.state().at(CHARACTER_LAST_DAILY_JOB_UPDATE)}});
  for (int id : finished) finishJob(server, player, id);
}

// Counts deeds for quests that the player doesn't have yet, so that nobody has to do the same thing
// twice.
void countAhead(const Server& server, Player& player, const std::vector<Deed>& deeds) {
  for (const pugi::xml_node& job : server.data.root("JobBook.xml").child("jobs").children("job")) {
    if (!isAhead(server, player, job)) continue;

    const int before = doneAhead(player, job);
    const int progress = advanced(before, job, jobGoals, deeds);
    if (progress != before) player.state()[DONE_AHEAD][job.attribute("id").value()] = progress;
  }
}

int countKindsOfPets(const Player& player) {
  std::set<int> kinds;
  for (const Json& pet : player.state().at(CHARACTER_PETS)) kinds.insert(pet.at(PET_ID).get<int>());
  return std::ssize(kinds);
}

// Gives the rewards of every rank that the progress has reached. The ranks are sorted in the data
// file. If the rewards of one are misspelt, it and all higher ranks wait until they are corrected.
void payRanks(const Server& server, Player& player, Json& achievement,
              const pugi::xml_node& ranks) {
  for (const pugi::xml_node& rank : ranks.children("rank")) {
    const int id = rank.attribute("id").as_int();
    if (id <= achievement.at(ACHIEVEMENT_RANK)) continue;
    const bool isReached =
        achievement.at(ACHIEVEMENT_PROGRESS) >= rank.attribute("amtNeeded").as_int();
    if (!isReached || !isReadable(rank)) return;

    achievement[ACHIEVEMENT_RANK] = id;
    Json message = withTotals(player, giveRewards(server, player, rank.child("rewards")));
    message.update(achievement);
    push(player, ServerPlugin::ACHIEVEMENT_DALC, AchievementDALC::GET_REWARD, message);
  }
}

// Returns the progress of an achievement after these deeds.
int achievementProgress(const Player& player, const pugi::xml_node& achievement, int before,
                        const std::vector<Deed>& deeds) {
  const bool countsKindsOfPets = targetOf(achievement) == "uniquepet";
  if (!countsKindsOfPets) return advanced(before, achievement, achievementGoals, deeds);

  const bool hasNewPets = std::ranges::count(deeds, Deed::GET_PET, &Deed::kind) > 0;
  return hasNewPets ? std::max(before, countKindsOfPets(player)) : before;
}

void advanceAchievements(const Server& server, Player& player, const std::vector<Deed>& deeds) {
  Json changed = Json::array();
  for (Json& earned : player.state().at(CHARACTER_ACHIEVEMENTS)) {
    const pugi::xml_node achievement =
        findRecord(server, "AchievementBook.xml", "achievements", earned.at(ACHIEVEMENT_ID));
    const int before = earned.at(ACHIEVEMENT_PROGRESS);
    const int progress = achievementProgress(player, achievement, before, deeds);
    if (progress == before) continue;

    earned[ACHIEVEMENT_PROGRESS] = progress;
    payRanks(server, player, earned, achievement.child("ranks"));
    changed.push_back(earned);
  }
  if (!changed.empty())
    push(player, ServerPlugin::ACHIEVEMENT_DALC, AchievementDALC::UPDATE_ACHIEVEMENT,
         {{ACHIEVEMENTS_UPDATED, changed}});
}

// Adds achievements that are new in the data file to the player's state, and then copies all of
// them into the record for the client, which doesn't show any others.
void addMissingAchievements(Server& server, Player& player, Json& record) {
  const pugi::xml_node book = server.data.root("AchievementBook.xml").child("achievements");
  Json& earned = player.state().at(CHARACTER_ACHIEVEMENTS);
  for (const pugi::xml_node& achievement : book.children("achievement")) {
    const int id = achievement.attribute("id").as_int();
    if (findEntry(earned, ACHIEVEMENT_ID, id)) continue;
    earned.push_back({{ACHIEVEMENT_ID, id}, {ACHIEVEMENT_PROGRESS, 0}, {ACHIEVEMENT_RANK, 0}});
  }
  record[CHARACTER_ACHIEVEMENTS] = earned;
}

// Reports a deed:
//
//   did PLAYER win COUNT [ZONE NODE [DIFFICULTY]]
//   did PLAYER buy COUNT BUNDLE
//   did PLAYER defeat|level|equip|fight|beat COUNT
void simulateDeed(Server& server, std::istream& words) {
  static const std::map<std::string, Deed::Kind> kinds{
      {"win", Deed::WIN_NODE},    {"defeat", Deed::DEFEAT_PETS},   {"level", Deed::LEVEL_PET},
      {"equip", Deed::EQUIP_PET}, {"fight", Deed::FIGHT_IN_EVENT}, {"beat", Deed::BEAT_PLAYER},
      {"buy", Deed::BUY_BUNDLE}};
  Player& player = readPlayer(server, words);
  Deed deed{.kind = kinds.at(readWord<std::string>(words)), .count = readWord<int>(words)};
  // The remaining words are optional.
  if (deed.kind == Deed::BUY_BUNDLE)
    words >> deed.bundle;
  else
    words >> deed.zone >> deed.node >> deed.difficulty;
  server.change([&] { reportDeed(player, deed); });
}

const Hooks hooks{{.record = addMissingAchievements}};
const Switches switches{{"did", simulateDeed}};

}  // namespace

// Stores the deed in the player's state, so that a Refusal undoes it, too.
void reportDeed(Player& player, const Deed& deed) {
  if (deed.count > 0) player.state()[DEEDS].push_back(deed);
}

// Does nothing during a battle, because messages about progress would reveal the outcome.
void settleProgress(const Server& server, Player& player) {
  const bool isInBattle = player.session && player.session->room;
  if (isInBattle) return;

  // Repeat this until there are no more deeds, because rewards can cause further ones.
  while (player.state().contains(DEEDS)) {
    const std::vector<Deed> deeds = player.state().at(DEEDS);
    player.state().erase(DEEDS);
    advanceAchievements(server, player, deeds);
    countAhead(server, player, deeds);
    advanceJobs(server, player, deeds);
  }
}

bool isDoneWith(const Server& server, const Player& player, int id, const Deed& deed) {
  const Json* active = findEntry(player.state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, id);
  if (!active) return false;

  const pugi::xml_node job = findJob(server, id);
  const int progress = advanced(active->at(JOB_PROGRESS), job, jobGoals, {deed});
  return progress >= job.attribute("count").as_int();
}

bool canBeDone(const pugi::xml_node& job) {
  // These jobs depend on the player's current state instead of deeds.
  if (targetOf(job) == "totalstars" || targetOf(job) == "job") return true;
  return std::ranges::any_of(jobGoals, [&](const Goal& goal) { return isAbout(job, goal); });
}

}  // namespace localserver
