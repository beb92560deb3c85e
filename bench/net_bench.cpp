/*
 * Measures two costs of the network code: decoding one large player record, and passing many small
 * messages through a pair of sockets to a listener. The first works purely in memory on bytes that
 * are encoded once. The second connects two MessageSockets over the loopback interface, and the
 * client hands what it receives to GameDALC, whose listener counts it.
 */
#include <benchmark/benchmark.h>

#include "dalcs/GameDALC.h"
#include "runtime/core/Loop.h"
#include "runtime/net/MessageSocket.h"
#include "runtime/net/Protocol.h"

namespace {

using namespace EsConstants;

// Returns the record of a player with 500 pets and 2,000 items.
ServerObject::Bytes record() {
  std::vector<ServerObject> pets, items;
  for (int i = 0; i < 500; ++i) {
    ServerObject pet;
    for (const auto key : {PET_ID, PET_LEVEL, PET_EXP, PET_SKIN, PET_RANK, PET_ATTACK_BONUS,
                           PET_MAGIC_BONUS, PET_ARMOR_BONUS, PET_RESIST_BONUS, PET_HEALTH_BONUS,
                           PET_LUCK_BONUS, PET_FUSION, PET_TRAINING})
      pet.setInteger(key, i * 37);  // values of different lengths
    // The uid equals the loop index, and the first equipment slot repeats it, so these values
    // differ between pets too.
    pet.setInteger(PET_UID, i)
        .setString(PET_NAME, "")
        .setIntegers(PET_SKILL_SLOTS, {1, 2, 3})
        .setIntegers(PET_EQUIPMENT_UIDS, {i, 0, 0, 0, 0, 0, 0});
    pets.push_back(pet);
  }
  for (int i = 0; i < 2000; ++i)
    items.push_back(
        ServerObject().setInteger(ITEM_ID, i).setInteger(ITEM_TYPE, 4).setInteger(ITEM_QTY, 9));

  ServerObject::Bytes bytes;
  ServerObject()
      .setObjects(CHARACTER_PETS, pets)
      .setObjects(CHARACTER_INVENTORY_ITEMS, items)
      .write(bytes);
  return bytes;
}

void readRecord(benchmark::State& state) {
  // Encoding happens before the loop, so only decoding is timed. The size of these bytes also
  // gives the throughput below.
  const ServerObject::Bytes bytes = record();
  for (auto _ : state) benchmark::DoNotOptimize(ServerObject::read(bytes));
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * bytes.size()));
}
BENCHMARK(readRecord)->Unit(benchmark::kMillisecond);

// Returns a message as the server sends it, with the text "Hello".
ServerObject greeting() {
  // The outer object is the envelope, and the object under DATA is the part that handleMessage()
  // passes on.
  return ServerObject()
      .setInteger(Protocol::OPERATION, Protocol::PLUGIN)
      .setString(Protocol::PLUGIN_NAME, "ServerPlugin")
      .setObject(Protocol::DATA, ServerObject()
                                     .setInteger(CHARACTER_ID, 1)
                                     .setString(NOTIFICATION_DATA, "Hello")
                                     .setInteger(ACTION_TYPE, GameDALC::NOTIFICATION.code)
                                     .setInteger(DALC_ID, ServerPlugin::GAME_DALC));
}

void handleMessage(const ServerObject& message) {
  GameDALC::parse(message.getObject(Protocol::DATA));
}

// Sends messages from the server to the listeners of a data-access class, over a real connection.
// Both ends run on this thread.
void sendSmallMessages(benchmark::State& state) {
  using asio::ip::tcp;
  // The listener's lambda refers to this counter, which is reset for each round.
  int received = 0;
  const auto listener = make<Dispatcher>();
  GameDALC::on(GameDALCEvent::NOTIFICATION, listener, [&](DALCEvent&) { ++received; });

  constexpr double TIMEOUT = 1000;  // milliseconds
  const auto server = make<MessageSocket>(MessageSocket::Events{}, TIMEOUT);
  const auto client = make<MessageSocket>(MessageSocket::Events{.message = handleMessage}, TIMEOUT);
  // Port 0 lets the system choose a free port, which the client then reads from the acceptor.
  tcp::acceptor acceptor(Network::context(), {asio::ip::address_v4::loopback(), 0});
  // This returns at once. Waiting for the connection here would block the thread that must also
  // open the client's end.
  acceptor.async_accept(
      [&](const asio::error_code&, tcp::socket socket) { server->open(std::move(socket)); });
  client->open("127.0.0.1", acceptor.local_endpoint().port());

  constexpr int ROUND = 1000;
  for (auto _ : state) {
    received = 0;
    // A whole round is sent before input is dispatched, and it ends only when the listener has
    // counted every message. The time therefore covers building, sending, receiving and parsing.
    for (int i = 0; i < ROUND; ++i) server->send(greeting());
    while (received < ROUND) Loop::phases().dispatch(event::input);
  }
  // One iteration is 1,000 messages, so 10 iterations count as 10,000 items.
  state.SetItemsProcessed(state.iterations() * ROUND);
  client->close();
  server->close();
}
BENCHMARK(sendSmallMessages)->Unit(benchmark::kMillisecond);

}  // namespace
