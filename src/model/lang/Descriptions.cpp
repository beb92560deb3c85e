#include "model/lang/Descriptions.h"

#include <functional>

#include "model/character/Character.h"
#include "model/pet/PetData.h"
#include "model/pet/PetStats.h"
#include "model/pet/PetTypeBook.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "runtime/display/Markup.h"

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

}  // namespace

std::string parseString(std::string text, const PetData* pet, Ground ground) {
  const Palette palette = ground == Ground::dark ? onDark : onLight;
  const Character* player = Character::current();
  const auto stat = [=](int id) {
    return [=](const std::string& percent) {
      const int value = toInt(percent);
      const PetCollection* collection = player ? player->petCollection() : nullptr;
      return colored(std::to_string(pet ? pet->getStatMult(id, value, collection) : value),
                     palette.green);
    };
  };
  const Markup kinds[] = {
      {"^", "^", [=](const std::string& content) { return colored(content, palette.green); }},
      {"*attack*", "*attack*", stat(PetStats::STAT_ATTACK)},
      {"*magic*", "*magic*", stat(PetStats::STAT_MAGIC)},
      {"[", "]", [=](const std::string& link) {
         const Record<PetTypeRef> type = PetTypeBook::getTypeRef(link);
         return type ? colored(type->name(), palette.yellow) : link;
       }}};

  int budget = 500;  // maximum number of replacements, to avoid endless loops
  for (const auto& [open, close, expand] : kinds) {
    while (true) {
      const std::string lower = lowerCase(text);
      const std::size_t at = lower.find(open), content = at + open.size();
      if (at == text.npos) break;
      const std::size_t end = lower.find(close, content);
      // Stop at tags that are in capital letters or aren't closed.
      const bool complete = end != text.npos && text.compare(at, open.size(), open) == 0 &&
                            text.compare(end, close.size(), close) == 0;
      if (!complete || budget-- == 0) return text;
      text.replace(at, end + close.size() - at, expand(text.substr(content, end - content)));
    }
  }

  constexpr std::string_view name = "%name%";
  for (std::size_t at = text.find(name); player && at != text.npos && budget-- > 0;
       at = text.find(name))
    text.replace(at, name.size(), player->name());
  return text;
}

}  // namespace Util
