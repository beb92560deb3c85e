// Measures how difficult the campaign is for a player whose team grows along the way.

#include <fstream>
#include <iomanip>
#include <ranges>

#include "model/battle/BattleType.h"
#include "model/pet/PetRef.h"
#include "model/pet/PetTeam.h"
#include "tests/journey/Career.h"

namespace {

using Place = Combat::Place;
using Rules = CombatRules;

// Plays like a skilled player, choosing the move that saves the team the most health.
class GoodPlayer {
 public:
  GoodPlayer(const Rules& rules, const Waves& own, const Waves& enemies) : rules_(rules) {
    for (int side : {0, 1})
      for (const std::vector<Fighter>& wave : side ? enemies : own)
        std::ranges::copy(wave, std::back_inserter(teams_[side]));
  }

  void move(Combat& combat) {
    const Place self{0, look(combat)};
    std::multimap<double, std::pair<int, std::optional<Place>>, std::greater<>> options;
    for (const auto& [id, link] : at(self).skills) {
      const Rules::Skill& skill = rules_.skill(link);
      if (skill.choice == Rules::NOBODY)
        options.emplace(worth(skill, self, {}), std::pair(id, std::nullopt));
      else
        for (const Place target : standing(skill.choice == Rules::ENEMY_TEAM))
          options.emplace(worth(skill, self, target), std::pair(id, target));
    }
    for (const auto& [worth, option] : options)
      if (combat.useSkill(option.first, option.second)) return;
    combat.autoMove();
  }

 private:
  static constexpr double TURNS_TO_COME = 4;

  // Updates the health of all pets, and returns the index of the pet that moves next.
  int look(const Combat& combat) {
    for (int side : {0, 1}) {
      health_[side].assign(teams_[side].size(), 0);
      const Json field = combat.describe(side);
      for (const Json& pet : field.at(BATTLE_PETS))
        health_[side].at(pet.at(BATTLE_PET_INDEX)) = pet.at(BATTLE_PET_CURRENT_HEALTH);
    }
    return combat.describe(0).at(BATTLE_CURRENT_PET_INDEX);
  }

  const Fighter& at(Place place) const { return teams_[place.side].at(place.index); }
  std::vector<Place> standing(int side) const {
    std::vector<Place> places;
    for (int i = 0; i < std::ssize(health_[side]); ++i)
      if (health_[side][i] > 0) places.push_back({side, i});
    return places;
  }

  double blow(const Fighter& actor, const Fighter& target, double amount) const {
    return std::max(amount - target.stats[ARMOR] / 4.0, amount / 3) *
           (1 + rules_.advantage(rules_.element(actor.element), rules_.element(target.element)));
  }
  // Returns the average damage that the pet does in a turn.
  double threat(Place place) const {
    const std::vector<Place> others = standing(1 - place.side);
    double sum = 0;
    for (const Place other : others) sum += blow(at(place), at(other), at(place).stats[ATTACK]);
    return sum / std::max<double>(others.size(), 1);
  }

  std::vector<Place> targets(Rules::Target kind, Place self, std::optional<Place> chosen) const {
    if (kind == Rules::SELF) return {self};
    if (kind == Rules::CHOSEN && chosen) return {*chosen};
    if (kind == Rules::OWN_TEAM) return standing(0);
    if (kind == Rules::ENEMY_TEAM || kind == Rules::CHOSEN_TEAM) return standing(1);
    return {};
  }

  double worth(const Rules::Skill& skill, Place self, std::optional<Place> chosen) const {
    double sum = skill.instant ? 1e6 : 0;  // instant skills don't use up the turn
    for (const Rules::Action& action : skill.actions)
      for (const Place target : targets(action.target, self, chosen)) {
        sum += worth(action, at(self), target);
        for (const Rules::Buff& buff : action.buffs) sum += worth(buff, target);
      }
    return sum;
  }

  double worth(const Rules::Action& action, const Fighter& actor, Place target) const {
    const double health = health_[target.side][target.index], full = at(target).stats[HEALTH];
    const double amount =
        actor.stats[action.stat] * action.multiplier + (action.least + action.most) / 2.0;
    if (action.kind == Rules::Action::SHIELD) return amount / 2;
    if (action.kind == Rules::Action::PERCENT)
      return std::min(full - health, full * amount / 100) / 2;
    if (amount < 0)
      return std::min(blow(actor, at(target), -amount) / health, 1.0) * threat(target) *
             TURNS_TO_COME;
    return std::min(full - health, amount) * (health < full / 2 ? 1 : 0.5);
  }

  double worth(const Rules::Buff& buff, Place target) const {
    double share = (target.side ? -buff.damageGiven : buff.damageGiven) / 100.0;
    if (buff.stuns || buff.sleeps) share = 1;
    double sum = share * threat(target);
    if (target.side == 0)
      for (const Place enemy : standing(1))
        sum -= threat(enemy) * buff.damageTaken / 100 / standing(0).size();
    return sum * buff.duration;
  }

