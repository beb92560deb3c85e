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

template <class Window, class... A>
std::function<void()> opens(DisplayObject* parent, A... arguments) {
  return [=] { DialogManager::showDialog(make<Window>(arguments...), parent); };
}

// Arranges the remaining entries in two columns without gaps.
void closeGaps(const std::vector<Sprite*>& present) {
  const Point first = present[0]->position();
  const double pitch = present[1]->y() - first.y;
  const std::size_t rows = (present.size() + 1) / 2;
  for (std::size_t i = 0; i < present.size(); ++i)
    present[i]->setPosition(i < rows ? first.x : -first.x, first.y + double(i % rows) * pitch);
}

bool onAndroid() { return AppInfo::platform() == AppInfo::PLATFORM_ANDROID; }

// Logs the player out and in again, because their account in the games service has changed.
void relog() {
  Droskans::PROJECT()->relog = true;
  MenuScreen::current()->doLogout();
}

}  // namespace

MoreInGameWindow::MoreInGameWindow() : BasicWindow({.title = "More"}) {
  const struct {
    const char* name;
    bool present;
    std::function<void()> action;
  } entries[] = {
      {"optionsBtn", true, opens<RevampedOptionsWindow>(this, OptionsWindow::TYPE_MENU)},
      {"supportBtn", true, opens<RevampedSupportTicketWindow>(this)},
      {"faqBtn", true, opens<RevampedSupportFAQWindow>(this)},
      {"playerInfoBtn", true, opens<RevampedCharacterWindow>(this)},
      {"friendsBtn", true,
       [this] { DialogManager::showDialog(MenuOpeners::get().friends(), this); }},
      {"dailyRewardsBtn", true, opens<DailyRewardsWindow>(this, false)},
      {"notificationsBtn", AppInfo::isMobile(), opens<NotificationsWindow>(this)},
      {"forumsBtn", true, [] { showWebPage(AppInfo::FORUM_URL()); }},
      {"termsBtn", true, [] { showWebPage(AppInfo::TOS_URL()); }},
      {"restoreBtn", true, opens<RestoreTransactions>(this)},
      {"gamesBtn", GameCenter::isSupported(), [this] { useGamesService(); }},
      {"alchemyBtn", true, [this] { RefreshStoreWindow::open(this); }},
  };
  const Ref<Sprite> menu = Art::create("MoreInGameWindow");
  showGamesService(menu->child<Sprite>("gamesBtn"));
  Util::setButtonText(menu->child<Sprite>("alchemyBtn").child<StateButton>("button"),
                      LangBook::lookupString("title", "shard_alchemy"));
  std::vector<Sprite*> present;
  for (const auto& entry : entries) {
    Sprite& button = menu->child<Sprite>(entry.name);
    // Pictures in front of a button must not block its clicks.
    for (int i = 0; i < button.count(); ++i)
      if (!dynamic_cast<StateButton*>(button.at(i))) Util::disableInput(button.at(i));
    Util::onClick(button, this, entry.action);
    entry.present ? present.push_back(&button) : button.detach();
  }
  closeGaps(present);
  setContent(menu);
}

void MoreInGameWindow::showGamesService(Sprite& entry) {
  const bool signedIn = onAndroid() && GameCenter::isLoggedIn();
  if (onAndroid()) Util::setButtonText(entry.child<StateButton>("signIn"), "GOOGLE PLAY");
  entry.child("controller").setVisible(onAndroid() && !signedIn);
  entry.child(signedIn ? "signIn" : "signOut").detach();
}

void MoreInGameWindow::useGamesService() {
  if (!GameCenter::isSupported())
    return DialogManager::showError(LangBook::lookupString("error", "not_supported"));
  if (GameCenter::isLoggedIn()) {
    if (!onAndroid()) return link();
    DialogManager::ask(LangBook::lookupString("general", "google_play"),
                       LangBook::lookupString("google", "signout"), this, [] {
                         GameCenter::signOut();
                         relog();
                       });
    return;
  }
  signInToGames(this, [this](bool success) {
    success ? link() : DialogManager::showError(LangBook::lookupString("error", "signin_link"));
  });
}

// Links this device to the player's account in the games service, so that later logins use that
// account.
void MoreInGameWindow::link() {
  const std::string id = AppInfo::getMobileID();
  const auto linked = [id](DALCEvent& reply) {
    if (!CharacterSelectWindow::offer(reply.esob, id, "", MenuScreen::current(), relog)) relog();
  };
  ask(CharacterDALC::doLinkPlatform(id, "", AppInfo::platform()), MenuScreen::current(), linked,
      {.showError = false, .failed = [](DALCEvent& reply) {
         DialogManager::showErrorCode(reply.error(), {.closeApp = true});
       }});
}
