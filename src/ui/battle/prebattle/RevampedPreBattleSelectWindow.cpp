/*
 * Opens the team editor before a battle, with tabs that each apply a filter to its roster. At
 * startup it registers a function with MenuOpeners that creates the window for a node. The
 * constructor builds a single editor, shares it among the tabs and gives it the enemies, if there
 * are any. Selecting a tab turns its index into a filter through filters_, and the setters pass
 * their requests on to the same editor.
 */
#include "ui/battle/prebattle/RevampedPreBattleSelectWindow.h"

#include "Droskans.h"
#include "dalcs/EventDALC.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetTypeBook.h"
#include "model/utility/SaveState.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/AtStartup.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/pet/PetTypeIconTabs.h"

namespace {

const AtStartup registration([] {
  MenuOpeners::get().preBattle = [](const Record<ZoneNodeRef>& node) {
    return make<RevampedPreBattleSelectWindow>(RevampedPreBattleSelectWindow::ZONE_NODE_TILE, node);
  };
});

// Returns the enemies of all battles of the node, or of the given battle if there is no node.
std::vector<Record<PetRef>> enemiesOf(const ZoneNodeRef* node, const BattleRef* battle) {
  // Stays empty if both pointers are null. Battles of three and two pets give five entries in
  // battle order, with repeated pets kept.
  std::vector<Record<PetRef>> enemies;
  const auto collect = [&](const BattleRef& each) {
    for (const ZoneNodePetRef& enemy : each.pets()) enemies.push_back(enemy.petRef);
  };
  if (node) {
    for (const Record<ZoneNodeBattleRef>& each : node->battles()) collect(*each);
  } else if (battle) {
    collect(*battle);
  }
  return enemies;
}

}  // namespace

RevampedPreBattleSelectWindow::RevampedPreBattleSelectWindow(Location location,
                                                             Record<ZoneNodeRef> node,
                                                             Record<BattleRef> battle)
    : BasicTabbedWindow({{.backgroundPanelType = BasicWindowConstants::panelBlue,
                          .title = LangBook::lookupString("battle", "prebattle_select")}}) {
  // The window opens with its first tab, which shows all pets.
  Droskans::SAVE_STATE().setPetSelectFilter(Roster::FILTER_ALL);
  // editor_ is a plain pointer that doesn't own the editor. It is set before the tabs are added
  // because onTabSelected() dereferences it.
  const auto editor = make<RevampedPreBattleSelectContent>(*this, location, node, battle);
  editor_ = editor;
  addTabs(editor);

  const auto enemies = enemiesOf(node.get(), battle.get());
  if (!enemies.empty()) editor->showEnemies(enemies);
}

// Adds a tab for all pets, and one for each element. All tabs show the same editor. They only
// change its filter.
void RevampedPreBattleSelectWindow::addTabs(const Ref<RevampedPreBattleSelectContent>& editor) {
  const PetTypeIconTabs::Types types = PetTypeIconTabs::allAndEach();
  // Entry i must match tab i, because onTabSelected() indexes filters_ by tab. Both loops
  // therefore start from the same types.
  for (const Record<PetTypeRef>& type : types)
    filters_.push_back(Roster::filterFor(type ? type->link() : ""));

  std::vector<TabContent> tabs;
  for (const Ref<RevampedTab>& tab : PetTypeIconTabs::generateTabs(types))
    tabs.push_back({tab, editor});
  setAllTabs(std::move(tabs));
}

void RevampedPreBattleSelectWindow::setCustomEnemiesList(const PetList& pets) {
  std::vector<Record<PetRef>> enemies;
  // The list may hold null for an empty slot, and such entries are skipped.
  for (const Ref<PetData>& pet : pets)
    if (pet) enemies.push_back(pet->petRef());
  editor_->showEnemies(enemies);
}

void RevampedPreBattleSelectWindow::setUpForTeam(int teamKind) { editor_->setTeam(teamKind); }

void RevampedPreBattleSelectWindow::onTabSelected() {
  editor_->setFilter(filters_[selectedTabIndex()]);
}

void RevampedPreBattleSelectWindow::closeWindow() {
  // Returns before the flee request, so a call made while leaving is set doesn't forfeit the
  // entry.
  if (leaving) return;
  if (editor_->place().flees) EventDALC::doEventFlee(editor_->place().eventType);
  BasicTabbedWindow::closeWindow();
}
