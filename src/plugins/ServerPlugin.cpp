/*
 * Keeps one connection to the game server, one timer and a server clock in a single shared state,
 * and offers them through static functions. Requests go straight to the connection, while plugin
 * messages coming back are filtered and handed to the receiver's callbacks. Those callbacks must
 * be set before init(), which hooks them to the connection.
 */
#include "plugins/ServerPlugin.h"

#include <cmath>
#include <optional>

#include "es/EsConstants.h"
#include "runtime/net/Hash.h"

namespace {

struct State {
  Ref<ServerConnection> engine = make<ServerConnection>();
  Ref<Dispatcher> globalTimer = make<Dispatcher>();
  int platform = 0;
  std::string hashSalt;
  bool initialized = false;
  std::optional<double> date;  // server time at the last setDate()
  double dateSetAt = 0;        // value of Loop::now() at the last setDate()
  std::string version;
};

State& state() {
  // Never deleted, so it stays usable while other static objects are destroyed at exit.
  static auto* state = new State;
  return *state;
}

void onPluginMessage(const PluginMessageEvent& event) {
  const bool isForUs = event.plugin == EsPlugins::SERVER_PLUGIN && !event.roomLevel;
  const bool hasReceiver = event.parameters.has(EsConstants::DALC_ID);
  if (isForUs && hasReceiver) ServerPlugin::receiver.handle(event.parameters);
}

}  // namespace

void ServerPlugin::init(int platform, const std::string& hashSalt) {
  state().platform = platform;
  state().hashSalt = hashSalt;
  // A repeated call still replaces the platform and salt, but must not add the listeners and the
  // timer a second time.
  if (state().initialized) return;  // tests call init() more than once

  state().initialized = true;
  engine().on(event::pluginMessage, nullptr,
              [](PluginMessageEvent& event) { onPluginMessage(event); });
  // This passes the pointer's current value, so forgetRequests must be set by now. In contrast,
  // handle is looked up for each message.
  engine().on(event::connectionClosed, nullptr, receiver.forgetRequests);
  Timer::every(1000, nullptr, [] { globalTimer().dispatch(event::timer); });
}

void ServerPlugin::connect(const std::string& settingsAddress) {
  receiver.forgetRequests();  // they won't be answered on the new connection
  engine().connect(settingsAddress);
}

void ServerPlugin::login(const std::string& userName) {
  // Each of the user's variables is an object. This one contains a value of the same name.
  constexpr std::string_view key = EsConstants::USER_PLATFORM;
  const ServerObject platform = ServerObject().setInteger(key, state().platform);
  engine().login(userName, ServerObject().setObject(key, platform));
}

void ServerPlugin::send(const ServerObject& request) {
  engine().sendToPlugin(std::string(EsPlugins::SERVER_PLUGIN), request);
}

void ServerPlugin::disconnect() {
  // Read this before close(), which would otherwise hide whether there was a connection to end.
  const bool connected = engine().connected();
  engine().close();
  if (!connected) engine().dispatch(event::unreachable);
}

void ServerPlugin::timeOut() {
  engine().dispatch(event::silence);
  // The last message needs the connection, so it goes out before disconnect() closes it.
  receiver.sendDisconnect();
  disconnect();
}

double ServerPlugin::getDate() {
  if (!state().date) return std::floor(Loop::wallClock());

  // For example, with a date of 5000 set when now() was 200, a call at 950.7 returns 5000 +
  // floor(750.7) = 5750.
  const double passed = Loop::now() - state().dateSetAt;
  return *state().date + std::floor(passed);
}

void ServerPlugin::setDate(double date, const std::string& version) {
  state().date = date;
  state().dateSetAt = Loop::now();
  state().version = version;
}

const std::string& ServerPlugin::getVersion() { return state().version; }

Dispatcher& ServerPlugin::globalTimer() { return *state().globalTimer; }

std::string ServerPlugin::generateHash(const std::string& text) {
  return md5(text + state().hashSalt);
}

const Room* ServerPlugin::getRoom(int zoneId, int roomId) { return engine().room(zoneId, roomId); }
void ServerPlugin::leaveRoom(int zoneId, int roomId) { engine().leaveRoom(zoneId, roomId); }
ServerConnection& ServerPlugin::engine() { return *state().engine; }
