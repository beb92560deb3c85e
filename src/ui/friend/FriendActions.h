#pragma once

#include <string>

class Object;

// Each waits behind the loading window and tells the player of a refusal.
void sendFriendRequest(const std::string& playerID);
void acceptFriendRequest(int charID);
void denyFriendRequest(int charID);
// A Yes counts only while the owner is there.
void askToRemoveFriend(int charID, const std::string& name, const Object* owner);
