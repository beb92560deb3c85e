#pragma once

#include <functional>
#include <string>

class Object;

// What can be asked of another player. Each waits behind the loading window and tells of a refusal;
// `sent` follows a success.
void sendFriendRequest(const std::string& playerID);
void sendFriendRequestByCharID(int charID, std::function<void()> sent);
void acceptFriendRequest(int charID);
void denyFriendRequest(int charID);
// A Yes counts only while the owner is there.
void askToRemoveFriend(int charID, const std::string& name, const Object* owner);
void sendGuildInvite(const std::string& playerID, std::function<void()> sent);
