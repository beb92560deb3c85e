#include "model/xml/XMLBook.h"

#include <map>
#include <stdexcept>

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "utility/Conversions.h"

namespace {
std::map<std::string, pugi::xml_document, std::less<>> files;
}

void XMLBook::fromEsObject(const ServerObject& message) {
  clear();
  for (const ServerObject& file : message.getObjects(EsConstants::XMLS)) {
    const std::string& name = file.getString(EsConstants::XML_NAME);
    try {
      addXML(name, Util::uncompressString(file.getBytes(EsConstants::XML_DATA)));
    } catch (const std::exception& error) {
      warnStaff("The data file " + name + " is left out: " + error.what());
    }
  }
}

void XMLBook::addXML(std::string name, pugi::xml_document document) {
  files[std::move(name)] = std::move(document);
}

void XMLBook::addXML(std::string name, std::string_view text) {
  pugi::xml_document document;
  if (!document.load_buffer(text.data(), text.size())) throw std::runtime_error("It is no XML");
  addXML(std::move(name), std::move(document));
}

pugi::xml_node XMLBook::getXML(std::string_view name) {
  const auto file = files.find(name);
  return file == files.end() ? pugi::xml_node() : file->second.document_element();
}

pugi::xml_node XMLBook::needXML(std::string_view name) {
  const pugi::xml_node root = getXML(name);
  if (!root) throw std::runtime_error("The data file " + std::string(name) + " is missing");
  return root;
}

void XMLBook::clear() { files.clear(); }
