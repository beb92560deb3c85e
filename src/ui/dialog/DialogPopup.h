#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class Asset;
class DialogRef;
struct DialogFrameRef;

// Plays a conversation of the story over the game, a frame for each click. It raises `clear` when
// that has ended, and `close` once it has faded away.
class DialogPopup : public GameSprite {
 public:
  // One without frames ends as soon as it is shown, but never before its caller can listen.
  explicit DialogPopup(Record<DialogRef> dialog);
  ~DialogPopup() override;
  // Makes one and shows it on the conversation layer.
  static Ref<DialogPopup> play(const Record<DialogRef>& dialog);

  const Record<DialogRef>& dialogRef() const { return dialog_; }

  // The first step of the tutorial.
  static void doStoryStep(DialogPopup* popup);
  static void loadTutorialDialogPopup() { updateTutorial(); }  // it has no conversation of its own

 private:
  static void updateTutorial();  // reports that step while it is open
  void showFrame(const DialogFrameRef* frame);
  void showBackground(const DialogFrameRef& frame);
  void onTap();
  void close();

  const Record<DialogRef> dialog_;
  const DialogFrameRef* frame_ = nullptr;
  Ref<GameSprite> view_;
  Ref<Asset> background_;
  bool ended_ = false;
};
