#include <cmath>

#include "model/character/Character.h"
#include "model/equipment/EquipmentData.h"
#include "model/item/TimedModifierBook.h"
#include "model/job/Jobs.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/variable/VariableBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"

using localserver::Json;

namespace {

// Returns an amount that refills over time, such as energy. Returns null if it can't be compared,
// because it is about to change, and the game and the server may do that at slightly different
// times.
Json comparableAmount(int amount, int most, double clock) {
  constexpr double margin = 3000;
  const double millisecondsLeft = -clock;  // the clock rises to 0 until the next point is due
  const bool isRefilling = amount < most;
  const bool isAboutToChange = isRefilling && millisecondsLeft < margin;
  if (isAboutToChange) return nullptr;
  return amount;
}

// Removes the empty slots that the server adds after the last pet.
std::vector<int> filledPlaces(std::vector<int> petUIDs) {
  while (!petUIDs.empty() && petUIDs.back() == 0) petUIDs.pop_back();
  return petUIDs;
}

Json settingsOf(const Character& player) {
  return {{"chat", player.globalChatEnabled()},
          {"channel", player.chatChannel()},
          {"friendRequests", player.friendRequestsEnabled()},
          {"speed", std::lround(1 / player.battleSpeed())}};
}

// Returns the amounts that refill over time.
Json refillsOf(const Character& player) {
  Json refills;
  refills["energy"] =
      comparableAmount(player.energy(), VariableBook::energyMax(), player.energyMilliseconds());
  refills["tokens"] =
      comparableAmount(player.tokens(), VariableBook::tokenMax(), player.tokenMilliseconds());
  refills["tickets"] =
      comparableAmount(player.tickets(), VariableBook::ticketMax(), player.ticketMilliseconds());
  refills["bossTickets"] = comparableAmount(player.bossTickets(), VariableBook::bossTicketMax(),
                                            player.bossTicketMilliseconds());
  return refills;
}

void addItems(const Character& player, Json& all) {
  for (const auto& item : player.inventory().items()) {
    if (item->qty() == 0) continue;
    const std::string name = item->itemRef()->name() + " " + std::to_string(item->itemID());
    all["items"][name] = item->qty();
  }
  for (const auto& piece : player.equipment())
    all["equipment"][std::to_string(piece->uid())] = {
        {"kind", piece->itemID()}, {"quality", piece->quality()}, {"gems", piece->getGemIDs()}};
}

void addPets(const Character& player, Json& all) {
  for (const auto& pet : player.pets()) {
    Json& held = all["pets"][std::to_string(pet->uid())];
    held = {{"kind", pet->petID()},    {"name", pet->name()},
            {"level", pet->level()},   {"experience", pet->exp()},
            {"rank", pet->rank()},     {"training", pet->training()},
            {"fusion", pet->fusion()}, {"worn", pet->getEquipmentUIDs()}};
    for (const auto& skill : pet->getSkills()) held["skills"].push_back(skill->id());
  }
}

void addTeams(const Character& player, Json& all) {
  // Compare teams only after the tutorial. During the tutorial, a new pet joins the team
  // immediately, but isn't saved until the next battle.
  if (!player.railManager()->tutorialComplete()) return;
  for (const auto& team : player.teams())
    if (team->isValid()) all["teams"][std::to_string(team->id())] = filledPlaces(team->petUIDs());
}

void addZones(const Character& player, Json& all) {
  for (const auto& zone : player.zones()->zones()) {
    const bool waitsForReset = zone->resetStamp() > Loop::wallClock();
    const bool wasOnlyLookedAt =
        zone->completes() == 0 && !waitsForReset && zone->nodeCompletes().empty();
    if (wasOnlyLookedAt) continue;

    const std::string name =
        std::to_string(zone->zoneID()) + " " + std::to_string(zone->difficulty());
    Json& progress = all["zones"][name];
    progress = {{"completes", zone->completes()}, {"waitsForReset", waitsForReset}};
    for (int victories : zone->nodeCompletes()) progress["victories"].push_back(victories);
  }
}

void addQuests(const Character& player, Json& all) {
  for (const auto& job : player.jobs()->activeJobs())
    all["jobs"][std::to_string(job->id)] = job->progress;
  for (int id : player.jobs()->completeJobs()) all["jobs"][std::to_string(id)] = "collected";
  for (const auto& line : player.questlines())
    all["questlines"][std::to_string(line->id)] = line->isLooted;
}

// Returns the player's possessions by path, such as "/pets/3/level".
Json holdingsOf(const Character& player) {
  Json all = {{"gold", player.gold()},
              {"diamonds", player.credits()},
              {"battlePoints", player.bps()},
              {"level", player.level()},
              {"experience", player.exp()},
              {"vip", player.vipCurrentExperience()},
              {"stars", player.zones()->getStarCount()},
              {"starRewards", player.lastStarLevelClaimed()},
              {"settings", settingsOf(player)},
              {"refills", refillsOf(player)}};
  addItems(player, all);
  addPets(player, all);
  addTeams(player, all);
  addZones(player, all);
  addQuests(player, all);
  for (const auto& boost : player.timedModifiers())
    if (boost->isActive()) all["boosts"][boost->timedModifierRef()->name()] = true;
  return all.flatten();
}

// True if the value is the same after the new log-in.
bool agree(const std::string& name, const Json& shown, const Json& kept) {
  if (shown == kept) return true;
  // comparableAmount() returns null for amounts that can't be compared.
  return name.starts_with("/refills") && (shown.is_null() || kept.is_null());
}

// Returns a line for each value that has changed, appeared or disappeared.
std::string differencesBetween(const Json& shown, const Json& kept) {
  Json both = shown;
  both.update(kept);
  std::string differences;
  for (const auto& [name, any] : both.items()) {
    const Json before = shown.value(name, Json()), after = kept.value(name, Json());
    if (!agree(name, before, after))
      differences += "\n  " + name + " was " + before.dump() + " and is " + after.dump();
  }
  return differences;
}

}  // namespace

std::string Driver::holdings() const {
  if (!Character::current()) fail("nobody is logged in");
  return holdingsOf(*Character::current()).dump() + "\n";
}

// Compares what the game shows with what the server sends at a new log-in.
void Driver::audit() {
  waitFor(60'000, [&] { return !line_->carriesSomething(); });
  if (!Character::current()) fail("nobody is logged in");
  const Json shown = holdingsOf(*Character::current());
  const int playerId = Character::current()->id();
  restart(launch_);

  localserver::Player& player = server_->accounts.players.at(playerId);
  const auto again = make<Client>(*server_);
  const Json kept = holdingsOf(*Character::fromEsObject(again->logIn(player)));
  again->leave();

  const std::string differences = differencesBetween(shown, kept);
  if (!differences.empty()) fail("other values after a new log-in:" + differences);
}
