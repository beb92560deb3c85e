/*
 * Builds three windows about a pet. The first doesn't show the player's own pet: it makes a
 * PetData with the highest upgrades and reads the stats, stars, figure and skills from it, while
 * its shard section asks the player's data. Its skills button passes that same PetData to the
 * second window, which has a tile for each skill. The third shows a single skill for the PetData
 * it is given. Each window's constructor ends by handing the finished content to setContent().
 */
#include "ui/pet/PetInfoWindow.h"

#include "model/character/CurrentPlayer.h"
#include "model/item/SkinBook.h"
#include "model/lang/Descriptions.h"
#include "model/pet/PetUpgrades.h"
#include "model/skill/SkillBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "ui/basicwindow/Buttons.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetFigure.h"
#include "ui/pet/PetShardLocatorWindow.h"
#include "ui/pet/PetTypeIcon.h"
#include "ui/pet/PetViews.h"
#include "ui/skill/SkillTiles.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// Gives DialogManager a way to create this window through its table of openers.
const AtStartup registration([] {
  DialogManager::openers().pet = [](const Record<PetRef>& pet, int skin) {
    return make<PetInfoWindow>(pet, skin);
  };
});

// Returns the pet with all fusions and its highest level. Its rank is the number of its last
// fusion.
Ref<PetData> fullyGrown(const Record<PetRef>& pet) {
  constexpr int tier3 = 2;  // training tiers are stored from 0, but shown from 1
  PetState state{.training = tier3};
  // A pet without fusions keeps the defaults of PetState for rank, fusion and level. If the last
  // fusion has id 3, rank and fusion both become 3.
  if (const Record<PetFusionRef> last = pet->getLastFusionRef()) {
    state.rank = state.fusion = last->id();
    state.level = last->maxLevel();
  }
  return make<PetData>(pet, state);
}

// Returns an empty text for a skill without a skillRef(). The callers rely on this, as they don't
// check it before they set their text fields.
std::string describe(const PetSkillRef& skill, const PetData& pet) {
  return skill.skillRef() ? Util::parseString(skill.skillRef()->desc(), &pet) : "";
}

Ref<DisplayObject> skillPicture(const Record<PetSkillRef>& skill, const Ref<PetData>& pet) {
  const auto tile = make<SkillAbilityTile>(skill, pet, SkillTileOptions{.showName = false});
  tile->disable();
  return tile;
}

class PetInfoWindowContent : public GameSprite {
 public:
  PetInfoWindowContent(const Record<PetRef>& kind, int skin) : pet_(fullyGrown(kind)) {
    Art::fill(*this, "PetInfoWindowContent");
    Util::setCenteredHtml(child<TextField>("descTxt"), Util::parseString(kind->desc()));
    showStats();
    showStarRow(child("placeholderStars"), *kind, pet_->fusion());
    Util::showIn(child("placeholderType"), make<PetTypeIcon>(kind->petTypeRef().get()));
    tintScene(child<Sprite>("petBG"), kind->petTypeRef().get());
    showFigure(skin);
    showShards();
    showSkillRow(child("placeholderSkills"), pet_, SkillRow::preview);
    Util::onClick(child("skillsBtn"), this, &PetInfoWindowContent::showSkills);
  }

 private:
  void showStats() {
    Util::setFittedText(child<TextField>("powerLvlTxt"), Util::numberFormat(pet_->powerlevel()));
    // The field name is made from the prefix, so STAT_ARMOR goes to "defenseTxt". A new entry in
    // SHOWN_STATS needs a text field of that name in the art.
    for (const auto& [stat, field] : SHOWN_STATS) {
      auto& statTxt = child<TextField>(std::string(field) + "Txt");
      Util::setFittedText(statTxt, Util::numberFormat(pet_->getStatTotal(stat)));
    }
  }

  // Takes the last training stage, and the skin's look only if the skin has an entry for the id of
  // that stage. Otherwise the pet's own look is used. A pet without training visuals gets no
  // figure.
  void showFigure(int skinID) {
    const auto tiers = pet_->petRef()->getTrainingVisuals();
    if (tiers.empty()) return;

    const Record<PetTrainingRef>& tier = tiers.back();
    const Record<SkinRef> skin = SkinBook::lookup(skinID);
    const Record<SkinTrainingRef> skinTier = skin ? skin->getTrainingRef(tier->getID()) : nullptr;
    const PetDisplayRef& look = skinTier ? skinTier->display() : tier->display();
    PetFigure::in(child("placeholderAsset"), look);
  }

