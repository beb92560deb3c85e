#pragma once

#include <optional>

#include "localserver/Server.h"

namespace localserver {

// Returns the job's record in JobBook.xml.
pugi::xml_node findJob(const Server& server, int id);

// Returns the progress of a job that depends on the player's current state, such as the number of
// their stars. Returns nothing for a job that counts deeds.
std::optional<int> standingOf(const Server& server, const Player& player,
                              const pugi::xml_node& job);

// True if deeds count for this quest before the player has it. Quests with the attribute "anew"
// start from zero.
bool isAhead(const Server& server, const Player& player, const pugi::xml_node& job);
// Key in the player's state for progress in quests that aren't available yet, by job id.
inline constexpr const char* DONE_AHEAD = "_doneAhead";
int doneAhead(const Player& player, const pugi::xml_node& job);

// Whether the client announces a finished job.
enum class JobNotice { shown, none };
// Completes an active job, whatever its progress, and gives the player its reward.
void payJob(const Server& server, Player& player, int id, JobNotice notice = JobNotice::shown);

// Gives the player the quests that have become available, and new daily tasks after midnight UTC.
void handOutJobs(const Server& server, Player& player);

}  // namespace localserver
