#include "ui/dialog/DialogManager.h"

#include <algorithm>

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

bool holds(const DisplayObject* window, const DisplayObject* field) {
  const auto* sprite = dynamic_cast<const Sprite*>(window);
  return sprite && sprite->contains(field);
}

void stopWatching(DisplayObject* window) {
  window->off(event::removed, &watcher());
  window->off(BasicWindow::START_TWEEN, &watcher());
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
  if (!window || (Droskans::DISCONNECTED() && !options.force)) return;
  const int layer = options.layer < 0 ? int(GameContainer::LAYER_DIALOG) : options.layer;
  Stage& stage = *Droskans::STAGE();
  const Weak<TextField> previousFocus = stage.focus();
  // Take the keyboard focus from the current text field if the new window needs input and opens in
  // front of the field.
  const DisplayObject* front = getFrontDialog();
  const bool below = Droskans::CONTAINER()->layerOf(front) > layer && holds(front, stage.focus());
  if (window->mouseEnabled && !below && !dynamic_cast<LoadingWindow*>(window.get()))
    stage.setFocus(nullptr);
  Droskans::CONTAINER()->addToLayer(window, layer);
  entries().push_back({window, parent, previousFocus});
  if (parent) parent->setVisible(false);
  DisplayObject* shown = window;
  window->on(event::removed, &watcher(), [shown] { onRemoved(shown); });
  window->on(BasicWindow::START_TWEEN, &watcher(), [shown] { onClosing(shown); });
  Util::bringToTop(LoadingWindow::shared());
}

void DialogManager::showAbove(const Ref<DisplayObject>& window, const DisplayObject* control) {
  showOn(std::max<int>(Droskans::CONTAINER()->layerOf(control), GameContainer::LAYER_DIALOG),
         window);
}

bool DialogManager::isPlayerBusy() {
  const Stage& stage = *Droskans::STAGE();
  return stage.typing() || stage.pointerPressed();
}

void DialogManager::whenUndisturbed(const Object* owner, std::function<void()> open) {
  if (isPlayerBusy())
    return Loop::nextFrame(owner,
                           [owner, open = std::move(open)] { whenUndisturbed(owner, open); });
  const auto before = entries();
  open();
  for (const Entry& entry : entries())
    if (!std::ranges::count(before, entry.window, &Entry::window) &&
        entry.window != LoadingWindow::shared())
      entry.window->letClicksThrough();
}

// Returns the keyboard focus to the previous text field, except on phones, where the keyboard would
// cover the window.
void DialogManager::restoreFocus(Entry& closing) {
  Stage& stage = *Droskans::STAGE();
  TextField* field = std::exchange(closing.previousFocus, {}).get();
  if (!field || AppInfo::isMobile() || (stage.focus() && !holds(closing.window, stage.focus())))
    return;
  const DisplayObject* front = getFrontDialog();
  if (!front || holds(front, field)) stage.setFocus(field);
}

void DialogManager::onClosing(DisplayObject* window) {
  window->off(BasicWindow::START_TWEEN, &watcher());
  Entry* entry = find(window);
  if (!entry) return;
  window->leaving = true;
  DisplayObject* parent = entry->parent.get();
  if (parent && !parent->leaving) {  // the parent may be closing too
    parent->setVisible(true);
    if (dynamic_cast<BasicWindow*>(parent))
      Util::tweenIn(parent, {.dy = Util::TWEEN_POSITION_OFFSET});
  }
  restoreFocus(*entry);
}

void DialogManager::onRemoved(DisplayObject* window) {
  const Ref<DisplayObject> keep = window;
  stopWatching(window);
  // Text fields in a closed window must not receive any more keys.
  Stage& stage = *Droskans::STAGE();
  if (holds(window, stage.focus())) stage.setFocus(nullptr);
  if (const Entry* entry = find(window)) {
    Entry closed = *entry;
    std::erase_if(entries(), [&](const Entry& each) { return each.window == window; });
    restoreFocus(closed);
  }
  // Let the window that is now in front restore its keyboard focus.
  if (DisplayObject* front = getFrontDialog()) front->dispatch(event::focusIn);
}

DisplayObject* DialogManager::getLastDialog() {
  const auto open = std::find_if(entries().rbegin(), entries().rend(),
                                 [](const Entry& entry) { return !entry.window->leaving; });
  return open == entries().rend() ? nullptr : open->window.get();
}

DisplayObject* DialogManager::frontWhere(bool (*counts)(const DisplayObject& window)) {
  DisplayObject* front = nullptr;
  int highest = -1;
  for (const Entry& entry : entries()) {
    const int layer = Droskans::CONTAINER()->layerOf(entry.window);
    if (layer < highest || !counts(*entry.window)) continue;
    highest = layer;
    front = entry.window;
  }
  return front;
}

DisplayObject* DialogManager::getFrontDialog() {
  return frontWhere(
      [](const DisplayObject& window) { return !window.leaving && window.visible(); });
}

DisplayObject* DialogManager::getFrontSeenDialog() {
  return frontWhere([](const DisplayObject& window) {
    return !window.leaving && window.visible() && !window.unseen();
  });
}

