#include "localserver/game/Battles.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "dalcs/GameDALC.h"
#include "es/BattleAction.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/PetValues.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Record.h"
#include "localserver/game/Shop.h"
#include "localserver/game/Tutorial.h"
#include "model/error/ErrorCode.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int PLAYER = 0, COMPUTER = 1;

// Each battle of a player has other dice, and a script always finds the same.
unsigned nextSeed(Player& player) {
  const unsigned count = player.state().value("_seeds", 0u) + 1;
  player.state()["_seeds"] = count;
  return count * 1000 + player.id;
}

Fighter fighterOf(const Server& server, Json pet, const Player* owner) {
  const pugi::xml_node definition = findPet(server, pet.at(PET_ID));
  Fighter fighter{{}, statsOf(server, pet, owner), definition.attribute("type").value(), {}};
  for (int id : std::exchange(pet.at(PET_SKILL_SLOTS), Json::array())) {
    const pugi::xml_node skill = withId(definition.child("skills"), id);
    const bool learnt = !owner || (skill.attribute("levelReq").as_int() <= pet.at(PET_LEVEL) &&
                                   skill.attribute("trainingReq").as_int() <= pet.at(PET_TRAINING));
    if (!skill || !learnt) continue;
    fighter.skills[id] = skill.attribute("link").value();
    pet[PET_SKILL_SLOTS].push_back(id);
  }
  fighter.record = std::move(pet);
  return fighter;
}

bool obeys(const Server& server, const std::vector<Fighter>& team, const pugi::xml_node& rule) {
  const std::string type = rule.attribute("type").value(), value = rule.attribute("value").value();
  const auto within = [&](std::ptrdiff_t amount) {
    return amount >= rule.attribute("minAmount").as_int(INT_MIN) &&
           amount <= rule.attribute("maxAmount").as_int(INT_MAX);
  };
  const auto ofElement = std::ranges::count(team, value, &Fighter::element);
  if (type == "petcount" || type == "teamsize") return within(std::ssize(team));
  if (type == "pettypelimit") return within(ofElement);
  if (type == "pettypeforce") return ofElement == std::ssize(team) && within(ofElement);
  if (type == "petlevel")
    return std::ranges::all_of(team, [&](const Fighter& pet) {
      return (!value.empty() && pet.element != value) ||
             within(pet.record.at(PET_LEVEL).get<int>());
    });
  if (type == "petrarity")
    return within(std::ranges::count_if(team, [&](const Fighter& pet) {
      return findPet(server, pet.record.at(PET_ID)).attribute("rarity").value() == value;
    }));
  throw std::runtime_error("battles don't know the restriction " + type);
}

// What the player's potions add: 0.5 for half as much again.
double boostOf(const Server& server, const Player& player, const char* kind) {
  double sum = 0;
  for (const Json& boost : runningBoosts(player)) {
    sum += withId(server.data.root("TimedModifierBook.xml"), boost.at(ITEM_ID))
               .child("modifiers")
               .find_child_by_attribute("type", kind)
               .attribute("value")
               .as_double();
  }
  return sum;
}

// A battle in its room. Every message of the player's is answered, for the client waits.
class Battle {
 public:
  Battle(Session& session, BattleTerms terms)
      : session_(session),
        terms_(std::move(terms)),
        combat_(combatRules(session.server), terms_.team, terms_.enemies,
                nextSeed(*session.player)) {}

  void start(GameRoom& room) {
    room_ = &room;
    Json own = combat_.describe(PLAYER), other = combat_.describe(COMPUTER);
    for (std::string_view key : {CHARACTER_PLAYER_ID, CHARACTER_USERNAME, CHARACTER_NAME}) {
      own[key] = player().state().at(key);
      other[key] = key == CHARACTER_NAME ? terms_.enemyName : "";
    }
    Json entry = {{ROOM_ID, room.id},
                  {ROOM_ZONE_ID, room.zone},
                  {BATTLE_TYPE, terms_.type},
                  {BATTLE_PLAYERS, {own, other}},
                  {BATTLE_CURRENT_PLAYER_INDEX, combat_.turn()}};
    entry.update(terms_.keys);
    session_.push(ServerPlugin::GAME_DALC, GameDALC::ENTER_BATTLE, entry);
    goOn();
  }

