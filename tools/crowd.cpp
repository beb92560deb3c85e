// crowd [PLAYERS [KILLS [DEEDS]]]: lets many players chat, donate, fight and raid at the same time,
// and kills the server KILLS times, each time after DEEDS confirmed actions. Fails if the database
// has lost a confirmed action or contains one twice. Also prints the longest time that a player
// waited for an answer. Uses the localserver next to this program.

#include <csignal>
#include <iostream>
#include <sys/wait.h>
#include <unistd.h>

#include "dalcs/CharacterDALC.h"
#include "dalcs/ChatDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/GuildDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "dalcs/MailDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/GuildZone.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Record.h"
#include "runtime/core/Loop.h"
#include "runtime/net/Hash.h"
#include "runtime/net/ServerConnection.h"

using namespace localserver;
using namespace EsConstants;

namespace {

constexpr int GUILD_SIZE = 10, PLENTY = 100'000, RAID = 1, NODE = 1;
constexpr double TIMEOUT = 120'000;  // milliseconds for each run of the server

// Counts a player's actions of one kind.
struct Tally {
  int confirmed = 0, doubtful = 0;  // doubtful if the server was killed before it answered
  bool holds(int count) const { return count >= confirmed && count <= confirmed + doubtful; }
};

// Runs the server in its own process, which is killed by the destructor.
class Process {
 public:
  Process(const std::filesystem::path& program, const std::string& database) {
    int ends[2];
    if (pipe(ends) != 0 || (pid_ = fork()) < 0) throw std::runtime_error("no process");
    if (pid_ == 0) {
      dup2(ends[1], STDOUT_FILENO);
      execl(program.c_str(), "localserver", "--database", database.c_str(), "--game-port", "0",
            "--content-port", "0", nullptr);
      _exit(1);
    }
    close(ends[1]);
    output_ = fdopen(ends[0], "r");
    int port = 0;
    if (fscanf(output_, "ready %*d %d", &port) != 1) throw std::runtime_error("no server");
    address = "http://127.0.0.1:" + std::to_string(port) + "/ServerWeb.xml";
  }
  ~Process() {
    kill(pid_, SIGKILL);
    waitpid(pid_, nullptr, 0);
    fclose(output_);
  }

  std::string address;

 private:
  pid_t pid_;
  FILE* output_;
};

// A player who sends the next request as soon as the last one has been answered. Half of the
// players donate and the others fight, because loot from battles would make it impossible to check
// the donations.
class Keeper : public Object {
 public:
  Keeper(const Player& player, std::string password, int hallLevel)
      : id(player.id), password_(std::move(password)), hallLevel_(hallLevel) {}

  static std::string loginOf(int id) { return "crowd" + std::to_string(id) + "@local.test"; }
  bool donates() const { return id % 2 == 1; }  // all others fight, including the leaders
  int friendId() const { return id ^ 1; }
  int deeds() const {
    return int(lines.size()) + gifts.confirmed + wins.confirmed + raids.confirmed;
  }
  bool isIn() const { return entered_; }

  void connect(const std::string& address) {
    connection_ = make<ServerConnection>();
    connection_->on(event::connectionResponse, this, [this] { connection_->login("Login", {}); });
    connection_->on(event::loginResponse, this, [this] {
      ask(ServerPlugin::CHARACTER_DALC, CharacterDALC::LOGIN_EMAIL,
          {{CHARACTER_EMAIL, loginOf(id)}, {CHARACTER_PASSWORD, password_}});
    });
    connection_->on(event::pluginMessage, this, [this](PluginMessageEvent& event) {
      if (event.roomLevel) return hearBattle(event.parameters);
      hear(event.parameters);
    });
    connection_->connect(address);
  }

  void goOn() {
    if (!entered_ || !connection_->connected() || connection_->busy()) return;
    longestWait = std::max(longestWait, Loop::now() - askedAt_);
    askedAt_ = Loop::now();
    if (room_.id) return fight();
    asked_ = nullptr;
    if (++turn_ % 3 == 0) return chat();
    if (donates()) return donate();
    turn_ % 3 == 1 ? enterNode() : enterRaid();
  }

