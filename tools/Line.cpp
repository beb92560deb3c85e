/*
 * Sits between the server connection and the game's message callbacks, so that messages can reach
 * the game late or damaged. The constructor installs a hook that wraps the callbacks of the game's
 * connection. From then on, incoming messages are counted, perhaps damaged, and delivered at once
 * or queued until a timer fires. The switches find the live object through one shared pointer.
 */
#include "tools/Line.h"

#include <iostream>

#include "localserver/Switches.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Errors.h"
#include "runtime/net/InterceptEvents.h"
#include "runtime/net/Protocol.h"

using namespace localserver;

namespace {

Line* current = nullptr;

Line& line() {
  if (!current) throw std::runtime_error("this switch needs a game that is run by a Driver");
  return *current;
}

void setLag(Server&, std::istream& words) { line().lag = readWord<double>(words); }

void setGarbler(Server&, std::istream& words) {
  const auto seed = readWord<unsigned>(words), oneIn = readWord<unsigned>(words);
  // Using the switch again restarts the random sequence from the given seed.
  line().garbler.reset();
  if (oneIn) line().garbler = Garbler(seed, oneIn);
}

const Switches switches{{"lag", setLag}, {"garble", setGarbler}};

}  // namespace

Line::Line() {
  current = this;
  interceptEvents = [this](const ServerConnection& connection, MessageSocket::Events events) {
    return &connection == &ServerPlugin::engine() ? connect(std::move(events)) : events;
  };
}

Line::~Line() {
  current = nullptr;
  interceptEvents = nullptr;
}

bool Line::busy() const {
  const ServerConnection& game = ServerPlugin::engine();
  if (!game.connected()) return game.busy();
  // After a drop, unanswered requests no longer count. Otherwise, with 5 sent and 4 finished, this
  // would stay true.
  return !broken_ && game.sent() > handled_;
}

// Returns callbacks that delay and damage messages before they pass them on to the game.
MessageSocket::Events Line::connect(MessageSocket::Events game) {
  travelling_.clear();
  broken_ = false;
  handled_ = 0;
  const auto onMessage = [this, game](ServerObject message) {
    const int operation = message.getInteger(Protocol::OPERATION);
    // Counted on arrival, before the lag, so a reply that is still travelling doesn't keep busy()
    // true.
    if (operation == Protocol::DONE) ++handled_;
    if (operation == Protocol::PLUGIN && garbler) damage(message);
    carry([game, message] { game.message(message); });
  };
  const auto onClosed = [this, game] {
    broken_ = true;
    carry(game.closed);
  };
  return {.opened = game.opened, .message = onMessage, .closed = onClosed};
}

void Line::damage(ServerObject& message) {
  ServerObject data = message.getObject(Protocol::DATA);
  const std::string description = garbler->garble(data);
  if (!description.empty()) std::cout << "# garbled " << description << std::endl;
  message.setObject(Protocol::DATA, data);
}

// Passes a message on to the game, after the lag. `arrive` delivers it.
void Line::carry(std::function<void()> arrive) {
  // Earlier messages that are still travelling have to arrive first, even if the lag is over.
  const bool mustWait = lag > 0 || !travelling_.empty();
  if (!ServerPlugin::engine().connected() || !mustWait) return arrive();
  // If the lag falls from 500 to 0, a message due at 1500 can be followed by one due at 1200. The
  // later one waits behind it, and both arrive at 1500.
  travelling_.push_back({Loop::now() + lag, std::move(arrive)});
  Timer::once(lag, this, [this] { deliver(); });
}

void Line::deliver() {
  while (!travelling_.empty() && travelling_.front().due <= Loop::now()) {
    // Taken out of the queue before the call, because the callback may itself change the queue.
    const auto arrive = std::move(travelling_.front().arrive);
    travelling_.pop_front();
    if (ServerPlugin::engine().connected()) guarded(arrive);  // the game may have disconnected
  }
}
