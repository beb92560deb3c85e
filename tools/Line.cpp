#include "tools/Line.h"

#include "localserver/Switches.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Errors.h"
#include "runtime/net/Protocol.h"
#include "runtime/net/StandInLine.h"

namespace {

Line* current = nullptr;

void setLag(localserver::Server&, std::istream& words) {
  if (!current) throw std::runtime_error("only a game under a Driver has a line");
  current->lag = localserver::readWord<double>(words);
}

const localserver::Switches switches{{"lag", setLag}};

}  // namespace

Line::Line() {
  current = this;
  standInLine = [this](const ServerConnection& connection, MessageSocket::Events events) {
    return &connection == &ServerPlugin::engine() ? connect(std::move(events)) : events;
  };
}

Line::~Line() {
  current = nullptr;
  standInLine = nullptr;
}

bool Line::busy() const {
  const ServerConnection& game = ServerPlugin::engine();
  return game.busy() && !(broken_ && game.connected());
}

MessageSocket::Events Line::connect(MessageSocket::Events game) {
  travelling_.clear();
  broken_ = false;
  const auto onMessage = [this, game](ServerObject message) {
    const int operation = message.getInteger(Protocol::OPERATION);
    if (operation == Protocol::DONE) return game.message(message);
    if (operation == Protocol::PLUGIN && garble) {
      ServerObject data = message.getObject(Protocol::DATA);
      garble(data);
      message.setObject(Protocol::DATA, data);
    }
    carry([game, message] { game.message(message); });
  };
  const auto onClosed = [this, game] {
    broken_ = true;
    carry(game.closed);
  };
  return {.opened = game.opened, .message = onMessage, .closed = onClosed};
}

void Line::carry(std::function<void()> arrive) {
  if (!ServerPlugin::engine().connected() || (lag <= 0 && travelling_.empty())) return arrive();
  travelling_.push_back({Loop::now() + lag, std::move(arrive)});
  Timer::once(lag, this, [this] { deliver(); });
}

void Line::deliver() {
  while (!travelling_.empty() && travelling_.front().due <= Loop::now()) {
    const auto arrive = std::move(travelling_.front().arrive);
    travelling_.pop_front();
    if (ServerPlugin::engine().connected()) guarded(arrive);  // or the game has hung up meanwhile
  }
}
