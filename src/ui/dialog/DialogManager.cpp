#include "ui/dialog/DialogManager.h"

#include <algorithm>
#include <ranges>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "model/lang/LangBook.h"
#include "runtime/display/Stage.h"
#include "ui/dialog/LoadingWindow.h"
#include "ui/dialog/RevampedDialogWindow.h"
#include "ui/game/GameContainer.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

// Owner of the listeners that the manager adds to windows, so that they can be removed together.
struct Watcher : Object {};
Watcher& watcher() {
  static auto* watcher = new Watcher;
  return *watcher;
}

void stopWatching(DisplayObject* window) {
  window->off(event::removed, &watcher());
  window->off(BasicWindow::START_TWEEN, &watcher());
}

bool holds(const DisplayObject* window, const DisplayObject* field) {
  const auto* sprite = dynamic_cast<const Sprite*>(window);
  return sprite && sprite->contains(field);
}

// True if the player can go on typing in the current text field after a new window has opened.
bool canGoOnTyping(const DisplayObject& newWindow, int layer) {
  const bool isLoadingWindow = dynamic_cast<const LoadingWindow*>(&newWindow);
  const bool ignoresInput = !newWindow.mouseEnabled;
  if (isLoadingWindow || ignoresInput) return true;

  const DisplayObject* front = DialogManager::getFrontDialog();
  const bool staysInFront = Droskans::CONTAINER()->layerOf(front) > layer;
  return staysInFront && holds(front, Droskans::STAGE()->focus());
}

// True if the text field is in the window in front, or if no window is open.
bool isInFront(const TextField& field) {
  const DisplayObject* front = DialogManager::getFrontDialog();
  return !front || holds(front, &field);
}

// Shows the parent of a closing window again.
void reveal(DisplayObject& parent) {
  parent.setVisible(true);
  const bool isWindow = dynamic_cast<BasicWindow*>(&parent);
  if (isWindow) Util::tweenIn(&parent, {.dy = Util::TWEEN_POSITION_OFFSET});
}

// Closes a question together with the screen that asks it.
void closeWith(const DisplayObject& screen, const Ref<RevampedDialogWindow>& question) {
  auto& dispatcher = const_cast<DisplayObject&>(screen);  // owners are const, but on() is not
  dispatcher.on(event::close, question, [question = question.get()] { question->remove(); });
}

// The type of the dialog for an error that the player can do something about, and the caption and
// action of its main button.
struct Remedy {
  int code;
  RevampedDialogWindow::Type type;
  const char* caption;
  void (*act)();
};

void updateApp() {
  DialogManager::showPlatform();
  Droskans::close();
}

// Returns null if the player can't do anything about the error.
const Remedy* remedyFor(int code) {
  constexpr auto message = RevampedDialogWindow::TYPE_OK;
  constexpr auto question = RevampedDialogWindow::TYPE_YES_NO;
  constexpr auto buyCredits = DialogManager::purchaseCredits;
  constexpr auto buyResources = DialogManager::purchaseResources;
  static const Remedy remedies[] = {
      {ErrorCode::VERSION, message, "Update", updateApp},
      {ErrorCode::SWF_VERSION, message, "Refresh", Droskans::close},
      {ErrorCode::INVALID_SERVER, message, "Close", Droskans::close},
      {ErrorCode::INSUFFICIENT_FUNDS, question, "Yes", buyCredits},
      {ErrorCode::NOT_ENOUGH_ENERGY, question, "Yes", buyResources},
      {ErrorCode::NOT_ENOUGH_TOKENS, question, "Yes", buyResources},
      {ErrorCode::NOT_ENOUGH_GOLD, question, "Yes", buyResources},
      {ErrorCode::NOT_ENOUGH_BATTLEFIELD_TOKENS, question, "Yes", buyResources},
  };
  const auto* found = std::ranges::find(remedies, code, &Remedy::code);
  return found == std::end(remedies) ? nullptr : found;
}

