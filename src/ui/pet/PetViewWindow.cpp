// A viewer for the artwork of all pets, for use by the staff.

#include "model/lang/LangBook.h"
#include "model/pet/PetBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/basicwindow/DrawnWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetFigure.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Shows the figure and the two pictures of a pet at one stage of its training.
class PetViewTile : public GameSprite {
 public:
  PetViewTile(const PetDisplayRef& look, const PetTypeRef* element) {
    Art::fill(*this, "PetViewTile");
    tintScene(child<Sprite>("scene"), element);
    Util::showPicture(child("placeholderThumbnail"), look.thumbnail());
    Util::showPicture(child("placeholderIcon"), look.icon());
    figure = &PetFigure::in(child("placeholderPet"), look);
  }

  PetFigure* figure;
};

class PetViewPanel : public GameSprite {
 public:
  PetViewPanel(const Record<PetRef>& pet, DisplayObject* window) {
    Art::fill(*this, "PetViewPanel");
    Util::setFittedHtml(child<TextField>("nameTxt"), pet->coloredName());
    child<TextField>("idTxt").setText(Util::numberFormat(pet->id()));
    showElement(pet, window);
    showStages(*pet);
    Util::onClick(child("attackBtn"), this, [this] { play(PetRef::ANIMATION_ATTACK); });
    Util::onClick(child("attackTwoBtn"), this, [this] { play(PetRef::ANIMATION_ATTACK_TWO); });
    Util::onClick(child("hitBtn"), this, [this] { play(PetRef::ANIMATION_HIT); });
  }

 private:
  // Shows the icon of the pet's element. A click on it opens the pet's window.
  void showElement(const Record<PetRef>& pet, DisplayObject* window) {
    const auto icon = make<PetTypeIcon>(pet->petTypeRef().get());
    Util::makeClickable(*icon, {.over = 60});
    Util::onClick(*icon, this, [pet, window] { DialogManager::showItem(pet, {.parent = window}); });
    Util::showIn(child("placeholderType"), icon);
  }

  void showStages(const PetRef& pet) {
    const auto row = make<Sprite>();
    for (const Record<PetTrainingRef>& tier : pet.getTrainingVisuals()) {
      auto& tile = row->add(make<PetViewTile>(tier->display(), pet.petTypeRef().get()));
      tile.setX(row->count() * tile.child("scene").width());
      figures_.push_back(tile.figure);
    }
    Util::showIn(child("placeholderTiles"), row, Fit::shrink);
  }

  void play(const char* animation) {
    for (PetFigure* figure : figures_) figure->play(animation);
  }

  std::vector<PetFigure*> figures_;
};

class PetViewWindow : public DrawnWindow {
 public:
  PetViewWindow() : DrawnWindow("PetViewWindow", {.alpha = 0.9}) {
    idField().setAllowed(Util::NUMBER_RESTRICTIONS);
    idField().setMaxLength(4);
    Util::onClick(child("leftBtn"), this, [this] { step(-1); });
    Util::onClick(child("rightBtn"), this, [this] { step(1); });
    Util::onClick(child("searchBtn"), this, &PetViewWindow::search);
    on(event::wheel, this, &PetViewWindow::onWheel);
    // Wait until the window is open, so that an error message appears in front of it.
    once(event::toStage, this, [this] { step(1); });
  }

 private:
  TextField& idField() const { return child<TextField>("petIDTxt"); }

  void search() {
    const int id = toInt(idField().text());
    setPet(id > 0 ? PetBook::lookup(id) : nullptr);
  }

  void onWheel(MouseEvent& wheel) {
    if (wheel.delta > 0) step(-1);
    if (wheel.delta < 0) step(1);
  }

  // Shows the next pet if `direction` is 1, or the previous one if it is -1. Skips unused ids and
  // wraps around at the end.
  void step(int direction) {
    const int size = PetBook::size();
    Record<PetRef> pet;
    for (int distance = 1; distance <= size && !pet; ++distance) {
      const int id = id_ + direction * distance;
      pet = PetBook::lookup((id + size) % size);
    }
    setPet(pet);
  }

  void setPet(const Record<PetRef>& pet) {
    if (!pet) {
      DialogManager::showError(LangBook::lookupString("error", "bad_hero"));
      return;
    }

    id_ = pet->id();
    idField().setText(decimal(id_));
    Util::showNew<PetViewPanel>(child("placeholderPanel"), pet, this);
  }

  int id_ = -1;
};

const AtStartup registration([] {
  DialogManager::openers().petViewer = [] { return make<PetViewWindow>(); };
});

}  // namespace
