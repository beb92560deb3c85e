#pragma once

#include <memory>
#include <pugixml.hpp>

#include "ui/basicwindow/BasicWindow.h"

class RowList;

// Collects data files from this machine and sends them to the server all at once.
class AdminUploadWindow : public BasicWindow {
 public:
  AdminUploadWindow();

 private:
  struct Entry {
    std::string xmlName;
    std::shared_ptr<pugi::xml_document> xmlData;  // as it was when it was added
  };

  void choose();
  void read(const std::string& path);
  void update() override;
  void confirm();
  void upload();

  RowList* list_;
  std::vector<Entry> entries_;
};
