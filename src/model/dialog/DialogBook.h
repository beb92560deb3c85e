#pragma once

#include <map>
#include <string>
#include <vector>

#include "model/assets/AssetPath.h"
#include "model/book/BaseBook.h"
#include "runtime/core/Object.h"

class SoundRef;

// One thing that is said, by whom and where.
struct DialogFrameRef {
  enum { POSITION_LEFT = 1, POSITION_RIGHT, POSITION_CENTER };
  using Mappings = std::map<std::string, std::string, std::less<>>;

  DialogFrameRef(int index, const pugi::xml_node& frame);

  // The text with its marks, such as %character_name%, filled in: with the caller's values or,
  // where those lack it, with the usual ones. Other marks stay.
  std::string formattedText(const Mappings& mappings = {}) const;

  static int getPosition(std::string_view word);  // 0 for other words
  // None where the frame names none.
  AssetPath getImageAsset() const;
  AssetPath getBGAsset() const;
  AssetPath getLoopAsset() const;  // follows the background
  Ref<SoundRef> getSoundRef() const;

  int index;  // its place in the dialogue
  std::string text, name;
  int position;          // of the speaker; the center is for narration
  bool portrait;         // the name shown is the player's own
  std::string image;     // file name of the speaker's picture
  std::string bg, loop;  // file names of a background, and of the clip that follows it
  bool stop;             // the background stays at its end
  bool loadLocal;
  std::string gameAnalyticsEvent;
  std::string sfx;  // path of a sound effect
};

// A conversation of the story.
class DialogRef {
 public:
  explicit DialogRef(const pugi::xml_node& dialog);

  const std::string& link() const { return link_; }
  const std::vector<DialogFrameRef>& frames() const { return frames_; }
  const DialogFrameRef* getFrame(int index) const;  // or none

  // Whether the player has seen it since the log-in.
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
  static Record<DialogRef> lookup(std::string_view link);  // in any letter case
  // For a player who has just logged in.
  static void clearShownDialogs();

 private:
  static inline std::map<std::string, Record<DialogRef>, std::less<>> dialogs_;
};