  void take(const ServerObject& message) {
    if (ended_) return;
    switch (message.getInteger(ACTION_TYPE)) {
      case BattleAction::SKILL:
        if (!useSkill(message)) return refuse();
        if (terms_.afterSkill) terms_.afterSkill(session_);
        return goOn();
      case BattleAction::DEFEND:
        return combat_.defend() ? goOn() : refuse();
      case BattleAction::AUTO_PLAY:
        if (combat_.winner()) return;  // sent before the client knew
        combat_.autoMove();
        return goOn();
      case BattleAction::CONCEDE:
        terms_.mayRevive = false;
        combat_.concede(PLAYER);
        return goOn();
      case BattleAction::REVIVE:
        return combat_.winner() ? revive() : refuse();
      case BattleAction::SEND_CURRENT_PET:
        if (!inTutorial(player()) ||
            !combat_.handTurnTo(message.getInteger(BATTLE_CURRENT_PET_INDEX, -1)))
          return room_->send(question());
        return room_->send({{ACTION_TYPE, BattleAction::SEND_CURRENT_PET}});
      case BattleAction::SKILL_TIMEOUT:  // a move was lost, and can be made again
        return room_->send(question());
    }
  }

 private:
  Player& player() const { return *session_.player; }

  bool useSkill(const ServerObject& move) {
    std::optional<Combat::Place> target;
    if (move.has(BATTLE_TARGET_PET_INDEX))
      target = {move.getInteger(BATTLE_TARGET_PLAYER_INDEX, -1),
                move.getInteger(BATTLE_TARGET_PET_INDEX)};
    return combat_.actingRecord().at(PET_ID) == move.getInteger(PET_NAME, 0) &&
           combat_.useSkill(move.getInteger(BATTLE_SKILL_ID, 0), target);
  }

  // What the player has to answer now.
  Json question() const {
    if (!combat_.winner()) return combat_.turnAction();
    return {{ACTION_TYPE, BattleAction::REVIVE}, {BATTLE_REVIVE_ACTION, BattleAction::RES_CHECK}};
  }

  void refuse() {
    Json again = question();
    again[ACTION_ERROR] = "That move is not possible now.";
    room_->send(again);
  }

  void revive() {
    const Item price(CURRENCY, CREDITS, variable(session_.server, "battleReviveCost"));
    Json status = {{ACTION_TYPE, BattleAction::REVIVE},
                   {BATTLE_REVIVE_ACTION, BattleAction::RES_STATUS}};
    if (countOf(player(), CURRENCY, CREDITS) < price.count) {
      status[ACTION_ERROR] = ErrorCode::INSUFFICIENT_FUNDS;
      return room_->send(status);
    }
    pay(player(), price, ErrorCode::INSUFFICIENT_FUNDS);
    status[CHARACTER_CREDITS] = countOf(player(), CURRENCY, CREDITS);
    room_->send(status);
    terms_.mayRevive = false;
    combat_.revive();
    goOn();
  }

  // Plays on until the player is needed. The end comes in one message with the results, since the
  // client leaves the room when it has replayed the end.
  void goOn() {
    while (!combat_.winner() && combat_.turn() == COMPUTER) combat_.autoMove();
    Json actions = combat_.takeActions();
    if (combat_.winner() == COMPUTER && terms_.mayRevive)
      actions.push_back(question());
    else if (combat_.winner())
      end(actions);
    room_->send({{MESSAGE_LIST, actions}});
  }

  void end(Json& actions) {
    ended_ = true;
    actions.push_back(
        {{ACTION_TYPE, BattleAction::COMPLETE}, {BATTLE_PLAYER_INDEX, *combat_.winner()}});
    if (combat_.winner() == PLAYER) {
      actions.push_back(terms_.reward(session_, combat_));
      actions.back()[ACTION_TYPE] = BattleAction::RESULTS;
    }
    for (const auto& [kind, count] : {std::pair(Deed::DEAL_DAMAGE, combat_.tally(PLAYER).damage),
                                      {Deed::DEFEAT_PETS, combat_.tally(COMPUTER).fainted}})
      if (count > 0) countProgress(session_.server, player(), {.kind = kind, .count = count});
  }

