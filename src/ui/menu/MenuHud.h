#pragma once

#include "ui/game/GameSprite.h"

class DifficultySelect;
class MenuStarLevelTile;
class MenuTile;
class PageButtonRow;
class RevampedHomePageIcon;

// The buttons and displays around the pages of the main screen. Each of them is anchored to an edge
// of the screen.
class MenuHud : public GameSprite {
 public:
  MenuHud();
  // Adds the parts registered in MenuOpeners. They may use the main screen, so call this after it
  // has been created.
  void addSuppliedPieces();
  void showFor(int page);

  void offerStarterPack();
  void removeStarterPack();

  Ref<DisplayObject> backBtn;
  Ref<RevampedHomePageIcon> chatIcon, heroesIcon, mailIcon, moreIcon;
  Ref<MenuStarLevelTile> starLevelTile;
  Ref<DifficultySelect> difficultySelect;
  Ref<PageButtonRow> pageButtons;
  Ref<GameSprite> questButton, taskBar;  // null before addSuppliedPieces()

 private:
  template <class T>
  Ref<T> put(const char* placeholder, int corner, const Ref<T>& piece);
  void createButtons();
  void createTopBar();
  void repositionMenuTiles();
  void createStarterPack();
  void updateModifierTiles();
  void updateQueueWindow();
  void closeQueueWindow();
  void openQueueWindow();

  int page_ = -1;
  Ref<GameSprite> topBar_, modifiers_;
  Ref<MenuTile> vipTile_, spiritStoneTile_;
  Weak<GameSprite> starterPack_, queueWindow_;
};