DisplayObject* DialogManager::getLastParent() {
  return entries().empty() ? nullptr : entries().back().parent.get();
}

void DialogManager::clearDialogs(const ClearOptions& options) {
  KeepAlive alive;
  const auto closing = std::exchange(entries(), {});
  for (const Entry& entry : closing) {
    if (options.keep && options.keep(entry.window)) {
      entries().push_back(entry);
      continue;
    }
    stopWatching(entry.window);
    if (!options.includeLoading && dynamic_cast<LoadingWindow*>(entry.window.get())) continue;
    Util::removeObject(entry.window);
    if (entry.parent) entry.parent->setVisible(true);
  }
  if (options.includeLoading) hideLoading();
}

void DialogManager::clearForPage() {
  clearDialogs(
      {.keep = [](DisplayObject* window) { return window->unseen() || isConversation(window); }});
}

bool DialogManager::goBack() {
  DisplayObject* front = getFrontSeenDialog();
  const auto* sprite = dynamic_cast<GameSprite*>(front);
  auto* window = dynamic_cast<GameDisplay*>(front);
  if (!window || (sprite && !sprite->canDoBack)) return false;
  window->doBack();
  return true;
}

void DialogManager::showLoading() {
  showLoadingWithoutTimeout();
  if (LoadingWindow::shared()) LoadingWindow::shared()->setTimeout();
}

void DialogManager::showLoadingWithoutTimeout() {
  if (LoadingWindow::shared()) return Util::bringToTop(LoadingWindow::shared());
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

// Returns the layer for a message, which appears in front of the chat and most other windows, but
// behind dialogs about exiting or reconnecting.
int DialogManager::messageLayer() {
  GameContainer& root = *Droskans::CONTAINER();
  const DisplayObject* warning = root.getLayer(GameContainer::LAYER_WARNINGS).at(0);
  if (warning && !dynamic_cast<const RevampedDialogWindow*>(warning))
    return GameContainer::LAYER_WARNINGS;
  for (int layer : {GameContainer::LAYER_CONVERSATION, GameContainer::LAYER_CHAT})
    if (!root.getLayer(layer).empty()) return layer;
  return GameContainer::LAYER_DIALOG;
}

void DialogManager::showError(const std::string& text, const ErrorOptions& options) {
  showDialog(make<RevampedDialogWindow>(RevampedDialogWindow::TYPE_OK,
                                        LangBook::lookupString("general", "error"), text,
                                        RevampedDialogOptions{.closeApp = options.closeApp}),
             nullptr, {.force = options.force, .layer = messageLayer()});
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
  if (auto* screen = dynamic_cast<const DisplayObject*>(owner))
    const_cast<DisplayObject*>(screen)->on(event::close, question,
                                           [question = question.get()] { question->remove(); });
  showDialog(question, parent, {.layer = messageLayer()});
  return question;
}

Ref<RevampedDialogWindow> DialogManager::showErrorCode(int code, const ErrorOptions& options) {
  if (code == ErrorCode::PET_LIMIT) return {};
  // The caption and action of the dialog's main button for an error code.
  struct Remedy {
    int code;
    RevampedDialogWindow::Type type;
    const char* caption;
    void (*act)();
  };
  constexpr auto message = RevampedDialogWindow::TYPE_OK;
  constexpr auto question = RevampedDialogWindow::TYPE_YES_NO;
  static const Remedy remedies[] = {
      {ErrorCode::VERSION, message, "Update",
       [] {
         showPlatform();
         Droskans::close();
       }},
      {ErrorCode::SWF_VERSION, message, "Refresh", Droskans::close},
      {ErrorCode::INVALID_SERVER, message, "Close", Droskans::close},
      {ErrorCode::INSUFFICIENT_FUNDS, question, "Yes", purchaseCredits},
      {ErrorCode::NOT_ENOUGH_ENERGY, question, "Yes", purchaseResources},
      {ErrorCode::NOT_ENOUGH_TOKENS, question, "Yes", purchaseResources},
      {ErrorCode::NOT_ENOUGH_GOLD, question, "Yes", purchaseResources},
      {ErrorCode::NOT_ENOUGH_BATTLEFIELD_TOKENS, question, "Yes", purchaseResources},
  };
  const auto remedy = std::find_if(std::begin(remedies), std::end(remedies),
                                   [&](const Remedy& each) { return each.code == code; });
  const std::string text = ErrorCode::getErrorMessage(code);
  const bool known = remedy != std::end(remedies);
  const auto dialog = make<RevampedDialogWindow>(
      known ? remedy->type : message, LangBook::lookupString("general", "error"),
      text.empty() ? LangBook::lookupString("general", "error_occurred") : text,
      RevampedDialogOptions{.closeApp = options.closeApp});
  if (known) {
    const bool asks = remedy->type == question;
    Util::setButtonText(asks ? dialog->yesBtn() : dialog->closeBtn(), remedy->caption);
    dialog->on(asks ? DialogEvent::DIALOG_YES : DialogEvent::DIALOG_CLOSE, nullptr, remedy->act);
  }
  showOn(messageLayer(), dialog);
  return dialog;
}
