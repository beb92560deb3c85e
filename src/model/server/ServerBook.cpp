#include "model/server/ServerBook.h"

ServerRef::ServerRef(const pugi::xml_node& server)
    : BaseRef(XMLReader::integer(server, "id"), XMLReader::text(server, "name", BLANK)),
      isDefault_(XMLReader::flag(server, "isDef")),
      isNew_(XMLReader::flag(server, "isNew")),
      isHot_(XMLReader::flag(server, "isHot")) {}

IdTable<ServerRef>& ServerBook::servers() {
  static auto* servers = new IdTable<ServerRef>;
  return *servers;
}

void ServerBook::init(const pugi::xml_document& list) {
  clearData();
  for (const auto& server : list.document_element().child("servers").children("server")) {
    const auto record = std::make_shared<const ServerRef>(server);
    servers().put(record->id(), record);
  }
}

std::vector<Record<ServerRef>> ServerBook::all() {
  std::vector<Record<ServerRef>> found;
  for (int id = 1; id < servers().size(); ++id) {
    if (const auto server = lookup(id)) found.push_back(server);
  }
  return found;
}
