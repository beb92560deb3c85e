/*
 * Runs the login and account creation forms and draws the background behind them. AccountForm
 * connects a button and the Enter key to submit(), which the two forms here override to check
 * their fields, disable themselves and send a request. Both end in enterGame(), which starts the
 * game from the reply and then saves the credentials or clears them. The login form reads the
 * saved values in its constructor and submits them by itself in created(), so what enterGame()
 * stores decides what happens at the next login.
 */
#include "ui/character/LoginWindows.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "model/error/ErrorCode.h"
#include "model/utility/SaveState.h"
#include "plugins/ServerPlugin.h"
#include "runtime/art/Art.h"
#include "runtime/display/Stage.h"
#include "ui/assets/ImageLoader.h"
#include "ui/assets/WhenLoaded.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Keys.h"
#include "ui/utility/Layout.h"
#include "utility/Markup.h"

namespace {

void remember(const std::string& email, const std::string& password) {
  Droskans::SAVE_STATE().setEmail(email);
  Droskans::SAVE_STATE().setPassword(password);
}

// Opens the main screen, and saves the e-mail address and password if this succeeds.
void enterGame(const DALCEvent& reply, const std::string& email, const std::string& password) {
  // Clearing the saved values after a failure keeps the login form from submitting them
  // automatically next time.
  const bool loggedIn = Droskans::PROJECT()->loginPlayerFromEsObject(reply.esob);
  if (loggedIn)
    remember(email, password);
  else
    remember("", "");
}

// Clears state saved for the player who used this device before, so that a new account doesn't
// inherit it.
void forgetPreviousPlayer() {
  SaveState& saved = Droskans::SAVE_STATE();
  saved.setJobsOpen(false);
  saved.forgetPlayer();
  saved.setDisabledSlots({});
}

}  // namespace

void addLoginBackground(Sprite& window) {
  const auto picture = make<ImageLoader>(std::string(AssetURL::TUTORIAL_IMAGE) + "loadingsepia.jpg",
                                         ImageLoader::Options{.usePlaceholder = false});
  const Ref<Sprite> sky = Art::create("NightSky");  // visible until the picture has loaded

  // The sky is behind the picture, and both are behind the rest of the window.
  window.insert(sky, 0);
  window.insert(picture, 1);
  constexpr double minScale = 1;
  Util::coverScreen(sky, minScale);

  // The picture has its real size only after loading, so it is fitted to the screen here and not
  // earlier. The sky goes last, so that there is no moment without a background.
  const auto replaceSky = [picture = picture.get(), sky] {
    const Asset* image = picture->imageAsset();
    const bool hasFailed = !image || !image->object();
    if (hasFailed) return;  // keep the sky

    Util::coverScreen(picture);
    Util::removeObject(sky);
  };
  whenLoaded(picture->imageAsset(), picture, replaceSky);
}

// submit() is pure virtual here, so the constructor only connects it to later events. The field is
// selected one frame later, when derived constructors have filled in their saved texts. `fields`
// must not be empty, because selectFirstEmpty() starts from its last entry.
AccountForm::AccountForm(const char* symbol, const char* button,
                         const std::vector<const char*>& fields) {
  Art::fill(*this, symbol);
  Util::onClick(child<StateButton>(button), this, [this] { submit(); });
  for (const char* name : fields) Util::onEnter(field(name), this, [this] { submit(); });

  // Don't select a field on phones, because the keyboard would cover the form.
  if (!AppInfo::isMobile()) Loop::nextFrame(this, [this, fields] { selectFirstEmpty(fields); });
}

// If all fields have a text, selects the last one.
void AccountForm::selectFirstEmpty(const std::vector<const char*>& fields) {
  const char* selected = fields.back();
  // With a saved address and no password, this stops at passwordTxt.
  for (const char* name : fields) {
    if (!value(name).empty()) continue;
    selected = name;
    break;
  }
  Droskans::STAGE()->setFocus(&field(selected));
}

void AccountForm::restrict(const char* name, const char* characters) {
  field(name).setAllowed(characters);
}

void AccountForm::restrictPassword(const char* name) {
  field(name).setAllowed(Util::NAME_RESTRICTIONS);
  field(name).setPassword(true);
}

CharacterLoginWindow::CharacterLoginWindow()
    : AccountForm("CharacterLoginWindow", "loginBtn", {"emailTxt", "passwordTxt"}) {
  restrict("emailTxt", Util::EMAIL_RESTRICTIONS);
  restrictPassword("passwordTxt");
  // Filled before the password, because the check below reads this field.
  field("emailTxt").setText(Droskans::SAVE_STATE().email());
  // Ignore a password that was saved without an e-mail address. It may belong to a previous player
  // who logged out while the keyring was locked.
  if (!value("emailTxt").empty()) field("passwordTxt").setText(Droskans::SAVE_STATE().password());
  Util::onClick(child<StateButton>("createBtn"), this, [this] { showCreation(); });
}

