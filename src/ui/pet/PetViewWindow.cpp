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

    const auto icon = make<PetTypeIcon>(pet->petTypeRef().get());
    Util::makeClickable(*icon, {.over = 60});
    Util::onClick(*icon, this, [pet, window] { DialogManager::showItem(pet, {.parent = window}); });
    Util::showIn(child("placeholderType"), icon);

    const auto row = make<Sprite>();
    for (const Record<PetTrainingRef>& tier : pet->getTrainingVisuals()) {
      auto& tile = row->add(make<PetViewTile>(tier->display(), pet->petTypeRef().get()));
      tile.setX(row->count() * tile.child("scene").width());
      figures_.push_back(tile.figure);
    }
    Util::showIn(child("placeholderTiles"), row, Fit::shrink);
    Util::onClick(child("attackBtn"), this, [this] { play(PetRef::ANIMATION_ATTACK); });
    Util::onClick(child("attackTwoBtn"), this, [this] { play(PetRef::ANIMATION_ATTACK_TWO); });
    Util::onClick(child("hitBtn"), this, [this] { play(PetRef::ANIMATION_HIT); });
  }

 private:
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
    Util::onClick(child("searchBtn"), this, [this] {
      const int id = toInt(idField().text());
      setPet(id > 0 ? PetBook::lookup(id) : nullptr);
    });
    on(event::wheel, this, [this](MouseEvent& wheel) {
      if (wheel.delta != 0) step(wheel.delta > 0 ? -1 : 1);
    });
    // Wait until the window is open, so that an error message appears in front of it.
    once(event::toStage, this, [this] { step(1); });
  }

 private:
  TextField& idField() const { return child<TextField>("petIDTxt"); }

  // Shows the next or the previous pet. Skips unused ids and wraps around at the end.
  void step(int by) {
    const int size = PetBook::size();
    Record<PetRef> pet;
    for (int i = 1; i <= size && !pet; ++i) pet = PetBook::lookup((id_ + by * i + size) % size);
    setPet(pet);
  }

  void setPet(const Record<PetRef>& pet) {
    if (!pet) return DialogManager::showError(LangBook::lookupString("error", "bad_hero"));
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
