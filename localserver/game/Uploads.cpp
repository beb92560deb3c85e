#include "localserver/game/Uploads.h"

#include <zlib.h>

#include "dalcs/AdminDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/game/Battles.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr const char* UPLOADS = "uploads";  // texts by file name
constexpr std::size_t LARGEST = 4 * 1024 * 1024;
constexpr int DEEPEST = 32;
constexpr double TRIAL = 180'000;

[[noreturn]] void refuse() { throw Refusal{ErrorCode::BAD_CLIENT_DATA}; }

std::string inflate(const ServerObject::Bytes& packed) {
  std::string text(LARGEST, '\0');
  uLongf size = text.size();
  if (uncompress(reinterpret_cast<Bytef*>(text.data()), &size, packed.data(), packed.size()) !=
      Z_OK)
    refuse();
  return text.substr(0, size);
}

// Whether the server itself can read and store it without harm.
bool isSound(const std::string& text) {
  struct Shallow : pugi::xml_tree_walker {
    bool for_each(pugi::xml_node&) override { return depth() < DEEPEST; }
  } shallow;
  const auto written = [&](Json::error_handler_t notUtf8) {
    return Json(text).dump(-1, ' ', false, notUtf8);
  };
  pugi::xml_document document;
  return document.load_string(text.c_str()) && document.traverse(shallow) &&
         !document.select_node("/*[@repeat] | //*[@repeat]//*[@repeat]") &&
         written(Json::error_handler_t::ignore) == written(Json::error_handler_t::replace);
}

// Puts the stored uploads in force, and these above them. Every client has to fetch the data anew.
void putInForce(Server& server, StaticData::Texts onTrial) {
  callOffBattles(server);  // none outlives the data that it began with
  server.data.trial = {onTrial, Loop::now() + TRIAL};
  for (const auto& [name, text] : server.accounts.shelf(UPLOADS).all()) onTrial.emplace(name, text);
  server.data.overlay(onTrial);
  for (const Ref<Session>& session : server.sessions)
    session->push(ServerPlugin::GAME_DALC, GameDALC::XML_UPDATE);
}

// All of the files or none. A name is only ever looked up among those that there are.
Json upload(Session& session, const ServerObject& request) {
  Server& server = session.server;
  const auto& files = request.getObjects(XML_BATCH);
  if (files.size() > server.data.count()) refuse();
  StaticData::Texts texts = server.data.trial.texts;
  for (const ServerObject& file : files) {
    const std::string name = file.getString(XML_NAME);
    if (!server.data.has(name)) throw Refusal{ErrorCode::INVALID_ITEM};
    if (!isSound(texts[name] = inflate(file.getBytes(XML_DATA)))) refuse();
  }
  if (!files.empty()) putInForce(server, texts);
  return Json::object();
}

Json clear(Session& session, const ServerObject&) {
  Shelf& shelf = session.server.accounts.shelf(UPLOADS);
  std::vector<Json> names;
  for (const auto& [name, text] : shelf.all()) names.push_back(name);
  for (const Json& name : names) shelf.erase(name);
  if (!names.empty() || !session.server.data.trial.texts.empty()) putInForce(session.server, {});
  return Json::object();
}

void endTrial(Server& server) {
  if (!server.data.trial.texts.empty() && Loop::now() >= server.data.trial.end)
    putInForce(server, {});
}

const Answers answers{{ServerPlugin::ADMIN_DALC, AdminDALC::UPLOAD_XML, upload},
                      {ServerPlugin::ADMIN_DALC, AdminDALC::CLEAR_XMLS, clear}};
const Hooks hooks{{.start = [](Server& server) { putInForce(server, {}); },
                   .eachSecond = endTrial,
                   .order = -100}};

}  // namespace

void keepUploads(Server& server) {
  for (const auto& [name, text] : std::exchange(server.data.trial.texts, {}))
    server.accounts.shelf(UPLOADS).edit(name) = text;
}

}  // namespace localserver
