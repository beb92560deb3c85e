#pragma once

#include <string>

// Opens a web page in the player's browser, or shows its address if no browser can be opened.
void showWebPage(const std::string& url);
