/*
 * Shows one pet with its picture, stats and four tabs, and lets the player step through a list of
 * pets. populateWithPetData() switches to a pet: it replaces the picture, drops the old tab
 * contents and reopens the current tab. gotoTab() creates a tab's content on its first visit and
 * later only shows or hides it. After a change, the contents call update(), which redraws the
 * stats, power level and badges but not the contents themselves. The table of tabs connects each
 * index with its placeholder, artwork, content and badge rule.
 */
#include "ui/pet/profile/PetWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/lang/LangBook.h"
#include "model/pet/PetUpgrades.h"
#include "model/tutorial/TutorialRailManager.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetViews.h"
#include "ui/pet/profile/HeroPanel.h"
#include "ui/pet/profile/PetProfileContents.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"

namespace {

// Registers a way to open this window, so that other code can show a pet through DialogManager
// without knowing the class.
const AtStartup registration([] {
  DialogManager::openers().petData = [](const Ref<PetData>& pet) { return make<PetWindow>(pet); };
});

// Wraps a constructor in a function, because the table below stores function pointers and C++
// can't take the address of a constructor.
template <class Content>
Ref<PetProfileContentBase> create(PetWindow& window) {
  return make<Content>(window);
}

struct Tab {
  const char* name;   // for getTab()
  const char* place;  // name of the placeholder
  const char* icon;   // artwork symbol
  std::string (*title)();
  Ref<PetProfileContentBase> (*createContent)(PetWindow&);
  bool (*callsForAttention)(const Character&, const PetData&);  // decides whether to show a badge
};

// A tab's position here is its index in contents_ and in gotoTab(), so the order has to agree with
// the window's constants, such as TAB_INFO.
constexpr Tab tabs[PetWindow::TAB_COUNT] = {
    {"INFO", "infoTab", "PetProfileInfoIcon",
     [] { return LangBook::lookupString("pet", "tab_name_info"); }, create<PetProfileInfoContent>,
     [](const Character&, const PetData&) { return false; }},
    {"EQUIPMENT", "equipmentTab", "PetProfileEquipmentIcon",
     [] { return LangBook::lookupString("pet", "tab_name_equip"); },
     create<PetProfileEquipmentContent>, PetUpgrades::mayEquip},
    {"FUSION", "fusionTab", "PetProfileFusionIcon",
     [] { return LangBook::lookupString("pet", "tab_name_fusion"); },
     create<PetProfileFusionContent>, PetUpgrades::mayFuse},
    {"TRAINING", "trainingTab", "PetProfileTrainingIcon",
     [] { return LangBook::lookupString("pet", "tab_name_training"); },
     create<PetProfileTrainingContent>, PetUpgrades::mayTrain},
};

bool exists(int tab) { return tab >= 0 && tab < PetWindow::TAB_COUNT; }

bool tutorialComplete() { return player().railManager()->tutorialComplete(); }

class PetProfileTab : public ClickableGameSprite {
 public:
  explicit PetProfileTab(const Tab& tab) {
    Art::fill(*this, "PetProfileTab");
    name = "tab";
    mouseChildren = false;
    Util::setFittedText(child<TextField>("titleTxt"), Util::upperCase(tab.title()));
    Util::showIn(child("placeholder"), Art::create(tab.icon));
  }

  void setActive(bool active) { child("tabOn").setVisible(active); }
  void setBadge(bool on) {
    Util::setGlow(&child("placeholder"), on);
    Util::setBadge(&child<Sprite>("placeholder"), on);
  }
};

// Finds the tab by the name that its constructor sets, so createTabs() has to run first.
PetProfileTab& tabOf(const PetWindow& window, int index) {
  return window.child<Sprite>(tabs[index].place).child<PetProfileTab>("tab");
}

// Shows each stat, followed by the bonus from the equipment.
class HeroStatsPanel : public GameSprite {
 public:
  HeroStatsPanel(const PetData& pet, const PetCollection* collection) {
    Art::fill(*this, "HeroStatsPanel");
    for (const auto& [stat, field] : SHOWN_STATS) {
      const int value = pet.getStatTotal(stat, collection, {.pet = true, .equipment = false});
      Util::setFittedText(child<TextField>(std::string(field) + "Txt"), decimal(value));

      // Leave out the pet's own bonus, because it is already part of the value.
      const int bonus = pet.getStatBonuses(stat, {.pet = false, .equipment = true});
      // A negative number brings its own minus sign: 5 becomes "+5", 0 becomes "+0" and -3 stays
      // "-3".
      const std::string sign = bonus < 0 ? "" : "+";
      Util::setFittedText(child<TextField>(std::string(field) + "EquipTxt"), sign + decimal(bonus));
    }
  }
};

}  // namespace

