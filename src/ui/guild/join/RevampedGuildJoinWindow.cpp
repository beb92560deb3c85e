/*
 * Lets the player find a guild among suggestions or by searching, and then join it, apply to it,
 * or create their own. A basic and an advanced view share a base class, which checks the text and
 * sends the search that the view defines. The rows don't come back through the search's own
 * callback: onList() hears LOAD_GUILDLIST and gives the same guilds to both views. Likewise, a
 * tile that joins a guild does nothing on success, since the window closes when the player's
 * GUILD_CHANGE event arrives and guild data is present.
 */
#include "ui/guild/join/RevampedGuildJoinWindow.h"

#include "dalcs/GuildDALC.h"
#include "es/Lists.h"
#include "model/character/CurrentPlayer.h"
#include "model/error/ErrorCode.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "model/zone/Zones.h"
#include "runtime/art/Art.h"
#include "runtime/display/Stage.h"
#include "ui/basicwindow/Tabs.h"
#include "ui/dialog/DialogManager.h"
#include "ui/guild/GuildCrest.h"
#include "ui/guild/join/LocationDropdown.h"
#include "ui/guild/join/RevampedGuildCreateWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Keys.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

using Guilds = std::vector<std::shared_ptr<GuildData>>;

class RevampedGuildJoinTile : public GameSprite {
 public:
  static constexpr double HEIGHT = 45;

  explicit RevampedGuildJoinTile(const GuildData& guild) : guildID_(guild.guildID) {
    Art::fill(*this, "RevampedGuildJoinTile");
    Util::showIn(child("placeholderCrest"), make<GuildCrest>(guild.guildID));
    write("nameTxt", guild.name);
    write("leaderTxt", guild.leaderName);
    write("levelTxt", std::to_string(guild.hallLevel));
    write("membersTxt", Util::numberFormat(guild.numMembers));

    Util::onClick(child("joinBtn"), this, [this] { join(); });
    Util::onClick(child("applyBtn"), this, [this] { apply(); });
    // This is decided from the listed data, which may be out of date by the time of the click, so
    // join() can still switch the buttons after a refusal.
    const bool canJoin = guild.isOpenTo(player().zones()->getStarCount());
    child("joinBtn").setVisible(canJoin);
    child("applyBtn").setVisible(!canJoin);
  }

 private:
  void write(const char* field, const std::string& text) {
    Util::writeName(child<TextField>(field), text);
  }

  // Joins the guild, or offers to apply if the guild is no longer open.
  void join() {
    const auto offerToApply = [this](DALCEvent& refusal) {
      const int code = refusal.error();
      const bool canApply =
          code == ErrorCode::GUILD_NOT_OPEN || code == ErrorCode::GUILD_NOT_ENOUGH_STARS;
      if (!canApply) return;
      child("joinBtn").setVisible(false);
      child("applyBtn").setVisible(true);
    };
    // Keep the loading window open until the guild's page has loaded.
    ask(GuildDALC::doJoinGuild(guildID_), this, [] {},
        {.keepLoading = true, .failed = offerToApply});
  }

  void apply() {
    const auto onApplied = [this] {
      Util::disableButton(&child("applyBtn"));
      DialogManager::showSuccess(LangBook::lookupString("guild", "application"));
    };
    // An earlier application disables the button just as a new one does. After other errors it
    // stays enabled, so the player can try again.
    const auto onRefused = [this](DALCEvent& refusal) {
      const bool hasApplied = refusal.error() == ErrorCode::GUILD_APPLIED;
      if (hasApplied) Util::disableButton(&child("applyBtn"));
    };
    ask(GuildDALC::doApplyGuild(guildID_), this, onApplied, {.failed = onRefused});
  }

  const int guildID_;
};

}  // namespace

// Base class of the basic and the advanced view. Both have a search field above a list of guilds.
class RevampedGuildJoinBaseContent : public GameSprite {
 public:
  void setTiles(const Guilds& guilds, const char* emptyText) {
    // The callback keeps its own copy of the vector, because the caller's list is local to
    // onList() and rows may be made after it returns. The copy shares the GuildData objects.
    list_->setRows(std::ssize(guilds),
                   [guilds](int index) { return make<RevampedGuildJoinTile>(*guilds[index]); });
    list_->setEmptyText(emptyText);
  }

  // Lets the player repeat the last search after switching views.
  void forgetSearch() { isChanged_ = true; }

