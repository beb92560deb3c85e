#include "model/xml/XMLBook.h"

#include <map>
#include <stdexcept>

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/book/BaseBook.h"
#include "model/utility/Conversions.h"

namespace {

struct File {
  std::string text;  // in which the document keeps its values
  pugi::xml_document document;
};
std::map<std::string, File, std::less<>> files;

void read(const std::string& name, std::string text) {
  files.erase(name);
  File& file = files[name];
  file.text = std::move(text);
  if (file.document.load_buffer_inplace(file.text.data(), file.text.size())) return;
  files.erase(name);
  throw std::runtime_error("It is no XML");
}

}  // namespace

void XMLBook::fromEsObject(const ServerObject& message) {
  clear();
  for (const ServerObject& file : message.getObjects(EsConstants::XMLS)) {
    const std::string& name = file.getString(EsConstants::XML_NAME);
    try {
      read(name, Util::uncompressString(file.getBytes(EsConstants::XML_DATA)));
    } catch (const std::exception& error) {
      warnStaff("The data file " + name + " is left out: " + error.what());
    }
  }
}

void XMLBook::addXML(const std::string& name, pugi::xml_document document) {
  files[name].document = std::move(document);
}

void XMLBook::addXML(const std::string& name, std::string_view text) {
  read(name, std::string(text));
}

pugi::xml_node XMLBook::getXML(std::string_view name) {
  const auto file = files.find(name);
  return file == files.end() ? pugi::xml_node() : file->second.document.document_element();
}

pugi::xml_node XMLBook::needXML(std::string_view name) {
  const pugi::xml_node root = getXML(name);
  if (!root) throw std::runtime_error("The data file " + std::string(name) + " is missing");
  return root;
}

void XMLBook::clear() { files.clear(); }
