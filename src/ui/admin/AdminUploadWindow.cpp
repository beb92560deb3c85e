/*
 * Collects XML files in a list and uploads them together. choose() passes the selected path to
 * read(), which parses the file in the background and adds it to the entries if it has a single
 * root element. Every change to the entries must be followed by update(), because the rows refer
 * to entries by index. confirm() puts a question before upload() on the live system, and upload()
 * sends the parsed documents, so later changes to the files on disk have no effect.
 */
#include "ui/admin/AdminUploadWindow.h"

#include "dalcs/AdminDALC.h"
#include "model/app/AppInfo.h"
#include "runtime/art/Art.h"
#include "runtime/core/Background.h"
#include "runtime/device/Device.h"
#include "runtime/storage/Files.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"

namespace {

class AdminUploadTile : public GameSprite {
 public:
  explicit AdminUploadTile(const std::string& xmlName) {
    Art::fill(*this, "AdminUploadTile");
    Util::setFittedText(child<TextField>("nameTxt"), xmlName);
  }
};

using Document = std::shared_ptr<pugi::xml_document>;

// True if the document contains text or further elements outside its root element.
bool hasExtraContent(const pugi::xml_document& document) {
  // The first path finds a second root element, the second finds text that isn't just white space.
  // "<a/><b/>" and "<a/>x" therefore match, while "<a/>" followed by a line break doesn't.
  return !document.select_node("/*[2] | /text()[normalize-space()]").node().empty();
}

// Returns an empty document if the file isn't well-formed. Throws an exception if it can't be read.
Document parseFile(const std::string& path) {
  const std::string text = Files::read(path);
  const auto document = std::make_shared<pugi::xml_document>();
  // Keep spaces between elements. With parse_fragment, text outside the root element is kept, too,
  // so that it can be found.
  const unsigned options = pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_fragment;
  // load_buffer() makes its own copy of the text, so the document stays valid when the local
  // string is destroyed.
  const bool isWellFormed =
      document->load_buffer(text.data(), text.size(), options, pugi::encoding_utf8);
  // pugixml keeps the nodes that it parsed before an error. Without the reset, a broken file could
  // still have a root element and would be accepted by read().
  if (!isWellFormed || hasExtraContent(*document)) document->reset();
  return document;
}

}  // namespace

AdminUploadWindow::AdminUploadWindow() : BasicWindow({.title = "Upload Game Data"}) {
  setContent(Art::create("AdminUploadWindow"));
  list_ = &RowList::in(content().child("placeholderList"), {.pitch = 48});
  list_->setEmptyText("The files that you add will be listed here.");
  Util::onClick(content().child("addBtn"), this, &AdminUploadWindow::choose);
  Util::onClick(content().child("uploadBtn"), this, &AdminUploadWindow::confirm);
  update();
}

void AdminUploadWindow::choose() {
  const Ref<FileChooser> chooser = Device::current().files;
  if (!chooser)
    return DialogManager::showError(
        "No file dialog was found. Install zenity or kdialog, and restart the game.");
  chooser->choose("*.xml", this, [this](const std::string& path) { read(path); });
}

void AdminUploadWindow::read(const std::string& path) {
  const auto addToList = [this, path](const Document& document) {
    // If parseFile() throws, there is no document.
    if (!document) return DialogManager::showError("That file could not be read.");
    // There is no root element if parseFile() has reset the document, and also if the file was
    // empty.
    if (!document->document_element())
      return DialogManager::showError("XML is not properly formatted!");

    // Only the last part of the path is kept, so "data/items.xml" is listed and uploaded as
    // "items.xml". A file that is added again gets a second entry.
    entries_.push_back({std::filesystem::path(path).filename(), document});
    update();
  };
  // The background job captures nothing but the path. The entries and the list are touched only in
  // the callback, which is tied to this window.
  Background::run(
      this, [path] { return parseFile(path); }, addToList);
}

void AdminUploadWindow::update() {
  list_->setRows(std::ssize(entries_), [this](int index) {
    const auto tile = make<AdminUploadTile>(entries_[index].xmlName);
    // The captured index is valid only until an entry is removed. If the first of three files is
    // removed, the second moves from index 1 to 0, which is why removeFile() rebuilds the rows.
    tile->child("removeBtn").on(event::click, this, [this, index] { removeFile(index); });
    return tile;
  });
}

void AdminUploadWindow::removeFile(int index) {
  entries_.erase(entries_.begin() + index);
  update();
}

void AdminUploadWindow::confirm() {
  // Only the live system needs a confirmation. Elsewhere the upload starts at once.
  if (!AppInfo::live()) return upload();
  DialogManager::ask("Live Upload", "Are you sure you want to upload to live?", this,
                     [this] { upload(); });
}

void AdminUploadWindow::upload() {
  AdminDALC::Documents documents;
  // The elements are handles into the documents that the entries own, not copies, so the entries
  // have to outlive their use.
  for (const Entry& entry : entries_)
    documents.emplace_back(entry.xmlName, entry.xmlData->document_element());
  // The window closes in the callback and not right away, so the list is still there while the
  // request is running.
  ask(AdminDALC::uploadXML(documents), this, [this] { close(); });
}
