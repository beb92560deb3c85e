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

constexpr int GUILD_SIZE = 10;
static_assert(GUILD_SIZE % 2 == 0);  // then all leaders have even ids, see makeNextIdEven()
constexpr int PLENTY = 100'000;      // energy and tokens that last for the whole run
constexpr int RAID = 1, NODE = 1;
constexpr double TIMEOUT = 120'000;  // milliseconds for each run of the server

// Counts a player's actions of one kind.
struct Tally {
  int confirmed = 0;
  int doubtful = 0;  // actions for which the server was killed before it answered

  // True if the database may contain this number of actions.
  bool allows(int count) const { return count >= confirmed && count <= confirmed + doubtful; }

  Tally& operator+=(const Tally& other) {
    confirmed += other.confirmed;
    doubtful += other.doubtful;
    return *this;
  }
};

// Runs the server in its own process, which is killed by the destructor.
class Process {
 public:
  Process(const std::filesystem::path& program, const std::string& database) {
    int pipeEnds[2];
    if (pipe(pipeEnds) != 0) throw std::runtime_error("no pipe");
    const auto [readEnd, writeEnd] = pipeEnds;

    pid_ = fork();
    if (pid_ < 0) throw std::runtime_error("no process");
    if (pid_ == 0) becomeServer(program, database, writeEnd);

    close(writeEnd);
    output_ = fdopen(readEnd, "r");
    int contentPort = 0;
    if (fscanf(output_, "ready %*d %d", &contentPort) != 1) throw std::runtime_error("no server");
    address = "http://127.0.0.1:" + std::to_string(contentPort) + "/ServerWeb.xml";
  }

  ~Process() {
    kill(pid_, SIGKILL);
    waitpid(pid_, nullptr, 0);
    fclose(output_);
  }

  std::string address;

 private:
  // Replaces the child process with the server, which chooses free ports and prints them.
  [[noreturn]] static void becomeServer(const std::filesystem::path& program,
                                        const std::string& database, int output) {
    dup2(output, STDOUT_FILENO);
    execl(program.c_str(), "localserver", "--database", database.c_str(), "--game-port", "0",
          "--content-port", "0", nullptr);
    _exit(1);
  }

  pid_t pid_;
  FILE* output_;
};

// True if the message is a successful reply to this request, or a push of this kind.
bool isSuccess(const ServerObject& message, const DALCAction& action) {
  return message.getInteger(DALC_ID) == action.dalc &&
         message.getInteger(ACTION_TYPE) == action.code && !message.has(ACTION_ERROR);
}

// A player who sends the next request as soon as the last one has been answered. Half of the
// players donate and the others fight, because loot from battles would make it impossible to check
// the donations.
class Keeper : public Object {
 public:
  Keeper(const Player& player, std::string password, int hallLevel)
      : id(player.id), password_(std::move(password)), hallLevel_(hallLevel) {}

  static std::string loginOf(int id) { return "crowd" + std::to_string(id) + "@local.test"; }

  bool donates() const { return id % 2 == 1; }
  // Each player with an even id is friends with the next player.
  int friendId() const { return id % 2 == 0 ? id + 1 : id - 1; }
  // Returns the number of actions that the server has confirmed.
  int deeds() const {
    return int(lines.size()) + gifts.confirmed + wins.confirmed + raids.confirmed;
  }
  bool isIn() const { return entered_; }

  void connect(const std::string& address) {
    connection_ = make<ServerConnection>();
    connection_->on(event::connectionResponse, this, [this] { connection_->login("Login", {}); });
    connection_->on(event::loginResponse, this, [this] {
      ask(CharacterDALC::LOGIN_EMAIL,
          {{CHARACTER_EMAIL, loginOf(id)}, {CHARACTER_PASSWORD, password_}});
    });
    connection_->on(event::pluginMessage, this, [this](PluginMessageEvent& event) {
      if (event.roomLevel)
        hearBattle(event.parameters);
      else
        hear(event.parameters);
    });
    connection_->connect(address);
  }

