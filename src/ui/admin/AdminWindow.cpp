// The staff console. F11 opens it, and it requires a separate login.

#include "Droskans.h"
#include "dalcs/AdminDALC.h"
#include "dalcs/PvPDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/admin/AdminEventTestWindow.h"
#include "ui/admin/AdminUploadWindow.h"
#include "ui/admin/MailAdminWindow.h"
#include "ui/character/LoginWindows.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Keys.h"

namespace {

// Enforced by the text field alone. broadcast() doesn't check the length again.
constexpr int MAX_BROADCAST_LENGTH = 200;

// Connects the console's buttons to requests and to further windows. Requests made through ask()
// are tied to this window, and their empty callbacks mean that a reply changes nothing in it.
class AdminWindow : public BasicWindow {
 public:
  AdminWindow() : BasicWindow({.title = "Staff Console"}) {
    setContent(Art::create("AdminWindow"));
    // Ties each action to this window, whose content must already be set, because the buttons are
    // looked up in it.
    const auto bind = [this](const char* button, std::function<void()> action) {
      Util::onClick(content().child(button), this, std::move(action));
    };
    bind("uploadBtn", [] { DialogManager::showDialog(make<AdminUploadWindow>()); });
    bind("clearBtn", [this] { askToClear(); });
    bind("messageBtn", [this] { broadcast(); });
    bind("livePvpBtn", [this] { enterQueue(); });
    bind("disableBattlesBtn", [this] { ask(AdminDALC::disableBattles(true), this, [] {}); });
    bind("enableBattlesBtn", [this] { ask(AdminDALC::disableBattles(false), this, [] {}); });
    // The id is passed on as typed, without conversion to a number, and no reply is handled here.
    bind("kickBtn", [this] { AdminDALC::kickPlayerID(field("playerIDTxt").text()); });
    bind("eventTestBtn", [this] { DialogManager::showDialog(make<AdminEventTestWindow>(), this); });
    bind("mailBtn", [] { DialogManager::showDialog(make<MailAdminWindow>()); });
    field("messageTxt").setMaxLength(MAX_BROADCAST_LENGTH);
    // Enter takes the same path as the message button, including the check for an empty message.
    Util::onEnter(field("messageTxt"), this, [this] { broadcast(); });
  }

 private:
  TextField& field(const char* name) const { return content().child<TextField>(name); }

  void askToClear() {
    DialogManager::ask("Clear XML's", "Are you sure you want to clear all uploaded XML's?", this,
                       [this] { ask(AdminDALC::clearXMLs(), this, [] {}); });
  }

  void broadcast() {
    const std::string text = field("messageTxt").text();
    if (text.empty()) return DialogManager::showError("Enter a message");
    AdminDALC::globalMessage(text);
  }

  void enterQueue() {
    // A player who is in a battle can't join the queue, so no request is sent in that case.
    if (MenuScreen::current()->battleScreen())
      return DialogManager::showError(LangBook::lookupString("error", "job_in_battle"));
    // The function in "apply" captures nothing from this window, because it changes the state of
    // the player and not of the console.
    ask(PvPDALC::doQueueEnter(), this, [] {}, {.apply = [] { player().setInQueue(true); }});
  }
};

// Logs in automatically if the password has been saved.
class AdminLoginForm : public AccountForm {
 public:
  AdminLoginForm() : AccountForm("AdminLoginForm", "loginBtn", {"passwordTxt"}) {
    restrictPassword("passwordTxt");
    field("passwordTxt").setText(Droskans::SAVE_STATE().adminPassword());
    // Waits for the next frame because the form is still under construction. It isn't part of its
    // window yet, and openConsole() needs that window in order to remove it. An empty field means
    // that no password was saved, and the form waits for input.
    if (!value("passwordTxt").empty()) Loop::nextFrame(this, [this] { submit(); });
  }

 private:
  void submit() override {
    // Ignores a second attempt while a login is running, for example when the user presses the
    // button during the automatic login.
    if (disabled()) return;
    const std::string password = value("passwordTxt");
    if (password.empty()) return DialogManager::showError("Please enter a password to login");

    disable();
    // The request contains the hash, while the callback keeps the typed password so that
    // openConsole() can save it. If the login fails, the form is enabled again for another try.
    // After a success it stays disabled, since its window goes away.
    ask(AdminDALC::login(ServerPlugin::generateHash(password)), this,
        [this, password] { openConsole(password); }, {.failed = [this] { enable(); }});
  }

  // Saves the password for the next time, and replaces this window with the console.
  void openConsole(const std::string& password) {
    // Reached only after a successful login, so a mistyped password never replaces the saved one.
    Droskans::SAVE_STATE().setAdminPassword(password);
    player().setAdminLoggedIn(true);
    DialogManager::showDialog(make<AdminWindow>());
    // Comes last because this form is part of the window that is removed.
    getParentClass<BasicWindow>()->remove();
  }
};

class AdminLoginWindow : public BasicWindow {
 public:
  AdminLoginWindow() : BasicWindow({.title = "Staff Login"}) { setContent(make<AdminLoginForm>()); }
};

// Registers the function that opens the console. The window classes are local to this file, so
// other code can reach them only through this opener.
const AtStartup registration([] {
  DialogManager::openers().adminTools = [](bool loggedIn) -> Ref<DisplayObject> {
    // Both windows count as open, because the login window turns into the console. The opener
    // returns null then, so that asking again doesn't create a second window.
    const bool isOpen = DialogManager::getDialogByClass<AdminWindow>() ||
                        DialogManager::getDialogByClass<AdminLoginWindow>();
    if (isOpen) return nullptr;

    if (loggedIn) return make<AdminWindow>();
    return make<AdminLoginWindow>();
  };
});

}  // namespace