// A saved login takes the same path as a click, including the checks in submit().
void CharacterLoginWindow::created() {
  if (!value("emailTxt").empty() && !value("passwordTxt").empty())
    Loop::nextFrame(this, [this] { submit(); });
}

void CharacterLoginWindow::submit() {
  const std::string email = value("emailTxt"), password = value("passwordTxt");
  // Enter, a click or the automatic login can call this while a request is running. The disabled
  // state stops a second one.
  if (disabled()) return;
  if (email.empty()) return DialogManager::showError("Please enter an email");
  if (password.empty()) return DialogManager::showError("Please enter a password");

  disable();
  // Select the address, so that the player can correct it if the login fails.
  if (!AppInfo::isMobile()) Droskans::STAGE()->setFocus(&field("emailTxt"));

  // The password is captured as typed, because submit() hashes the saved value again at the next
  // automatic login. A saved hash would be hashed twice.
  const auto accepted = [this, email, password](DALCEvent& reply) {
    enable();
    enterGame(reply, email, password);
  };
  ask(CharacterDALC::doLoginEmail(email, ServerPlugin::generateHash(password)), this, accepted,
      {.failed = [this](DALCEvent& reply) { onRefused(reply); }});
}

void CharacterLoginWindow::onRefused(const DALCEvent& reply) {
  enable();
  // Other errors don't show that the credentials are wrong, so the fields and the saved values
  // stay for another try.
  if (reply.error() != ErrorCode::PASSWORD_OR_USERNAME_INCORRECT) return;

  remember("", "");
  field("emailTxt").setText("");
  field("passwordTxt").setText("");
}

void CharacterLoginWindow::showCreation() {
  // Keeps at most one creation window open. The weak reference is empty if that window no longer
  // exists.
  if (creation_) creation_->remove();
  const auto window = make<RevampedCharacterCreateWindow>();
  creation_ = window;
  DialogManager::showDialog(window, getParentClass<BasicWindow>());
}

void CharacterLoginWindow::remove() {
  // The creation window is opened as a separate dialog, so it is closed here explicitly.
  if (creation_) creation_->remove();
  AccountForm::remove();
}

RevampedCharacterLoginWindow::RevampedCharacterLoginWindow() : BasicWindow({.title = "Login"}) {
  closeBtn().setVisible(false);
  setContent(make<CharacterLoginWindow>());
  addLoginBackground(*this);
}

CharacterCreateWindow::CharacterCreateWindow()
    : AccountForm("CharacterCreateWindow", "createBtn",
                  {"emailTxt", "passwordTxt", "passwordReTxt", "adminPasswordTxt"}) {
  restrict("emailTxt", Util::EMAIL_RESTRICTIONS);
  restrictPassword("passwordTxt");
  restrictPassword("passwordReTxt");
  // Hidden, but without the character limit that restrictPassword() sets.
  field("adminPasswordTxt").setPassword(true);
  field("emailTxt").setText(AppInfo::userEmail());
}

// Returns the first problem found. Empty fields are tested before the comparison, so a missing
// repetition gets its own message instead of being reported as a mismatch.
std::string CharacterCreateWindow::problem() const {
  const std::string email = value("emailTxt"), password = value("passwordTxt");
  if (email.empty()) return "Please enter an email";
  if (!Util::emailIsValid(email)) return "Invalid email";
  if (password.empty()) return "Please enter a password";
  if (value("passwordReTxt").empty()) return "Please re-enter your password";
  if (value("passwordReTxt") != password) return "Password's do not match";
  if (value("adminPasswordTxt").empty()) return "Please enter an admin password";
  return {};
}

void CharacterCreateWindow::submit() {
  const std::string text = problem();
  if (!text.empty()) return DialogManager::showError(text);

  disable();
  const std::string email = value("emailTxt"), password = value("passwordTxt");
  const auto created = [email, password](DALCEvent& reply) {
    // Must come before enterGame(), which saves the new player's credentials; the other order
    // could wipe what was just stored.
    forgetPreviousPlayer();
    enterGame(reply, email, password);
  };
  const auto refused = [form = Weak<CharacterCreateWindow>(this)] {
    if (form) form->enable();
  };
  // Let the Project own the request, because this window may close before the reply arrives.
  ask(CharacterDALC::doCreate(email, password, value("adminPasswordTxt")), Droskans::PROJECT(),
      created, {.failed = refused});
}

RevampedCharacterCreateWindow::RevampedCharacterCreateWindow() : BasicWindow({.title = "Create"}) {
  setContent(make<CharacterCreateWindow>());
  addLoginBackground(*this);
}