PetWindow::PetWindow(const Ref<PetData>& pet, PetList list, int tab, bool tweenIn)
    : DrawnWindow("PetWindow"), list_(std::move(list)), currentTab_(exists(tab) ? tab : TAB_INFO) {
  clearBackListener();  // the back key doesn't close this window
  // The tabs have to exist before populateWithPetData(), which marks the active one and sets the
  // badges.
  createTabs();
  Util::onClick(child("leftArrow"), this, [this] { step(-1); });
  Util::onClick(child("rightArrow"), this, [this] { step(1); });

  const auto found = std::ranges::find(list_, pet);
  const bool isInList = found != list_.end();
  // This has to be known before populateWithPetData(), which uses the index to decide which arrows
  // to show.
  if (isInList) listIndex_ = int(found - list_.begin());
  populateWithPetData(pet);
  if (tweenIn && tutorialComplete()) Util::tweenIn(this, {.dy = -Util::TWEEN_POSITION_OFFSET});
}

void PetWindow::createTabs() {
  for (int i = 0; i < TAB_COUNT; ++i) {
    DisplayObject& place = child(tabs[i].place);
    Util::showNew<PetProfileTab>(place, tabs[i]);
    Util::onClick(place, this, [this, i] { gotoTab(i); });
  }
}

int PetWindow::getTab(std::string_view name) {
  for (int i = 0; i < TAB_COUNT; ++i)
    if (name == tabs[i].name) return i;
  // An unknown name leads to the info tab instead of an error.
  return TAB_INFO;
}

// An equal uid isn't enough: what the player has under that uid must also equal pet_.
bool PetWindow::ownsPet() const { return player().getPet(pet_->uid()) == pet_; }

void PetWindow::populateWithPetData(const Ref<PetData>& pet) {
  // Set the pet first, because the tab contents read it from the window when they are created and
  // keep it for good. A different pet therefore needs new contents.
  pet_ = pet;
  heroPanel_ = &Util::showNew<HeroPanel>(child("placeholderHero"), pet);
  // In a list of three pets, index 0 shows only the right arrow, index 1 shows both, and index 2
  // shows only the left one.
  child("leftArrow").setVisible(listIndex_ > 0);
  child("rightArrow").setVisible(listIndex_ + 1 < std::ssize(list_));

  // Remove the previous pet's tabs. gotoTab() creates new ones.
  Util::showIn(child("placeholderContent"), nullptr);
  // These are plain pointers to the contents just removed. If one were kept, gotoTab() would use
  // it instead of creating a content for the new pet.
  contents_ = {};
  gotoTab(currentTab_);
  update();
}

// Doesn't check the range itself, but relies on the arrows being hidden at the ends of the list.
void PetWindow::step(int by) {
  listIndex_ += by;
  populateWithPetData(list_[listIndex_]);
}

void PetWindow::gotoTab(int tab) {
  if (!exists(tab)) return;

  currentTab_ = tab;
  child<TextField>("titleTxt").setText(Util::upperCase(tabs[tab].title()) + ":");
  if (!contents_[tab])
    contents_[tab] = &child<Sprite>("placeholderContent").add(tabs[tab].createContent(*this));
  // This also fills a content that was just created, since the constructors leave the values that
  // depend on the pet's progress to update().
  contents_[tab]->onShown();

  for (int i = 0; i < TAB_COUNT; ++i) {
    tabOf(*this, i).setActive(i == tab);
    if (contents_[i]) contents_[i]->setVisible(i == tab);
  }
}

void PetWindow::update() {
  Util::showNew<HeroStatsPanel>(child("placeholderStats"), *pet_, player().petCollection());
  Util::setFittedText(child<TextField>("powerTxt"), "POWER LEVEL: " + decimal(pet_->powerlevel()));

  // Badges point to something the player can do, so they stay off for pets of others and during
  // the tutorial.
  const bool showBadges = ownsPet() && tutorialComplete();
  for (int i = 0; i < TAB_COUNT; ++i)
    tabOf(*this, i).setBadge(showBadges && tabs[i].callsForAttention(player(), *pet_));
}

void PetWindow::close() {
  dispatch(BasicWindow::START_TWEEN);  // shows the window below again
  // During the tutorial the window disappears at once, just as the constructor then skips the
  // opening movement.
  if (tutorialComplete())
    tweenOut();
  else
    remove();
}
