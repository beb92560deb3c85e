#pragma once

#include <memory>

#include "ui/game/GameSprite.h"

class GuildBuildingData;
class ProgressBar;
struct GuildPlayerData;

// Shows a level and the progress towards the next one.
class GuildLevelBar : public GameSprite {
 protected:
  // `prefix` is the start of the names of the text fields, such as "building" in
  // "buildingLevelText".
  GuildLevelBar(const char* symbol, std::string prefix, Color color);
  // `progress` and `needed` count from the start of this level. At the highest level, `needed` is 0
  // or not a number.
  void show(int level, double progress, double needed);
  void clear();

 private:
  const std::string prefix_;
  ProgressBar* bar_;
};

class GuildBuildingProgressBar : public GuildLevelBar {
 public:
  GuildBuildingProgressBar();
  void setGuildBuildingData(const GuildBuildingData* building);  // may be null
};

class GuildReputationProgressBar : public GuildLevelBar {
 public:
  GuildReputationProgressBar();
  void setGuildPlayerData(const std::shared_ptr<GuildPlayerData>& member);  // may be null
};
