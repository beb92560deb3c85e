#pragma once

#include <memory>
#include <pugixml.hpp>

#include "ui/basicwindow/BasicWindow.h"

class RowList;

// Uploads a selection of local data files to the server.
class AdminUploadWindow : public BasicWindow {
 public:
  AdminUploadWindow();

 private:
  struct Entry {
    std::string xmlName;
    std::shared_ptr<pugi::xml_document> xmlData;  // contents at the time the file was added
  };

  void choose();
  void read(const std::string& path);
  void update() override;
  void removeFile(int index);
  void confirm();
  void upload();

  RowList* list_;
  std::vector<Entry> entries_;
};
