/*
 * Shows the guild's announcement in a text field that members with the permission can edit and
 * submit. The text comes from the player's guild record, passes through the filter and is
 * remembered as shown, so that edits are found by comparison. Saving sends the filtered text,
 * copies the server's reply into the player's records and shows the saved text again. Guild
 * changes that arrive in the meantime replace the text only if there are no unsaved edits.
 */
#include "dalcs/GuildDALC.h"
#include "model/app/AppInfo.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/filter/Filter.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Tween.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildWindow.h"
#include "ui/guild/building/GuildBuildingWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/ScrolledText.h"

namespace {

// Updates the existing records in place, and does nothing if the reply has no guild or the player
// has left theirs. Setting the last-seen time to the update time keeps the writer's own message
// from counting as news.
void storeAnnouncement(DALCEvent& reply) {
  const auto saved = GuildData::fromEsObject(reply.esob);
  const auto guild = player().guildData();
  if (!saved || !guild) return;

  guild->announcements = saved->announcements;
  guild->announcementUpdate_DtTm = saved->announcementUpdate_DtTm;
  if (const auto member = player().guildPlayerData())
    member->lastAnnouncementSeen = saved->announcementUpdate_DtTm;
}

void showRefusal(DALCEvent& reply) {
  const int code = reply.error();
  // Don't quit the game if the player has lost the permission or left the guild.
  const bool isHarmless = code == ErrorCode::GUILD_PERMISSIONS || code == ErrorCode::NOT_IN_A_GUILD;
  DialogManager::showErrorCode(code, {.closeApp = !isHarmless});
}

class GuildAnnouncementsContent : public GuildWindow {
 public:
  GuildAnnouncementsContent()
      : GuildWindow("GuildAnnouncementsPopup"),
        field_(child<TextField>("announcementTxt")),
        paper_(ScrolledText::over(field_, !AppInfo::isMobile())) {
    field_.setMultiline(true);
    field_.setMaxLength(VariableBook::maxGuildAnnouncement());
    field_.on(event::change, this, &GuildAnnouncementsContent::update);
    child("emptyTxt").mouseEnabled = false;
    Util::onClick(child("submitBtn"), this, [this] { save(); });
    showSaved();
  }

  void update() override {
    DisplayObject& submit = child("submitBtn");
    field_.setEditable(mayEdit());
    Util::enableButton(&submit, mayEdit());
    // Without edits, the button looks darker but stays enabled for those who may edit; save()
    // ignores the click.
    const double darkness = edited() ? 0 : 0.5;
    if (mayEdit()) Util::adjustColor(&submit, darkness);

    child<TextField>("counterTxt")
        .setText("(" + std::to_string(field_.length()) + "/" +
                 std::to_string(VariableBook::maxGuildAnnouncement()) + ")");
    child<TextField>("emptyTxt").setText(field_.blank() ? emptyText() : "");
  }

 private:
  static bool mayEdit() { return playerMay(GuildRankData::PERMISSION_EDIT_MESSAGE); }
  bool edited() const { return field_.text() != unedited_; }

  static const char* emptyText() {
    return mayEdit() ? "Write something for all members to read."
                     : "Nothing has been announced yet.";
  }

  void onGuildChange() override {
    // Keep the player's unsaved text.
    if (edited())
      update();
    else
      showSaved();
  }

  void showSaved() {
    paper_.setText(Filter::filter(player().guildData()->announcements));
    // Read the text back from the field, so that edited() compares like with like even if the
    // filter or the field has changed it.
    unedited_ = field_.text();
    update();
    // Showing the text counts as reading it, so this is reported on every refresh, not just on
    // opening.
    GuildDALC::doSetAnnouncementLastSeen();
  }

  void save() {
    if (!edited()) return;
    if (field_.length() > VariableBook::maxGuildAnnouncement()) {
      DialogManager::showErrorCode(ErrorCode::GUILD_ANNOUNCEMENTS_TOO_LONG);
      return;
    }

    // onSaved() shows the text in the player's record, so it relies on `apply` having stored the
    // reply before it runs.
    ask(GuildDALC::doSaveAnnouncement(Filter::filter(field_.text())), this,
        &GuildAnnouncementsContent::onSaved,
        {.apply = [](DALCEvent& reply) { storeAnnouncement(reply); },
         .showError = false,
         .failed = [](DALCEvent& reply) { showRefusal(reply); }});
  }

  void onSaved() {
    showSaved();
    // Use a faint flash, because it covers a large area.
    const auto brighten = [this](double light) { Util::offsetColorTransform(this, light); };
    Tween::value(this, 60, 0, 0.4, brighten);
  }

  TextField& field_;
  ScrolledText& paper_;
  std::string unedited_;  // the text before the player edited it
};

class GuildAnnouncementsPopup : public BasicWindow {
 public:
  GuildAnnouncementsPopup()
      : BasicWindow({.title = LangBook::lookupString("title", "announcements")}) {
    setContent(make<GuildAnnouncementsContent>());
  }
};

}  // namespace

void openGuildAnnouncements() { DialogManager::showDialog(make<GuildAnnouncementsPopup>()); }
