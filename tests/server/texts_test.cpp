// Checks the texts of the game against the data that they describe.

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

// Splits a text into words in lower case. The commas in numbers such as 1,000 are removed.
std::vector<std::string> wordsIn(const std::string& text) {
  static const std::regex word("[[:alnum:],]+");
  std::vector<std::string> words;
  for (std::sregex_iterator at(text.begin(), text.end(), word), end; at != end; ++at) {
    words.push_back(lowerCase(at->str()));
    std::erase(words.back(), ',');
  }
  return words;
}

// Returns all numbers in the text, written in digits or in words.
std::vector<int> numbersIn(const std::string& text) {
  std::map<std::string, int> names{{"second", 2}, {"third", 3}, {"fifty", 50}};
  for (int number = 1; number <= 10; ++number) names[Util::intToNumberString(number)] = number;

  std::vector<int> numbers;
  for (const std::string& word : wordsIn(text)) {
    const bool hasOnlyDigits =
        !word.empty() && word.find_first_not_of("0123456789") == std::string::npos;
    if (names.contains(word))
      numbers.push_back(names.at(word));
    else if (hasOnlyDigits)
      numbers.push_back(toInt(word));
  }
  return numbers;
}

// Evaluates an XPath expression, which is a number or selects attributes.
std::vector<double> valuesOf(const pugi::xpath_query& query, const pugi::xml_node& node) {
  if (query.return_type() == pugi::xpath_type_number) return {query.evaluate_number(node)};
  std::vector<double> values;
  for (const pugi::xpath_node& value : query.evaluate_node_set(node))
    values.push_back(toReal(value.attribute().value()));
  return values;
}

// Where a description is, and the values in the data that it states. All of these are XPath
// expressions. In the values, $level is the level being described.
struct Description {
  const char *place, *text;
  std::vector<const char*> values;
};

// Returns all values that the description at this node may state.
std::vector<double> valuesFor(const Description& description, const pugi::xml_node& node) {
  const pugi::xpath_query level("string(ancestor-or-self::*/@level)");
  pugi::xpath_variable_set variables;
  variables.set("level", level.evaluate_string(node).c_str());
  std::vector<double> all;
  for (const char* expression : description.values) {
    const std::vector<double> values = valuesOf(pugi::xpath_query(expression, &variables), node);
    all.insert(all.end(), values.begin(), values.end());
  }
  return all;
}

// True if the text means this value. Percentages are 100 times the value, and signs are left out.
bool states(int number, double value) {
  constexpr double TOLERANCE = 1e-6;
  const double size = std::abs(value);
  return std::abs(size - number) < TOLERANCE || std::abs(100 * size - number) < TOLERANCE;
}

// A number in a description, and the values in the data that it may mean.
struct Statement {
  int number;
  std::string text;
  std::vector<double> values;

  bool isTrue() const {
    return std::ranges::any_of(values, [this](double value) { return states(number, value); });
  }
};

// Returns all numbers in the descriptions of this kind.
std::vector<Statement> statementsIn(const Description& description, const pugi::xml_node& data) {
  std::vector<Statement> statements;
  for (const pugi::xpath_node& found : data.select_nodes(description.place)) {
    const std::string text = pugi::xpath_query(description.text).evaluate_string(found);
    for (const int number : numbersIn(text))
      statements.push_back({number, text, valuesFor(description, found.node())});
  }
  return statements;
}

// The values of a skill that its description may state.
constexpr const char* ofSkill =
    ".//@multiplier | .//@amount | .//@minAmount | .//action/buff/@duration";
const Description descriptions[] = {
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

// Returns the texts in a file of the game: the string literals of code, and the contents of XML.
std::vector<std::string> textsIn(const std::filesystem::path& file) {
  std::vector<std::string> texts;
  pugi::xml_document document;
  if (file.extension() == ".cpp") {
    static const std::regex literal(R"("[^"\n]*")");
    const std::string code = Files::read(file);
    for (std::sregex_iterator at(code.begin(), code.end(), literal), end; at != end; ++at)
      texts.push_back(at->str());
  } else if (document.load_file(file.c_str())) {
    for (const pugi::xpath_node& text : document.select_nodes("//text() | //@text | //@desc"))
      texts.push_back(text.node() ? text.node().value() : text.attribute().value());
  }
  return texts;
}

// Returns all texts that players can see.
std::vector<std::string> allTexts() {
  std::vector<std::string> all;
  for (const char* folder :
       {"art", "build/drawings", "localserver/data", "localserver/content", "src/ui"}) {
    for (const auto& entry :
         std::filesystem::recursive_directory_iterator(Files::project(folder))) {
      if (entry.is_regular_file())
        std::ranges::move(textsIn(entry.path()), std::back_inserter(all));
    }
  }
  return all;
}

// True if a sentence contains one of these names in lower case. A single word, such as "pet", is a
// key or a name in the code.
bool lacksCapital(const std::string& text) {
  static const std::regex name(R"( (pets?|market)\b|\b(pets?|market) )");
  return std::regex_search(text, name);
}

}  // namespace

TEST(Texts, StateSameNumbersAsData) {
  const pugi::xml_document data = allData();

  for (const Description& description : descriptions) {
    const std::vector<Statement> statements = statementsIn(description, data);
    EXPECT_FALSE(statements.empty()) << "no numbers found in " << description.place;
    for (const Statement& statement : statements)
      EXPECT_TRUE(statement.isTrue()) << statement.number << " in: " << statement.text;
  }
}

TEST(Texts, CapitalizePetAndMarket) {
  const std::vector<std::string> texts = allTexts();
  ASSERT_GT(texts.size(), 1000u);

  for (const std::string& text : texts) EXPECT_FALSE(lacksCapital(text)) << text;
}