void offerRemedy(RevampedDialogWindow& dialog, const Remedy& remedy) {
  if (remedy.type == RevampedDialogWindow::TYPE_YES_NO) {
    Util::setButtonText(dialog.yesBtn(), remedy.caption);
    dialog.on(DialogEvent::DIALOG_YES, nullptr, remedy.act);
  } else {
    Util::setButtonText(dialog.closeBtn(), remedy.caption);
    dialog.on(DialogEvent::DIALOG_CLOSE, nullptr, remedy.act);
  }
}

}  // namespace

std::vector<DialogManager::Entry>& DialogManager::entries() {
  static auto* entries = new std::vector<Entry>;
  return *entries;
}

DialogManager::Entry* DialogManager::find(const DisplayObject* window) {
  for (Entry& entry : entries()) {
    if (entry.window == window) return &entry;
  }
  return nullptr;
}

void DialogManager::showDialog(const Ref<DisplayObject>& window, DisplayObject* parent,
                               const DialogOptions& options) {
  if (!window) return;
  if (Droskans::DISCONNECTED() && !options.force) return;

  const int layer = options.layer < 0 ? GameContainer::LAYER_DIALOG : options.layer;
  const Weak<TextField> previousFocus = Droskans::STAGE()->focus();  // for restoreFocus()
  if (!canGoOnTyping(*window, layer)) Droskans::STAGE()->setFocus(nullptr);

  Droskans::CONTAINER()->addToLayer(window, layer);
  entries().push_back({window, parent, previousFocus});
  if (parent) parent->setVisible(false);

  // The window owns these listeners, so a Ref to the window in them would keep it in memory.
  DisplayObject* shown = window;
  window->on(event::removed, &watcher(), [shown] { onRemoved(shown); });
  window->on(BasicWindow::START_TWEEN, &watcher(), [shown] { onClosing(shown); });
  Util::bringToTop(LoadingWindow::shared());
}

void DialogManager::showAbove(const Ref<DisplayObject>& window, const DisplayObject* control) {
  const int layer = Droskans::CONTAINER()->layerOf(control);
  showOn(std::max<int>(layer, GameContainer::LAYER_DIALOG), window);
}

bool DialogManager::isPlayerBusy() {
  const Stage& stage = *Droskans::STAGE();
  return stage.typing() || stage.pointerPressed();
}

void DialogManager::whenUndisturbed(const Object* owner, std::function<void()> open) {
  if (isPlayerBusy()) {
    // Try again in the next frame.
    Loop::nextFrame(owner, [owner, open = std::move(open)] { whenUndisturbed(owner, open); });
    return;
  }

  const auto openBefore = entries();
  open();

  // At first, let clicks through to what the new windows cover, because they were meant for that.
  for (const Entry& entry : entries()) {
    const bool isNew = !std::ranges::count(openBefore, entry.window, &Entry::window);
    const bool isLoadingWindow = entry.window == LoadingWindow::shared();
    if (isNew && !isLoadingWindow) entry.window->letClicksThrough();
  }
}

// Returns the keyboard focus to the previous text field, except on phones, where the keyboard would
// cover the window.
void DialogManager::restoreFocus(Entry& closing) {
  TextField* field = closing.previousFocus.get();
  closing.previousFocus = {};  // don't restore it again when the window has slid out
  if (!field || AppInfo::isMobile()) return;

  Stage& stage = *Droskans::STAGE();
  const bool isTypingElsewhere = stage.focus() && !holds(closing.window, stage.focus());
  if (!isTypingElsewhere && isInFront(*field)) stage.setFocus(field);
}

void DialogManager::onClosing(DisplayObject* window) {
  window->off(BasicWindow::START_TWEEN, &watcher());  // handle it only once
  Entry* entry = find(window);
  if (!entry) return;

  window->leaving = true;
  DisplayObject* parent = entry->parent.get();
  const bool isParentClosing = parent && parent->leaving;
  if (parent && !isParentClosing) reveal(*parent);
  restoreFocus(*entry);
}

