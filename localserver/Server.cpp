#include "localserver/Server.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <set>
#include <sstream>

#include "es/EsConstants.h"
#include "localserver/Switches.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Quests.h"
#include "localserver/game/Record.h"
#include "model/error/ErrorCode.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Flaws.h"
#include "runtime/core/Loop.h"
#include "runtime/net/Hash.h"
#include "runtime/net/Protocol.h"

namespace localserver {

using namespace EsConstants;
using asio::ip::tcp;

namespace {

constexpr std::size_t MAX_FRAME = 8 * 1024 * 1024;
constexpr int STAFF_LOGIN = 1;  // the one request of ADMIN_DALC that needs no staff log-in

std::vector<Answers::Row>& answerTable() {
  static auto* table = new std::vector<Answers::Row>;
  return *table;
}

std::string connectionFile(int port) {
  return "<server host=\"127.0.0.1\" port=\"" + std::to_string(port) + "\"/>\n";
}

}  // namespace

Answers::Answers(std::initializer_list<Row> rows) {
  for (const Row& row : rows) {
    if (find(row.dalc, row.action)) throw std::logic_error("two answers to one request");
    answerTable().push_back(row);
  }
}

const Answers::Row* Answers::find(int dalc, int action) {
  for (const Row& row : answerTable()) {
    if (row.dalc == dalc && row.action == action) return &row;
  }
  return nullptr;
}

Settings Settings::read(const std::string& folder) {
  std::ifstream file(folder + "/settings.json");
  const Json json = Json::parse(file);
  return {.folder = folder,
          .database = folder + "/" + json.at("database").get<std::string>(),
          .gamePort = json.at("gamePort"),
          .contentPort = json.at("contentPort"),
          .hashSalt = json.at("hashSalt"),
          .adminPassword = json.at("adminPassword"),
          .storeKey = json.at("storeKey"),
          .analyticsGameKey = json.at("analyticsGameKey"),
          .analyticsSecretKey = json.at("analyticsSecretKey")};
}

// Rooms

std::vector<std::string> GameRoom::userNames() const {
  std::vector<std::string> names;
  for (const Session* session : sessions)
    names.push_back(session->player->state.at(CHARACTER_USERNAME));
  return names;
}

void GameRoom::enter(Session& session) {
  sessions.push_back(&session);
  for (Session* present : sessions) {
    present->socket_->send(ServerObject()
                               .setInteger(Protocol::OPERATION, Protocol::ROOM_IN)
                               .setInteger(Protocol::ZONE, zone)
                               .setInteger(Protocol::ROOM, id)
                               .setStrings(Protocol::USERS, userNames()));
  }
}

void GameRoom::leave(Session& session) {
  if (std::erase(sessions, &session) == 0) return;
  session.socket_->send(ServerObject()
                            .setInteger(Protocol::OPERATION, Protocol::LEAVE)
                            .setInteger(Protocol::ZONE, zone)
                            .setInteger(Protocol::ROOM, id));
  auto& rooms = session.server.rooms;
  if (sessions.empty()) std::erase(rooms, this);
}

void GameRoom::send(const Json& message) {
  for (Session* session : std::vector(sessions))
    session->send(std::string(EsPlugins::BATTLE_PLUGIN), toServerObject(message), this);
}

// Sessions

Session::Session(Server& server, tcp::socket socket)
    : server(server),
      socket_(make<MessageSocket>(
          MessageSocket::Events{
              .message = [this](const ServerObject& message) { onMessage(message); },
              .closed = [this] { close(); }},
          MAX_FRAME)) {
  socket_->open(std::move(socket));
}

void Session::close() {
  leaveGame();
  socket_->close();
  std::erase(server.sessions, this);
}

void Session::enterGame(Player& entering) {
  leaveGame();
  if (entering.session) entering.session->close();  // the newer log-in counts
  player = &entering;
  player->session = this;
}

void Session::leaveGame() {
  if (!player) return;
  for (const Ref<GameRoom>& room : std::vector(server.rooms)) room->leave(*this);
  player->session = nullptr;
  player = nullptr;
  staff = false;
}

void Session::onMessage(const ServerObject& message) {
  try {
    if (!server.silent_) handle(message);
  } catch (const std::exception&) {  // no client of ours writes such a message
    return close();
  }
  socket_->send(ServerObject().setInteger(Protocol::OPERATION, Protocol::DONE));
}

void Session::handle(const ServerObject& message) {
  const int operation = message.getInteger(Protocol::OPERATION);
  if (operation == Protocol::LOGIN) return logIn(message);
  if (!connected_) return close();
  if (operation == Protocol::PLUGIN && !message.has(Protocol::ROOM))
    return request(message.getObject(Protocol::DATA));

  const int zone = message.getInteger(Protocol::ZONE), id = message.getInteger(Protocol::ROOM);
  const auto room = std::ranges::find_if(server.rooms, [&](const Ref<GameRoom>& room) {
    return room->zone == zone && room->id == id && std::ranges::count(room->sessions, this);
  });
  if (room == server.rooms.end()) return;
  const Ref<GameRoom> entered = *room;
  if (operation == Protocol::LEAVE)
    server.change([&] { entered->leave(*this); });
  else
    server.change([&] { entered->play(*this, message.getObject(Protocol::DATA)); });
}

// Every client logs in under one name; the player's own log-in is a request like others.
void Session::logIn(const ServerObject& message) {
  connected_ = message.getString(Protocol::USER) == "Login";
  Json data = {{ACTION_ERROR, ErrorCode::LOGIN_ERROR}};
  if (connected_) {
    data = {{SERVER_TIME, std::floor(Loop::wallClock())},
            {SERVER_VERSION, "1.0"},
            {XMLS, server.data.batch()}};
  }
  socket_->send(ServerObject()
                    .setInteger(Protocol::OPERATION, Protocol::LOGIN)
                    .setBoolean(Protocol::SUCCESS, connected_)
                    .setObject(Protocol::DATA, toServerObject(data)));
}

void Session::request(const ServerObject& request) {
  const int dalc = request.getInteger(DALC_ID), action = request.getInteger(ACTION_TYPE);
  Json reply;
  if (const int error = server.attempt([&] { reply = answer(dalc, action, request); }))
    reply = {{ACTION_ERROR, error}};
  if (server.cutAfter_ == std::pair(dalc, action)) {
    server.cutAfter_ = {};
    server.sendPushes();
    return close();
  }
  if (!reply.is_null()) {
    reply[DALC_ID] = dalc;
    reply.emplace(ACTION_TYPE, action);
    send(std::string(EsPlugins::SERVER_PLUGIN), toServerObject(reply));
  }
  server.sendPushes();
}

Json Session::answer(int dalc, int action, const ServerObject& request) {
  auto& planned = server.refusal_;
  if (planned.code && (!planned.dalc || (planned.dalc == dalc && planned.action == action)))
    throw Refusal{std::exchange(planned, {}).code};

  if (dalc == ServerPlugin::ADMIN_DALC && action != STAFF_LOGIN && !staff)
    throw Refusal{ErrorCode::INCORRECT_PASSWORD};
  const Answers::Row* row = Answers::find(dalc, action);
  if (!row) throw std::runtime_error("nothing answers " + request.dump());
  if (row->access == Answers::PLAYER && !player) throw Refusal{ErrorCode::LOGIN_ERROR};
  return row->answer(*this, request);
}

void Session::push(int dalc, int action, const Json& data) {
  ServerObject message = toServerObject(data);
  message.setInteger(DALC_ID, dalc).setInteger(ACTION_TYPE, action);
  send(std::string(EsPlugins::SERVER_PLUGIN), message);
}

// What a request causes follows its reply, in the order in which it happened.
void Session::send(const std::string& plugin, const ServerObject& data, const GameRoom* room) {
  ServerObject message;
  message.setInteger(Protocol::OPERATION, Protocol::PLUGIN)
      .setString(Protocol::PLUGIN_NAME, plugin)
      .setObject(Protocol::DATA, data);
  if (room) message.setInteger(Protocol::ZONE, room->zone).setInteger(Protocol::ROOM, room->id);
  if (server.answering_)
    server.pushes_.emplace_back(this, std::move(message));
  else
    socket_->send(message);
}

// Server

Server::Server(Settings given)
    : settings(std::move(given)),
      data(settings.folder + "/data"),
      accounts(settings.database),
      acceptor_(Network::context(),
                {asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(settings.gamePort)}),
      content_(settings.folder + "/content", settings.contentPort,
               {{"/Server.xml", connectionFile(gamePort())},
                {"/ServerWeb.xml", connectionFile(gamePort())}},
               settings.drawings, [this](const WebCall& call) { return web.answer(call); }) {
  addStartingAccounts();
  Timer::every(1000, this, [this] { turnDay(*this); });
  accept();
}

Server::~Server() {
  asio::error_code ignored;
  acceptor_.close(ignored);
  while (!sessions.empty()) Ref(sessions.back())->close();
}

void Server::accept() {
  acceptor_.async_accept([self = Weak(this)](const asio::error_code& error, tcp::socket socket) {
    if (!self || error == asio::error::operation_aborted) return;
    if (!error) self->sessions.push_back(make<Session>(*self.get(), std::move(socket)));
    self->accept();
  });
}

int Server::attempt(const std::function<void()>& work) {
  int error = 0;
  answering_ = true;
  try {
    work();
    for (auto& [id, player] : accounts.players) settleProgress(*this, player);
    accounts.save();
  } catch (const Refusal& refusal) {
    error = refusal.code;
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "request failed: %s\n", failure.what());
    noteFlaw(std::string("the server failed: ") + failure.what());
    error = ErrorCode::BAD_CLIENT_DATA;
  }
  answering_ = false;
  if (error) {
    accounts.undo();
    pushes_.clear();
  }
  return error;
}

