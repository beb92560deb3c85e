#pragma once

class ZoneNodeRef;

// Asks the server for the battle of a node, behind the loading window. The battle itself starts
// with a push. Until then, or until a refusal, further calls do nothing: each would cost energy.
void enterNodeBattle(const ZoneNodeRef& node);