  // Sends the next request, unless the last one is still pending.
  void goOn() {
    if (!entered_ || !connection_->connected() || connection_->busy()) return;

    longestWait = std::max(longestWait, Loop::now() - askedAt_);
    askedAt_ = Loop::now();

    if (isInBattle())
      continueBattle();
    else
      startNextDeed();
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
  double longestWait = 0;          // milliseconds

 private:
  void ask(const DALCAction& action, Json request) {
    request.update({{DALC_ID, action.dalc}, {ACTION_TYPE, action.code}});
    connection_->sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), toServerObject(request));
  }

  // Chats in every third turn.
  void startNextDeed() {
    asked_ = nullptr;
    ++turn_;
    const int step = turn_ % 3;
    if (step == 0)
      chat();
    else if (donates())
      donate();
    else if (step == 1)
      enterNode();
    else
      enterRaid();
  }

  void chat() {
    const int uniqueNumber = id * PLENTY + turn_;
    ask(ChatDALC::ONE_TO_ONE_MESSAGE,
        {{CHARACTER_ID, friendId()}, {CHAT_MESSAGE, std::to_string(uniqueNumber)}});
  }

  void donate() {
    asked_ = &gifts;
    ask(GuildDALC::UPGRADE_BUILDING, {{GUILD_BUILDING_TYPE, 0},
                                      {GUILD_BUILDING_LEVEL, hallLevel_},
                                      {GUILD_BUILDING_RESOURCES, 1}});
  }

  void enterNode() {
    asked_ = &wins;
    ask(GameDALC::NODE_BATTLE, {{ZONE_ID, 1}, {ZONE_DIFFICULTY, 0}, {ZONE_NODE_ID, NODE}});
  }

  // The first request summons the raid if the player is the leader, or joins it if it has begun.
  void enterRaid() {
    asked_ = &raids;
    ask(GuildRaidDALC::RAID_SUMMON, {{GUILD_ZONE_RAID_ID, RAID}});
    ask(GameDALC::RAID_BATTLE, {{GUILD_ZONE_RAID_ID, RAID}, {GUILD_RAID_BATTLE_NODEID, 0}});
  }

  bool isInBattle() const { return room_.id != 0; }

  void continueBattle() {
    if (battleIsOver_) {
      connection_->leaveRoom(room_.zoneId, room_.id);
      room_ = {};
    } else {
      connection_->sendToRoom(room_, std::string(EsPlugins::BATTLE_PLUGIN),
                              ServerObject().setInteger(ACTION_TYPE, BattleAction::AUTO_PLAY));
    }
  }

  // Counts the pending action as confirmed if it is of this kind.
  void confirm(Tally& tally) {
    if (asked_ != &tally) return;
    ++tally.confirmed;
    asked_ = nullptr;
  }

  void hear(const ServerObject& message) {
    if (isSuccess(message, CharacterDALC::LOGIN_EMAIL)) entered_ = true;
    if (isSuccess(message, GuildDALC::UPGRADE_BUILDING)) confirm(gifts);
    if (isSuccess(message, GameDALC::RAID_BATTLE)) confirm(raids);
    if (isSuccess(message, GameDALC::ENTER_BATTLE)) {
      room_ = {message.getInteger(ROOM_ZONE_ID), message.getInteger(ROOM_ID), {}};
      battleIsOver_ = false;
    }
    // The friend's messages arrive in the same way.
    if (isSuccess(message, ChatDALC::ONE_TO_ONE_MESSAGE) && message.getInteger(CHARACTER_ID) == id)
      lines.push_back(message.getString(CHAT_MESSAGE));
  }

  void hearBattle(const ServerObject& message) {
    if (!message.has(MESSAGE_LIST)) return;
    for (const ServerObject& action : message.getObjects(MESSAGE_LIST)) {
      const int type = action.getInteger(ACTION_TYPE);
      if (type == BattleAction::RESULTS) confirm(wins);
      if (type == BattleAction::COMPLETE) battleIsOver_ = true;
    }
  }

  const std::string password_;
  const int hallLevel_;
  Ref<ServerConnection> connection_;
  Room room_;                  // the current battle, if any
  Tally* asked_ = nullptr;     // counts the pending action, null if it isn't counted
  double askedAt_ = INFINITY;  // infinite before the first request to each server
  int turn_ = 0;
  bool entered_ = false, battleIsOver_ = false;
};