void Server::change(const std::function<void()>& work) {
  attempt(work);
  sendPushes();
}

void Server::sendPushes() {
  for (const auto& [session, message] : std::exchange(pushes_, {})) session->socket_->send(message);
}

Json Server::readAccountFile(const std::string& name) const {
  std::ifstream file(settings.folder + "/data/accounts/" + name);
  return Json::parse(file, nullptr, true, true);  // with comments
}

void Server::addStartingAccounts() {
  std::set<std::string> files;  // in their order, so that each account always has the same id
  for (const auto& file : std::filesystem::directory_iterator(settings.folder + "/data/accounts"))
    files.insert(file.path().filename());
  for (const std::string& file : files) {
    const Json account = readAccountFile(file);
    const std::string login = account.at("login"), password = account.at("password");
    if (accounts.exists(login)) continue;
    accounts.create(login, md5(password + settings.hashSalt),
                    [&](int id) { return newPlayer(*this, id, account.at("state")); });
  }
}

Ref<GameRoom> Server::openRoom(GameRoom::Play play) {
  static int id = 0;
  rooms.push_back(make<GameRoom>(1, ++id, std::move(play)));
  return rooms.back();
}

std::string Server::control(const std::string& line) {
  std::istringstream words(line);
  std::string command, text;
  words >> command;
  if (command == "silence" && words >> text) {
    silent_ = text == "on";
  } else if (command == "refuse" && words >> refusal_.code) {
    if (!(words >> refusal_.dalc >> refusal_.action)) refusal_.dalc = refusal_.action = 0;
  } else if (command == "cut") {
    if (!(words >> cutAfter_.first >> cutAfter_.second)) return "cut needs a class and an action";
  } else if (const Switches::Switch work = Switches::find(command)) {
    try {
      work(*this, words);
      accounts.save();
    } catch (const Refusal& refusal) {
      accounts.undo();
      return "refused with error " + std::to_string(refusal.code);
    } catch (const std::exception& failure) {
      accounts.undo();
      return failure.what();
    }
  } else {
    return "unknown command";
  }
  return "ok";
}

}  // namespace localserver