  const Rules& rules_;
  std::array<std::vector<Fighter>, 2> teams_;
  std::array<std::vector<int>, 2> health_;
};

// An isle at one of its difficulties
struct Isle {
  int zone, difficulty;
  auto operator<=>(const Isle&) const = default;
};

struct Chances {
  double victory = 0, threeStars = 0;  // in per cent
};

// Set REPORT=FILE to fight each battle 30 times and write the results to FILE as a table.
class Curve : public Career {
 protected:
  Chances chancesIn(const Stop& stop) {
    const Waves own{fightersOf(*server, player(), PetTeam::TYPE_ATTACK)},
        enemies = enemiesOf(*server, stop.battle());
    const int battles = report_ ? 30 : 10;
    Chances chances;
    for (int seed = 1; seed <= battles; ++seed) {
      Combat combat(rules_, own, enemies, seed * 7919);
      combat.begin();
      GoodPlayer good(rules_, own, enemies);
      while (!combat.winner()) {
        if (playsWell && combat.turn() == 0 && combat.hasChoice())
          good.move(combat);
        else
          combat.autoMove();
        combat.takeActions();
      }
      if (combat.winner() != 0) continue;
      chances.victory += 100.0 / battles;
      if (combat.tally(0).fainted.empty()) chances.threeStars += 100.0 / battles;
    }
    return chances;
  }

  // A skilled player prefers pets whose element is strong against the enemies.
  double worthOf(const Json& pet, const Stop& stop) override {
    if (!playsWell) return Career::worthOf(pet, stop);
    const int lacks = catchUpShare_ * bestExperience() - pet.at(PET_EXP).get<int>();
    const int bank = state().at(CHARACTER_EXP);
    return potentialPowerOf(pet, std::max(lacks, bank / 4)) * elementFactor(pet, stop);
  }
  double elementFactor(const Json& pet, const Stop& stop) {
    const int element = rules_.element(definitionOf(pet).attribute("type").value());
    double sum = 0, count = 0;
    for (const std::vector<Fighter>& wave : enemiesOf(*server, stop.battle()))
      for (const Fighter& enemy : wave) {
        const int other = rules_.element(enemy.element);
        sum += std::sqrt((1 + rules_.advantage(element, other)) /
                         (1 + rules_.advantage(other, element)));
        ++count;
      }
    return sum / count;
  }
  int bestExperience() {
    int best = 0;
    for (const Json& pet : state().at(CHARACTER_PETS)) best = std::max<int>(best, pet.at(PET_EXP));
    return best;
  }

  // Chooses a team for the battle. If some of its pets are too weak, trains them in an easier
  // battle first.
  void getReadyFor(const Stop& stop, const Stop& familiar) {
    if (playsWell && stop.zone + stop.difficulty > 1) {
      catchUpShare_ = 0.7;
      prepareFor(stop);
      catchUpShare_ = 0;
      const auto lags = [this](int uid) {
        return uid && pet(uid).at(PET_EXP) < bestExperience() / 2;
      };
      if (std::ranges::any_of(
              state().at(CHARACTER_TEAMS).at(0).at(TEAM_PET_UIDS).get<std::vector<int>>(), lags))
        fight(familiar);
    }
    prepareFor(stop);
  }

  // Plays the campaign, and measures the chances of winning each battle on the way.
  void travel() {
    const std::vector<Stop> stops = road();
    Stop familiar = stops.front();
    for (const Stop& stop : stops) {
      getReadyFor(stop, familiar);
      const Chances chances = chancesIn(stop);
      chancesOn[{stop.zone, stop.difficulty}].push_back(chances);
      if (report_) report(stop, chances);

      const Outcome outcome = fightUntilWon(stop, familiar, 30);
      if (outcome.defeats == 0 && isFreeToRepeat(stop)) familiar = stop;
    }
  }
  // Return the chances in the isle's average battle, in per cent.
  double victories(const Isle& isle) const {
    return average(chancesOn.at(isle), &Chances::victory);
  }
  double threeStars(const Isle& isle) const {
    return average(chancesOn.at(isle), &Chances::threeStars);
  }
  // Returns the chances in the isle's hardest battle, in per cent.
  double victoriesInHardestBattle(const Isle& isle) const {
    double least = 100;
    for (const Chances& chances : chancesOn.at(isle)) least = std::min(least, chances.victory);
    return least;
  }

  // Adds a row to the table.
  void report(const Stop& stop, const Chances& chances) {
    std::ofstream(report_, std::ios::app)
        << (playsWell ? "| good moves | " : "| auto-play | ") << stop.zone << " | "
        << stop.difficulty << " | " << stop.id() << " | " << stop.node.attribute("name").value()
        << " | " << std::lround(chances.victory) << " | " << std::lround(chances.threeStars)
        << " |\n";
  }

