#pragma once

#include <string>

class ChatPane;

// Carries out a line that begins with a slash, and says whether the line was one. What is meant for
// one player, or for the game, is never said to all who read the pane.
bool runChatCommand(ChatPane& pane, const std::string& line);