  void showShards() {
    const PetRef& kind = *pet_->petRef();
    Sprite& shards = child<Sprite>("shards");
    // The caption depends on the pet that the player owns, since pet_ already has its last fusion.
    // If the player doesn't own one, the caption isn't set here.
    if (const Ref<PetData> owned = player().getPetByID(kind.id()))
      shards.child<TextField>("shardTxt").setText(promotionCaption(*owned));

    showShardPicture(shards.child("placeholderShard"), kind);
    showShardBar(shards.child("placeholderShardBar"), PetUpgrades::shardsHeld(player(), kind),
                 PetUpgrades::shardsNeeded(player(), kind));
    PetShardLocatorWindow::openFrom(shards.child("searchBtn"), pet_->petRef());
  }

  static std::string promotionCaption(const PetData& owned) {
    if (!PetUpgrades::nextFusion(owned)) return "MAX PROMOTION REACHED";
    const std::string shards = ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_SHARD);
    return Util::upperCase(shards) + " NEEDED TO PROMOTE:";
  }

  // The parent window is looked up at the time of the click, because this content isn't inside a
  // PetInfoWindow yet while its constructor runs.
  void showSkills() {
    DialogManager::showDialog(make<PetSkillsWindow>(pet_), getParentClass<PetInfoWindow>());
  }

  const Ref<PetData> pet_;
};

class PetSkillTile : public ClickableGameSprite {
 public:
  PetSkillTile(const Record<PetSkillRef>& skill, const Ref<PetData>& pet) {
    Art::fill(*this, "PetSkillTile");
    name = skill->name();
    // The tile handles the mouse as a whole, so a click on a text or on the picture counts as a
    // click on the tile.
    mouseChildren = false;
    showPicture(skill, pet);
    Util::setFittedText(child<TextField>("nameTxt"), name);

    // A requirement stored as 2 is shown as tier 3.
    const std::string tier = Util::numberFormat(skill->trainingReq() + 1);
    child<Sprite>("levelBox").child<TextField>("levelTxt").setText(tier);

    const std::string description = describe(*skill, *pet);
    Util::setFittedHtml(child<TextField>("descTxt"), description);
    // The description is copied into the handler, since the local variable is gone when the click
    // comes.
    on(event::click, this, [this, description] { DialogManager::showMessage(name, description); });
  }

 private:
  void showPicture(const Record<PetSkillRef>& skill, const Ref<PetData>& pet) {
    if (!skill->skillRef()) return;
    Util::showIn(child("placeholderThumbnail"),
                 make<BattleAbilityTile>(skill, pet, AbilityTileOptions{.showName = false}));
  }
};

}  // namespace

PetInfoWindow::PetInfoWindow(const Record<PetRef>& pet, int skin)
    : BasicWindow({.backgroundPanelType = BasicWindowConstants::panelBlue, .title = pet->name()}) {
  setContent(make<PetInfoWindowContent>(pet, skin));
}

// Swaps the shards for the note. No function of this class swaps them back.
void PetInfoWindow::removeShards() {
  content().child("shards").setVisible(false);
  content().child("previewNote").setVisible(true);
}

PetSkillsWindow::PetSkillsWindow(const Ref<PetData>& pet)
    : BasicWindow({.title = pet->petRef()->name() + "'s Skills"}) {
  constexpr double OFFSET_Y = 85;  // from one skill to the next

  // Nulls are dropped first, so that row i is skill i. The entries A, null, B give two rows, A and
  // B.
  PetData::Skills skills;
  for (const Record<PetSkillRef>& skill : pet->petRef()->skills())
    if (skill) skills.push_back(skill);

  const Ref<Sprite> content = Art::create("PetSkillsWindowContent");
  RowList& list =
      RowList::in(content->child("placeholderPanel"), {.pitch = OFFSET_Y, .autoHideBar = true});
  // The function holds its own copies of `skills` and `pet`, so it doesn't depend on the locals of
  // this constructor.
  list.setRows(int(skills.size()), [=](int i) { return make<PetSkillTile>(skills[i], pet); });
  setContent(content);
}

// The title is the pet's own name, or the name of its kind if that is empty.
RevampedPetSkillUnlockWindow::RevampedPetSkillUnlockWindow(const Record<PetSkillRef>& skill,
                                                           const Ref<PetData>& pet)
    : BasicWindow({.title = pet->name().empty() ? pet->petRef()->name() : pet->name()}) {
  const Ref<Sprite> view = Art::create("PetSkillUnlockWindow");
  Util::showIn(view->child("placeholderThumbnail"), skillPicture(skill, pet));
  Util::setFittedText(view->child<TextField>("abilityNameTxt"), skill->name());
  Util::verticalAlignTextfield(view->child<TextField>("descTxt"), describe(*skill, *pet));
  setContent(view);
}
