/*
 * Runs the main window of a gauntlet and registers it for both gauntlet event types at startup.
 * updateEvent() is the centre: it looks up the current occurrence and rebuilds what depends on it,
 * namely the buttons, the leaderboard, the standing, the pets and the countdown. A timer calls
 * showTime() each second, which calls updateEvent() again once the end of the countdown has
 * passed. Playing goes from a ticket check to a request for an opponent and then to
 * PvPPlayerWindow, whose FLED event leads back to updateEvent().
 */
#include "ui/pvp/PvPWindowContent.h"

#include "dalcs/EventDALC.h"
#include "dalcs/PetDALC.h"
#include "model/assets/AssetURL.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/EventPage.h"
#include "ui/event/EventRewardsWindow.h"
#include "ui/event/EventTile.h"
#include "ui/event/TeamRow.h"
#include "ui/menu/MenuScreen.h"
#include "ui/pet/PetPortrait.h"
#include "ui/pvp/PvPLists.h"
#include "ui/pvp/PvPPlayerWindow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

class GauntletEventProcessor : public EventProcessor {
 public:
  void enterEvent(const Occurrence& occurrence, int) override {
    DialogManager::showDialog(make<PvPWindowContent>(occurrence->type()));
  }

  void showEventLeaderboard(const Occurrence& occurrence,
                            const EventPlayerInfo& standing) override {
    DialogManager::showDialog(
        make<EventRewardsWindow>(EventInfoBook::lookupEvent(occurrence), standing));
  }
};

Ref<EventProcessor> createProcessor() { return make<GauntletEventProcessor>(); }

// Updates the player's tickets after each answer that may change them, even if the request has
// failed or the window has been closed.
void listenForTickets() {
  const auto update = [](DALCEvent& reply) { creditRefills(reply.esob); };
  EventDALC::on(EventDALCEvent::EVENT_ENTER, nullptr, update);
  EventDALC::on(EventDALCEvent::EVENT_FLEE, nullptr, update);
  EventDALC::on(EventDALCEvent::EVENT_BATTLE, nullptr, update);
}

// Runs at program start, so the processors and the ticket listeners exist without any gauntlet
// window having been opened. Both event types share one processor class, because the window
// derives its kind from the type.
const AtStartup registration([] {
  EventDALC::processors[EventRef::EVENT_TYPE_PVP] = createProcessor;
  EventDALC::processors[EventRef::EVENT_TYPE_BOSS_PVP] = createProcessor;
  listenForTickets();
});

}  // namespace

PvPWindowContent::PvPWindowContent(int eventType) : kind_(GauntletKind::of(eventType)) {
  Art::fill(*this, "PvPWindowContent");
  standAtCenter();
  addBG();
  Util::anchor(&child("backBtn"), Util::POSITION_TOP_LEFT, Util::POSITION_CENTER);
  child<TextField>("titleTxt").setText(Util::upperCase(EventRef::getEventName(eventType)));
  Util::showPicture(child("placeholderBanner"),
                    std::string(AssetURL::EVENTS_IMAGE_BANNER) + kind_.banner);

  addButtons();
  // Either event changes something that updateTicketInfo() shows: the number of tickets or the
  // time to the next one.
  for (Name change : {CharacterEvent::TICKET_CHANGE, kind_.ticketSecondsChange})
    player().on(change, this, &PvPWindowContent::updateTicketInfo);
  Timer::every(1000, this, [this] { showTime(); });
  Util::fadeIn(this, 0.25);

  // Needs the art from above, because it writes to the children, and it sets `occurrence_`, which
  // stays null until then.
  updateEvent();
  updateTicketInfo();
  if (player().getTeamList(kind_.defenseTeam).empty()) forcePopulateDefenseTeam();
}

PvPWindowContent::~PvPWindowContent() = default;

void PvPWindowContent::addButtons() {
  Util::onClick(child("backBtn"), this, [this] { remove(); });
  Util::onClick(child("playBtn"), this, &PvPWindowContent::play);
  Util::onClick(child("rewardsBtn"), this, &PvPWindowContent::showRewards);
  Util::onClick(child("historyBtn"), this, &PvPWindowContent::showHistory);
  Util::onClick(child("changeBtn"), this, &PvPWindowContent::changeDefense);
  Util::onClick(child("currentBtn"), this,
                [this] { setLeaderBoardTab(PvPLeaderboardContent::TAB_CURRENT); });
  Util::onClick(child("previousBtn"), this,
                [this] { setLeaderBoardTab(PvPLeaderboardContent::TAB_PREVIOUS); });
}

