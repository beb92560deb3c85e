#pragma once

#include <string>

// Shows a web page in the player's browser, or says where it is when none can be opened.
void showWebPage(const std::string& url);