void DialogManager::onRemoved(DisplayObject* window) {
  const Ref<DisplayObject> keep = window;
  stopWatching(window);

  // Text fields in a closed window must not receive any more keys.
  Stage& stage = *Droskans::STAGE();
  if (holds(window, stage.focus())) stage.setFocus(nullptr);

  if (const Entry* entry = find(window)) {
    // Remove the entry first, so that restoreFocus() doesn't see the window as open.
    Entry closed = *entry;
    std::erase_if(entries(), [&](const Entry& each) { return each.window == window; });
    restoreFocus(closed);
  }

  // Let the window that is now in front restore its keyboard focus.
  if (DisplayObject* front = getFrontDialog()) front->dispatch(event::focusIn);
}

DisplayObject* DialogManager::getLastDialog() {
  for (const Entry& entry : entries() | std::views::reverse) {
    if (!entry.window->leaving) return entry.window;
  }
  return nullptr;
}

// Returns the topmost visible window for which `counts` is true.
DisplayObject* DialogManager::frontWhere(bool (*counts)(const DisplayObject& window)) {
  DisplayObject* front = nullptr;
  int highest = -1;
  for (const Entry& entry : entries()) {
    const bool isOpen = entry.window->visible() && !entry.window->leaving;
    if (!isOpen || !counts(*entry.window)) continue;
    const int layer = Droskans::CONTAINER()->layerOf(entry.window);
    if (layer < highest) continue;
    highest = layer;
    front = entry.window;
  }
  return front;
}

DisplayObject* DialogManager::getFrontDialog() {
  return frontWhere([](const DisplayObject&) { return true; });
}

DisplayObject* DialogManager::getFrontSeenDialog() {
  return frontWhere([](const DisplayObject& window) { return !window.unseen(); });
}

DisplayObject* DialogManager::getLastParent() {
  return entries().empty() ? nullptr : entries().back().parent.get();
}

void DialogManager::clearDialogs(const ClearOptions& options) {
  KeepAlive alive;
  const auto open = std::exchange(entries(), {});
  for (const Entry& entry : open) {
    const bool isKept = options.keep && options.keep(entry.window);
    if (isKept) {
      entries().push_back(entry);
      continue;
    }

    stopWatching(entry.window);
    // The loading window may stay on the screen without an entry, because hideLoading() removes it.
    const bool isLoadingWindow = dynamic_cast<LoadingWindow*>(entry.window.get());
    const bool staysOnScreen = isLoadingWindow && !options.includeLoading;
    if (staysOnScreen) continue;

    Util::removeObject(entry.window);
    if (entry.parent) entry.parent->setVisible(true);
  }
  if (options.includeLoading) hideLoading();
}

void DialogManager::clearForPage() {
  const auto stays = [](DisplayObject* window) {
    return window->unseen() || isConversation(window);
  };
  clearDialogs({.keep = stays});
}

bool DialogManager::goBack() {
  // The player can't mean a window that has just opened by itself.
  DisplayObject* front = getFrontSeenDialog();
  auto* window = dynamic_cast<GameDisplay*>(front);
  if (!window) return false;

  // Only sprites can ignore the back key. Clips always handle it.
  const auto* sprite = dynamic_cast<GameSprite*>(front);
  const bool ignoresKey = sprite && !sprite->canDoBack;
  if (ignoresKey) return false;

  window->doBack();
  return true;
}

void DialogManager::showLoading() {
  showLoadingWithoutTimeout();
  if (LoadingWindow::shared()) LoadingWindow::shared()->setTimeout();
}

