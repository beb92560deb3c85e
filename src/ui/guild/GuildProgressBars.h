#pragma once

#include <memory>

#include "ui/game/GameSprite.h"

class GuildBuildingData;
class ProgressBar;
struct GuildPlayerData;

// A level and the way to the next one, 300 x 34. The bars show what they were last given.
class GuildLevelBar : public GameSprite {
 protected:
  // The names of the symbol's texts begin with the prefix.
  GuildLevelBar(const char* symbol, std::string prefix, Color color);
  // Without anything needed the level is the highest.
  void show(int level, double progress, double needed);
  void clear();

 private:
  const std::string prefix_;
  ProgressBar* bar_;
};

class GuildBuildingProgressBar : public GuildLevelBar {
 public:
  GuildBuildingProgressBar();
  void setGuildBuildingData(const GuildBuildingData* building);  // may be none
};

class GuildReputationProgressBar : public GuildLevelBar {
 public:
  GuildReputationProgressBar();
  void setGuildPlayerData(const std::shared_ptr<GuildPlayerData>& member);  // may be none
};