using Crowd = std::vector<Ref<Keeper>>;

// Returns the initial state of the crowd's guilds, except for their names.
const Json& richestGuild(Server& server) {
  static const Json state = server.readAccountFile("guilds.json").back().at("state");
  return state;
}

Guild foundGuild(Server& server, Player& leader) {
  Json state = richestGuild(server);
  state[GUILD_NAME] = state[GUILD_INITIALS] = std::to_string(leader.id);
  return Guild::found(server, leader, state);
}

// Makes the player a friend of their partner. Does nothing for the first one of each pair, because
// the partner doesn't exist yet.
void befriend(Server& server, const Keeper& keeper) {
  const bool partnerExists = keeper.friendId() < keeper.id;
  if (!partnerExists) return;
  server.control("friends " + Keeper::loginOf(keeper.id) + " " +
                 Keeper::loginOf(keeper.friendId()));
}

// Creates another player if the next id would be odd. Then all leaders of the crowd's guilds have
// even ids and fight, which is necessary because only they may summon raids.
void makeNextIdEven(Server& server, const Accounts::MakeState& createState) {
  const bool nextIdIsOdd = server.accounts.players.size() % 2 == 0;
  if (nextIdIsOdd) server.accounts.createWithoutLogin(createState);
}

// Returns the state of a new player, who is like the veteran but has plenty of energy and tokens.
Json stateOf(Server& server, int id) {
  static const Json veteran = server.readAccountFile("veteran.json").at("state");
  Json state = veteran;
  state.update({{CHARACTER_ENERGY, PLENTY},
                {CHARACTER_TOKENS, PLENTY},
                {CHARACTER_NAME, "Crowd" + std::to_string(id)}});
  return newPlayer(server, id, state);
}

// Creates the players, their friendships and their guilds.
Crowd gather(Server& server, int count) {
  const auto createState = [&](int id) { return stateOf(server, id); };
  makeNextIdEven(server, createState);

  const std::string password = md5("pets" + server.settings.hashSalt);
  const int hallLevel = richestGuild(server).at(GUILD_HALL_LEVEL);
  Crowd crowd;
  std::optional<Guild> guild;
  for (int i = 0; i < count; ++i) {
    const int id = int(server.accounts.players.size()) + 1;
    Player& player = server.accounts.create(Keeper::loginOf(id), password, createState);
    server.change([&] {
      if (i % GUILD_SIZE == 0)
        guild = foundGuild(server, player);
      else
        guild->admit(player);
    });

    crowd.push_back(make<Keeper>(player, password, hallLevel));
    befriend(server, *crowd.back());
  }
  return crowd;
}

int deedsOf(const Crowd& crowd) {
  int sum = 0;
  for (const Ref<Keeper>& keeper : crowd) sum += keeper->deeds();
  return sum;
}

// Receives the messages for all players during one run of the server.
class Receiver {
 public:
  void receive() {
    Network::wait(1);
    time_.catchUp();
  }
  // Does the same while the server is running. Throws an exception when the run takes too long.
  void receiveInTime() {
    if (Loop::now() > end_) throw std::runtime_error("the server has stopped answering");
    receive();
  }

 private:
  RealTime time_;
  const double end_ = Loop::now() + TIMEOUT;
};

void logIn(const Crowd& crowd, const std::string& address, Receiver& receiver) {
  for (const Ref<Keeper>& keeper : crowd) keeper->connect(address);
  while (!std::ranges::all_of(crowd, &Keeper::isIn)) receiver.receiveInTime();
}

// Lets all players act until the server has confirmed this many more actions.
void act(const Crowd& crowd, int deeds, Receiver& receiver) {
  const int goal = deedsOf(crowd) + deeds;
  while (deedsOf(crowd) < goal) {
    receiver.receiveInTime();
    std::ranges::for_each(crowd, &Keeper::goOn);
  }
}

