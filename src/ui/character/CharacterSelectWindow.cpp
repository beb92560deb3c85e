/*
 * Settles a platform link that involves two accounts. offer() reads both from the server's answer
 * and opens the window only if both are there. A click on a tile leads through confirm() to
 * select(), which sends the choice to the server and removes the window once it is accepted.
 * created() can call select() directly, without a click.
 */
#include "ui/character/CharacterSelectWindow.h"

#include "dalcs/CharacterDALC.h"
#include "model/app/AppInfo.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/character/LoginWindows.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "utility/UntrustedText.h"

namespace {

std::optional<CharData> accountIn(const ServerObject& answer, std::string_view key) {
  if (!answer.has(key)) return std::nullopt;
  return CharData::fromEsObject(answer.getObject(key));
}

}  // namespace

bool CharacterSelectWindow::offer(const ServerObject& answer, const std::string& linkID,
                                  const std::string& linkToken, const Object* owner,
                                  std::function<void()> chosen) {
  const std::optional<CharData> user = accountIn(answer, EsConstants::USER_DATA);
  const std::optional<CharData> link = accountIn(answer, EsConstants::LINK_DATA);
  const bool hasChoice = user && link;
  // Nothing has been opened or hidden yet, and `chosen` won't be called, so the caller must go on
  // by itself.
  if (!hasChoice) return false;

  DialogManager::hideLoading();
  const auto choice = make<CharacterSelectWindow>(*user, *link, linkID, linkToken);
  // Added before the window is shown, because created() may select an account at once.
  choice->once(event::close, owner, std::move(chosen));
  const auto window =
      make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "Select Platform"}, choice);
  addLoginBackground(*window);
  DialogManager::showDialog(window);
  return true;
}

CharacterSelectWindow::CharacterSelectWindow(const CharData& user, const CharData& link,
                                             const std::string& linkID,
                                             const std::string& linkToken)
    : user_(user), link_(link), linkID_(linkID), linkToken_(linkToken) {
  Art::fill(*this, "CharacterSelectWindow");
  addTile("placeholderUser", user_, link_);
  addTile("placeholderLink", link_, user_);
}

// If one of the accounts doesn't have a name yet, selects the other one without asking.
void CharacterSelectWindow::created() {
  // If both names are empty, this first test wins and the linked account is selected.
  if (user_.name.empty())
    select(link_);
  else if (link_.name.empty())
    select(user_);
}

// Adds a tile that selects `account` instead of `other`.
void CharacterSelectWindow::addTile(const char* place, const CharData& account,
                                    const CharData& other) {
  const Ref<Sprite> tile = Art::create("CharacterSelectTile");
  auto& name = tile->child<TextField>("nameTxt");
  Util::setFittedText(name, account.name);
  tile->child<TextField>("platformTxt").setText(AppInfo::getPlatformName(account.platform));
  Util::makeClickable(*tile, {.over = 60, .down = 60, .scale = 1});
  // [=] copies both accounts, so the handler doesn't depend on the references passed in.
  Util::onClick(*tile, this, [=, this] { confirm(account, other); });
  Util::usePlaceHolderPosition(&child(place), tile);
}

void CharacterSelectWindow::confirm(const CharData& account, const CharData& other) {
  // The names are chosen by players, so they are escaped for the markup of the question.
  const std::string question = LangBook::lookupString(
      "character", "select_acccount_msg", Util::escapeHTML(account.name),
      AppInfo::getPlatformName(account.platform), Util::escapeHTML(other.name),
      AppInfo::getPlatformName(other.platform));
  DialogManager::ask(LangBook::lookupString("character", "select_acccount_title"), question, this,
                     [this, account] { select(account); });
}

void CharacterSelectWindow::select(const CharData& account) {
  // Blocks a second choice while the request is running. Only a refusal enables the tiles again,
  // since success removes the window.
  disable();
  const auto leave = [this] { getParentClass<BasicWindow>()->remove(); };
  const auto refused = [this](DALCEvent& reply) {
    enable();
    DialogManager::showErrorCode(reply.error(), {.closeApp = true});
  };
  // The link's ID, token and platform are sent whichever account is chosen; charID alone tells the
  // server which one it was. showError is off because `refused` shows the error itself, with
  // closeApp set.
  ask(CharacterDALC::doSelectPlatform(linkID_, linkToken_, link_.platform, account.charID), this,
      leave, {.showError = false, .failed = refused});
}
