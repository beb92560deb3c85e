/*
 * Lets the player choose among up to three arena opponents, pay for new ones, start the battle or
 * leave. The constructor calls showOwnTeam() before showOffer(), because the cards work out their
 * points and difficulty from teamPower_. showOffer() draws the cards and the price from arena_,
 * and runs again after a repick, once onRepicked() has stored the new opponents there. A clicked
 * card dispatches `change`, upon which select() records its index, and play() sends that index to
 * the server.
 */
#include "ui/arena/OpponentSelectWindow.h"

#include "dalcs/EventDALC.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/item/CurrencyBook.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetTeam.h"
#include "model/variable/VariableBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "ui/arena/CurrentArenaInfoPanel.h"
#include "ui/assets/AssetLoader.h"
#include "ui/dialog/DialogManager.h"
#include "ui/event/TeamRow.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/OneLine.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

constexpr const char* PLACES[] = {"placeholderOpponent1", "placeholderOpponent2",
                                  "placeholderOpponent3"};
// Joins what setDifficulty() needs for one difficulty: the words and color of the label, and the
// name of the child that is visible for it.
struct DifficultyLook {
  const char *text, *field;
  Color color;
};

// Indexed by the difficulty.
constexpr DifficultyLook LOOKS[] = {{"EASY", "easyField", Util::LIGHT_GREEN},
                                    {"MEDIUM", "mediumField", 0xFFBF00},
                                    {"HARD", "hardField", Util::LIGHT_RED}};

}  // namespace

// The points and the difficulty are relative to the player's own team, so the same opponent can
// look different to a stronger player.
OpponentSelectTeamPanel::OpponentSelectTeamPanel(int teamPower, const ArenaOpponentInfo& opponent,
                                                 double multiplier) {
  Art::fill(*this, "OpponentSelectTeamPanel");
  Util::setFittedText(child<TextField>("powerLvlTxt"), Util::numberFormat(opponent.powerLevel));
  Util::setFittedText(child<TextField>("pointsTxt"),
                      "POINTS: " + Util::numberFormat(opponent.pointsFor(teamPower, multiplier)));
  Util::writeName(child<TextField>("nameTxt"), Util::upperCase(opponent.name));
  showTeam(child("placeholderPets"), opponent.pets);
  setDifficulty(opponent.difficultyFor(teamPower));
  Util::makeClickable(*this, {.over = 25});
  // The card only reports the click. The window decides which card is selected, since it must also
  // take the glow off the others.
  Util::onClick(*this, this, [this] { dispatch(event::change); });
}

void OpponentSelectTeamPanel::setDifficulty(ArenaOpponentInfo::Difficulty difficulty) {
  // The difficulty serves as an array index, so its values must run from 0 to 2 in the order of
  // LOOKS.
  const DifficultyLook& look = LOOKS[difficulty];
  TextField& label = child<TextField>("difficultyTxt");
  label.setTextColor(look.color);
  label.setText(look.text);
  // Comparing addresses works because `look` refers to an element of this same array. For MEDIUM,
  // "mediumField" is shown and the other two are hidden.
  for (const DifficultyLook& each : LOOKS) child(each.field).setVisible(&each == &look);
}

OpponentSelectWindow::OpponentSelectWindow(Record<EventInfoRef> occurrence,
                                           std::shared_ptr<ArenaPlayerInfo> arena)
    : occurrence_(std::move(occurrence)),
      event_(EventInfoBook::lookupEvent(occurrence_)),
      arena_(std::move(arena)) {
  Art::fill(*this, "OpponentSelectWindow");
  standAtCenter();
  addBG();
  Util::anchor(&child("backBtn"), Util::POSITION_TOP_LEFT, Util::POSITION_CENTER);
  Util::setFittedText(child<TextField>("titleTxt"), Util::upperCase(event_->name()));
  showGround();
  showOwnTeam();
  showStanding();
  showOffer();

  Util::onClick(child("newMatchBtn"), this, &OpponentSelectWindow::confirmRepick);
  Util::onClick(child("playBtn"), this, &OpponentSelectWindow::play);
  Util::onClick(child("backBtn"), this, &OpponentSelectWindow::fleeAndClose);
  // Going back this way must send the same flee request as the button does.
  listenForBack([this] { fleeAndClose(); });
  Util::fadeIn(this, 0.25);
}

// Each arena type has its own team, so the type of the event decides which one is shown and
// measured.
void OpponentSelectWindow::showOwnTeam() {
  const bool isArena = event_->type() == EventRef::EVENT_TYPE_ARENA;
  const int teamType = isArena ? PetTeam::TYPE_ARENA : PetTeam::TYPE_ARENA_GUILD;
  const PetList team = player().getTeam(teamType)->getPets(player());
  showTeam(child("placeholderTeam"), team);
  teamPower_ = toInt(PetData::calculateTeamPowerLevel(team));
  Util::setFittedText(child<TextField>("powerLvlTxt"), Util::numberFormat(teamPower_));
}

void OpponentSelectWindow::showStanding() {
  const int nextGoal = event_->pointRewards()->getNextTierGoal(arena_->points);
  Util::showNew<CurrentArenaInfoPanel>(child("placeholderInfo"), arena_->streak, arena_->multiplier,
                                       arena_->points, nextGoal);
}

