#pragma once

#include "model/assets/IBattleAsset.h"
#include "model/battle/BattleRef.h"
#include "model/book/Catalogue.h"

// The battle for one difficulty level of an area.
class BattlefieldAreaDifficultyRef : public BattleRef {
 public:
  explicit BattlefieldAreaDifficultyRef(const pugi::xml_node& difficulty);

  int id() const { return id_; }
  int points() const { return points_; }  // points for a victory

 private:
  int id_, points_;
};

// Part of the battlefield that guilds fight over.
class BattlefieldAreaRef : public IBattleAsset {
 public:
  explicit BattlefieldAreaRef(const pugi::xml_node& area);

  int id() const { return id_; }
  const std::string& name() const { return name_; }
  const std::vector<int>& unitTypes() const { return unitTypes_; }  // unit types allowed here
  const RecordList<BattlefieldAreaDifficultyRef>& difficulties() const { return difficulties_; }
  Record<BattlefieldAreaDifficultyRef> getDifficultyRefByID(int id) const {
    return difficulties_.lookup(id);
  }
  std::string battleBGAssetName() const override { return battleBG_; }

 private:
  int id_;
  std::string name_, battleBG_;
  std::vector<int> unitTypes_;
  RecordList<BattlefieldAreaDifficultyRef> difficulties_;
};

class BattlefieldAreaBook : public Catalogue<BattlefieldAreaRef, RecordList<BattlefieldAreaRef>> {
 public:
  static void init();
};