// Updates everything that depends on the current gauntlet. Called again when it ends and when the
// next one starts.
void PvPWindowContent::updateEvent() {
  // Must come first, as the steps below read `occurrence_`.
  occurrence_ = EventInfoBook::getCurrentEventInfoRef(kind_.eventType);
  const auto event = EventInfoBook::lookupEvent(occurrence_);
  Util::setFittedText(child<TextField>("nameTxt"), event ? event->name() : "");
  // This also protects showHistory(), which dereferences `occurrence_` without a check.
  for (const char* button : {"playBtn", "rewardsBtn", "historyBtn"})
    Util::enableButton(&child(button), occurrence_ != nullptr);

  renewLeaderboard();
  askStats(IN_BACKGROUND, [this](const EventPlayerInfo& standing) { showOnCard(standing); });
  createPetTiles();
  restartCountdown();
}

// PvPLeaderboardContent looks up its two gauntlets only in its constructor, so a change of
// gauntlet needs a new one. The tab is set afterwards to bring the buttons in line with the new
// content, which starts on the current gauntlet.
void PvPWindowContent::renewLeaderboard() {
  leaderboard_ =
      &Util::showNew<PvPLeaderboardContent>(child("placeholderLeaderboard"), kind_.eventType);
  setLeaderBoardTab(PvPLeaderboardContent::TAB_CURRENT);
}

// Counts down to the end of the current gauntlet. If none is running, counts down to the next one.
void PvPWindowContent::restartCountdown() {
  const auto next = EventInfoBook::getNextEventInfoRef(kind_.eventType);
  auto& label = child<TextField>("eventLabelTxt");
  if (occurrence_) {
    countdownEnd_ = occurrence_->endDate();
    label.setText("ENDS:");
  } else if (next) {
    countdownEnd_ = next->startDate();
    label.setText("STARTS:");
  } else {
    countdownEnd_ = DateRef::NONE;
    label.setText("");
  }
  showTime();
}

void PvPWindowContent::showTime() {
  const double milliseconds = countdownEnd_ - ServerPlugin::getDate();
  // updateEvent() sets a new end through restartCountdown(), which calls this method again to
  // write the text, hence the return. Without a date the comparison is false, so nothing is
  // updated each second.
  if (milliseconds < 0) return updateEvent();

  // Without a date, `seconds` isn't a number, and the text stays empty.
  const double seconds = roundHalfUp(milliseconds / 1000);
  // Rounding can reach 0 before the end: 1500 ms gives 2 seconds, but 400 ms gives 0 and an empty
  // text until a later tick finds the time below zero.
  child<TextField>("eventTimeTxt").setText(seconds > 0 ? Util::timeFormat(seconds) : "");
}

// Requests the player's standing. `then` isn't called if the gauntlet has ended before the answer.
void PvPWindowContent::askStats(AskMode mode, std::function<void(const EventPlayerInfo&)> then) {
  if (!occurrence_) return;
  // Keeps the occurrence that was asked about, so that an answer for an old gauntlet isn't shown
  // as the standing in a new one. As `asked` is never null here, `then` can rely on `occurrence_`
  // being set.
  const auto onStats = [this, then, asked = occurrence_](DALCEvent& reply) {
    if (asked == occurrence_) then(EventPlayerInfo::fromStats(reply.esob));
  };
  const bool playerWaits = mode == PLAYER_WAITS;
  ask(EventDALC::doEventStats(kind_.eventType, occurrence_->id()), this, onStats,
      {.loading = playerWaits, .showError = playerWaits});
}

// Shows the next reward on the gauntlet's card on the events page.
void PvPWindowContent::showOnCard(const EventPlayerInfo& standing) {
  // The cast gives null if there is no such page or it has another type, and then no card is
  // updated.
  const auto* page = dynamic_cast<EventPage*>(MenuScreen::current()->getPage(Page::PAGE_EVENTS));
  EventTile* card = page ? page->getTileByID(kind_.eventType, occurrence_->id()) : nullptr;
  if (card) card->setNextRewards(standing.points);
}

void PvPWindowContent::setLeaderBoardTab(int tab) {
  Util::setTab(&child("currentBtn"), tab == PvPLeaderboardContent::TAB_CURRENT);
  Util::setTab(&child("previousBtn"), tab == PvPLeaderboardContent::TAB_PREVIOUS);
  leaderboard_->setTab(tab);
}

