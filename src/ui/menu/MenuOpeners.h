#pragma once

#include <functional>
#include <map>
#include <vector>

#include "model/item/ItemData.h"
#include "ui/game/Page.h"

class MenuScreen;
class StarterPackRef;
class ZoneNodeRef;

// Pages, windows and parts of the HUD that other screens add to the main screen. They are
// registered at file scope:
//
//   const AtStartup registration([] {
//     MenuOpeners::get().vip = [] { return make<VIPWindow>(); };
//   });
struct MenuOpeners {
  using View = Ref<GameSprite>;
  static MenuOpeners& get();

  // Called for each new main screen, before it is displayed. To handle pushes, use MenuPushes::add
  // instead.
  std::vector<std::function<void(MenuScreen&)>> onCreate;

  // Functions that create the pages, keyed by page id. Pages are placed at the top left corner of
  // the screen, behind the HUD.
  std::map<int, std::function<Ref<Page>()>> pages;
  // Functions that return whether the player may open a page. If not, they also show the reason.
  std::map<int, std::function<bool()>> gates;

  // Parts of the HUD, centred on their origins. They can listen for the events of MenuScreen.
  std::function<View()> questButton, taskBar, pvpQueue;
  // The button with the player's star level. Dispatches `event::change` when its window has closed.
  std::function<View()> levelStar;
  std::function<View(const Record<StarterPackRef>& pack)> starterPackBanner;

  // Windows that the player opens.
  std::function<View()> roster, mail, more, friends, vip, nameWindow;
  std::function<void()> openChat, closeChat;
  std::function<View(const Record<ZoneNodeRef>& node)> preBattle;

  // Called when the player follows a quest to the shop or to a guild building.
  std::function<void()> firstSummon;
  std::function<void(int buildingID)> gotoBuilding;

  // Windows that open by themselves.
  std::function<View(const ItemList& claimed)> dailyRewards;
  std::function<View()> restorePurchases;  // returns null if there is no unfinished purchase
};
