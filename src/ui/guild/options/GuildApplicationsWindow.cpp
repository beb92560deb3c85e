/*
 * Shows the guild's applicants as rows and sends the player's answers to the server. Each list
 * from the server is copied into `applicants_`, and the rows are rebuilt from that copy, both when
 * a list arrives and when one applicant has been answered. Answers to single applicants can be
 * pending side by side, with their ids held in `answered_`, while declining everybody blocks the
 * whole content. A guild change refreshes the member count and loads the list again.
 */
#include "ui/guild/options/GuildApplicationsWindow.h"

#include <set>

#include "dalcs/GuildDALC.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"

namespace {

class GuildApplicantTile : public GameSprite {
 public:
  explicit GuildApplicantTile(const GuildApplicantData& applicant) {
    Art::fill(*this, "GuildApplicantTile");
    Util::writeName(child<TextField>("nameTxt"), applicant.name);
    Util::onClick(child("viewBtn"), this,
                  [id = applicant.charID] { DialogManager::showPublicProfile(id); });
  }
};

class GuildApplicationsWindowContent : public GuildWindow {
 public:
  GuildApplicationsWindowContent()
      : GuildWindow("GuildApplicationsWindowContent"),
        list_(RowList::in(child("placeholderPanel"), {.pitch = 51})) {
    // Hidden until the first reply, because before that it isn't known whether there are
    // applicants.
    for (const char* name : {"emptyPicture", "noApplicationsTxt", "declineAllBtn"})
      child(name).setVisible(false);
    showMemberCount();
    Util::onClick(child("declineAllBtn"), this, &GuildApplicationsWindowContent::askToDeclineAll);
    serverContent_ =
        &ServerContent::of(child("placeholderPanel"), GuildDALC::doLoadGuildApplications,
                           {this, &GuildApplicationsWindowContent::onList});
  }

 private:
  // Reloads the list, because there may be new applications, or another member may have answered
  // one.
  void onGuildChange() override {
    showMemberCount();
    // The player didn't ask for this reload, so it runs without a loading sign or an error
    // message.
    serverContent_->options = {.loading = false, .showError = false};
    serverContent_->ask();
  }

  void onList(DALCEvent& reply) {
    applicants_.clear();
    eachObject(reply.esob, EsConstants::GUILD_APPLICATIONSOBJ, [this](const ServerObject& entry) {
      applicants_.push_back(GuildApplicantData::fromEsObject(entry));
    });
    showRows();
  }

  void showMemberCount() {
    const GuildData& guild = *player().guildData();
    child<TextField>("roomTxt").setText("Members: " + std::to_string(guild.numMembers) + " / " +
                                        std::to_string(guild.maxMembers));
  }

  void showRows() {
    const bool hasApplicants = !applicants_.empty();
    child("emptyPicture").setVisible(!hasApplicants);
    child("noApplicationsTxt").setVisible(!hasApplicants);

    DisplayObject& declineAll = child("declineAllBtn");
    // Act only when the visibility changes, so that going from three applicants to two doesn't
    // fade the button in again.
    if (declineAll.visible() != hasApplicants) {
      declineAll.setVisible(hasApplicants);
      Util::fadeIn(&declineAll, 0.5);
    }

    // The lambda owns a copy of the list, so rows that it makes later don't depend on
    // `applicants_`, which may have changed by then.
    list_.renew(applicants_, [this, applicants = applicants_](int index) {
      return makeTile(applicants[index]);
    });
  }

  Ref<GuildApplicantTile> makeTile(const GuildApplicantData& applicant) {
    const auto tile = make<GuildApplicantTile>(applicant);
    // Capture the id alone, since `applicant` is a reference that may not outlive this call.
    const int id = applicant.charID;
    Util::onClick(tile->child("acceptBtn"), this, [this, id] { respond(id, ACCEPT); });
    Util::onClick(tile->child("declineBtn"), this, [this, id] { respond(id, DECLINE); });
    return tile;
  }

  // DECLINE is false and ACCEPT is true. These values go to doRespondApplication(), so their order
  // matters.
  enum Response : bool { DECLINE, ACCEPT };

  void respond(int id, Response response) {
    // Ignore repeated clicks.
    if (answered_.contains(id)) return;
    answered_.insert(id);

    // Other applicants can be answered while this is pending. After a failure the id is freed, so
    // that the player can try again.
    ask(GuildDALC::doRespondApplication(id, response), this, [this, id] { removeApplicant(id); },
        {.loading = false, .failed = [this, id] { answered_.erase(id); }});
    if (response == ACCEPT)
      GameAnalytics::track(GameAnalyticsEventIDs::JOIN_GUILD,
                           {{"source", "Application"},
                            {"guildID", player().guildData()->guildID},
                            {"targetCharID", id}});
  }

  void removeApplicant(int id) {
    // Free the id, so that the same player can be answered again if they apply later.
    answered_.erase(id);
    std::erase_if(applicants_, [id](const auto& applicant) { return applicant.charID == id; });
    showRows();
  }

  void askToDeclineAll() {
    DialogManager::ask(LangBook::lookupString("guild", "decline_all_title"),
                       LangBook::lookupString("guild", "decline_all_msg"), this,
                       [this] { declineAll(); });
  }

  void declineAll() {
    // Block the whole content, so that no single answer can be sent while all are being declined.
    // It stays blocked on success, because the window closes.
    Util::disableInput(this);
    ask(GuildDALC::doDeclineAllApplications(), this, [this] { window().close(); },
        {.loading = false, .failed = [this] { Util::enableInput(this); }});
  }

  RowList& list_;
  ServerContent* serverContent_ = nullptr;
  std::vector<GuildApplicantData> applicants_;
  std::set<int> answered_;  // ids of the applicants whose answers are being sent
};

}  // namespace

GuildApplicationsWindow::GuildApplicationsWindow() : BasicWindow({.title = "Applications"}) {
  setContent(make<GuildApplicationsWindowContent>());
}
