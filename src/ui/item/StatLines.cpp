/*
 * Builds a grid of stat lines and fills in their values and differences. The constructor creates
 * the lines that suit the kind of item and stores them by stat ID. The two setters then go through
 * that map, so they update just the stats that are shown. Both write through the same helper,
 * which flashes texts that change on screen.
 */
#include "ui/item/StatLines.h"

#include "runtime/art/Art.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

// `name` is the name of the line's sprite and, for gems, also its label. Stats without
// `onEquipment` are left out for equipment.
struct StatLine {
  int id;
  const char *name, *icon;
  bool onEquipment;
};
// The stats, in display order.
constexpr StatLine LINES[] = {{PetStats::STAT_ATTACK, "attack", "StatAttack", true},
                              {PetStats::STAT_MAGIC, "magic", "StatMagic", false},
                              {PetStats::STAT_ARMOR, "armor", "StatDefense", true},
                              {PetStats::STAT_RESIST, "resist", "StatResist", false},
                              {PetStats::STAT_HEALTH, "health", "StatHealth", true},
                              {PetStats::STAT_LUCK, "luck", "StatSkill", true}};

// Changes a text, and lets it flash if the player can see the change.
void write(TextField& field, const std::string& text) {
  // This must be checked before the text is replaced. A field that isn't on the stage yet, such as
  // one in a new window, is filled without a flash.
  const bool seesChange = field.stage() && text != field.text();
  if (seesChange) Util::flash(&field);
  Util::setFittedText(field, text);
}

}  // namespace

StatLines::StatLines(Kind kind) {
  constexpr double gap = 4;
  constexpr int columns = 2;
  for (const StatLine& stat : LINES) {
    if (kind == equipment && !stat.onEquipment) continue;

    // The fourth line has index 3, which gives column 1 and row 1. Counting children instead of
    // entries in LINES means that skipped stats leave no gaps.
    const int index = count();  // each line that was added before is a child
    const int column = index % columns, row = index / columns;
    Sprite& line = add(Art::create("StatLine"));
    line.name = stat.name;
    line.setPosition(column * (line.width() + gap), row * (line.height() + gap));
    Util::showIn(line.child("placeholderIcon"), Art::create(stat.icon));

    const std::string label = kind == gem ? stat.name : PetStats::getStatName(stat.id);
    line.child<TextField>("nameTxt").setText(Util::upperCase(label));
    lines_[stat.id] = &line;
  }
}

void StatLines::setValues(const PetBonusStats& stats) {
  for (const auto& [stat, line] : lines_) {
    const int value = stats.getStatGain(stat);
    // A stat of zero or less shows a dash and a faded icon, but its line stays in place.
    write(line->child<TextField>("valueTxt"), value > 0 ? Util::numberFormat(value) : "-");
    line->child("placeholderIcon").setAlpha(value > 0 ? 1 : 0.4);
  }
}

void StatLines::setDifferences(const PetBonusStats& stats, const PetBonusStats& base) {
  for (const auto& [stat, line] : lines_) {
    const double difference = double(stats.getStatGain(stat)) - base.getStatGain(stat);
    // Only gains need a sign of their own: 12 against 9 gives "+3". Equal values give an empty
    // text, which is how clearDifferences() empties the fields, by comparing two empty sets of
    // stats.
    const std::string sign = difference > 0 ? "+" : "";
    auto& field = line->child<TextField>("bonusTxt");
    field.setTextColor(difference < 0 ? Util::LIGHT_RED : Util::LIGHT_GREEN);
    write(field, difference == 0 ? "" : sign + Util::numberFormat(difference));
  }
}
