/*
 * Declares a window that keeps the attached items in attachments_ and overrides update(); RowList
 * needs no include here, because list_ is just a pointer.
 */
#pragma once

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

class RowList;

// Sends a player a message with attachments.
class MailAdminWindow : public BasicWindow {
 public:
  MailAdminWindow();

 private:
  std::string typed(const char* field) const;
  int mailType() const;
  void update() override;
  void updateSendButton();
  void addItem();
  void send();

  RowList* list_;
  ItemList attachments_;
};