  void serverIsGone() {
    if (asked_) ++asked_->doubtful;
    asked_ = nullptr;
    entered_ = false;
    room_ = {};
    askedAt_ = INFINITY;
    connection_ = nullptr;
  }

  const int id;
  Tally gifts, wins, raids;
  std::vector<std::string> lines;  // chat messages that the server has confirmed
  double longestWait = 0;

 private:
  void ask(int dalc, Action action, Json request) {
    request.update({{DALC_ID, dalc}, {ACTION_TYPE, action.code}});
    connection_->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), toServerObject(request));
  }

  void chat() {
    ask(ServerPlugin::CHAT_DALC, ChatDALC::ONE_TO_ONE_MESSAGE,
        {{CHARACTER_ID, friendId()}, {CHAT_MESSAGE, std::to_string(id * PLENTY + turn_)}});
  }
  void donate() {
    asked_ = &gifts;
    ask(ServerPlugin::GUILD_DALC, GuildDALC::UPGRADE_BUILDING,
        {{GUILD_BUILDING_TYPE, 0},
         {GUILD_BUILDING_LEVEL, hallLevel_},
         {GUILD_BUILDING_RESOURCES, 1}});
  }
  void enterNode() {
    asked_ = &wins;
    ask(ServerPlugin::GAME_DALC, GameDALC::NODE_BATTLE,
        {{ZONE_ID, 1}, {ZONE_DIFFICULTY, 0}, {ZONE_NODE_ID, NODE}});
  }
  void enterRaid() {
    ask(ServerPlugin::GUILDRAID_DALC, GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, RAID}});
    asked_ = &raids;
    ask(ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE,
        {{GUILD_ZONE_RAID_ID, RAID}, {GUILD_RAID_BATTLE_NODEID, 0}});
  }
  void fight() {
    if (std::exchange(over_, false)) {
      connection_->leaveRoom(room_.zoneId, room_.id);
      room_ = {};
    } else {
      connection_->sendToRoom(room_, std::string(EsPlugins::BATTLE_PLUGIN),
                              ServerObject().setInteger(ACTION_TYPE, BattleAction::AUTO_PLAY));
    }
  }

  void confirm(Tally& tally) {
    if (asked_ == &tally) ++std::exchange(asked_, nullptr)->confirmed;
  }

  void hear(const ServerObject& message) {
    const auto is = [&](int dalc, Action action) {
      return message.getInteger(DALC_ID) == dalc &&
             message.getInteger(ACTION_TYPE) == action.code && !message.has(ACTION_ERROR);
    };
    if (is(ServerPlugin::CHARACTER_DALC, CharacterDALC::LOGIN_EMAIL)) entered_ = true;
    if (is(ServerPlugin::GUILD_DALC, GuildDALC::UPGRADE_BUILDING)) confirm(gifts);
    if (is(ServerPlugin::GAME_DALC, GameDALC::RAID_BATTLE)) confirm(raids);
    if (is(ServerPlugin::GAME_DALC, GameDALC::ENTER_BATTLE)) {
      room_ = {message.getInteger(ROOM_ZONE_ID), message.getInteger(ROOM_ID), {}};
      over_ = false;
    }
    if (is(ServerPlugin::CHAT_DALC, ChatDALC::ONE_TO_ONE_MESSAGE) &&
        message.getInteger(CHARACTER_ID) == id)
      lines.push_back(message.getString(CHAT_MESSAGE));
  }

  void hearBattle(const ServerObject& message) {
    if (!message.has(MESSAGE_LIST)) return;
    for (const ServerObject& action : message.getObjects(MESSAGE_LIST)) {
      if (action.getInteger(ACTION_TYPE) == BattleAction::RESULTS) confirm(wins);
      over_ |= action.getInteger(ACTION_TYPE) == BattleAction::COMPLETE;
    }
  }

  const std::string password_;
  const int hallLevel_;
  Ref<ServerConnection> connection_;
  Room room_;
  Tally* asked_ = nullptr;
  double askedAt_ = INFINITY;
  int turn_ = 0;
  bool entered_ = false, over_ = false;
};

