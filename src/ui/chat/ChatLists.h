#pragma once

// Whom the player does not want to read and, for a moderator, who may not write.

void showIgnoreList();
void ignore(int charID);
void unignore(int charID);

void refreshMuteList();  // if it is open
