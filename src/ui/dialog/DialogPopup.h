#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class Asset;
class DialogRef;
struct DialogFrameRef;

// Plays a conversation of the story over the game, one frame per click. Dispatches `clear` at the
// end, and `close` once it has faded out.
class DialogPopup : public GameSprite {
 public:
  // Even a conversation without frames ends only after a moment, so that the caller can add
  // listeners.
  explicit DialogPopup(Record<DialogRef> dialog);
  ~DialogPopup() override;
  // Creates a popup and shows it on the conversation layer.
  static Ref<DialogPopup> play(const Record<DialogRef>& dialog);

  const Record<DialogRef>& dialogRef() const { return dialog_; }

  // Tracks the first step of the tutorial.
  static void doStoryStep(DialogPopup* popup);
  static void loadTutorialDialogPopup() { updateTutorial(); }  // for a step without a conversation

 private:
  static void updateTutorial();  // completes the story step if necessary
  void listenForInput();
  void onShown();
  void showFrame(const DialogFrameRef* frame);
  // Returns the speaker's portrait, or null if there is none.
  Ref<Asset> showView(const DialogFrameRef& frame);
  void preloadPortraits();
  void showBackground(const DialogFrameRef& frame);
  void hideBackground();
  void onTap();
  void close();

  const Record<DialogRef> dialog_;
  const DialogFrameRef* frame_ = nullptr;
  Ref<GameSprite> view_;
  Ref<Asset> background_;
  bool ended_ = false;
};
