/*
 * Plays a conversation over the game, one frame at a time. The constructor builds the artwork,
 * registers the input and shows frame 0; each accepted tap then passes the frame with the next
 * index to showFrame(), which swaps the view, keeps or replaces the background and starts the
 * sound. A null frame, the back key and a conversation without frames lead to close(). frame_
 * holds the progress, and ended_ lets close() do its work once and makes later taps do nothing.
 */
#include "ui/dialog/DialogPopup.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/audio/AudioManager.h"
#include "model/character/CurrentPlayer.h"
#include "model/dialog/DialogBook.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/Descriptions.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "ui/assets/Asset.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogBackground.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "utility/Format.h"
#include "utility/Markup.h"

namespace {

// A speaker's text, on the left, on the right or in the centre.
class DialogFrame : public GameSprite {
 public:
  explicit DialogFrame(const DialogFrameRef& frame);
  const Util::SlideIn& entrance() const { return layout_.entrance; }

  Ref<Asset> portrait;  // null if the speaker has no portrait

 private:
  struct Layout {
    // This is also the name of the matching child in the artwork, so the two have to change
    // together.
    const char* name;
    Util::SlideIn entrance;
    bool hasSpeaker;
    bool mirrorsSpeaker;  // so that two speakers look at each other
  };
  // The speakers enter with opposite offsets, each from their own side, while centred text changes
  // its scale instead.
  static constexpr Layout left{.name = "left",
                               .entrance = {.dx = -2 * Util::TWEEN_POSITION_OFFSET},
                               .hasSpeaker = true,
                               .mirrorsSpeaker = false};
  static constexpr Layout right{.name = "right",
                                .entrance = {.dx = 2 * Util::TWEEN_POSITION_OFFSET},
                                .hasSpeaker = true,
                                .mirrorsSpeaker = true};
  static constexpr Layout center{.name = "center",
                                 .entrance = {.dScale = -Util::TWEEN_SCALE_OFFSET},
                                 .hasSpeaker = false,
                                 .mirrorsSpeaker = false};

  static const Layout& layoutOf(const DialogFrameRef& frame);
  void showPortrait(const DialogFrameRef& frame);

  const Layout& layout_;
};

// Returns the text of a frame as markup, with the player's name filled in.
std::string markupOf(const DialogFrameRef& frame) {
  // The name is filled in before parseString() reads the text, so markup in it would otherwise
  // become part of the dialog.
  const std::string playerName = Util::stripHTML(player().name());
  return Util::parseString(Util::fillIn(frame.text, "%character_name%", playerName));
}

// Shows the speaker's name on a plate, or hides the plate if there is no name.
void showName(Sprite& plate, const DialogFrameRef& frame) {
  TextField& name = plate.child<TextField>("nameTxt");
  const bool isPlayer = frame.portrait;  // despite its name, this isn't about the picture
  // The player's name is set as plain text and needs no stripping here, while a name from the
  // frame may contain markup.
  if (isPlayer)
    name.setText(player().name());
  else
    name.setHtmlText(Util::parseString(frame.name));
  Util::resizeText(name, 0);
  plate.setVisible(!name.text().empty());
}

DialogFrame::DialogFrame(const DialogFrameRef& frame) : layout_(layoutOf(frame)) {
  // The artwork has a child for each layout. Keep only the one for this frame.
  Art::fill(*this, "DialogFrame");
  for (const std::string_view name : {left.name, right.name, center.name}) {
    if (name != layout_.name) child(name).detach();
  }

  const Sprite& shown = child<Sprite>(layout_.name);
  TextField& content = shown.child<TextField>("contentTxt");
  const std::string text = markupOf(frame);
  Util::setFittedHtml(content, text);
  if (layout_.hasSpeaker) {
    showName(shown.child<Sprite>("plate"), frame);
    showPortrait(frame);
  } else {
    Util::verticalAlignTextfield(content, text);
  }
}

const DialogFrame::Layout& DialogFrame::layoutOf(const DialogFrameRef& frame) {
  switch (frame.position) {
    case DialogFrameRef::POSITION_LEFT:
      return left;
    case DialogFrameRef::POSITION_RIGHT:
      return right;
    // Any other position counts as narration. startsWithNarration() makes the same distinction, so
    // change both together.
    default:
      return center;
  }
}

void DialogFrame::showPortrait(const DialogFrameRef& frame) {
  portrait = AssetLoader::getCenteredAsset(frame.getImageAsset());
  if (!portrait) return;

  if (layout_.mirrorsSpeaker) portrait->setScaleX(-1);
  const Sprite& holder = child<Sprite>(layout_.name).child<Sprite>("holder");
  Util::usePlaceHolderPosition(&holder.child("placeholderImage"), portrait);
}

// Tells the player how to continue.
void showPrompt(Sprite& prompt) {
  Util::anchor(&prompt, Util::POSITION_BOTTOM_CENTER);
  prompt.child<TextField>("promptTxt")
      .setText(AppInfo::isMobile() ? "(Tap to Continue)" : "(Click to Continue)");
}

bool startsWithNarration(const Record<DialogRef>& dialog) {
  // Both checks have to come before frame 0 is dereferenced below.
  if (!dialog || dialog->frames().empty()) return false;
  const int position = dialog->getFrame(0)->position;
  return position != DialogFrameRef::POSITION_LEFT && position != DialogFrameRef::POSITION_RIGHT;
}

}  // namespace