// Receives the replies that the server sent before it was killed.
void receiveRest(Receiver& receiver) {
  const double end = Loop::now() + 200;
  while (Loop::now() <= end) receiver.receive();
}

// Starts a server and plays until it has confirmed this many more actions. Then kills it while
// requests from all players are pending.
void playUntilKilled(const Crowd& crowd, const std::filesystem::path& program,
                     const std::string& database, int deeds) {
  auto server = std::make_unique<Process>(program, database);
  Receiver receiver;
  logIn(crowd, server->address, receiver);
  act(crowd, deeds, receiver);

  server.reset();  // kills it
  receiveRest(receiver);
  std::ranges::for_each(crowd, &Keeper::serverIsGone);
}

// Compares a player's part of the database with the actions that the server has confirmed.
class Inspection {
 public:
  Inspection(Server& server, const Keeper& keeper)
      : server_(server),
        keeper_(keeper),
        player_(*server.accounts.withId(keeper.id)),
        model_(*server.accounts.withLogin("veteran@local.test")),
        guild_(Guild::of(server, player_).value()) {}

  // Returns the names of all values that are wrong.
  std::vector<std::string> findFaults() {
    checkDonations();
    checkVictories();
    checkRaids();
    checkChat();
    return std::move(faults_);
  }

 private:
  void expect(bool holds, const std::string& what) {
    if (!holds) faults_.push_back(what);
  }

  void checkDonations() {
    const int donated = guild_.donated(player_);
    expect(keeper_.gifts.allows(donated), "donations");

    int donatedByAll = 0;
    for (const Player* member : guild_.members()) donatedByAll += guild_.donated(*member);
    const int stonesInHall = stonesIn(guild_.view()) - stonesIn(richestGuild(server_));
    expect(stonesInHall == donatedByAll, "stones in the hall");

    if (!keeper_.donates()) return;  // the others win stones in battles
    const int paid =
        countOf(model_, CURRENCY, SPIRIT_STONES) - countOf(player_, CURRENCY, SPIRIT_STONES);
    expect(paid == donated, "stones paid");
  }

  static int stonesIn(const Json& guild) { return guild.at("_buildings").at(0).get<int>(); }

  void checkVictories() {
    expect(keeper_.wins.allows(victoriesOf(player_) - victoriesOf(model_)), "victories");
  }

  static int victoriesOf(const Player& player) {
    const Json& zone = player.state().at(CHARACTER_ZONES).at(0);
    return zone.at(ZONE_NODE_COMPLETES).at(NODE).get<int>();
  }

  void checkRaids() {
    Raid raid(Site(server_, guild_, RAID));
    const int fee = raid.rules().child("battles").child("battle").attribute("honor").as_int();
    const int spent = PLENTY - player_.state().at(CHARACTER_TOKENS).get<int>();
    const int battles = spent / fee;
    expect(keeper_.raids.allows(battles), "tokens");

    raid.settle();  // sends the rewards
    const bool earnedReward = raid.wasCompleted() && battles > 0;
    const std::size_t expectedLetters = earnedReward ? 1 : 0;
    const Json mail = actAs(server_, player_, ServerPlugin::MAIL_DALC, MailDALC::GET_MESSAGES);
    expect(mail.at(MESSAGES_LIST).size() == expectedLetters, "rewards of the raid");
  }

  // Checks the last three messages only, because the server doesn't keep all of them.
  void checkChat() {
    const Json reply =
        actAs(server_, player_, ServerPlugin::CHAT_DALC, ChatDALC::LOAD_ONE_TO_ONE_MESSAGES,
              {{CHARACTER_ID, player_.id}, {MESSAGE_RECIPIENT, keeper_.friendId()}});
    const Json& kept = reply.at(ONE_ON_ONE_MSG_OBJECT);
    for (const std::string& line : keeper_.lines | std::views::reverse | std::views::take(3)) {
      const auto isLine = [&](const Json& message) { return message.at(CHAT_MESSAGE) == line; };
      expect(std::ranges::count_if(kept, isLine) == 1, "chat line " + line);
    }
  }

