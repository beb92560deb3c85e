#include <cmath>
#include <regex>

#include "../LocalData.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Text.h"
#include "utility/Format.h"

namespace {

// Returns the contents of all data files, each as an element named after its file.
pugi::xml_document allData() {
  pugi::xml_document all;
  for (const char* folder : {"data", "content"})
    for (const auto& file : std::filesystem::directory_iterator(LocalData::server / folder)) {
      pugi::xml_document document;
      if (file.path().extension() == ".xml" && document.load_file(file.path().c_str()))
        all.append_copy(document.document_element()).set_name(file.path().stem().c_str());
    }
  return all;
}

// Returns all numbers in the text, written in digits or in words.
std::vector<int> numbersIn(const std::string& text) {
  std::map<std::string, int> words{{"second", 2}, {"third", 3}, {"fifty", 50}};
  for (int number = 1; number <= 10; ++number) words[Util::intToNumberString(number)] = number;
  std::vector<int> numbers;
  const auto isPart = [](char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == ',';
  };
  for (auto at = text.begin(); at != text.end();) {
    const auto end = std::find_if_not(at, text.end(), isPart);
    std::string word = lowerCase(std::string(at, end));
    std::erase(word, ',');
    if (words.contains(word)) numbers.push_back(words.at(word));
    if (!word.empty() && std::ranges::all_of(word, [](unsigned char c) { return std::isdigit(c); }))
      numbers.push_back(toInt(word));
    at = end == text.end() ? end : end + 1;
  }
  return numbers;
}

std::vector<double> valuesOf(const pugi::xpath_query& query, const pugi::xml_node& node) {
  if (query.return_type() == pugi::xpath_type_number) return {query.evaluate_number(node)};
  std::vector<double> values;
  for (const pugi::xpath_node& value : query.evaluate_node_set(node))
    values.push_back(toReal(value.attribute().value()));
  return values;
}

}  // namespace

// Each number in a description must match one of these values. Percentages are 100 times the value.
// In the XPath expressions, $level is the level being described.
TEST(Texts, StateSameNumbersAsData) {
  constexpr const char* ofSkill =
      ".//@multiplier | .//@amount | .//@minAmount | .//action/buff/@duration";
  const struct {
    const char *place, *text;
    std::vector<const char*> values;
  } rows[] = {
      {"//faq[contains(question, 'energy')]", "answer", {"//energyCooldown div 60000"}},
      {"/GuildHallBook//messages/upgrade",
       "message[1]/@desc",
       {"//guildSizes/upgrade[@level = $level]/guildSize/@max"}},
      {"/GuildTreasuryBook//messages/upgrade",
       "message/@desc",
       {"//payout/upgrade[@level = $level]/payout/@gold"}},
      {"//messages/upgrade[../../slotSizes]",
       "message[contains(@desc, 'offers')]/@desc",
       {"../../slotSizes/upgrade[@level = $level]/slotSize/@size"}},
      {"//VIPBook//message[contains(@desc, 'gold')]",
       "@desc",
       {"../../bonuses/bonus[@type = 'gold']/@multiplier"}},
      {"//VIPBook//message[contains(@desc, 'experience')]",
       "@desc",
       {"../../bonuses/bonus[@type = 'exp']/@multiplier"}},
      {"//VIPBook//message[contains(@desc, 'diamonds')]",
       "@desc",
       {"//bundle[@id = 44]//vip[@level = $level]/item/@qty div //bundle[@id = "
        "44]/items/item/@qty"}},
      {"//VIPBook//message[contains(@desc, 'Daily Bag')]",
       "@desc",
       {"//bundle[@id = 1]//vip[@level = $level]/limit/@num"}},
      {"//VIPBook//message[contains(@desc, 'Refills')]",
       "@desc",
       {"//bundle[@id = 13]//vip[@level = $level]/limit/@num"}},
      {"//bundle[count(items/item) = 1]", "@desc", {"items/item/@qty"}},
      {"//service[@value]", "@desc", {"@value"}},
      // This sentence is in the code of the spirit well's screen.
      {"//raid[@type = 'holdpoint']",
       "'Reduce Corruption to 200 to collect rewards.'",
       {"@health - points/reward[1]/@min"}},
      {"/EquipmentBook//item",
       "@desc",
       {"@attackPerc | @armorPerc | @healthPerc", "//equipmentset//bonus/@*"}},
      {"//pool", "@valueMultiplier", {"round(@scratchPrice div @price)"}},
      {"//jobs/job", "@desc", {"@count"}},
      {"//collection/rank", "@desc", {"@count | @level | @fusion", "@training + 1"}},
      {"//training/rank/reward[contains(@text, 'All')]",
       "@text",
       {"../@attackPerc - sum(../preceding-sibling::rank[1]/@attackPerc)"}},
      {"//skills/skill[@desc]", "@desc", {ofSkill, "count(action)"}},
      {"//buff", "@desc", {ofSkill}},
      // For a maximum of 39, the description may say "below level 40".
      {"//difficulty//node",
       "@desc",
       {".//restriction/@minAmount | .//restriction/@maxAmount", ".//restriction/@maxAmount + 1"}},
  };
  const pugi::xml_document all = allData();
  for (const auto& [place, text, expressions] : rows) {
    int stated = 0;
    for (const pugi::xpath_node& found : all.select_nodes(place)) {
      const pugi::xml_node node = found.node();
      const std::string words = pugi::xpath_query(text).evaluate_string(node);
      pugi::xpath_variable_set variables;
      variables.set(
          "level",
          pugi::xpath_query("string(ancestor-or-self::*/@level)").evaluate_string(node).c_str());
      std::vector<double> values;
      for (const char* expression : expressions)
        for (double value : valuesOf(pugi::xpath_query(expression, &variables), node))
          values.push_back(std::abs(value));
      for (const int number : numbersIn(words)) {
        ++stated;
        const auto isMeant = [number](double value) {
          return std::abs(value - number) < 1e-6 || std::abs(100 * value - number) < 1e-6;
        };
        EXPECT_TRUE(std::ranges::any_of(values, isMeant))
            << "the data don't contain the number " << number << " of the text '" << words
            << "' in " << node.path();
      }
    }
    EXPECT_GT(stated, 0) << place;
  }
}

TEST(Texts, CapitalizePetAndMarket) {
  const std::regex word(R"( (pets?|market)\b|\b(pets?|market) )"), literal(R"("[^"\n]*")");
  const auto check = [&](const std::string& text, const std::filesystem::path& file) {
    EXPECT_FALSE(std::regex_search(text, word))
        << "Pet and Market begin with a capital: " << text << " in " << file;
  };
  int read = 0;
  for (const char* folder :
       {"art", "build/drawings", "localserver/data", "localserver/content", "src/ui"})
    for (const auto& entry :
         std::filesystem::recursive_directory_iterator(Files::project(folder))) {
      const std::filesystem::path& file = entry.path();
      if (file.extension() == ".cpp") {
        const std::string code = Files::read(file);
        for (std::sregex_iterator at(code.begin(), code.end(), literal), end; at != end; ++at)
          check(at->str(), file);
        ++read;
      } else if (pugi::xml_document document;
                 entry.is_regular_file() && document.load_file(file.c_str())) {
        for (const pugi::xpath_node& text : document.select_nodes("//text() | //@text | //@desc"))
          check(text.node() ? text.node().value() : text.attribute().value(), file);
        ++read;
      }
    }
  EXPECT_GT(read, 1000);
}
