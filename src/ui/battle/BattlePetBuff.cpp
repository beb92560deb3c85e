/*
 * Turns a buff entry from the server into a clickable icon and back. fromEsObject() gives up on an
 * id that SkillBook doesn't know, so the constructor and toEsObject() can use buff_ without a
 * check. toEsObject() writes the index, id and duration but not the source pet.
 */
#include "ui/battle/BattlePetBuff.h"

#include "es/EsConstants.h"
#include "model/lang/Descriptions.h"
#include "model/skill/SkillBook.h"
#include "runtime/art/Art.h"
#include "ui/dialog/DialogManager.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Slot.h"

using namespace EsConstants;

BattlePetBuff::BattlePetBuff(int index, Record<SkillBuffRef> buff, int duration, int sourcePetIndex)
    : index_(index), sourcePetIndex_(sourcePetIndex), buff_(std::move(buff)) {
  Art::fill(*this, "BattlePetBuff");
  auto& border = child<Clip>("border");
  // The buff's type doubles as the frame number of the border.
  border.goStop(buff_->type());
  border.setVisible(buff_->type() != SkillBuffRef::TYPE_NONE);
  Util::showPicture(child("placeholderIcon"), buff_->icon());
  setDuration(duration);

  Util::makeClickable(*this, {.over = 60});
  on(event::click, this, [this](Event& click) {
    click.stop();  // so that the pet isn't clicked too
    DialogManager::showMessage(buff_->name(), Util::parseString(buff_->desc()));
  });
}

Ref<BattlePetBuff> BattlePetBuff::fromEsObject(const ServerObject& object) {
  const auto buff = SkillBook::lookupBuff(object.getInteger(BATTLE_PET_BUFF_ID));
  if (!buff) return nullptr;
  return make<BattlePetBuff>(object.getInteger(BATTLE_PET_BUFF_INDEX), buff,
                             object.getInteger(BATTLE_PET_BUFF_DURATION),
                             object.getInteger(BATTLE_SOURCE_PET_INDEX, -1));
}

ServerObject& BattlePetBuff::toEsObject(ServerObject& object) const {
  return object.setInteger(BATTLE_PET_BUFF_INDEX, index_)
      .setInteger(BATTLE_PET_BUFF_ID, buff_->id())
      .setInteger(BATTLE_PET_BUFF_DURATION, duration_);
}

// Also called by the constructor, so icon and number agree from the start. 3 shows "3", while 0 or
// less hides the number but leaves the icon, and duration() still returns the value as given.
void BattlePetBuff::setDuration(int turns) {
  duration_ = turns;
  auto& field = child<TextField>("durationTxt");
  field.setText(std::to_string(turns));
  field.setVisible(turns > 0);
}