using Crowd = std::vector<Ref<Keeper>>;

const Json& richestGuild(Server& server) {
  static const Json state = server.readAccountFile("guilds.json").back().at("state");
  return state;
}

Crowd gather(Server& server, int count) {
  const std::string password = md5("pets" + server.settings.hashSalt);
  Json state = server.readAccountFile("veteran.json").at("state");
  state.update({{CHARACTER_ENERGY, PLENTY}, {CHARACTER_TOKENS, PLENTY}});
  Crowd crowd;
  std::optional<Guild> guild;
  const auto beginning = [&](int id) {
    state[CHARACTER_NAME] = "Crowd" + std::to_string(id);
    return newPlayer(server, id, state);
  };
  if (server.accounts.players.size() % 2 == 0) server.accounts.createWithoutLogin(beginning);
  for (int i = 0; i < count; ++i) {
    const int id = int(server.accounts.players.size()) + 1;
    Player& player = server.accounts.create(Keeper::loginOf(id), password, beginning);
    server.change([&] {
      Json keys = richestGuild(server);
      keys[GUILD_NAME] = keys[GUILD_INITIALS] = std::to_string(id);
      if (i % GUILD_SIZE == 0)
        guild = Guild::found(server, player, keys);
      else
        guild->admit(player);
    });
    if (id % 2) server.control("friends " + Keeper::loginOf(id) + " " + Keeper::loginOf(id - 1));
    crowd.push_back(make<Keeper>(player, password, richestGuild(server).at(GUILD_HALL_LEVEL)));
  }
  return crowd;
}

int deedsOf(const Crowd& crowd) {
  int sum = 0;
  for (const Ref<Keeper>& keeper : crowd) sum += keeper->deeds();
  return sum;
}

// Plays until the server has confirmed this many more actions. Then kills it while requests from
// all players are pending.
void play(const Crowd& crowd, std::unique_ptr<Process> server, int deeds) {
  RealTime time;
  const double end = Loop::now() + TIMEOUT;
  const auto runUntil = [&](auto condition, bool playing) {
    while (!condition()) {
      if (Loop::now() > end) throw std::runtime_error("the server has stopped answering");
      Network::wait(1);
      time.catchUp();
      if (playing) std::ranges::for_each(crowd, &Keeper::goOn);
    }
  };
  for (const Ref<Keeper>& keeper : crowd) keeper->connect(server->address);
  runUntil([&] { return std::ranges::all_of(crowd, &Keeper::isIn); }, false);
  const int goal = deedsOf(crowd) + deeds;
  runUntil([&] { return deedsOf(crowd) >= goal; }, true);
  server = nullptr;
  runUntil([&, drained = Loop::now() + 200] { return Loop::now() > drained; }, false);
  std::ranges::for_each(crowd, &Keeper::serverIsGone);
}