  static double average(const std::vector<Chances>& all, double Chances::*chance) {
    double sum = 0;
    for (const Chances& each : all) sum += each.*chance;
    return sum / all.size();
  }

  std::map<Isle, std::vector<Chances>> chancesOn;  // of each battle
  bool playsWell = false;  // chooses pets and moves instead of using auto-play

 private:
  const Rules rules_ = combatRules(*server);
  const char* report_ = getenv("REPORT");
  // Pets are rated as if they had at least this share of the best pet's experience.
  double catchUpShare_ = 0;
};

// Auto-play should be enough to see the whole story, but not to collect all stars. The limits are
// percentages.
TEST_F(Curve, AutoPlayWinsStoryButFewStars) {
  travel();

  for (int isle : {1, 2, 3}) {
    SCOPED_TRACE(isle);
    EXPECT_GE(victories({isle, STORY}), 85);
    EXPECT_GE(victories({isle, HARD}), 50);
    EXPECT_GE(victories({isle, HEROIC}), 50);
  }
  EXPECT_GE(threeStars({1, STORY}), 45) << "the first isle should be easy";
  EXPECT_LE(threeStars({2, STORY}), 35);
  EXPECT_LE(threeStars({3, STORY}), 35);
}

// Plays like a newcomer who never trains and never changes the team.
struct Newcomer : Curve {
  static constexpr int PEBBLIT = 4, STATICAT = 5;  // uids

  // Repeats the battle until the player wins.
  void win(const Stop& stop) {
    constexpr int maxAttempts = 31;
    int attempts = 1;
    while (!fight(stop) && attempts < maxAttempts) ++attempts;
  }

  void saveTeam(const std::vector<int>& uids) {
    ask(PetDALC::SAVE_TEAM, {{TEAM_ID, 0}, {TEAM_PET_UIDS, uids}});
  }

  // Plays the tutorial until the player receives the fifth pet.
  void playTutorial() {
    win(stops[0]);
    win(stops[1]);
    teach(PEBBLIT, PetRef::getExpFromLevel(2));
    saveTeam(firstFour);
    win(stops[2]);
    ask(CharacterDALC::TUTORIAL_GET_RAVADAZO);
  }

  void replaceByFifthPet(int leaving) {
    std::vector<int> team = firstFour;
    std::ranges::replace(team, leaving, STATICAT);
    saveTeam(team);
  }

  // Plays to the end of the first isle. Returns the chances in all battles without the guide.
  std::vector<Chances> travelToEndOfFirstIsle() {
    win(stops[LAST_WITH_GUIDE]);
    std::vector<Chances> chances;
    for (int i = LAST_WITH_GUIDE + 1; i <= LAST_ON_FIRST_ISLE; ++i) {
      chances.push_back(chancesIn(stops[i]));
      win(stops[i]);
    }
    return chances;
  }

  const std::vector<Stop> stops = road();
  static constexpr int LAST_WITH_GUIDE = 3, LAST_ON_FIRST_ISLE = 9;  // indexes of stops
  const std::vector<int> firstFour{1, 2, 3, PEBBLIT};
};

// At the end of the tutorial, the player receives a fifth pet, which may replace any other.
TEST_F(Newcomer, WinsFirstIsleWhicheverPetLeavesTeam) {
  playTutorial();
  const Json endOfTutorial = state();

  for (int leaving : firstFour) {
    SCOPED_TRACE(testing::Message() << "without pet " << leaving);
    state() = endOfTutorial;  // returns to this point of the game
    replaceByFifthPet(leaving);

    const std::vector<Chances> chances = travelToEndOfFirstIsle();

    EXPECT_GE(chances.front().victory, 90) << "per cent, in the first battle without the guide";
    EXPECT_GE(average(chances, &Chances::victory), 50) << "per cent, on the rest of the isle";
  }
}

// A skilled player should win nearly always, but not with all stars. The limits are percentages.
TEST_F(Curve, SkilledPlayerFindsBattlesWinnableButNotTrivial) {
  playsWell = true;

  travel();

  constexpr Isle forBeginners{1, STORY};  // may be trivial
  for (const Isle& isle : std::views::keys(chancesOn)) {
    SCOPED_TRACE(testing::Message() << "zone " << isle.zone << ", difficulty " << isle.difficulty);
    EXPECT_GE(victories(isle), 90);
    EXPECT_GE(victoriesInHardestBattle(isle), 40);
    EXPECT_GE(threeStars(isle), 10);
    if (isle != forBeginners) EXPECT_LE(threeStars(isle), 80);
  }
}

}  // namespace
