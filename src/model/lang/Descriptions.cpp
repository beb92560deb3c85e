#include "model/lang/Descriptions.h"

#include <functional>
#include <vector>

#include "model/character/Character.h"
#include "model/pet/PetData.h"
#include "model/pet/PetStats.h"
#include "model/pet/PetTypeBook.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "runtime/display/Markup.h"
#include "utility/Format.h"

namespace Util {
namespace {

struct Palette {
  const char *green, *yellow;
};
constexpr Palette onDark{"8DF07A", "FFFF00"}, onLight{"008D00", "9C6A00"};

struct Markup {
  std::string open, close;
  std::function<std::string(const std::string& content)> expand;
};

std::size_t findIgnoringCase(const std::string& text, const std::string& word, std::size_t from) {
  return lowerCase(text).find(word, from);
}

// Replaces all tags of one kind. Returns false if it stopped early, because a tag is in capital
// letters or isn't closed, or because no replacements are left.
bool expandTags(std::string& text, const Markup& markup, int& replacementsLeft) {
  const auto& [open, close, expand] = markup;
  std::size_t begin = findIgnoringCase(text, open, 0);
  while (begin != text.npos) {
    const std::size_t contentBegin = begin + open.size();
    const std::size_t contentEnd = findIgnoringCase(text, close, contentBegin);
    const bool isClosed = contentEnd != text.npos;
    if (!isClosed || replacementsLeft == 0) return false;

    // Tags in capitals aren't replaced. Stop at the first, because the next search would find it
    // again.
    const bool isLowerCase = text.compare(begin, open.size(), open) == 0 &&
                             text.compare(contentEnd, close.size(), close) == 0;
    if (!isLowerCase) return false;

    const std::string content = text.substr(contentBegin, contentEnd - contentBegin);
    const std::size_t end = contentEnd + close.size();
    text.replace(begin, end - begin, expand(content));
    --replacementsLeft;
    begin = findIgnoringCase(text, open, 0);
  }
  return true;
}

// Returns a percentage of the pet's stat, or the percentage itself if `pet` is null.
int shareOfStat(const PetData* pet, int stat, int percent) {
  if (!pet) return percent;
  const Character* player = Character::current();
  return pet->getStatMult(stat, percent, player ? player->petCollection() : nullptr);
}

// Returns the tags of descriptions, in the order in which they are replaced.
std::vector<Markup> allMarkup(const PetData* pet, const Palette& palette) {
  const auto highlight = [=](const std::string& content) {
    return colored(content, palette.green);
  };
  const auto attack = [=](const std::string& percent) {
    return highlight(std::to_string(shareOfStat(pet, PetStats::STAT_ATTACK, toInt(percent))));
  };
  const auto magic = [=](const std::string& percent) {
    return highlight(std::to_string(shareOfStat(pet, PetStats::STAT_MAGIC, toInt(percent))));
  };
  const auto petType = [=](const std::string& link) {
    const Record<PetTypeRef> type = PetTypeBook::getTypeRef(link);
    return type ? colored(type->name(), palette.yellow) : link;
  };
  return {{"^", "^", highlight},
          {"*attack*", "*attack*", attack},
          {"*magic*", "*magic*", magic},
          {"[", "]", petType}};
}

}  // namespace

std::string parseString(std::string text, const PetData* pet, Ground ground) {
  const Palette& palette = ground == Ground::dark ? onDark : onLight;
  int replacementsLeft = 500;  // avoids endless loops
  for (const Markup& markup : allMarkup(pet, palette)) {
    const bool finished = expandTags(text, markup, replacementsLeft);
    if (!finished) return text;
  }

  const Character* player = Character::current();
  return player ? fillIn(text, "%name%", player->name()) : text;
}

}  // namespace Util