// Returns the errors in a player's part of the database.
std::vector<std::string> faultsOf(Server& server, const Keeper& keeper) {
  Player& player = *server.accounts.withId(keeper.id);
  Player& model = *server.accounts.withLogin("veteran@local.test");
  const Guild guild = Guild::of(server, player).value();
  std::vector<std::string> faults;
  const auto expect = [&](bool holds, const std::string& what) {
    if (!holds) faults.push_back(what);
  };

  int donations = 0;
  for (const Player* member : guild.members()) donations += guild.donated(*member);
  const auto hall = [](const Json& guild) { return guild.at("_buildings").at(0).get<int>(); };
  expect(keeper.gifts.holds(guild.donated(player)), "donations");
  expect(hall(guild.view()) - hall(richestGuild(server)) == donations, "stones in the hall");
  if (keeper.donates())
    expect(countOf(model, CURRENCY, SPIRIT_STONES) - countOf(player, CURRENCY, SPIRIT_STONES) ==
               guild.donated(player),
           "stones paid");

  const auto wins = [](const Player& one) {
    return one.state().at(CHARACTER_ZONES).at(0).at(ZONE_NODE_COMPLETES).at(NODE).get<int>();
  };
  expect(keeper.wins.holds(wins(player) - wins(model)), "victories");

  const Raid raid(Site(server, guild, RAID));
  const int fee = raid.rules().child("battles").child("battle").attribute("honor").as_int();
  const int raids = (PLENTY - player.state().at(CHARACTER_TOKENS).get<int>()) / fee;
  expect(keeper.raids.holds(raids), "tokens");
  raid.settle();
  const auto letters = actAs(server, player, ServerPlugin::MAIL_DALC, MailDALC::GET_MESSAGES)
                           .at(MESSAGES_LIST)
                           .size();
  expect(letters == (raid.wasCompleted() && raids > 0), "rewards of the raid");

  const Json talk =
      actAs(server, player, ServerPlugin::CHAT_DALC, ChatDALC::LOAD_ONE_TO_ONE_MESSAGES,
            {{CHARACTER_ID, player.id}, {MESSAGE_RECIPIENT, keeper.friendId()}});
  for (const std::string& line : keeper.lines | std::views::reverse | std::views::take(3))
    expect(
        std::ranges::count_if(talk.at(ONE_ON_ONE_MSG_OBJECT),
                              [&](const Json& kept) { return kept.at(CHAT_MESSAGE) == line; }) == 1,
        "chat line " + line);
  return faults;
}

int audit(Server& server, const Crowd& crowd) {
  int faults = 0, lines = 0, bosses = 0;
  double longestWait = 0;
  Tally gifts, wins, raids;
  server.change([&] {
    for (const Ref<Keeper>& keeper : crowd) {
      ++faults;  // counts as a fault if the check itself fails
      for (const std::string& fault : faultsOf(server, *keeper)) {
        std::cout << "player " << keeper->id << ": wrong " << fault << "\n";
        ++faults;
      }
      --faults;
      const Guild guild = Guild::of(server, *server.accounts.withId(keeper->id)).value();
      bosses += guild.leader().id == keeper->id && Raid(Site(server, guild, RAID)).wasCompleted();
      lines += int(keeper->lines.size());
      longestWait = std::max(longestWait, keeper->longestWait);
      for (auto [sum, own] :
           {std::pair(&gifts, keeper->gifts), {&wins, keeper->wins}, {&raids, keeper->raids}})
        *sum = {sum->confirmed + own.confirmed, sum->doubtful + own.doubtful};
    }
  });
  std::cout << "confirmed: " << lines << " lines, " << gifts.confirmed << " donations, "
            << wins.confirmed << " victories, " << raids.confirmed << " raid battles; " << bosses
            << " bosses fell; " << gifts.doubtful + wins.doubtful + raids.doubtful
            << " were cut off; the longest wait was " << std::lround(longestWait) << " ms; "
            << faults << " faults\n";
  return faults || !lines || !gifts.confirmed || !wins.confirmed || !raids.confirmed || !bosses;
}

}  // namespace

int main(int count, char** texts) try {
  const auto argument = [&](int place, int usual) {
    return place < count ? std::stoi(texts[place]) : usual;
  };
  const int players = argument(1, 100) / 2 * 2, kills = argument(2, 5), deeds = argument(3, 1000);
  const auto folder = std::filesystem::temp_directory_path() / ("crowd" + std::to_string(getpid()));
  const Settings settings = Settings::isolated(folder / "accounts.db");

  const Crowd crowd = gather(*make<Server>(settings), players);
  const auto program =
      std::filesystem::read_symlink("/proc/self/exe").parent_path() / "localserver";
  for (int i = 0; i < kills; ++i)
    play(crowd, std::make_unique<Process>(program, settings.database), deeds);
  const int failed = audit(*make<Server>(settings), crowd);
  std::filesystem::remove_all(folder);
  return failed;
} catch (const std::exception& error) {
  std::cerr << "crowd: " << error.what() << "\n";
  return 1;
}
