#include "ui/more/MoreInGameWindow.h"

#include "Droskans.h"
#include "Project.h"
#include "dalcs/CharacterDALC.h"
#include "model/app/AppInfo.h"
#include "model/gamecenter/GameCenter.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/character/CharacterSelectWindow.h"
#include "ui/character/RevampedCharacterWindow.h"
#include "ui/daily/DailyRewardsWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/WebPage.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"
#include "ui/more/RestoreTransactions.h"
#include "ui/notifications/NotificationsWindow.h"
#include "ui/options/RevampedOptionsWindow.h"
#include "ui/refreshstore/RefreshStoreWindow.h"
#include "ui/social/GamesSignIn.h"
#include "ui/support/RevampedSupportFAQWindow.h"
#include "ui/support/RevampedSupportTicketWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"

namespace {

const AtStartup registration([] {
  MenuOpeners::get().more = [] { return make<MoreInGameWindow>(); };
});

// Returns a function that creates and shows a window. `parent` must exist when it is called.
template <class Window, class... A>
std::function<void()> opens(DisplayObject* parent, A... arguments) {
  return [=] { DialogManager::showDialog(make<Window>(arguments...), parent); };
}

// Arranges the remaining entries in two columns without gaps. The first two entries are always
// available, so they show the distance between the rows.
void closeGaps(const std::vector<Sprite*>& entries) {
  const Point first = entries[0]->position();
  const double pitch = entries[1]->y() - first.y;
  const std::size_t rows = (entries.size() + 1) / 2;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const bool inLeftColumn = i < rows;
    const double x = inLeftColumn ? first.x : -first.x;
    entries[i]->setPosition(x, first.y + double(i % rows) * pitch);
  }
}

// Prevents pictures in front of a button from blocking its clicks.
void disablePictures(Sprite& entry) {
  for (int i = 0; i < entry.count(); ++i) {
    const bool isButton = dynamic_cast<StateButton*>(entry.at(i));
    if (!isButton) Util::disableInput(entry.at(i));
  }
}

bool onAndroid() { return AppInfo::platform() == AppInfo::PLATFORM_ANDROID; }

// Logs the player out and in again, because their account in the games service has changed.
void relog() {
  Droskans::PROJECT()->relog = true;
  MenuScreen::current()->doLogout();
}

}  // namespace

MoreInGameWindow::MoreInGameWindow() : BasicWindow({.title = "More"}) {
  const Ref<Sprite> menu = Art::create("MoreInGameWindow");
  showGamesService(menu->child<Sprite>("gamesBtn"));
  Util::setButtonText(menu->child<Sprite>("alchemyBtn").child<StateButton>("button"),
                      LangBook::lookupString("title", "shard_alchemy"));
  addEntries(*menu);
  setContent(menu);
}

void MoreInGameWindow::addEntries(Sprite& menu) {
  constexpr bool isForToday = false;  // only shows the calendar, without a new reward
  const struct {
    const char* name;
    std::function<void()> action;
    bool available = true;
  } entries[] = {
      {"optionsBtn", opens<RevampedOptionsWindow>(this, OptionsWindow::TYPE_MENU)},
      {"supportBtn", opens<RevampedSupportTicketWindow>(this)},
      {"faqBtn", opens<RevampedSupportFAQWindow>(this)},
      {"playerInfoBtn", opens<RevampedCharacterWindow>(this)},
      {"friendsBtn", [this] { DialogManager::showDialog(MenuOpeners::get().friends(), this); }},
      {"dailyRewardsBtn", opens<DailyRewardsWindow>(this, isForToday)},
      {"notificationsBtn", opens<NotificationsWindow>(this), AppInfo::isMobile()},
      {"forumsBtn", [] { showWebPage(AppInfo::FORUM_URL()); }},
      {"termsBtn", [] { showWebPage(AppInfo::TOS_URL()); }},
      {"restoreBtn", opens<RestoreTransactions>(this)},
      {"gamesBtn", [this] { useGamesService(); }, GameCenter::isSupported()},
      {"alchemyBtn", [this] { RefreshStoreWindow::open(this); }},
  };

  std::vector<Sprite*> available;
  for (const auto& entry : entries) {
    Sprite& button = menu.child<Sprite>(entry.name);
    if (!entry.available) {
      button.detach();
      continue;
    }
    disablePictures(button);
    Util::onClick(button, this, entry.action);
    available.push_back(&button);
  }
  closeGaps(available);
}

void MoreInGameWindow::showGamesService(Sprite& entry) {
  const bool signedIn = onAndroid() && GameCenter::isLoggedIn();
  if (onAndroid()) Util::setButtonText(entry.child<StateButton>("signIn"), "GOOGLE PLAY");
  entry.child("controller").setVisible(onAndroid() && !signedIn);
  entry.child(signedIn ? "signIn" : "signOut").detach();
}

void MoreInGameWindow::useGamesService() {
  if (!GameCenter::isSupported())
    DialogManager::showError(LangBook::lookupString("error", "not_supported"));
  else if (!GameCenter::isLoggedIn())
    signInToGames(this, [this](bool success) { onSignedIn(success); });
  else if (onAndroid())
    askToSignOut();
  else
    linkDevice();
}

void MoreInGameWindow::onSignedIn(bool success) {
  if (success)
    linkDevice();
  else
    DialogManager::showError(LangBook::lookupString("error", "signin_link"));
}

void MoreInGameWindow::askToSignOut() {
  const auto signOut = [] {
    GameCenter::signOut();
    relog();
  };
  DialogManager::ask(LangBook::lookupString("general", "google_play"),
                     LangBook::lookupString("google", "signout"), this, signOut);
}

// Links this device to the player's account in the games service, so that later logins use that
// account.
void MoreInGameWindow::linkDevice() {
  const std::string id = AppInfo::getMobileID();
  constexpr const char* noToken = "";  // only the social network needs one
  const auto linked = [id](DALCEvent& reply) {
    // If the service already has another account, the player chooses one before the new login.
    const bool mustChoose =
        CharacterSelectWindow::offer(reply.esob, id, noToken, MenuScreen::current(), relog);
    if (!mustChoose) relog();
  };
  const auto refused = [](DALCEvent& reply) {
    DialogManager::showErrorCode(reply.error(), {.closeApp = true});
  };
  ask(CharacterDALC::doLinkPlatform(id, noToken, AppInfo::platform()), MenuScreen::current(),
      linked, {.showError = false, .failed = refused});
}
