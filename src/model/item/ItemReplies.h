#pragma once

class Character;
class ServerObject;

// What the server's answers about equipment, gems and shards change in the player's record.
void applyQualityUpgrade(Character& player, const ServerObject& reply);
void applyGemSlot(Character& player, const ServerObject& reply);
void applyShardGrind(Character& player, const ServerObject& reply);