void DialogManager::showLoadingWithoutTimeout() {
  if (LoadingWindow::shared()) {
    Util::bringToTop(LoadingWindow::shared());
    return;
  }
  // No window can open while disconnected, so don't create one.
  if (Droskans::DISCONNECTED()) return;

  const auto window = make<LoadingWindow>();
  showOn(GameContainer::LAYER_LOADING, window);
  LoadingWindow::shared() = window;
}

void DialogManager::hideLoading() {
  const Ref<LoadingWindow> window = std::exchange(LoadingWindow::shared(), nullptr);
  if (window) window->remove();
}

void DialogManager::fadeOutLoading() {
  const Ref<LoadingWindow> window = LoadingWindow::shared();
  // Don't fade out an invisible window, because that would delay whatever opens next.
  if (!window || window->alpha() <= 0) return hideLoading();

  LoadingWindow::shared() = nullptr;
  Util::tweenOut(window);
}

bool DialogManager::isLoading() { return static_cast<bool>(LoadingWindow::shared()); }

// Returns a layer on which a message is in front of the chat and all ordinary windows.
int DialogManager::messageLayer() {
  GameContainer& root = *Droskans::CONTAINER();

  // A dialog on the layer for warnings is about exiting or reconnecting, and may cover the message.
  // Any other window there, such as a story, must not cover it.
  const DisplayObject* warning = root.getLayer(GameContainer::LAYER_WARNINGS).at(0);
  const bool isDialog = dynamic_cast<const RevampedDialogWindow*>(warning);
  if (warning && !isDialog) return GameContainer::LAYER_WARNINGS;

  for (int layer : {GameContainer::LAYER_CONVERSATION, GameContainer::LAYER_CHAT}) {
    if (!root.getLayer(layer).empty()) return layer;
  }
  return GameContainer::LAYER_DIALOG;
}

void DialogManager::showError(const std::string& text, const ErrorOptions& options) {
  const auto message = make<RevampedDialogWindow>(
      RevampedDialogWindow::TYPE_OK, LangBook::lookupString("general", "error"), text,
      RevampedDialogOptions{.closeApp = options.closeApp});
  showDialog(message, nullptr, {.force = options.force, .layer = messageLayer()});
}

void DialogManager::showMessage(const std::string& title, const std::string& text) {
  tell(title, text, nullptr, [] {});
}

void DialogManager::showSuccess(const std::string& text) {
  showMessage(LangBook::lookupString("general", "success"), text);
}

Ref<RevampedDialogWindow> DialogManager::tell(const std::string& title, const std::string& text,
                                              const Object* owner, std::function<void()> closed) {
  const auto message = make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK, title, text);
  message->once(DialogEvent::DIALOG_CLOSE, owner, std::move(closed));
  showOn(messageLayer(), message);
  return message;
}

Ref<RevampedDialogWindow> DialogManager::ask(const std::string& title, const std::string& text,
                                             const Object* owner, std::function<void()> yes,
                                             DisplayObject* parent) {
  const auto question = make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_YES_NO, title, text);
  question->on(DialogEvent::DIALOG_YES, owner, std::move(yes));
  if (const auto* screen = dynamic_cast<const DisplayObject*>(owner)) closeWith(*screen, question);
  showDialog(question, parent, {.layer = messageLayer()});
  return question;
}

Ref<RevampedDialogWindow> DialogManager::showErrorCode(int code, const ErrorOptions& options) {
  if (code == ErrorCode::PET_LIMIT) return {};

  std::string text = ErrorCode::getErrorMessage(code);
  if (text.empty()) text = LangBook::lookupString("general", "error_occurred");
  const Remedy* remedy = remedyFor(code);
  const auto dialog =
      make<RevampedDialogWindow>(remedy ? remedy->type : RevampedDialogWindow::TYPE_OK,
                                 LangBook::lookupString("general", "error"), text,
                                 RevampedDialogOptions{.closeApp = options.closeApp});
  if (remedy) offerRemedy(*dialog, *remedy);

  showDialog(dialog, nullptr, {.force = options.force, .layer = messageLayer()});
  return dialog;
}