 protected:
  // The art has to be filled first, because the steps below and the member initializers of the
  // advanced view look up its children.
  RevampedGuildJoinBaseContent(const char* symbol, const char* ownTab) {
    Art::fill(*this, symbol);
    list_ = &RowList::in(child("placeholderList"), {.pitch = RevampedGuildJoinTile::HEIGHT});
    showTabs(ownTab);
    setUpSearch();
    Util::onClick(child("createBtn"), this, [this] {
      DialogManager::showDialog(make<RevampedGuildCreateWindow>(), getParentClass<BasicWindow>());
    });
  }

  // True if the player has to enter something to search for.
  virtual bool needsText() const = 0;
  // Sends the search. searchList() uses the returned request only to notice a failure.
  virtual Request search(const std::string& text) = 0;

  bool isChanged_ = true;  // false if the same search would only repeat the last one

 private:
  void showTabs(const char* ownTab) {
    child<RevampedTab>("basicBtn").setDisplayText("BASIC VIEW");
    child<RevampedTab>("advancedBtn").setDisplayText("ADVANCED");
    child<RevampedTab>(ownTab).setSelected(true);
    // The view is already open, so its own tab ignores clicks. RevampedGuildJoinWindow connects
    // the other tab.
    child(ownTab).mouseEnabled = false;
  }

  void setUpSearch() {
    TextField& field = child<TextField>("searchTxt");
    Util::onClick(child("searchBtn"), this, [this] { searchList(); });
    Util::onEnter(field, this, [this] { searchList(); });
    // Otherwise the prompt could catch clicks that are meant for the search field.
    child("promptTxt").mouseEnabled = false;
    field.on(event::change, this, [this, &field] { child("promptTxt").setVisible(field.blank()); });
  }

  // True if the player can search for a text of this length.
  bool isSearchable(int length) const {
    // The minimum equals the longest initials a guild can have, so that full initials can be
    // searched for. If it is 3, both views refuse 2 characters and accept 3, while an empty text
    // passes only in the advanced view.
    if (length == 0 && !needsText()) return true;
    return length >= VariableBook::guildInitialChars();
  }

  void searchList() {
    const TextField& field = child<TextField>("searchTxt");
    // isChanged_ starts as true, so a first search with an empty text isn't mistaken for a repeat
    // of the initial previousText_.
    const bool repeatsLastSearch = field.text() == previousText_ && !isChanged_;
    if (repeatsLastSearch) return;

    if (!isSearchable(field.length())) {
      DialogManager::showError(LangBook::lookupString("error", "guild_search"));
      return;
    }

    // A failed search may be repeated with the same text. The handler has to run after isChanged_
    // is cleared below, or its value would be overwritten.
    ask(search(field.text()), this, [] {}, {.failed = [this] { isChanged_ = true; }});
    previousText_ = field.text();
    isChanged_ = false;
  }

  RowList* list_;
  std::string previousText_;
};

namespace {

class RevampedGuildJoinBasicContent : public RevampedGuildJoinBaseContent {
 public:
  RevampedGuildJoinBasicContent()
      : RevampedGuildJoinBaseContent("RevampedGuildJoinBasicContent", "basicBtn") {}

 private:
  bool needsText() const override { return true; }
  Request search(const std::string& text) override { return GuildDALC::doSearchGuild(text); }
};

class RevampedGuildJoinAdvancedContent : public RevampedGuildJoinBaseContent {
 public:
  RevampedGuildJoinAdvancedContent()
      : RevampedGuildJoinBaseContent("RevampedGuildJoinAdvancedContent", "advancedBtn"),
        recruitment_(RevampedDropdown::in(child("placeholderRecruiting"), "RECRUITING",
                                          {{"OPEN"}, {"APPLICATION"}, {"ALL"}})),
        location_(showLocationFilter(child("placeholderLocation"))) {
    const int largest = GuildBuildingBook::maxGuildSize();
    addArrows("minMembers", minMembers_, largest);
    addArrows("maxMembers", maxMembers_, largest);
    addArrows("hallLevel", hallLevel_,
              GuildBuildingBook::lookup(GuildBuildingRef::GUILD_BUILDING_HALL)->maxLevel());
    // Without this, a search with the same text but another dropdown choice would count as a
    // repeat and not be sent.
    for (RevampedDropdown* dropdown : {&recruitment_, &location_})
      dropdown->on(event::change, this, [this] { isChanged_ = true; });
    update();
  }

  void update() override {
    child<TextField>("minMembersTxt").setText(std::to_string(minMembers_));
    child<TextField>("maxMembersTxt").setText(std::to_string(maxMembers_));
    child<TextField>("hallLevelTxt").setText(std::to_string(hallLevel_));
  }

