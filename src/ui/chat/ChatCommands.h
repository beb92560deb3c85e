#pragma once

#include <string>

class ChatPane;

// Runs a command that starts with a slash. Returns false if `line` isn't a command.
bool runChatCommand(ChatPane& pane, const std::string& line);