// The parameter has been moved from, so the body must use dialog_.
DialogPopup::DialogPopup(Record<DialogRef> dialog) : dialog_(std::move(dialog)) {
  Art::fill(*this, "DialogPopup");
  showPrompt(child<Sprite>("prompt"));
  if (startsWithNarration(dialog_))
    addBG({.alpha = 1});  // hides the windows and buttons below, so that the sentence stands alone
  else
    addBG();
  listenForInput();
  Util::tweenIn(this);

  // The conversation counts as shown from the start, even if the player leaves it early with the
  // back key.
  if (dialog_) dialog_->setShown(true);
  const bool hasFrames = dialog_ && !dialog_->frames().empty();
  // Without frames, frame_ stays null, which tells onShown() to close the popup.
  if (hasFrames) showFrame(dialog_->getFrame(0));
  once(event::toStage, this, &DialogPopup::onShown);
}

// Defined here, where Asset is a complete type. The header only declares it.
DialogPopup::~DialogPopup() = default;

void DialogPopup::listenForInput() {
  // Clicks on the text or the prompt now count as clicks on the popup itself, so onTap() gets
  // them.
  mouseChildren = false;
  on(event::click, this, &DialogPopup::onTap);
  listenForBack([this] { close(); });
  Droskans::STAGE()->on(event::resize, this, [this] {
    if (background_) background_->setScale(Droskans::SCREEN_SCALE());
  });
}

void DialogPopup::onShown() {
  // Close a conversation without frames in the next frame, so that the caller can add listeners.
  if (!frame_) Loop::nextFrame(this, [this] { close(); });
  // This also runs for a conversation without frames, because its closing is only scheduled above.
  player().railManager()->continueTutorialRail(this);
}

Ref<DialogPopup> DialogPopup::play(const Record<DialogRef>& dialog) {
  const auto popup = make<DialogPopup>(dialog);
  DialogManager::showOn(GameContainer::LAYER_CONVERSATION, popup);
  return popup;
}

void DialogPopup::hideBackground() {
  if (!background_) return;
  // Clearing background_ first lets showFrame() create a new one while the old one is still fading
  // out.
  const Ref<Asset> old = std::exchange(background_, nullptr);
  Util::tweenOut(old, {.scale = old->scaleX()});
}

// Replaces the current frame. Ends the conversation if `frame` is null.
void DialogPopup::showFrame(const DialogFrameRef* frame) {
  // Compare before frame_ changes. With backgrounds A, A, B, the second frame keeps A and the
  // third replaces it. A null frame keeps nothing.
  const bool keepsBackground = frame && frame_ && frame->bg == frame_->bg;
  if (!keepsBackground) hideBackground();
  Util::removeObject(std::exchange(view_, nullptr));
  frame_ = frame;
  if (!frame) return close();

  const Ref<Asset> portrait = showView(*frame);
  if (!background_) showBackground(*frame);
  // Load the other portraits while the player is reading.
  whenLoaded(portrait, this, [this] { preloadPortraits(); });
  AudioManager::playSound(frame->getSoundRef());
}

Ref<Asset> DialogPopup::showView(const DialogFrameRef& frame) {
  const auto view = make<DialogFrame>(frame);
  // view_ only knows the base class, so the local variable is needed for the entrance and the
  // portrait.
  view_ = view;
  view->setPosition(Droskans::DEFAULT_CENTER);
  Util::anchor(view, Util::POSITION_CENTER);
  // Directly below the prompt, which stays on top. A new background is inserted afterwards at a
  // lower index, and so lies behind the text.
  insert(view, indexOf(&child("prompt")));
  Util::tweenIn(view, view->entrance());
  return view->portrait;
}

void DialogPopup::preloadPortraits() {
  for (const DialogFrameRef& frame : dialog_->frames())
    AssetLoader::preload({frame.getImageAsset()});
}

void DialogPopup::showBackground(const DialogFrameRef& frame) {
  background_ = makeDialogBackground(frame);
  // If there is no background, the member stays null, and showFrame() tries again with the next
  // frame.
  if (!background_) return;
  background_->standAtCenter();
  background_->setScale(Droskans::SCREEN_SCALE());
  insert(background_, 1);  // above the shade
  Util::tweenIn(background_, {.scale = Droskans::SCREEN_SCALE()});
}

void DialogPopup::onTap() {
  // frame_ is null in a conversation without frames. After the back key it is still set, so ended_
  // is needed to ignore taps during the fade-out.
  if (!frame_ || ended_) return;
  // Stop the old sound before showFrame() starts the next one, or the new one would be silenced.
  AudioManager::stopSound();
  AudioManager::playClick();
  // A frame is tracked when a tap leaves it, so one that is cut short by the back key isn't.
  GameAnalytics::trackOnce(frame_->gameAnalyticsEvent);
  // With three frames, a tap on index 2 asks for index 3, and the null result ends the
  // conversation.
  showFrame(dialog_->getFrame(frame_->index + 1));
}

void DialogPopup::close() {
  if (ended_) return;
  ended_ = true;

  // A listener may release the last reference to the popup, but the lines below still use it.
  KeepAlive keep;
  dispatch(event::clear);
  Util::tweenOut(this);
  AudioManager::stopSound();
  updateTutorial();
}

void DialogPopup::doStoryStep(DialogPopup*) {
  GameAnalytics::trackOnce(GameAnalyticsEventIDs::TUTORIAL_INTRO_VIDEO);
}

void DialogPopup::updateTutorial() {
  const Character* player = Character::current();
  if (!player) return;
  const TutorialRail* rail = player->railManager()->getRail(TutorialRailManager::TUTORIAL_RAIL);
  if (!rail) return;

  constexpr bool waitForServer = true;
  const int step = TutorialRail::STORY_PANEL_STEP_ID;
  // Each conversation that closes gets here, so this check keeps later ones from reporting a
  // completed step again.
  if (!rail->getStepByStepID(step)->isCompleted)
    rail->sendTutorialStepCompleteMessage(step, waitForServer);
}
