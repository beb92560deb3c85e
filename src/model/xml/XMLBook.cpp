/*
 * Parses the XML data files, strips their indentation and keeps them by name. A message from the
 * server replaces the whole set, while addXML() adds or replaces a single file. Nodes handed out
 * by getXML() and needXML() point into the stored documents, so they become invalid when their
 * file is replaced or clear() is called.
 */
#include "model/xml/XMLBook.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/utility/Conversions.h"
#include "model/xml/StaffWarnings.h"

namespace {

struct File {
  std::string text;  // must outlive the document, which points into it
  pugi::xml_document document;
};
// Entries of a map never move, which keeps the documents' pointers into their text valid. The
// transparent comparison allows lookups by string_view.
std::map<std::string, File, std::less<>> files;

// Removes whitespace that only indents the file. Keeps whitespace after text markup, as in
// "<b>one</b> <i>two</i>".
class Indentation : public pugi::xml_tree_walker {
 public:
  static void removeFrom(pugi::xml_document& document) {
    // Blanks are collected first and removed afterwards, because removing a node during the
    // traversal would disturb it.
    Indentation found;
    document.traverse(found);
    for (pugi::xml_node blank : found.blanks_) blank.parent().remove_child(blank);
  }

 private:
  // Called for each node. Returns true to continue with the next one.
  bool for_each(pugi::xml_node& node) override {
    constexpr std::string_view markup[] = {"a", "b", "font", "i", "span", "u"};
    const bool isBlank =
        node.type() == pugi::node_pcdata &&
        std::string_view(node.value()).find_first_not_of(" \t\r\n") == std::string_view::npos;
    if (!isBlank) return true;

    // The name is empty if the previous sibling is text or doesn't exist, so such blanks are
    // dropped. So is a blank at the end of its parent.
    const std::string_view previous = node.previous_sibling().name();
    const bool separatesWords = node.next_sibling() && std::ranges::count(markup, previous) > 0;
    if (!separatesWords) blanks_.push_back(node);
    return true;
  }

  std::vector<pugi::xml_node> blanks_;
};

void read(const std::string& name, std::string text) {
  // Drops the old document together with the text it points into, before that text is replaced.
  files.erase(name);
  File& file = files[name];
  file.text = std::move(text);

  // By default, pugixml discards text that is only whitespace. The extra flag keeps it, so that
  // Indentation can choose.
  const pugi::xml_parse_result result = file.document.load_buffer_inplace(
      file.text.data(), file.text.size(), pugi::parse_default | pugi::parse_ws_pcdata);
  if (!result) {
    // Without this, getXML() would find a partly parsed file.
    files.erase(name);
    throw std::runtime_error("it isn't valid XML");
  }
  Indentation::removeFrom(file.document);
}

}  // namespace

void XMLBook::fromEsObject(const ServerObject& message) {
  clear();
  for (const ServerObject& file : message.getObjects(EsConstants::XMLS)) {
    const std::string& name = file.getString(EsConstants::XML_NAME);
    // Catching errors per file lets the remaining files load.
    try {
      read(name, Util::uncompressString(file.getBytes(EsConstants::XML_DATA)));
    } catch (const std::exception& error) {
      warnStaff("The data file " + name + " is left out: " + error.what());
    }
  }
}

void XMLBook::addXML(const std::string& name, pugi::xml_document document) {
  // The document is taken as it is, including its indentation.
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
  if (!root)
    throw std::runtime_error("The data file " + std::string(name) + " is missing or damaged");
  return root;
}

void XMLBook::clear() { files.clear(); }