void PvPWindowContent::updateTicketInfo() {
  const int tickets = kind_.tickets();
  const int most = kind_.ticketMax();
  Util::setFittedText(child<TextField>("ticketsTxt"),
                      "TICKETS: " + std::to_string(tickets) + "/" + std::to_string(most));

  // Uses "at least", so a player with more tickets than the maximum, such as 12 of 10, also counts
  // as full. The time to the next ticket and the hint for a full stock are never visible together.
  const bool full = tickets >= most;
  Sprite& refill = child<Sprite>("nextTicket");
  refill.setVisible(!full);
  child("ticketHintTxt").setVisible(full);
  const double seconds = kind_.ticketSeconds();
  refill.child<TextField>("ticketTimeTxt").setText(Util::timeFormat(seconds));
}

void PvPWindowContent::createPetTiles() {
  // Reads the team from the player at each call, so callers only have to call this again after the
  // team has changed.
  showTeam(child("placeholderTeam"), kind_.withBoss(player().getTeamList(kind_.defenseTeam)),
           [](PetPortrait& portrait) { portrait.petPortraitBase().onClick(); });
}

// Lets the player's weakest pets defend until the player has chosen a team.
void PvPWindowContent::forcePopulateDefenseTeam() {
  const Ref<PetTeam> own = player().getTeam(kind_.defenseTeam);
  // The fallback goes into a clone, which is what is sent to be saved. The player's own team
  // changes only when `apply` copies the pets over, and createPetTiles() then draws them. The
  // lambda holds both teams by Ref, so they outlive this method.
  const Ref<PetTeam> chosen = own->clone();
  chosen->setPetUIDs(kind_.fallbackDefense());
  ask(PetDALC::doSaveTeam(*chosen), this, &PvPWindowContent::createPetTiles,
      {.apply = [=] { own->setPetUIDs(chosen->petUIDs()); }});
}

void PvPWindowContent::play() {
  // Checked before asking the server, so too few tickets lead to an error and no request. With a
  // price of 2, a player with 1 ticket stops here and one with 2 goes on.
  if (kind_.tickets() < VariableBook::pvpEventBattleTickets())
    DialogManager::showErrorCode(ErrorCode::NOT_ENOUGH_TICKETS);
  else
    EventProcessor::askToEnter(kind_.eventType, 0, this, {this, &PvPWindowContent::onOpponent});
}

void PvPWindowContent::onOpponent(DALCEvent& reply) {
  auto opponent = PvPPlayerData::fromEsObject(reply.esob);
  // A reply without an opponent ends here with an error, and this window stays as it was.
  if (!opponent) {
    DialogManager::showErrorCode(ErrorCode::NO_OPPONENT_FOUND);
    return;
  }
  // Must happen before the window is made, because its constructor shows these pets and copies
  // them for the fight.
  opponent->pets = kind_.withBoss(opponent->pets);
  const auto window = make<PvPPlayerWindow>(*opponent, kind_);
  // PvPPlayerWindow dispatches FLED just before it closes, also if the server has rejected the
  // request, so the update happens in both cases.
  window->once(PvPPlayerWindow::FLED, this, &PvPWindowContent::onFled);
  DialogManager::showDialog(window, this);
}

// Fleeing costs points and ends the win streak, so update this window and the events page.
void PvPWindowContent::onFled() {
  updateEvent();
  if (Page* page = MenuScreen::current()->getPage(Page::PAGE_EVENTS)) page->update();
}

void PvPWindowContent::showRewards() {
  askStats(PLAYER_WAITS, [this](const EventPlayerInfo& standing) {
    // The standing arrives later than the click. askStats() drops it if the gauntlet has changed
    // since, and the lookup is checked as well before the window is made.
    if (const auto event = EventInfoBook::lookupEvent(occurrence_))
      DialogManager::showDialog(make<EventRewardsWindow>(event, standing), this);
  });
}

void PvPWindowContent::showHistory() {
  // Needs a running gauntlet. updateEvent() disables the history button when there is none.
  const auto history = make<PvPEventHistoryContent>(*occurrence_);
  const auto window =
      make<BasicContentWrapperWindow>(BasicWindowOptions{.title = "History"}, history);
  DialogManager::showDialog(window, this);
}

void PvPWindowContent::changeDefense() {
  const auto window = teamWindowOf(kind_);
  window->setUpForTeam(kind_.defenseTeam);
  // The tiles are redrawn once, at the editor's first START_TWEEN. Nothing is passed back from the
  // editor, as createPetTiles() takes the team from the player.
  window->once(BasicWindow::START_TWEEN, this, &PvPWindowContent::createPetTiles);
  DialogManager::showDialog(window, this);
}
