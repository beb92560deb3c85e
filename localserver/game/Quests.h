#pragma once

#include <optional>

#include "localserver/Server.h"

namespace localserver {

// The record of JobBook.xml.
pugi::xml_node findJob(const Server& server, int id);

// The progress of a job that asks for a state of things and not for deeds: stars, finished tasks.
std::optional<int> standingOf(const Server& server, const Player& player,
                              const pugi::xml_node& job);

// Deeds for a quest that the player does not have yet count when it opens, unless its record says
// "anew": whether it still waits for them, the key of the player's state that holds their progress
// by the job's id, and that progress.
bool isAhead(const Server& server, const Player& player, const pugi::xml_node& job);
inline constexpr const char* DONE_AHEAD = "_doneAhead";
int doneAhead(const Player& player, const pugi::xml_node& job);

// Pays an active job without being asked, finished or not, and tells the player.
enum class JobNotice { shown, none };
void payJob(const Server& server, Player& player, int id, JobNotice notice = JobNotice::shown);

// Gives the player the quests that have become due and, from 00:00 UTC on, the new day's tasks.
void handOutJobs(const Server& server, Player& player);

}  // namespace localserver
