#pragma once

#include <string>

#include "runtime/core/Object.h"

class Conversation;

// The whispers with a player, begun now if there are none yet. DialogManager::showConversation
// opens their window.
Ref<Conversation> conversationWith(int charID, const std::string& name);
