#pragma once

class ZoneNodeRef;

// Requests the battle of a node, and shows the loading window until the battle starts. Further
// calls are ignored during that time, because each request costs energy.
void enterNodeBattle(const ZoneNodeRef& node);
