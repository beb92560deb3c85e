#pragma once

class Character;
class ServerObject;

// These functions apply server replies about equipment, gems and shards to the player's record.
void applyQualityUpgrade(Character& player, const ServerObject& reply);
void applyGemSlot(Character& player, const ServerObject& reply);
void applyShardGrind(Character& player, const ServerObject& reply);