 private:
  bool needsText() const override { return false; }
  Request search(const std::string& text) override {
    // The recruitment filter is sent as an index, so reordering the dropdown's entries would
    // change what is searched for.
    return GuildDALC::doSearchGuild(text, minMembers_, maxMembers_, hallLevel_,
                                    recruitment_.selectedIndex(), chosenLocation(location_));
  }

  // Connects the two buttons that change one of the filters.
  void addArrows(const std::string& name, int& value, int max) {
    // The handlers keep a reference to the value, so it must be a member and not a local variable.
    // `name` is the prefix of the buttons' names, as in "minMembersLessBtn".
    child(name + "LessBtn").on(event::click, this, [=, this, &value] { step(value, -1, max); });
    child(name + "MoreBtn").on(event::click, this, [=, this, &value] { step(value, 1, max); });
  }

  void step(int& value, int by, int max) {
    value = std::max(1, std::min(value + by, max));
    // If both limits are 10, raising the minimum gives 11 and 10, so both become 11. Lowering the
    // maximum instead makes both 9. A step of the hall level leaves the limits in order and skips
    // this.
    if (minMembers_ > maxMembers_) {
      // Move the other limit too, so that the minimum never exceeds the maximum.
      minMembers_ = value;
      maxMembers_ = value;
    }

    isChanged_ = true;
    update();
  }

  RevampedDropdown &recruitment_, &location_;
  int minMembers_ = 1, maxMembers_ = GuildBuildingBook::maxGuildSize(), hallLevel_ = 1;
};

}  // namespace

RevampedGuildJoinWindow::RevampedGuildJoinWindow()
    : BasicWindow({.title = LangBook::lookupString("title", "guild_join")}) {
  // Both views exist from the start and are only shown or hidden, so each keeps its text and
  // filters when the player switches.
  const auto views = make<Sprite>();
  basic_ = &views->add(make<RevampedGuildJoinBasicContent>());
  advanced_ = &views->add(make<RevampedGuildJoinAdvancedContent>());
  Util::onClick(basic_->child("advancedBtn"), this, [this] { show(*advanced_); });
  Util::onClick(advanced_->child("basicBtn"), this, [this] { show(*basic_); });
  show(*basic_);
  setContent(views);

  player().on(CharacterEvent::GUILD_CHANGE, this, &RevampedGuildJoinWindow::onGuildChange);
  // Listen before requesting the suggestions below, so that their arrival isn't missed.
  GuildDALC::on(GuildDALCEvent::LOAD_GUILDLIST, this, &RevampedGuildJoinWindow::onList);
  const auto loadSuggestions = [] {
    constexpr int firstPage = 0;
    return GuildDALC::doLoadGuildList(firstPage, GuildDALC::LIST_RAND);
  };
  // onList() uses serverContent_ after a successful reply, so the reply must not arrive before
  // this assignment.
  serverContent_ = &ServerContent::forListener(basic_->child("placeholderList"), loadSuggestions);
}

void RevampedGuildJoinWindow::onGuildChange() {
  // The event may also come while the player has no guild, and then the window stays open.
  if (!player().guildData()) return;

  // Another guild may accept the player's application while they are creating their own.
  auto* founding = DialogManager::getDialogByClass<RevampedGuildCreateWindow>();
  if (founding) founding->remove();
  close();
}

// Shows the result of a search, or the suggestions before the first search.
void RevampedGuildJoinWindow::onList(DALCEvent& reply) {
  Guilds guilds;
  eachObject(reply.esob, EsConstants::GUILD_LISTOBJ, [&](const ServerObject& entry) {
    // Entries that can't be turned into a guild are left out, so setTiles() never gets a null
    // pointer.
    if (auto guild = GuildData::fromEsObject(entry)) guilds.push_back(std::move(guild));
  });

  const char* emptyText = reply.error() ? "The guilds could not be loaded."
                                        : "No guild was found. Search again, or create your own!";
  basic_->setTiles(guilds, emptyText);
  advanced_->setTiles(guilds, emptyText);
  // A successful search settles the content too, even if the suggestions failed to load.
  if (!reply.error()) serverContent_->settle();
}

void RevampedGuildJoinWindow::show(RevampedGuildJoinBaseContent& view) {
  basic_->setVisible(&view == basic_);
  advanced_->setVisible(&view == advanced_);
  // The list may now show the other view's results, so the same text has to be searchable again
  // here.
  view.forgetSearch();
  // Takes the focus from the search field of the view that was hidden. There may be no stage yet
  // when the constructor calls this.
  if (stage()) stage()->setFocus(nullptr);
}