  Server& server_;
  const Keeper& keeper_;
  Player& player_;
  Player& model_;  // the account whose state all players started with
  const Guild guild_;
  std::vector<std::string> faults_;
};

// Returns the number of faults in a player's part of the database, and prints them.
int printFaults(Server& server, const Keeper& keeper) {
  const std::vector<std::string> faults = Inspection(server, keeper).findFaults();
  for (const std::string& fault : faults)
    std::cout << "player " << keeper.id << ": wrong " << fault << "\n";
  return int(faults.size());
}

// True if the player leads a guild that has defeated the boss of its raid.
bool ledVictoriousRaid(Server& server, const Keeper& keeper) {
  const Guild guild = Guild::of(server, *server.accounts.withId(keeper.id)).value();
  return guild.leader().id == keeper.id && Raid(Site(server, guild, RAID)).wasCompleted();
}

// What was found in the database.
struct Findings {
  int faults = 0;
  int bosses = 0;  // defeated bosses of raids
};

Findings inspect(Server& server, const Crowd& crowd) {
  Findings found;
  bool finished = false;
  server.change([&] {
    for (const Ref<Keeper>& keeper : crowd) {
      found.faults += printFaults(server, *keeper);
      if (ledVictoriousRaid(server, *keeper)) ++found.bosses;
    }
    finished = true;
  });
  // If a check throws, change() catches the exception.
  if (!finished) ++found.faults;
  return found;
}

// What all players have done together.
struct Totals {
  explicit Totals(const Crowd& crowd) {
    for (const Ref<Keeper>& keeper : crowd) {
      lines += keeper->lines.size();
      gifts += keeper->gifts;
      wins += keeper->wins;
      raids += keeper->raids;
      longestWait = std::max(longestWait, keeper->longestWait);
    }
  }

  std::size_t lines = 0;
  Tally gifts, wins, raids;
  double longestWait = 0;  // milliseconds
};

void print(const Totals& totals, const Findings& found) {
  const int doubtful = totals.gifts.doubtful + totals.wins.doubtful + totals.raids.doubtful;
  std::cout << "confirmed: " << totals.lines << " lines, " << totals.gifts.confirmed
            << " donations, " << totals.wins.confirmed << " victories, " << totals.raids.confirmed
            << " raid battles; " << found.bosses << " bosses fell; " << doubtful
            << " were cut off; the longest wait was " << std::lround(totals.longestWait) << " ms; "
            << found.faults << " faults\n";
}

// Prints the results. Returns true if the database is correct and contains actions of every kind.
bool audit(Server& server, const Crowd& crowd) {
  const Findings found = inspect(server, crowd);
  const Totals totals(crowd);
  print(totals, found);

  const bool didEverything = totals.lines > 0 && totals.gifts.confirmed > 0 &&
                             totals.wins.confirmed > 0 && totals.raids.confirmed > 0 &&
                             found.bosses > 0;
  return found.faults == 0 && didEverything;
}

// A folder that is deleted at the end of the program.
struct TemporaryFolder {
  const std::filesystem::path path =
      std::filesystem::temp_directory_path() / ("crowd" + std::to_string(getpid()));
  ~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
  }
};

}  // namespace

int main(int count, char** texts) try {
  const auto argument = [&](int index, int defaultValue) {
    return index < count ? std::stoi(texts[index]) : defaultValue;
  };
  const int players = argument(1, 100) / 2 * 2;  // an even number, because friends come in pairs
  const int kills = argument(2, 5);              // how often the server is killed
  const int deeds = argument(3, 1000);           // actions that it confirms before each kill

  const TemporaryFolder folder;
  const Settings settings = Settings::isolated(folder.path / "accounts.db");
  const auto program =
      std::filesystem::read_symlink("/proc/self/exe").parent_path() / "localserver";

  const Crowd crowd = gather(*make<Server>(settings), players);
  for (int i = 0; i < kills; ++i) playUntilKilled(crowd, program, settings.database, deeds);
  const bool passed = audit(*make<Server>(settings), crowd);
  return passed ? 0 : 1;
} catch (const std::exception& error) {
  std::cerr << "crowd: " << error.what() << "\n";
  return 1;
}
