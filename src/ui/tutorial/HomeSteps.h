#pragma once

// Leads through the free first summon, on the shop page that the main screen shows.
void showRavadazoPopup();
