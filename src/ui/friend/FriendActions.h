#pragma once

#include <string>

// Each waits behind the loading window and tells the player of a refusal.
void sendFriendRequest(const std::string& playerID);
void sendFriendRequestByCharID(int charID);
void removeFriendByCharID(int charID);
