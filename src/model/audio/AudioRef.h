#pragma once

#include "model/assets/ContentFile.h"
#include "runtime/sound/Sound.h"

// A sound effect or a track of music. Its file is loaded when it is first needed.
class AudioRef : public ContentFile {
 public:
  AudioRef(std::string link, std::string url, double volume, bool loadLocal);

  const std::string& link() const { return link_; }  // name in lower case
  double volume() const { return volume_; }          // relative to the volume set by the player
  const Sound& sound() const { return sound_; }      // empty until the file has loaded

 protected:
  void decode(const Bytes& bytes) override;

 private:
  std::string link_;
  double volume_;
  Sound sound_;
};

class MusicRef : public AudioRef {
 public:
  using AudioRef::AudioRef;
  static constexpr const char *LINK_THEME = "theme", *LINK_MENU = "menu", *LINK_BOSS = "boss";
};

class SoundRef : public AudioRef {
 public:
  using AudioRef::AudioRef;
  static constexpr const char *CLICK = "click", *LEVEL_UP = "level_up", *PURCHASE = "purchase",
                              *CHEST_OPENING = "chest_opening",
                              *CRYSTAL_OPENING = "crystal_opening",
                              *HERO_TRAINING = "hero_training", *HERO_FUSION = "hero_fusion",
                              *EQUIP_ITEM = "equip_item", *VICTORY_1_STAR = "victory_1_star",
                              *VICTORY_2_STAR = "victory_2_star",
                              *VICTORY_3_STAR = "victory_3_star",
                              *BATTLE_VICTORY = "battle_victory", *BATTLE_DEFEAT = "battle_defeat";
};