  Session& session_;  // the room, and with it the battle, ends when the session leaves
  GameRoom* room_ = nullptr;
  BattleTerms terms_;
  Combat combat_;
  bool ended_ = false;
};

}  // namespace

CombatRules combatRules(const Server& server) {
  return {server.data.root("SkillBook.xml"), server.data.root("PetTypeBook.xml")};
}

std::vector<Fighter> fightersOf(const Server& server, Player& player, int team) {
  std::vector<Fighter> fighters;
  if (const Json* saved = findEntry(player.state().at(CHARACTER_TEAMS), TEAM_ID, team)) {
    for (int uid : saved->at(TEAM_PET_UIDS))
      if (const Json* pet = findEntry(player.state().at(CHARACTER_PETS), PET_UID, uid))
        fighters.push_back(fighterOf(server, *pet, &player));
  }
  if (fighters.empty()) throw Refusal{ErrorCode::NOT_ENOUGH_TEAM_PETS};
  return fighters;
}

bool mayFight(const Server& server, const std::vector<Fighter>& team,
              const pugi::xml_node& battle) {
  const auto rules = battle.child("restrictions").children("restriction");
  return std::all_of(rules.begin(), rules.end(),
                     [&](const pugi::xml_node& rule) { return obeys(server, team, rule); });
}

Waves enemiesOf(const Server& server, const pugi::xml_node& battle) {
  std::map<int, std::vector<Fighter>> byNumber;
  for (const pugi::xml_node& enemy : battle.child("pets").children("pet")) {
    Json pet = petRecord(server, enemy.attribute("id").as_int());
    pet[PET_LEVEL] = battle.attribute("level").as_int(1);
    pet[PET_SKILL_SLOTS].clear();
    for (const std::string& skill : splitAtCommas(enemy.attribute("skillSlots").value()))
      pet[PET_SKILL_SLOTS].push_back(std::stoi(skill));
    Fighter fighter = fighterOf(server, pet, nullptr);
    int& health = fighter.stats[HEALTH];
    health = std::max(1, health * battle.attribute("vigor").as_int(100) / 100);
    byNumber[enemy.attribute("wave").as_int(1)].push_back(std::move(fighter));
  }
  Waves waves;
  for (auto& [number, wave] : byNumber) waves.push_back(std::move(wave));
  return waves;
}

void startBattle(Session& session, BattleTerms terms) {
  const auto battle = std::make_shared<Battle>(session, std::move(terms));
  for (const Ref<GameRoom>& room : std::vector(session.server.rooms)) room->leave(session);
  const Ref<GameRoom> room = session.server.openRoom(
      [battle](Session&, const ServerObject& message) { battle->take(message); });
  room->enter(session);
  battle->start(*room);
}

Json giveSpoils(const Server& server, Player& player, const std::string& tables, int draws,
                int experience) {
  int gold = 0;
  std::vector<Item> loot, pool;
  for (const std::string& link : splitAtCommas(tables)) {
    const pugi::xml_node table =
        server.data.root("LootBook.xml").find_child_by_attribute("link", link.c_str());
    for (const pugi::xml_node& element : table.child("loot").children("item")) {
      const Item item(element);
      if (item.type == CURRENCY && item.id == GOLD)
        gold += item.count;
      else
        (item.type == CURRENCY ? loot : pool).push_back(item);
    }
  }
  std::mt19937 random(nextSeed(player));
  for (int i = 0; i < draws && !pool.empty(); ++i) loot.push_back(pool[random() % pool.size()]);

  Json results = {{ITEM_LIST, Json::array()}};
  for (const Item& item : loot) results[ITEM_LIST].push_back(give(server, player, item));
  const auto grant = [&](std::string_view key, int currency, double amount) {
    results[key] = std::lround(amount);
    give(server, player, Item(CURRENCY, currency, results[key]));
  };
  grant(BATTLE_GOLD, GOLD,
        gold * (1 + boostOf(server, player, "goldmult") + vipBonus(server, player, "gold")));
  grant(BATTLE_EXP, EXPERIENCE,
        experience * (1 + boostOf(server, player, "expmult") + vipBonus(server, player, "exp")));
  grant(BATTLE_BPS, BATTLE_POINTS, experience);
  return results;
}

}  // namespace localserver
