#pragma once

#include <functional>
#include <string>

class Object;

// These functions show the loading window and report errors. They call `sent` if the request
// succeeds.
void sendFriendRequest(const std::string& playerID);
void sendFriendRequestByCharID(int charID, std::function<void()> sent);
void acceptFriendRequest(int charID);
void denyFriendRequest(int charID);
// Asks for confirmation first. Does nothing if `owner` is destroyed before the player confirms.
void askToRemoveFriend(int charID, const std::string& name, const Object* owner);
void sendGuildInvite(const std::string& playerID, std::function<void()> sent);
