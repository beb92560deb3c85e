/*
 * Declares a tabbed window that keeps one world chat and one one-to-one chat for its whole life.
 * It separates closing from real removal: remove() is overridden here, while discard() goes
 * straight to the base class's version.
 */
#pragma once

#include "ui/basicwindow/BasicTabbedWindow.h"

class OneToOneChat;
class WorldChat;
struct ChatLine;

// The chat window. Closing it only hides it, so that its logs continue to receive messages.
class RevampedChatWindow : public BasicTabbedWindow {
 public:
  enum Tab { WORLD, GUILD, MESSAGING };

  RevampedChatWindow();
  ~RevampedChatWindow() override;

  void show();
  // A window that is sliding out can still have a parent, so `leaving` makes it count as closed.
  bool isOpen() const { return parent() && !leaving; }
  void dismiss() { closeWindow(); }
  void remove() override;
  void discard() { BasicTabbedWindow::remove(); }

  WorldChat& worldChat() const { return *worldChat_; }
  OneToOneChat& oneToOneChat() const { return *oneToOneChat_; }
  void onOneToOneMessage(const ChatLine& line, int recipient);
  void talkTo(int friendID);

 private:
  void onTabSelected() override;
  void onLink(const LinkEvent& link);
  void markRead();
  void updateBadging();

  const Ref<WorldChat> worldChat_;
  const Ref<OneToOneChat> oneToOneChat_;
};
