#pragma once

#include <functional>
#include <map>
#include <vector>

#include "model/item/ItemData.h"
#include "ui/game/Page.h"

class MenuScreen;
class StarterPackRef;
class ZoneNodeRef;

// What the other families of screens hang on the main screen. Each enters its own at file scope:
//
//   static const bool registered = (MenuOpeners::get().vip = [] { return make<VIPWindow>(); },
//   true);
struct MenuOpeners {
  using View = Ref<GameSprite>;
  static MenuOpeners& get();

  // Run with each new main screen, before it is on the stage. Pushes have MenuPushes::enter.
  std::vector<std::function<void(MenuScreen&)>> onCreate;

  // By their ids. A page stands at the screen's top left corner, below all of the HUD.
  std::map<int, std::function<Ref<Page>()>> pages;
  // Whether the player may enter a page now; tells why not. Most pages have none.
  std::map<int, std::function<bool()>> gates;

  // Pieces of the HUD, drawn around their origins. They hear the events of MenuScreen.
  std::function<View()> questButton, taskBar, pvpQueue;
  std::function<View()> levelStar;  // is sent the clicks on its tile; `change` after its window
  std::function<View(const Record<StarterPackRef>& pack)> starterPackBanner;

  // Windows that the player asks for.
  std::function<View()> roster, mail, more, friends, vip, nameWindow;
  std::function<void()> openChat, closeChat;
  std::function<View(const Record<ZoneNodeRef>& node)> preBattle;

  // Where a job leads, once the page of the shop or of the guild is up.
  std::function<void()> firstSummon;
  std::function<void(int buildingID)> gotoBuilding;

  // Windows that come by themselves.
  std::function<View(const ItemList& claimed)> dailyRewards;
  std::function<View()> restorePurchases;  // gives none while no purchase is unfinished
};
