#include <benchmark/benchmark.h>
#include <filesystem>
#include <unistd.h>

#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Record.h"
#include "tools/Client.h"

namespace {

using namespace localserver;
using namespace EsConstants;

constexpr int GUILD_SIZE = 15;

// A server whose database contains copies of the veteran's account, in guilds of fifteen.
struct Crowd {
  explicit Crowd(int players) {
    server = make<Server>(Settings::isolated(folder / "accounts.db"));
    Json veteran = newPlayer(*server, 0, server->readAccountFile("veteran.json").at("state"));
    std::optional<Guild> guild;
    for (int i = 0; i < players; ++i) {
      Player& player = server->accounts.createWithoutLogin([&](int id) {
        veteran.update({{CHARACTER_ID, id}, {CHARACTER_NAME, "Keeper" + std::to_string(id)}});
        return veteran;
      });
      server->change([&] {
        const std::string name = std::to_string(i / GUILD_SIZE);
        if (i % GUILD_SIZE == 0)
          guild = Guild::found(*server, player, {{GUILD_NAME, name}, {GUILD_INITIALS, name}});
        else if (!guild->isFull())
          guild->admit(player);
      });
    }
    client = make<Client>(*server);
    client->logIn("veteran@local.test");
  }
  ~Crowd() { std::filesystem::remove_all(folder); }

  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("crowd" + std::to_string(getpid()));
  Ref<Server> server;
  Ref<Client> client;
};

// Measures a request and its answer over a real connection. The benchmark's argument is the number
// of other players in the database, which should hardly matter. Both ends run on this thread.
void answerAmong(benchmark::State& state, int dalc, Action action,
                 ServerObject (*request)(int round)) {
  const Crowd crowd(static_cast<int>(state.range(0)));
  int round = 0;
  for (auto _ : state) {
    ++round;
    const ServerObject reply = crowd.client->ask(dalc, action.code, request(round));
    if (errorOf(reply)) state.SkipWithError("the server rejected the request");
  }
}

void pingAmong(benchmark::State& state) {
  answerAmong(state, ServerPlugin::GAME_DALC, GameDALC::IDLE, [](int) { return ServerObject(); });
}

// Saves a different team each time, because the server doesn't write unchanged data.
void saveTeamAmong(benchmark::State& state) {
  answerAmong(state, ServerPlugin::PET_DALC, PetDALC::SAVE_TEAM, [](int round) {
    return ServerObject().setInteger(TEAM_ID, 0).setIntegers(TEAM_PET_UIDS, {1 + round % 2});
  });
}

void findProfileAmong(benchmark::State& state) {
  answerAmong(state, ServerPlugin::CHARACTER_DALC, CharacterDALC::GET_PUBLIC_PROFILE,
              [](int) { return ServerObject().setString(CHARACTER_PLAYER_ID, "k100033"); });
}

void crowds(benchmark::internal::Benchmark* bench) {
  bench->Arg(0)->Arg(3000)->Iterations(2000)->Unit(benchmark::kMillisecond);
}
BENCHMARK(pingAmong)->Apply(crowds);
BENCHMARK(saveTeamAmong)->Apply(crowds);
BENCHMARK(findProfileAmong)->Apply(crowds);

}  // namespace
