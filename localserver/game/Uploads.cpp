#include "dalcs/AdminDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/game/Battles.h"
#include "model/error/ErrorCode.h"
#include "model/utility/Conversions.h"

// Data files uploaded by the staff are used only until the server exits, so a restart removes
// broken ones.
namespace localserver {

using namespace EsConstants;

namespace {

std::string inflate(const ServerObject::Bytes& packed) {
  constexpr std::size_t maxSize = 4 << 20;
  try {
    return Util::uncompressString(packed, maxSize);
  } catch (const std::runtime_error&) {
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  }
}

// Tells every client to load the data files again.
void tellOfNewData(Server& server) {
  for (const Ref<Session>& session : server.sessions)
    session->push(ServerPlugin::GAME_DALC, GameDALC::XML_UPDATE);
}

// Replaces data files with those in the request. If one of them is invalid, rejects them all.
Json upload(Session& session, const ServerObject& request) {
  StaticData& data = session.server.data;
  std::map<std::string, std::string> texts;
  for (const ServerObject& file : request.getObjects(XML_BATCH)) {
    const std::string name = file.getString(XML_NAME);
    if (!data.has(name)) throw Refusal{ErrorCode::INVALID_ITEM};
    const std::string text = inflate(file.getBytes(XML_DATA));
    const bool isValid = pugi::xml_document().load_string(text.c_str());
    if (!isValid) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
    texts[name] = text;
  }
  if (texts.empty()) return Json::object();

  callOffBattles(session.server);  // running battles depend on the old data
  for (const auto& [name, text] : texts) data.put(name, text);
  tellOfNewData(session.server);
  return Json::object();
}

// Replaces all uploaded files with the original ones.
Json clear(Session& session, const ServerObject&) {
  StaticData fresh(session.server.settings.data);  // load the files first, because this can throw
  callOffBattles(session.server);
  session.server.data = std::move(fresh);
  tellOfNewData(session.server);
  return Json::object();
}

const Answers answers{{ServerPlugin::ADMIN_DALC, AdminDALC::UPLOAD_XML, upload},
                      {ServerPlugin::ADMIN_DALC, AdminDALC::CLEAR_XMLS, clear}};

}  // namespace

}  // namespace localserver
