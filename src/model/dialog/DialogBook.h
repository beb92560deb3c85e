#pragma once

#include <map>
#include <string>
#include <vector>

#include "model/assets/AssetPath.h"
#include "model/book/BaseBook.h"
#include "runtime/core/Object.h"

class SoundRef;

// One step of a dialogue, with its text, speaker and background.
struct DialogFrameRef {
  enum { POSITION_LEFT = 1, POSITION_RIGHT, POSITION_CENTER };
  using Mappings = std::map<std::string, std::string, std::less<>>;

  DialogFrameRef(int index, const pugi::xml_node& frame);

  // Returns the text with placeholders such as %character_name% filled in. Values in `mappings`
  // override the default values. Unknown placeholders stay unchanged.
  std::string formattedText(const Mappings& mappings = {}) const;

  static int getPosition(std::string_view word);  // 0 if the word is unknown
  // These functions return an empty path or null if the frame has no such file.
  AssetPath getImageAsset() const;
  AssetPath getBGAsset() const;
  AssetPath getLoopAsset() const;  // clip that plays after the background
  Ref<SoundRef> getSoundRef() const;

  int index;  // position in the dialogue
  std::string text, name;
  int position;          // position of the speaker, or the centre for narration
  bool portrait;         // whether to show the player's name instead of `name`
  std::string image;     // file name of the speaker's picture
  std::string bg, loop;  // file names of the background and the clip that follows it
  bool stop;             // whether the background stops at its last frame
  bool loadLocal;
  std::string gameAnalyticsEvent;
  std::string sfx;  // path of a sound effect
};

// A conversation in the story.
class DialogRef {
 public:
  explicit DialogRef(const pugi::xml_node& dialog);

  const std::string& link() const { return link_; }
  const std::vector<DialogFrameRef>& frames() const { return frames_; }
  const DialogFrameRef* getFrame(int index) const;  // null if there is no such frame

  // True if the player has seen the dialogue since logging in.
  bool shown() const { return shown_; }
  void setShown(bool shown) const { shown_ = shown; }

 private:
  std::string link_;
  std::vector<DialogFrameRef> frames_;
  mutable bool shown_ = false;
};

class DialogBook {
 public:
  static void init();
  static Record<DialogRef> lookup(std::string_view link);  // ignores case
  // Called when a player has logged in.
  static void clearShownDialogs();

 private:
  static inline std::map<std::string, Record<DialogRef>, std::less<>> dialogs_;
};
