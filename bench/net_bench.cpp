#include <benchmark/benchmark.h>

#include "dalcs/GameDALC.h"
#include "runtime/core/Loop.h"
#include "runtime/net/MessageSocket.h"

namespace {

// Returns the record of a player with 500 pets and 2,000 items.
ServerObject::Bytes record() {
  std::vector<ServerObject> pets, items;
  for (int i = 0; i < 500; ++i) {
    ServerObject pet;
    for (const char* key : {"pet0", "pet1", "pet2", "pet8", "pet9", "pet11", "pet12", "pet13",
                            "pet14", "pet15", "pet16", "pet17", "pet25"})
      pet.setInteger(key, i * 37);
    pet.setInteger("pet3", i).setString("pet4", "").setIntegers("pet5", {1, 2, 3});
    pets.push_back(pet.setIntegers("pet23", {i, 0, 0, 0, 0, 0, 0}));
  }
  for (int i = 0; i < 2000; ++i)
    items.push_back(
        ServerObject().setInteger("ite1", i).setInteger("ite2", 4).setInteger("ite3", 9));
  ServerObject::Bytes bytes;
  ServerObject().setObjects("cha12", pets).setObjects("cha19", items).write(bytes);
  return bytes;
}

void readRecord(benchmark::State& state) {
  const ServerObject::Bytes bytes = record();
  for (auto _ : state) benchmark::DoNotOptimize(ServerObject::read(bytes));
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * bytes.size()));
}
BENCHMARK(readRecord)->Unit(benchmark::kMillisecond);

// Sends messages from the server to the listeners of a data-access class, over a real connection.
// Both ends run on this thread.
void sendSmallMessages(benchmark::State& state) {
  using asio::ip::tcp;
  int received = 0;
  const auto listener = make<Dispatcher>();
  GameDALC::on(GameDALCEvent::NOTIFICATION, listener,
               [&](DALCEvent& event) { received += event.esob.getInteger("cha0"); });
  const auto server = make<MessageSocket>(MessageSocket::Events{}, 1000);
  const auto client =
      make<MessageSocket>(MessageSocket::Events{.message =
                                                    [](const ServerObject& message) {
                                                      GameDALC::parse(message.getObject("data"));
                                                    }},
                          1000);
  tcp::acceptor acceptor(Network::context(), {asio::ip::address_v4::loopback(), 0});
  acceptor.async_accept(
      [&](const asio::error_code&, tcp::socket socket) { server->open(std::move(socket)); });
  client->open("127.0.0.1", acceptor.local_endpoint().port());

  constexpr int ROUND = 1000;
  for (auto _ : state) {
    received = 0;
    for (int i = 0; i < ROUND; ++i) {
      server->send(ServerObject()
                       .setInteger("op", 2)
                       .setString("plugin", "ServerPlugin")
                       .setObject("data", ServerObject()
                                              .setInteger("cha0", 1)
                                              .setString("not1", "Hello")
                                              .setInteger("act0", 2)
                                              .setInteger("dal0", 1)));
    }
    while (received < ROUND) Loop::phases().dispatch(event::input);
  }
  state.SetItemsProcessed(state.iterations() * ROUND);
  client->close();
  server->close();
}
BENCHMARK(sendSmallMessages)->Unit(benchmark::kMillisecond);

}  // namespace
