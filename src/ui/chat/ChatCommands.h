#pragma once

#include <string>

class ChatPane;

// Runs a command that starts with a slash. Returns false only if `line` doesn't start with one, so
// that a mistyped whisper isn't sent to everybody.
bool runChatCommand(ChatPane& pane, const std::string& line);