void OpponentSelectWindow::showGround() {
  Sprite& scene = child<Sprite>("scene");
  // The bounds are taken in the scene's own coordinates, which the clip needs. Parts of the
  // picture that reach beyond the sky are cut off.
  scene.setClip(scene.child("sky").bounds(&scene));
  // If there is no picture, the scene keeps just its own artwork.
  if (const auto picture = AssetLoader::getCenteredAsset(event_->getBattleBGAsset()))
    scene.child<Sprite>("placeholderPicture").add(picture);
}

// Shows the opponents and the price for new ones.
void OpponentSelectWindow::showOffer() {
  showCards();
  const bool hasOpponents = !cards_.empty();
  child("noOpponentsTxt").setVisible(!hasOpponents);
  // play() sends selected_ as the opponent, which would point to nobody if there were no cards.
  Util::enableButton(&child("playBtn"), hasOpponents);
  Util::setButtonCost(child<StateButton>("newMatchBtn"),
                      VariableBook::getArenaRepickCost(arena_->repick),
                      CurrencyRef::getCurrencyIcon(CurrencyRef::CURRENCY_CREDITS));

  // Keep the selected place if it still has an opponent.
  const int lastCard = static_cast<int>(cards_.size()) - 1;
  // If the list has become shorter, the last card is selected: with index 2 selected and two new
  // opponents, min(2, 1) gives 1. Calling select() is needed even if the index stays the same,
  // because the new cards have no glow yet.
  if (hasOpponents)
    select(std::min(selected_, lastCard));
  else
    selected_ = 0;
}

// Builds the cards anew. cards_ holds plain pointers to the cards in the places, so it is cleared
// before these are emptied.
void OpponentSelectWindow::showCards() {
  cards_.clear();
  for (int i = 0; i < std::ssize(PLACES); ++i) {
    DisplayObject& place = child(PLACES[i]);
    Util::vacate(place);
    // This goes on instead of stopping, so that the remaining places are emptied too. With a
    // single opponent, the second and third place lose their cards from the previous offer.
    if (i >= std::ssize(arena_->opponents)) continue;

    auto& card = Util::showNew<OpponentSelectTeamPanel>(place, teamPower_, arena_->opponents[i],
                                                        arena_->multiplier);
    card.on(event::change, this, [this, i] { select(i); });
    // The cards appear one after another, with delays of 0, 0.1 and 0.2 s.
    Util::fadeIn(&card, 0.3, 0.1 * i);
    cards_.push_back(&card);
  }
}

// Expects an index into cards_, which is also the index in arena_->opponents, because the cards
// are added in that order without gaps.
void OpponentSelectWindow::select(int index) {
  selected_ = index;
  for (int i = 0; i < std::ssize(cards_); ++i) {
    if (i == index)
      cards_[i]->addGlow();
    else
      cards_[i]->removeGlow();
  }
}

// The cost depends on the repick count, so it's looked up again for each question. A cost of 0
// selects the wording for a free repick.
void OpponentSelectWindow::confirmRepick() {
  const int cost = VariableBook::getArenaRepickCost(arena_->repick);
  const std::string question =
      LangBook::lookupString("arena", cost > 0 ? "repick" : "repick_free", Util::numberFormat(cost),
                             ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_CURRENCY));
  DialogManager::ask(LangBook::lookupString("general", "confirm"), question, this,
                     [this] { repick(); });
}

// The reply is used twice: `apply` passes it to creditTotals() and needs nothing from this window,
// while onRepicked() updates the offer.
void OpponentSelectWindow::repick() {
  ask(EventDALC::doEventRepick(occurrence_->type()), this,
      [this](DALCEvent& reply) { onRepicked(reply.esob); },
      {.apply = [](DALCEvent& reply) { creditTotals(reply.esob); }});
}

// Both the count and the opponents must be stored before showOffer(), which reads the price and
// the cards from arena_. The tracked count is therefore the new one.
void OpponentSelectWindow::onRepicked(const ServerObject& reply) {
  arena_->repick = reply.getInteger(EsConstants::EVENT_REPICK);
  arena_->opponents = ArenaOpponentInfo::fromEsobList(reply);
  showOffer();
  GameAnalytics::track(
      GameAnalyticsEventIDs::EVENT_OPPONENT_REPICK,
      {{"type", occurrence_->type()}, {"id", occurrence_->id()}, {"repick", arena_->repick}});
}

void OpponentSelectWindow::play() {
  // Captures the arena and the event instead of `this`, so that preparing the victory data doesn't
  // depend on the window.
  const auto prepareVictory = [arena = arena_, event = event_] {
    EventDALC::createArenaVictoryData(arena, event);
  };
  // Keep the loading window open until the battle starts.
  ask(EventDALC::doEventBattle(occurrence_->type(), selected_), this, [] {},
      {.keepLoading = true, .apply = prepareVictory, .failed = [this] { fleeAndClose(); }});
}

// Closes the window right after sending the request, without waiting for an answer.
void OpponentSelectWindow::fleeAndClose() {
  EventDALC::doEventFlee(occurrence_->type());
  remove();
}
