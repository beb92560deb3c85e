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
  const auto parse = [path] {
    const std::string text = Files::read(path);
    auto document = std::make_shared<pugi::xml_document>();
    const unsigned options = pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_fragment;
    if (!document->load_buffer(text.data(), text.size(), options, pugi::encoding_utf8) ||
        document->select_node("/*[2] | /text()[normalize-space()]"))  // content outside the root
      document->reset();
    return document;
  };
  Background::run(this, parse, [this, path](const std::shared_ptr<pugi::xml_document>& document) {
    if (!document) return DialogManager::showError("That file could not be read.");
    if (!document->document_element())
      return DialogManager::showError("XML is not properly formatted!");
    entries_.push_back({std::filesystem::path(path).filename(), document});
    update();
  });
}

void AdminUploadWindow::update() {
  list_->setRows(std::ssize(entries_), [this](int index) {
    const auto tile = make<AdminUploadTile>(entries_[index].xmlName);
    tile->child("removeBtn").on(event::click, this, [this, index] {
      entries_.erase(entries_.begin() + index);
      update();
    });
    return tile;
  });
}

void AdminUploadWindow::confirm() {
  if (!AppInfo::live()) return upload();
  DialogManager::ask("Live Upload", "Are you sure you want to upload to live?", this,
                     [this] { upload(); });
}

void AdminUploadWindow::upload() {
  AdminDALC::Documents documents;
  for (const Entry& entry : entries_)
    documents.emplace_back(entry.xmlName, entry.xmlData->document_element());
  ask(AdminDALC::uploadXML(documents), this, [this] { close(); });
}
