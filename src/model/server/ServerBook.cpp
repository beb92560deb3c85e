/*
 * Fills the catalogue of game servers from a list that the caller supplies.
 */
#include "model/server/ServerBook.h"

ServerRef::ServerRef(const pugi::xml_node& server)
    : BaseRef(XMLReader::integer(server, "id"), XMLReader::text(server, "name", BLANK)),
      isDefault_(XMLReader::flag(server, "isDef")),
      isNew_(XMLReader::flag(server, "isNew")),
      isHot_(XMLReader::flag(server, "isHot")) {}

void ServerBook::init(const pugi::xml_document& list) {
  build(XMLReader::elements(list.document_element(), "servers", "server"));
}

std::vector<Record<ServerRef>> ServerBook::all() {
  std::vector<Record<ServerRef>> found;
  // Starts at 1, so a server with id 0 isn't listed. Unused ids between servers give null and are
  // skipped.
  for (int id = 1; id < size(); ++id) {
    if (const auto server = lookup(id)) found.push_back(server);
  }
  return found;
}
